#pragma once
// The debug counters of one chip revision: which registers are read and where each value goes. Registers and their
// fields share one numbering without gaps; a counter array has one slot a number.

#include "vek/Entity.h"
#include "vek/Value.h"

namespace Uxo::Counters {

// The last of fetch and counter types stand in lists only: a field is as its register.
VEK_ENUM( CounterFetchType, increment_ = 0, set_ = 1, maxWatermark_ = 2, minWatermark_ = 3, notImplemented_ = 4,
   fetchAsRegister_ = 5 );
VEK_ENUM( CounterType, counter_ = 0, error_ = 1, typeAsRegister_ = 2 );
VEK_ENUM( CounterDisplayType, plain_ = 0 );

class CounterFieldDescriptor : public Vek::Entity {
 public:
   CounterFieldDescriptor( U32 index, Vek::String const & vendorFieldName, CounterFetchType fetchType,
      Vek::String const & fieldName, U32 firstBit, U32 lastBit )
      : index_( index ),
        vendorFieldName_( vendorFieldName ),
        fetchType_( fetchType ),
        fieldName_( fieldName ),
        firstBit_( firstBit ),
        lastBit_( lastBit ) {}

   VEK_ATTR( U32, index );
   VEK_ATTR( Vek::String, vendorFieldName ); // found as register name, dot, this
   VEK_ATTR( CounterFetchType, fetchType );
   VEK_ATTR( Vek::String, fieldName );
   VEK_ATTR( U32, firstBit );
   VEK_ATTR( U32, lastBit ); // included
   VEK_ATTR( CounterType, counterType );

   U32 widthInBits() const { return lastBit() - firstBit() + 1; }
};

class CounterDescriptor : public Vek::Entity { // of a register, which gives its name
 public:
   CounterDescriptor( U32 index, Vek::String const & name, U32 width, U32 blockAddr, U32 regAddr,
      CounterFetchType fetchType, CounterDisplayType displayType, Vek::String const & displayName )
      : Vek::Entity( name ),
        index_( index ),
        width_( width ),
        blockAddr_( blockAddr ),
        regAddr_( regAddr ),
        fetchType_( fetchType ),
        displayType_( displayType ),
        displayName_( displayName ) {}

   VEK_ATTR( U32, index );
   VEK_ATTR( U32, width ); // bits
   VEK_ATTR( U32, blockAddr );
   VEK_ATTR( U32, regAddr );
   VEK_ATTR( CounterFetchType, fetchType );
   VEK_ATTR( CounterDisplayType, displayType );
   VEK_ATTR( Vek::String, displayName );
   VEK_ATTR( CounterType, counterType );
   VEK_ATTR( Vek::String, vendorRegisterName );
   VEK_ATTR( U32, instance );
   VEK_ATTR( bool, isExternal ); // another process counts it
   VEK_ATTR( bool, isTable );    // a memory, not a register
   VEK_ATTR( bool, isUnstated ); // nobody knows its address: the chip isn't asked, and its counters stay 0
   VEK_ATTR( U64, mask );
   VEK_MADE( U32, CounterFieldDescriptor, field );

   U8 widthInWords() const { return static_cast<U8>( ( width() + 31 ) / 32 ); }
};

struct CounterBlockDescriptorPtrDir : Vek::Entity {
   VEK_KEYED( U32, Vek::Ptr<CounterDescriptor>, index, descriptor );
};

struct CounterDescriptorDir : Vek::Entity {
   using Vek::Entity::Entity;

   VEK_ATTR( U32, versionNumber );   // raised before the first descriptor of a list and after its last
   VEK_ATTR( U32, descriptorCount ); // fields included
   VEK_MADE( U32, CounterDescriptor, descriptor );
   VEK_KEYED( Vek::String, Vek::Ptr<CounterDescriptor>, name, nameToDescriptor );
   VEK_MADE( Vek::String, CounterBlockDescriptorPtrDir, blockToDescriptor );

   bool valid() const { return versionNumber() % 2 == 0; } // not while a list is being written
};

} // namespace Uxo::Counters
