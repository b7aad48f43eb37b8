/*
 * Holds a counter's offset as a single number and reads or writes its bit fields through generated
 * accessors. Each setter builds the complete new offset and sends it through offsetIs(), so the
 * limit is checked after every field and not just at the end; when several fields change, the
 * offsets in between must be in range as well. The derived classes bring the limit, the names for
 * the error text and the places of the fields, which for some depend on the chip's major.
 */
#pragma once
// Addresses of counters in their sources, taken apart into fields. An offset beyond the last entry of its range
// raises Vek::RangeException with the change that makes it; 0 always passes.

#include "kora/CrpsCounters.h"
#include "vek/Trace.h"

namespace Hardware::Kora {

template<class Index>
class CrpsIndex {
 public:
   operator U32() const { return offset_; }

 protected:
   struct Bits {
      U32 lowest;
      U32 count;

      // { 4, 3 } gives 7 << 4, or 0x70. The count must stay below 32, the width of the shifted 1.
      U32 mask() const { return ( ( 1u << count ) - 1 ) << lowest; }
   };

   CrpsIndex( U32 last, U32 offset ) : last_( last ) { offsetIs( offset ); }

   void offsetIs( U32 offset ) {
      // Checked before the assignment, so after an exception the old offset still holds.
      if( offset != offset_ && offset > last_ )
         throw Vek::RangeException( Vek::String( Index::name ) + "::offset < 0 or > CrpsCounters::" + Index::range
            + "::maxEntry not allowed" );
      offset_ = offset;
   }

   U32 get( Bits bits ) const { return ( offset_ & bits.mask() ) >> bits.lowest; }

   void set( Bits bits, U32 value ) {
      // Bits of the value that don't fit the field are cut off without an error: tcIs( 9 ) stores
      // 1 in its three bits.
      offsetIs( ( offset_ & ~bits.mask() ) | ( value << bits.lowest & bits.mask() ) );
   }

 private:
   U32 last_;
   U32 offset_ = 0;
};

// The bits come last and as variable arguments because the preprocessor splits { 0, 1 } at its
// comma. They are evaluated inside the accessors, so they may also name a member such as layout_.
#define CRPS_INDEX_FIELD( type, name, ... )                                                                          \
   type name() const { return static_cast<type>( this->get( __VA_ARGS__ ) ); }                                       \
   void name##Is( U32 value ) { this->set( __VA_ARGS__, value ); }                                                   \
   static_assert( true )

// The fields fill bits 0 to 14 without gaps. Port 3, tc 5, dp 1, destination class 0 and admission
// result 1 make 384 + 80 + 4 + 0 + 1 = 469.
class EgressQueueCrpsIndex : public CrpsIndex<EgressQueueCrpsIndex> {
 public:
   static constexpr char const * name = "EgressQueueCrpsIndex";
   static constexpr char const * range = "EgressQueueAllCounters";

   explicit EgressQueueCrpsIndex( FapRevMajor major, U32 offset = 0 )
      : CrpsIndex( CrpsCounters::EgressQueueAllCounters::maxEntry( major ), offset ),
        base_( base( major ) ) {}

   // The offset counts from the start of the queues_ range; this adds where that range begins on
   // the major.
   U32 entryAddr() const { return base_ + *this; }

   CRPS_INDEX_FIELD( CrpsCounters::AdmissionResult, admissionResult, { 0, 1 } );
   CRPS_INDEX_FIELD( CrpsCounters::DestinationClass, destinationClass, { 1, 1 } );
   CRPS_INDEX_FIELD( U8, dp, { 2, 2 } );
   CRPS_INDEX_FIELD( U8, tc, { 4, 3 } );
   CRPS_INDEX_FIELD( U8, fapPort, { 7, 8 } );

 private:
   static U32 base( FapRevMajor major ) { return CrpsCounters::egressEntryRangeBase( CrpsCounters::queues_, major ); }

   U32 base_;
};

class EgressTmCrpsIndex : public CrpsIndex<EgressTmCrpsIndex> {
 public:
   static constexpr char const * name = "EgressTmCrpsIndex";
   static constexpr char const * range = "EgressTmQueueCounters";

   explicit EgressTmCrpsIndex( FapRevMajor major, U32 offset = 0 )
      : CrpsIndex( CrpsCounters::EgressTmQueueCounters::maxEntry( major ), offset ),
        layout_( layoutOf( major ) ) {}

   CRPS_INDEX_FIELD( CrpsCounters::AdmissionResult, admissionResult, { 0, 1 } );
   CRPS_INDEX_FIELD( CrpsCounters::DestinationClass, destinationClass, layout_.destinationClass );
   CRPS_INDEX_FIELD( U8, tcLsb, layout_.tcLsb );
   CRPS_INDEX_FIELD( U16, qPair, layout_.qPair );

 private:
   struct Layout {
      Bits qPair;
      Bits tcLsb;
      Bits destinationClass;
   };

   // The destination class sits below the queue pair on the first group of majors and above it on
   // the others. Pair 5, tcLsb 2, class 1 and result 0 make 90 on Jericho, 4140 on Jericho2 and
   // 8236 on Jericho2c. A major not listed, such as Arad, ends in VEK_FATAL.
   static Layout layoutOf( FapRevMajor major ) {
      switch( major ) {
      case majorJericho_:
      case majorJerichoPlus_:
      case majorQumranAx_:
         return { { 4, 10 }, { 2, 2 }, { 1, 1 } };
      case majorJericho2_:
      case majorQumran2a_:
         return { { 3, 9 }, { 1, 2 }, { 12, 1 } };
      case majorJericho2c_:
      case majorJericho2cPlus_:
         return { { 3, 10 }, { 1, 2 }, { 13, 1 } };
      default:
         VEK_FATAL( "Unexpected fapRevMajor" );
      }
   }

   Layout layout_;
};

class EgressAclMlagCrpsIndex : public CrpsIndex<EgressAclMlagCrpsIndex> {
 public:
   static constexpr char const * name = "EgressAclMlagCrpsIndex";
   static constexpr char const * range = "EgressAclMlagCounters";

   explicit EgressAclMlagCrpsIndex( FapRevMajor major )
      : CrpsIndex( CrpsCounters::EgressAclMlagCounters::maxEntry( major ), 0 ),
        major_( major ) {}

   void acePtrIndexIs( U32 acePtrIndex ) {
      VEK_ASSERT( acePtrIndex < CrpsCounters::maxGSysports( major_ ) );
      // Replaces the whole offset. Up to AradPlus each pointer takes two entries and the odd one
      // is used, so pointer 3 gives 7; on later majors it gives 3.
      offsetIs( major_ <= majorAradPlus_ ? 2 * acePtrIndex + 1 : acePtrIndex );
   }

 private:
   FapRevMajor major_;
};

// Has no fields and adds only the range check, with a limit that is the same for all majors.
class IngressVoqCrpsIndex : public CrpsIndex<IngressVoqCrpsIndex> {
 public:
   static constexpr char const * name = "IngressVoqCrpsIndex";
   static constexpr char const * range = "IngressQueueCounters";

   explicit IngressVoqCrpsIndex( U32 offset ) : CrpsIndex( CrpsCounters::IngressQueueCounters::maxEntry(), offset ) {}
};

class IngressMaxQueueSizeCrpsIndex : public CrpsIndex<IngressMaxQueueSizeCrpsIndex> {
 public:
   static constexpr char const * name = "IngressMaxQueueSizeCrpsIndex";
   static constexpr char const * range = "IngressMaxQueueSizeCounters";

   explicit IngressMaxQueueSizeCrpsIndex( U32 offset )
      : CrpsIndex( CrpsCounters::IngressMaxQueueSizeCounters::maxEntry(), offset ) {}
};

#undef CRPS_INDEX_FIELD

} // namespace Hardware::Kora
