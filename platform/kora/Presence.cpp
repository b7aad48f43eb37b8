/*
 * Judges by the state of its slot whether a chip is gone, asked for by id or by name. A name that
 * leads to no id is judged by the slot that the name itself tells. Where the slot isn't known, the
 * answer is no.
 */
#include "kora/Presence.h"

#include <algorithm>

namespace Hardware::Kora {

namespace {

// Another card may have fewer chips.
bool hasRoomFor( SlotInfo const & slot, U32 number ) {
   if( slot.slotState == slotStateAbsent_ )
      return false;
   // Only an initialized slot with a known number of chips rules one out: of 2 chips, number 1 has
   // room and number 2 hasn't.
   return slot.slotState != slotStateInitialized_ || !slot.numChips || number < slot.numChips;
}

} // namespace

bool hasLeft( Status const & status, FapId fapId ) {
   if( fapId >= status.maxFapsInSystem() )
      return true;
   for( auto const & [ name, slot ] : status.slotInfo() )
      if( slot.slotType == linecardSlot && !slot.firstFapId.isNull() && fapId >= slot.firstFapId
         && fapId < slot.firstFapId + status.maxFapsPerSlot() )
         return !hasRoomFor( slot, fapId - slot.firstFapId );
   return false;
}

bool hasLeft( Status const & status, Vek::String const & fapName ) {
   if( FapId const fapId = status.fapIdForFapName( fapName ); !fapId.isNull() )
      return hasLeft( status, fapId );
   Vek::String const slotName = fapNameToLinecardName( fapName );
   if( !status.slotInfoHas( slotName ) )
      return false;
   SlotInfo const slot = status.slotInfo( slotName );
   auto const faps = fapsOfSlot( status, slot );
   auto const hasAnotherName = [ & ]( FapId its ) { return status.fapNameHas( its ); };
   // No id bears this name, so it's gone once all of the slot's FAPs have others. An empty list
   // proves nothing, though all_of holds for it.
   return !hasRoomFor( slot, 0 ) || ( !faps.empty() && std::ranges::all_of( faps, hasAnotherName ) );
}

} // namespace Hardware::Kora
