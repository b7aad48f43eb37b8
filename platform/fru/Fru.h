#pragma once
// Card slots, and register access over PCI to the chips on their cards.
//
// A card can be pulled between any two accesses. Reads then give 0xffffffff or raise SIGBUS, writes are lost or
// raise SIGBUS. Whoever accesses registers guards each access, and may leave it with a long jump: an implementation
// holds no lock and owns nothing while it touches the chip.

#include "vek/Entity.h"
#include "vek/Value.h"

namespace Fru {

class SlotId {
 public:
   SlotId( Vek::String name = "" ) : name_( std::move( name ) ) {}

   SlotId( char const * name ) : name_( name ) {}

   Vek::String const & name() const { return name_; }

   VEK_VALUE( SlotId, name_ );

 private:
   Vek::String name_;
};

class HamImpl : public Vek::Entity { // the registers of one chip
 public:
   using Entity::Entity;

   virtual void read32( U32 address, U32 * value ) = 0;
   virtual void write32( U32 address, U32 value ) = 0;
   virtual bool hardwarePresent() const = 0;
};

class PciHamImpl : public HamImpl {
 public:
   using HamImpl::HamImpl;

   // Set: touching a chip that has vanished ends the process. Clear: the caller deals with it.
   VEK_ATTR( bool, terminateOnHardwareRemoval, true );
};

class PciHam : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_ATTR( Vek::Ptr<HamImpl>, hamImpl );
};

} // namespace Fru
