/*
 * Sends random bursts through the counters of simulated chips, changes what those counters mean,
 * and works out what an agent should tell. A burst is noted in held_ under its chip and counter;
 * settle moves what has left the chip to counted_, for the queue that the agent's maps name at
 * that moment. So it has to run before maps or clears change what a count means. What is still on
 * a chip is added when somebody asks, without moving it. What a killed agent had in hand waits in
 * inHand_ until handleSeen finds how much was lost.
 */
#include "sim/Queues.h"

#include "flexcounters/FlexCounters.h"
#include "kora/CrpsIndex.h"

namespace Sim {

using namespace Hardware::Kora;
using Nelto::IntfId;

namespace {

constexpr U32 trafficClasses = 8;
// Number % 8 is the traffic class and number / 8 the destination class: 13 is class 5, multicast.
constexpr U32 numQueues = 2 * trafficClasses; // of a port, on the way out
constexpr U32 dropPrecedences = 4;

FlexCounters::FeatureId featureOf( bool out ) { return out ? FlexCounters::EgressQueue_ : FlexCounters::IngressVoq_; }

bool isPort( IntfId const & intf ) { return Nelto::EthIntfId::isEthIntfId( intf ); }

} // namespace

Queues::Queues( Switch & itsSwitch, U32 seed )
   : Traffic( itsSwitch, seed ),
     qos_( switch_.entity<Qos::Status>( "qos/status" ) ),
     members_( switch_.entity<Lag::Config>( "lag/config" ) ),
     portChannels_( switch_.entity<Interface::EthLagIntfConfigDir>( "interface/config/eth/lag" ) ),
     status_( switch_.status(), this, { { Status::portMapVersionNumberAttr, &Queues::handleMaps } } ),
     tmMapping_( switch_.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" ), this,
        { { KoraTm::TmMapping::tmMapVersionNumberAttr, &Queues::handleMaps } } ),
     clears_( switch_.entity<CliReqConfig>( "hardware/kora/system/config/clireq" ), this,
        { { CliReqConfig::clearCountersRequestAttr, &Queues::handleClear } } ) {}

std::vector<Vek::String> Queues::columns() const {
   std::vector<Vek::String> names;
   for( char const * const direction : { " in", " out" } )
      for( char const * const unit : { "packets", "bytes", "drops", "drop-bytes" } )
         names.push_back( Vek::String( unit ) + direction );
   return names;
}

std::vector<IntfId> Queues::intfs() const {
   std::vector<IntfId> all;
   for( auto const & [ intf, id ] : status_->systemPhyPortId() )
      if( isPort( intf ) )
         all.push_back( intf );
   return all;
}

bool Queues::sends( IntfId const & intf ) const {
   return !Nelto::SubIntfId::isSubIntfId( intf ) && switch_.hasPort( intf );
}

std::vector<IntfId> Queues::ports() const {
   std::vector<IntfId> all = intfs();
   std::erase_if( all, [ this ]( IntfId const & intf ) { return !sends( intf ); } );
   return all;
}

// ---- Packets ----

Queues::Place Queues::place( KoraTm::PortTmMap const & port, Queue const & queue, U32 dropPrecedence ) const {
   U32 const tc = queue.number % trafficClasses;
   // On the way in the place names no chip or core, so that a record from any of them finds its
   // queue. Base 100 and class 3 give address 206, and 207 for drops.
   if( !queue.out )
      return { false, {}, 0, 2 * ( port.baseVoq + tc ) };
   auto const chip = switch_.chip( port.fapId );
   FapRevMajor const major = ( chip ? chip->revision() : status_->fapRevision( port.fapId ) ).majorRev;
   Place place{ true, port.fapId, port.coreId };
   if( useEgqTm( major ) ) {
      EgressTmCrpsIndex index( major );
      // Counts down from 7: base 64 and transmit queue 2 give pair 69. Beyond that the address has
      // just the low two bits of the class, so classes 2 and 6 share it if they share a transmit
      // queue.
      index.qPairIs( port.baseQPair + 7 - qos_->tcToTxQueue( tc ) );
      index.tcLsbIs( tc & 3 );
      index.destinationClassIs( queue.number / trafficClasses );
      place.address = index;
   } else {
      EgressQueueCrpsIndex index( major );
      index.fapPortIs( port.fapPortId );
      index.tcIs( tc );
      index.dpIs( dropPrecedence );
      index.destinationClassIs( queue.number / trafficClasses );
      place.address = index.entryAddr();
   }
   return place;
}

void Queues::send( U32 bursts, U32 packets ) {
   std::vector<IntfId> const all = intfs();
   auto const chips = switch_.chips();
   while( bursts-- && !all.empty() && !chips.empty() ) {
      IntfId const & intf = all[ below( static_cast<U32>( all.size() ) ) ];
      bool const out = below( 2 ) && sends( intf );
      Place const its = place(
         switch_.port( intf ), { intf, out, below( out ? numQueues : trafficClasses ) }, below( dropPrecedences ) );
      FapId const fap = out ? its.fap : std::next( chips.begin(), below( static_cast<U32>( chips.size() ) ) )->first;
      auto const & chip = chips.at( fap );
      U32 const core = out ? its.core : below( numCoresForFapRevMajor( chip->revision().majorRev ) );
      bool const dropped = !below( 3 );
      Counts const frames = burst( packets );
      auto const counted = switch_.count( featureOf( out ), fap, core, its.address + dropped, frames );
      if( !counted )
         continue;
      // The place follows the ports as they are now. Whose queue it is isn't noted, for count
      // looks that up later.
      Held & held = held_[ chip ][ *counted ];
      held.place = its;
      held.dropped = dropped;
      held.counts += frames;
      sent_ += frames;
   }
}

// ---- What the agent makes of them ----

void Queues::count( Ledger & ledger, Held const & its, Counts const & counts ) const {
   // Counts at a place that no queue has by the agent's maps don't get into the ledger.
   auto const owner = queues_.find( its.place );
   if( owner == queues_.end() || counts == Counts() )
      return;
   auto const add = [ & ]( Queue const & queue ) {
      Counted & all = ledger[ queue ];
      for( Block * const block : { &all.shown, &all.kept, &all.ofPort } ) {
         ( *block )[ 2 * its.dropped ] += counts.packets;
         ( *block )[ 2 * its.dropped + 1 ] += counts.bytes;
      }
   };
   Queue queue = owner->second;
   add( queue );
   // The port-channel has an entry of its own, and so keeps these counts when the port leaves.
   if( auto const member = portChannel_.find( queue.intf ); member != portChannel_.end() ) {
      queue.intf = member->second;
      add( queue );
   }
}

// What the chip no longer has untaken counts as taken: of 1000 packets held with 400 left, 600 go
// to counted_ and 400 stay.
void Queues::settle() {
   for( auto & [ chip, held ] : held_ ) {
      auto const untaken = chip->untaken();
      for( auto & [ at, its ] : held ) {
         auto const left = untaken.find( at );
         Counts const still =
            left == untaken.end() ? Counts() : switch_.onWire( featureOf( its.place.out ), *chip, left->second );
         count( counted_, its, its.counts - still );
         its.counts = still;
      }
      std::erase_if( held, []( auto const & its ) { return its.second.counts == Counts(); } );
   }
}

// Works on a copy: until the agent takes them, a change of maps can still give the counts on the
// chips to another queue.
Queues::Ledger Queues::counted() const {
   Ledger all = counted_;
   for( auto const & [ chip, held ] : held_ )
      for( auto const & [ at, its ] : held )
         count( all, its, its.counts );
   return all;
}

Vek::String Queues::rowOf( Queue const & queue ) {
   return Vek::format( "%s queue %u", queue.intf, queue.number % trafficClasses );
}

Shown Queues::shown() const {
   Shown all;
   for( auto const & [ queue, its ] : counted() ) {
      if( its.shown == Block() )
         continue;
      Numbers & row = all[ rowOf( queue ) ];
      row.resize( 2 * its.shown.size() );
      // Up to three queues add to a row, one in and two out, hence the sum. The way in fills
      // columns 0 to 3, the way out 4 to 7.
      for( U32 column = 0; column != its.shown.size(); ++column )
         row[ queue.out * its.shown.size() + column ] += its.shown[ column ];
   }
   return all;
}

// From a queue on the way in come its drops alone, columns 2 and 3, or what is let through would
// count twice.
std::array<Queues::Block, 16> Queues::ofPort( IntfId const & port ) const {
   std::array<Block, 16> queues{};
   for( auto const & [ queue, its ] : counted() )
      if( queue.intf == port )
         for( U32 column = queue.out ? 0 : 2; column != its.ofPort.size(); ++column )
            queues[ queue.number ][ column ] += its.ofPort[ column ];
   return queues;
}

// Settles first, so that what was taken is cleared, while what is still on the chips shows
// afterwards. A port and its port-channel are cleared separately.
void Queues::handleClear( Vek::String const & what ) {
   settle();
   for( auto & [ queue, its ] : counted_ )
      if( what == "all" || what == queue.intf.stringValue() )
         its.shown = {};
}

// What was taken before the chip went still counts, so just the rest goes to lost_.
void Queues::handleGone() {
   settle();
   std::erase_if( held_, [ this ]( auto const & its ) {
      if( !its.first->goneForGood() )
         return false;
      for( auto const & [ at, held ] : its.second )
         lost_ += held.counts;
      return true;
   } );
}

// Maps may have changed while no agent ran. They come first, as followMaps may empty kept or move
// it, and ofPort has to begin with the outcome.
void Queues::handleStart() {
   followMaps();
   for( auto & [ queue, its ] : counted_ )
      its.ofPort = its.kept;
}

// Adds up over several kills. The owner is found through held_, so this can't wait until settle
// has dropped entries that left the chip.
void Queues::handleKilled() {
   for( auto const & [ chip, held ] : held_ )
      for( auto const & [ at, counts ] : switch_.inHand( *chip ) )
         if( auto const its = held.find( at ); its != held.end() )
            count( inHand_, its->second, switch_.onWire( featureOf( its->second.place.out ), *chip, counts ) );
}

// Takes back what died with an agent. The gap between expected and seen tells how much that was,
// up to what was in hand.
void Queues::handleSeen( Shown const & seen ) {
   settle();
   Ledger const all = std::exchange( inHand_, {} );
   // Say 100 were in hand for the unicast queue and 40 for the multicast one, and the row lacks
   // 40. The first pass skips the 100 and takes the 40 from the multicast queue; the second finds
   // no gap.
   for( bool const wholly :
      { true, false } ) // a row shows two queues: one that misses all that was in hand comes first
      for( auto const & [ queue, inHand ] : all ) {
         // Worked out anew for each queue, since the one before may have narrowed the gap.
         Shown const expected = shown();
         auto const at = [ row = rowOf( queue ), first = queue.out * inHand.shown.size() ](
                            Shown const & its, U32 column ) {
            auto const numbers = its.find( row );
            return numbers == its.end() ? 0 : numbers->second[ first + column ];
         };
         Counted & its = counted_[ queue ];
         for( U32 column = 0; column != inHand.shown.size(); ++column ) {
            U64 const missing = at( expected, column ) - at( seen, column ), most = inHand.shown[ column ];
            if( at( expected, column ) < at( seen, column ) || ( wholly && missing != most ) )
               continue;
            for( Block * const block : { &its.shown, &its.kept, &its.ofPort } )
               ( *block )[ column ] -= std::min( missing, most );
         }
      }
}

// ---- Ports, classes and port-channels ----

void Queues::handleMaps() {
   Busy const busy;
   if( switch_.agent() && status_->portMapValid() && tmMapping_->tmMapValid() ) // else the next one finds out
      followMaps();
}

// Counts taken so far belong to the old owners, so they are settled before queues_ is emptied. The
// old places are set aside to tell which queues stay.
void Queues::followMaps() {
   settle();
   auto const places = std::exchange( places_, {} );
   queues_.clear();
   for( IntfId const & intf : intfs() ) {
      KoraTm::PortTmMap const port = switch_.port( intf );
      F64 const cardTime = switch_.cardTime( intf );
      U32 const numOut = sends( intf ) ? numQueues : 0;
      for( bool const out : { false, true } )
         for( U32 number = 0; number != ( out ? numOut : trafficClasses ); ++number ) {
            Queue const queue{ intf, out, number };
            places_[ queue ] = { cardTime, place( port, queue, 0 ) };
            // The first to claim a place keeps it, and lower classes come first: if 2 and 6 share
            // one, class 2 gets the counts of both.
            for( U32 dropPrecedence = 0; dropPrecedence != dropPrecedences; ++dropPrecedence )
               queues_.try_emplace( place( port, queue, dropPrecedence ), queue ); // or a lower class has it, too
         }
   }
   std::erase_if( counted_, [ this ]( auto const & its ) {
      IntfId const & intf = its.first.intf;
      return isPort( intf ) ? !places_.contains( its.first ) : !portChannels_->intfConfigHas( intf );
   } );
   auto const classes = classes_;
   for( U32 tc = 0; tc != trafficClasses; ++tc )
      classes_[ tc ] = qos_->tcToTxQueue( tc );
   bool classesMoved = false; // which matters where the traffic manager counts, and then to all
   for( auto const & [ fap, chip ] : switch_.chips() )
      classesMoved |= classes != classes_ && useEgqTm( chip->revision().majorRev );
   for( auto & [ queue, its ] : counted_ ) {
      if( !isPort( queue.intf ) )
         continue;
      auto const before = places.find( queue );
      auto const & [ time, place ] = places_[ queue ];
      // The address isn't compared: after swapQueues a queue has another one and goes on. On the
      // way in chip and core never differ, so there the card's time decides.
      bool const stays = before != places.end() && before->second.first == time
         && before->second.second.fap == place.fap && before->second.second.core == place.core;
      if( !stays || ( classesMoved && queue.out ) )
         its.shown = {};
      if( !stays )
         its.kept = {};
      else if( Queue const & owner = queues_[ place ]; owner != queue ) {
         // The owner takes over what was kept: 300 of class 6 and 200 of class 2 make 500 for
         // class 2, and aren't split when the classes part. Adding to a std::map leaves the loop's
         // iterators valid.
         Block const kept = std::exchange( its.kept, {} );
         for( U32 column = 0; column != kept.size(); ++column )
            counted_[ owner ].kept[ column ] += kept[ column ];
      }
   }
   portChannel_.clear();
   for( auto const & [ intf, member ] : members_->phyIntf() )
      if( portChannels_->intfConfigHas( member.lagIntfId ) )
         portChannel_[ intf ] = member.lagIntfId;
}

// ---- Changes ----

void Queues::addSome() { // a port-channel with a port of each card
   for( IntfId const & port : ports() )
      if( port.view().ends_with( "/1" ) )
         members_->phyIntfIs( port, { "Port-Channel7" } );
   portChannels_->intfConfigIs( "Port-Channel7", Vek::make<Interface::EthPhyIntfConfig>() );
   // No watch here covers the tables of port-channels, so whoever changes them has to call this.
   handleMaps();
}

Vek::String Queues::change() {
   auto const all = ports();
   if( all.empty() )
      return "";
   IntfId const port = all[ below( static_cast<U32>( all.size() ) ) ];
   Vek::String const portChannel = Vek::format( "Port-Channel%u", 7 + below( 2 ) );
   // Two cases of eight clear and four change a port-channel. An empty text says that nothing was
   // changed.
   switch( below( 8 ) ) {
   case 0:
   case 1: {
      Vek::String const what = std::array{ Vek::String( "all" ), port.stringValue(), portChannel }[ below( 3 ) ];
      clear( what );
      return "queue clear " + what;
   }
   case 2:
      return changeClasses();
   case 3:
      return swapQueues( port );
   default:
      return changePortChannel( portChannel, port );
   }
}

// Two change their queues, or one joins the queue of another that the chips can't tell from it, or leaves it.
Vek::String Queues::changeClasses() {
   auto const queueIs = [ this ]( U32 tc, Qos::TxQueueId queue ) {
      switch_.live( [ & ] { qos_->tcToTxQueueIs( tc, queue ); } );
   };
   U32 const tc = std::array{ 0, 1, 6 }[ below( 3 ) ]; // marks of congestion count by the queues of others
   // Has the same low two bits: 0 goes with 4, and 6 with 2. A class that already shares goes back
   // to the transmit queue of its own number.
   U32 const alike = tc ^ 4;
   auto const queue = qos_->tcToTxQueue( tc );
   bool const shares = tc != 1 && below( 2 );
   if( !shares ) {
      queueIs( tc, qos_->tcToTxQueue( tc + 1 ) );
      queueIs( tc + 1, queue );
   } else if( queue == qos_->tcToTxQueue( alike ) )
      queueIs( tc, tc );
   else
      queueIs( tc, qos_->tcToTxQueue( alike ) );
   if( switch_.agent() ) // at once, also while others are at work on the maps
      followMaps();
   return Vek::format(
      shares ? "class %u joins or leaves the queue of %u" : "swap classes %u and %u", tc, shares ? alike : tc + 1 );
}

// With another port of its core.
Vek::String Queues::swapQueues( IntfId const & intf ) {
   KoraTm::PortTmMap one = switch_.port( intf );
   for( IntfId const & other : ports() ) {
      KoraTm::PortTmMap two = switch_.port( other );
      if( other == intf || two.fapId != one.fapId || two.coreId != one.coreId )
         continue;
      std::swap( one.baseVoq, two.baseVoq );
      std::swap( one.baseQPair, two.baseQPair );
      // Keeps handleMaps from following a map that is half swapped.
      tmMapping_->tmMapValidIs( false );
      for( KoraTm::PortTmMap const & port : { one, two } ) {
         tmMapping_->portTmMapIs( status_->systemPhyPortId( port.intfId ), port );
         for( U32 tc = 0; tc != trafficClasses; ++tc )
            tmMapping_->voqMapIs( port.baseVoq + tc, { port.intfId, static_cast<U8>( tc ), true } );
      }
      tmMapping_->tmMapValidIs( true );
      // Comes after the map is valid again, as handleMaps is called for the version and would
      // otherwise ignore it.
      tmMapping_->tmMapVersionNumberInc( 1 );
      return Vek::format( "swap queues of %s and %s", intf, other );
   }
   return "";
}

// Makes a missing port-channel; deletes an existing one in one of four cases; else the port leaves
// or joins it. Deleting leaves members_ as it is, so the members count for it again once it is
// made anew.
Vek::String Queues::changePortChannel( IntfId const & portChannel, IntfId const & port ) {
   Vek::String event;
   if( !portChannels_->intfConfigHas( portChannel ) ) {
      portChannels_->intfConfigIs( portChannel, Vek::make<Interface::EthPhyIntfConfig>() );
      event = "+";
   } else if( !below( 4 ) ) {
      portChannels_->intfConfigDel( portChannel );
      event = "-";
   } else if( members_->phyIntf( port ).lagIntfId == portChannel ) {
      members_->phyIntfDel( port );
      event = port.stringValue() + " leaves ";
   } else {
      members_->phyIntfIs( port, { portChannel } );
      event = port.stringValue() + " joins ";
   }
   handleMaps();
   return event + portChannel.stringValue();
}

} // namespace Sim
