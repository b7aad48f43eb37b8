/*
 * Keeps for each drop register what it holds on the chip and what an agent should show for it, and
 * adds the latter up by chip and reason. send puts packets into the registers and counts them
 * ahead for the next poll; handlePollCount and handleFetchCount follow the agent's polls and
 * compare a register with `held` to see whether it was read. When a chip leaves or the agent is
 * killed, what was read but perhaps not counted is kept apart until that is settled.
 */
#include "sim/Drops.h"

namespace Sim {

using namespace Hardware::Kora;

namespace {

// `reason` names the sum and is shared between families; `name` is the family's own register.
struct Row {
   FapRevMajor major;
   char const * reason;
   char const * name;
   Chip::Place place;
} const rows[] = {
   { majorArad_, "DeqDeletePktCnt", "DeqDeletePktCnt", { 16, 0, 0x210 } },
   { majorArad_, "McastDataBuffersDropCtr", "McastDataBuffersDropCtr", { 23, 0, 0xa9 } },
   { majorAradPlus_, "DeqDeletePktCnt", "DeqDeletePktCnt", { 16, 0, 0x210 } },
   { majorAradPlus_, "McastDataBuffersDropCtr", "McastDataBuffersDropCtr", { 23, 0, 0xa9 } },
   { majorJericho_, "DeqDeletePktCnt", "Iqm0DeqDeletePktCnt", { 43, 0, 0x176 } },
   { majorJericho_, "McastDataBuffersDropCtr", "Cgm0McastDataBuffersDropCtr", { 1, 0, 0x183 } },
   { majorJerichoPlus_, "DeqDeletePktCnt", "Iqm0DeqDeletePktCnt", { 43, 0, 0x176 } },
   { majorJerichoPlus_, "McastDataBuffersDropCtr", "Cgm0McastDataBuffersDropCtr", { 1, 0, 0x183 } },
   { majorQumranAx_, "DeqDeletePktCnt", "Cgm0CgmVoqSramDelPktCtr", { 1, 0, 0x46f } },
   { majorQumranAx_, "McastDataBuffersDropCtr", "Ecgm0CgmMulticastDataBuffersDrop", { 14, 0, 0x183 } },
   { majorJericho2_, "EgrPpUcDrop", "Rqp0EmrDiscardsPacketCounter", { 10, 8, 0x158 } },
   { majorJericho2_, "McastDataBuffersDropCtr", "Ecgm0MulticastDataBuffersDropCounter", { 3, 4, 0x15d } },
   { majorJericho2c_, "EgrPpUcDrop", "Rqp0EmrDiscardsPacketCounter", { 10, 8, 0x176 } },
   { majorJericho2c_, "McastDataBuffersDropCtr", "Ecgm0MulticastDataBuffersDropCounter", { 3, 4, 0x174 } },
};

} // namespace

Drops::Drops( Switch & itsSwitch, U32 seed )
   : Traffic( itsSwitch, seed ),
     status_( switch_.status(), this, { { Status::portMapVersionNumberAttr, &Drops::handlePortMap, true } } ),
     polls_( switch_.entity<Uxo::Counters::Status>( "hardware/kora/counter/debug/status" ), this,
        { { Uxo::Counters::Status::pollCountAttr, &Drops::handlePollCount },
           { Uxo::Counters::Status::fetchCountAttr, &Drops::handleFetchCount } } ) {}

U64 Drops::left( Register const & its ) {
   std::vector<U32> const words = its.chip->words( its.place );
   return words.empty() ? 0 : words[ 0 ];
}

void Drops::drop( Register & its, U64 packets ) {
   its.chip->countInc( its.place, packets );
   its.held += packets;
}

// Callers also pass a negated amount: U64 arithmetic wraps, so this subtracts.
void Drops::countedInc( Key const & key, Register & its, U64 packets ) {
   its.counted += packets;
   sums_[ key ] += packets;
}

void Drops::send( U32 bursts, U32 ) {
   while( bursts-- && !registers_.empty() ) {
      auto & [ key, its ] = *std::next( registers_.begin(), below( static_cast<U32>( registers_.size() ) ) );
      U64 const packets = 1 + below( 99 );
      if( !its.chip || its.chip->gone() )
         continue;
      drop( its, packets );
      if( its.begun )
         countedInc( key, its, packets );
      sent_.packets += packets;
   }
}

void Drops::handlePollCount() {
   asked_.clear();
   for( auto const & [ key, its ] : registers_ )
      if( its.chip && switch_.isServed( key.first ) )
         asked_.insert( key.first );
}

void Drops::handleFetchCount() {
   underWay_.clear();
   for( auto & [ key, its ] : registers_ ) {
      // try_emplace leaves existing sums alone; a new one starts at 0 and makes its rows appear in
      // shown.
      if( asked_.contains( key.first ) || ( its.chip && switch_.isServed( key.first ) ) )
         for( Row const & row : rows ) // also those that this family doesn't count
            sums_.try_emplace( { key.first, row.reason } );
      if( !its.chip )
         continue;
      // A difference means that the agent has read the register. A first read throws the content
      // away, and only what came after it counts: with 46 held and 5 left, that is 5.
      U64 const before = std::exchange( its.held, left( its ) );
      if( !its.begun && its.held != before ) {
         its.begun = true;
         countedInc( key, its, its.held );
      }
   }
}

void Drops::handleStart() {
   for( auto & [ key, its ] : registers_ )
      if( its.chip )
         begin( key, its );
   takeNewChips();
}

void Drops::handleKilled() {
   for( auto const & [ key, packets ] : std::exchange( underWay_, {} ) ) {
      if( auto const its = registers_.find( key ); its != registers_.end() && its->second.begun )
         its->second.counted -= packets;
      sums_[ key ] -= packets;
      inHand_[ key ] += packets;
   }
   for( auto & [ key, its ] : registers_ )
      if( its.chip && its.begun )
         inHand_[ key ] += its.held - left( its );
}

void Drops::handleSeen( Shown const & seen ) {
   for( auto const & [ key, inHand ] : std::exchange( inHand_, {} ) ) {
      auto const learn = [ &, most = inHand ]( Vek::String const & row, U64 & counted ) {
         auto const now = seen.find( row );
         // Takes over what is shown if the surplus can come from the agent's last reads: with 100
         // counted and 30 in hand, 120 is accepted and 140 isn't. Less than 100 wraps to a huge
         // difference and is refused too.
         if( now != seen.end() && now->second[ 0 ] - counted <= most )
            counted = now->second[ 0 ];
      };
      if( auto const its = registers_.find( key ); its != registers_.end() )
         learn( rowOf( key, its->second ), its->second.counted );
      learn( rowOf( key ), sums_.at( key ) );
   }
}

void Drops::handleReset( FapId fap ) {
   for( auto & [ key, its ] : registers_ )
      if( key.first == fap && its.chip ) {
         // Has to come before begin, which overwrites `held`.
         lost_.packets += its.held;
         begin( key, its );
      }
}

// What was counted ahead is taken back, since the next first read throws it away. The one packet
// dropped at the end makes sure that this read changes the register and is noticed.
void Drops::begin( Key const & key, Register & its ) {
   if( its.begun )
      countedInc( key, its, -its.held );
   its.begun = false;
   its.held = left( its );
   drop( its, 1 );
}

void Drops::handleGone() {
   for( auto & [ key, its ] : registers_ ) {
      if( !its.chip || !its.chip->goneForGood() )
         continue;
      bool const isThere = its.chip->hardwarePresent();
      if( isThere ? !switch_.isServed( key.first ) : bool( switch_.agent() ) ) {
         U64 const before = std::exchange( its.held, left( its ) ); // a poll under way still counts what it has read
         if( its.begun )
            underWay_[ key ] += before - its.held;
      }
      if( isThere )
         continue;
      // With an agent at work, 50 held of which 20 are left means that 30 stay counted, while the
      // 20 are taken back and lost with the chip.
      if( its.begun )
         countedInc( key, its, -its.held );
      lost_.packets += its.held;
      its.chip = nullptr;
   }
}

void Drops::handlePortMap() {
   if( switch_.agent() ) // else the next one will see them
      takeNewChips();
}

void Drops::takeNewChips() {
   for( auto const & [ fap, chip ] : switch_.chips() ) {
      // An empty reason sorts first, so this finds the chip's first register, or else another
      // chip's, which doesn't match.
      auto const known = registers_.lower_bound( { fap, "" } );
      if( chip->gone() || ( known != registers_.end() && known->second.chip == chip ) )
         continue;
      // A new chip under an old number starts its registers at 0, while sums_ goes on.
      std::erase_if( registers_, [ &fap = fap ]( auto const & its ) { return its.first.first == fap; } );
      for( Row const & row : rows )
         if( row.major == chip->revision().majorRev )
            drop(
               registers_.emplace( Key( fap, row.reason ), Register{ chip, row.name, row.place } ).first->second, 1 );
   }
}

Shown Drops::shown() const {
   Shown all;
   for( auto const & [ key, its ] : registers_ )
      if( sums_.contains( key ) ) // else no poll has met it
         all[ rowOf( key, its ) ] = { its.counted };
   for( auto const & [ key, packets ] : sums_ )
      all[ rowOf( key ) ] = { packets };
   return all;
}

} // namespace Sim
