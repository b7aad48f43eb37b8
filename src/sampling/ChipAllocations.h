/*
 * Nests three levels of watches: the directory of slots, the chips of each slot and the allocation
 * info of each chip, whose notice calls the callback. A notice for a slot or a chip drops what was
 * held under that name and builds it anew if the entity is there. The constructors send what
 * exists already through the same handlers.
 */
#pragma once
// Tells whenever a chip gets an allocation of counter engines, or gives one up.

#include "kora/Allocation.h"
#include "vek/Dir.h"

#include <functional>
#include <map>

namespace KoraCounters {

class ChipAllocations {
 public:
   using Status = Hardware::Kora::CounterEngineFapStatus;
   using SlotStatus = Hardware::Kora::CounterEngineStatusDir;

   ChipAllocations( Vek::Ptr<Vek::Dir const> const & slots, std::function<void()> changed )
      : changed_( std::move( changed ) ),
        dir_( slots, this, { { Vek::Dir::entityAttr, &ChipAllocations::handleSlot } } ) {
      if( slots )
         for( auto const & [ name, slot ] : slots->entity() )
            handleSlot( name );
   }

   Vek::Ptr<Status const> chip( Vek::String const & fapName ) const { // null: nobody tells of it
      auto const slot =
         dir_ ? dir_->entity<SlotStatus const>( Hardware::Kora::fapNameToLinecardName( fapName ) ) : nullptr;
      return slot ? slot->counterEngineStatus( fapName ) : nullptr;
   }

 private:
   struct Slot {
      Slot( Vek::Ptr<SlotStatus const> const & slot, std::function<void()> const & itsChanged )
         : changed( itsChanged ),
           dir( slot, this, { { SlotStatus::counterEngineStatusAttr, &Slot::handleChip } } ) {
         for( auto const & [ name, chip ] : slot->counterEngineStatus() )
            handleChip( name );
      }

      void handleChip( Vek::String const & name ) {
         // try_emplace leaves an existing entry as it is, so without this the watch would stay on
         // the former entity.
         chips.erase( name );
         if( auto const & chip = dir->counterEngineStatus( name ) )
            chips.try_emplace( name, chip, this,
               Vek::Watch<Status const>::Rows<Slot>{
                  { Status::sourceAllocationInfoAttr, &Slot::handleAllocation } } );
      }

      void handleAllocation() { changed(); }

      // Refers to changed_ of the owner, which is declared before slots_ and so outlives the
      // slots.
      std::function<void()> const & changed;
      std::map<Vek::String, Vek::Watch<Status const>> chips;
      Vek::Watch<SlotStatus const> const dir;
   };

   void handleSlot( Vek::String const & name ) {
      slots_.erase( name );
      if( auto const slot = dir_->entity<SlotStatus const>( name ) )
         slots_.try_emplace( name, slot, changed_ );
   }

   std::function<void()> const changed_;
   // A Slot hands its own address to its watches. Map nodes don't move, and try_emplace builds the
   // Slot in place.
   std::map<Vek::String, Slot> slots_;
   Vek::Watch<Vek::Dir const> const dir_;
};

} // namespace KoraCounters
