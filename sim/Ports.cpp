/*
 * Plays the packet, byte, error and discard registers of ports, and foretells what an agent shows
 * of them. send() raises a register and the port's expected count together. When the agent reads a
 * register, handleRead() books the amount as taken, and handleFetchCount() settles it as published
 * and works out the rates. Whatever is lost on the way, with a port, a chip or an agent that ends
 * too early, is taken off the expected count again. begin() and lose() keep the table from
 * register address to port in step with the port map.
 */
#include "sim/Ports.h"

#include "hardware/ChipRules.h"
#include "koracounters/Serdes.h"
#include "sim/Queues.h"

namespace Sim {

using namespace Hardware;
using namespace Hardware::Kora;
using Nelto::IntfId;

namespace {

// A column is the sum over its table, and send() draws from the same tables. framesIn and
// framesOut share one index there, so they need equal lengths.
constexpr U32 framesIn[] = { 0x6d, 0x57, 0x51 }; // unicast and the two other kinds
constexpr U32 framesOut[] = { 0x90, 0x82, 0x7c };
constexpr U32 badFramesIn[] = { 0x54, 0x50, 0x56, 0x5a, 0x53, 0x6c };
constexpr U32 badFramesOut[] = { 0x7f, 0x80, 0x85 };
constexpr U32 octetsIn = 0x52;
constexpr U32 octetsOut = 0x7d;
constexpr U32 usualLoadInterval = 300;
constexpr F64 patience = 300;   // with a register that can't be read
constexpr F64 pollsOfAPort = 5; // two of them

} // namespace

Ports::Ports( Switch & itsSwitch, U32 seed )
   : Traffic( itsSwitch, seed ),
     status_( switch_.status(), this, { { Status::portMapVersionNumberAttr, &Ports::handlePortMap, true } } ),
     polls_( switch_.entity<Hardware::Kora::Counters::Status>( "hardware/kora/counter/intf/status" ), this,
        { { Hardware::Kora::Counters::Status::pollCountAttr, &Ports::handlePollCount },
           { Hardware::Kora::Counters::Status::fetchCountAttr, &Ports::handleFetchCount } } ) {}

// The order has to be that of shown(). Rates and outgoing discards have no registers of their own:
// they are worked out there.
std::vector<Vek::String> Ports::columns() const {
   return { "packets in", "bytes in", "packets/s in", "bits/s in", "errors in", "discards in", "packets out",
      "bytes out", "packets/s out", "bits/s out", "errors out", "discards out" };
}

// ---- Registers ----

std::vector<U32> Ports::registersOf( Port const & port, Column column ) {
   switch( column ) {
   case packetsIn:
      return { std::begin( framesIn ), std::end( framesIn ) };
   case bytesIn:
      return { octetsIn };
   case errorsIn:
      return { std::begin( badFramesIn ), std::end( badFramesIn ) };
   // Which registers count discards depends on the chip's generation, and the comparisons rely on
   // the order of the enumerators. Where there are none, the list is empty and the column stays at
   // 0.
   case discardsIn: {
      FapRevMajor const major = port.chip->revision().majorRev;
      if( major <= majorAradPlus_ )
         return { nbiNumThrownBurstsRxPort_ };
      if( major <= majorQumranAx_ )
         return { nbiIndiscardPort_, nbiIndiscardPriorityPort_ };
      if( KoraCounters::isBlackhawkSerdes( major, port.number ) )
         return { cduIndiscardPort_ };
      return {};
   }
   case packetsOut:
      return { std::begin( framesOut ), std::end( framesOut ) };
   case bytesOut:
      return { octetsOut };
   case errorsOut:
      return { std::begin( badFramesOut ), std::end( badFramesOut ) };
   case numColumns:
      break;
   }
   return {};
}

// Both forms name the port, but in another position: last for registers below firstPortMib_, first
// for the others.
Chip::Place Ports::place( Port const & port, U32 counter ) {
   InterfaceRegister const its( counter );
   return counter < firstPortMib_ ? Chip::place( its, 0, 0, port.number ) : Chip::place( its, port.number );
}

// Called for each register that a chip reports as read; addresses that belong to no port are
// passed over. The first read of an untouched register is only where the agent begins: after 500
// packets it takes 500 off the expected count. If the next read brings 40, they are booked as
// taken and stay in the count.
void Ports::handleRead( Chip const * chip, Chip::Place const & place, U64 count ) {
   auto const & its = registers_[ chip ];
   auto const reg = its.find( place.address );
   if( reg == its.end() )
      return;
   Port & port = ports_.at( reg->second.intf );
   Rate & rate = port.rates[ reg->second.counter ];
   rate.read = true;
   if( rate.untouched )
      port.counted[ reg->second.column ] -= count;
   else {
      port.taken[ reg->second.column ] += count;
      rate.taken = count;
   }
}

// ---- What the agent does with them ----

void Ports::handlePublished( Port & port, IntfId const & intf ) {
   F64 const now = polls_->timestampLastPoll(); // when they were read
   // Not one register could be read. The time of the first such poll is kept: if that was at 1000,
   // the rates drop to 0 at the first poll after 1300. Counts and marks stay as they are.
   if( !port.any( &Rate::read ) ) {
      port.missed = port.missed ? port.missed : now;
      if( now - port.missed > patience )
         for( auto & [ counter, its ] : port.rates )
            its.rate = 0;
      return;
   }
   port.missed = 0;
   // Until the port has begun and been published once, a poll only sets the starting times, and no
   // rate is worked out from it.
   bool const all = !port.begun || !port.published; // begin with this poll
   // Kept apart because a killed agent has not told of them yet: handleKilled() takes them off
   // again.
   if( port.begun )                                 // the first read tells nothing, nor what was counted before it
      port.discards = port.taken[ discardsIn ];
   for( auto & [ counter, its ] : port.rates ) {
      F64 const elapsed = now - its.since;
      if( all && elapsed > patience )
         its.rate = 0;
      // The rate moves towards the latest one by 1 - e^(-elapsed / interval). 3000 packets in 10 s
      // are 300/s; with an interval of 300 s the weight is about 0.033, so a rate of 0 rises to
      // about 9.8. Two polls with the same time would divide by zero, and are left out.
      if( !all && its.read && !its.untouched && elapsed > 0 ) // to the last digit as the agent does it
         its.rate +=
            ( static_cast<F64>( its.taken ) / elapsed - its.rate ) * -std::expm1( -elapsed / port.loadInterval );
      // A register that was not read keeps its old time, so its next amount is spread over the
      // whole gap. If it stays behind for too long, its rate ends; published is still the time of
      // the poll before, as it is set only after this loop.
      if( all || its.read )
         its.since = now;
      else if( port.published - its.since > patience )
         its.rate = 0;
      its.untouched &= !its.read;
      its.taken = its.read = false;
   }
   if( port.begun )
      port.published = now;
   port.taken = {};
   port.begun = true;
   // Does what begin() put off while the poll was under way. Otherwise the agent now knows the
   // port number on this chip, which begin() asks for later.
   if( port.next )
      begin( port, intf );
   else
      known_[ port.chip ].insert( port.number );
}

F64 Ports::rate( Port const & port, Column column ) {
   F64 sum = 0;
   for( U32 const counter : registersOf( port, column ) )
      sum += port.rates.at( counter ).rate;
   return sum;
}

// The interval is taken over once per poll, so a change counts from the next one on. A setting of
// 0 means the usual 300 s; without a config the last interval stays.
void Ports::handlePollCount() {
   for( auto & [ intf, port ] : ports_ )
      if( auto const config = configs_->intfConfig( intf ) )
         port.loadInterval = config->loadInterval().seconds ? config->loadInterval().seconds : usualLoadInterval;
}

void Ports::handleFetchCount() {
   for( auto & [ intf, port ] : ports_ )
      handlePublished( port, intf );
}

// The exchange leaves 0 behind, so that the same discards can't be taken off twice.
void Ports::handleKilled() { // an agent that ends in order tells of them
   for( auto & [ intf, port ] : ports_ )
      port.counted[ discardsIn ] -= std::exchange( port.discards, 0 );
}

void Ports::handleStart() {
   for( auto & [ intf, port ] : ports_ ) {
      // What the last agent had read but not published went with it.
      for( U32 column = 0; column != numColumns; ++column )
         port.counted[ column ] -= port.taken[ column ];
      port.discards = 0;
      port.missed = 0;
      port.taken = {};
      // Has to be asked before the rates are replaced below, as that also resets their marks.
      bool const begins = port.next || port.any( &Rate::untouched );
      // Else begin() would believe that a poll is still under way, and put itself off.
      for( auto & [ counter, its ] : port.rates )
         its.read = false;
      for( Column const column : { packetsIn, bytesIn, packetsOut, bytesOut } ) { // the next agent knows only sums
         F64 sum = rate( port, column );
         // The first register gets the whole sum and the others 0: rates of 5, 3 and 2 become 10,
         // 0 and 0. Each then goes on from the last published time.
         for( U32 const counter : registersOf( port, column ) )
            port.rates[ counter ] = { std::exchange( sum, 0 ), port.published };
      }
      if( begins )
         begin( port, intf );
   }
}

// ---- Ports come, go and move ----

bool Ports::isQuiet( Port const & port ) { return left( port ) == Row() && port.chip->untaken().empty(); }

// What the chip still holds for the port, unread. A register gives its low word first: the words 5
// and 1 make 4294967301. One without words adds nothing.
Ports::Row Ports::left( Port const & port ) {
   Row left{};
   for( U32 column = 0; column != numColumns; ++column )
      for( U32 const counter : registersOf( port, static_cast<Column>( column ) ) )
         if( std::vector<U32> const words = port.chip->words( place( port, counter ) ); !words.empty() )
            left[ column ] += static_cast<U64>( words[ 1 ] ) << 32 | words[ 0 ];
   return left;
}

// Must run while chip and number are still the old ones, since the addresses come from them. With
// its addresses erased, later reads there are no longer booked to this port.
void Ports::lose( Port & port ) {
   Row const lost = left( port );
   for( U32 column = 0; column != numColumns; ++column ) {
      port.counted[ column ] -= lost[ column ];
      for( U32 const counter : registersOf( port, static_cast<Column>( column ) ) )
         registers_[ port.chip.get() ].erase( place( port, counter ).address );
   }
   lost_ += { lost[ packetsIn ] + lost[ packetsOut ], lost[ bytesIn ] + lost[ bytesOut ] };
}

void Ports::handleGone() {
   for( auto it = ports_.begin(); it != ports_.end(); ) {
      // The iterator has moved on already, so the entry can be erased.
      auto const its = it++;
      auto & [ intf, port ] = *its;
      if( !port.chip->goneForGood() )
         continue;
      lose( port );
      // The agent's knowledge of the chip ends here, so a port that begins again below counts as
      // unknown.
      known_.erase( port.chip );
      if( port.chip->hardwarePresent() )
         begin( port, intf );
      else
         ports_.erase( its );
   }
}

void Ports::handlePortMap() {
   Busy const busy;
   Status const & status = *switch_.status();
   auto const isGone = [ this ]( auto const & its ) { return !switch_.hasPort( its.first ); };
   // All losses are booked before the erasure, which takes away the chip and number that they
   // need.
   for( auto & its : ports_ )
      if( isGone( its ) )
         lose( its.second );
   std::erase_if( ports_, isGone );
   for( auto const & [ intf, id ] : status.systemPhyPortId() ) {
      auto const chip = switch_.chip( status.portMap( id ).fapId );
      if( id.isLocal() || isSubIntf( switch_.status(), id ) || !chip )
         continue;
      Port & port = ports_[ intf ];
      F64 const genTime = switch_.port( intf ).genTime;
      // An unchanged time means the same port in the same place, and its counts go on. Any other
      // time makes it begin again, even under the same name.
      if( genTime == port.genTime )
         continue;
      U32 const number = static_cast<U32>( status.nifPortId( intf ) );
      if( port.chip )
         lose( port );
      port.chip = chip;
      port.number = number;
      port.genTime = genTime;
      begin( port, intf );
      // A chip has one handler for all its ports; setting it again for the next port changes
      // nothing. It holds a plain pointer, so it doesn't keep its own chip alive.
      chip->readHandler = [ this, its = chip.get() ](
                             Chip::Place const & at, U64 count ) { handleRead( its, at, count ); };
   }
}

void Ports::begin( Port & port, Nelto::IntfId const & intf ) {
   if( port.any( &Rate::read ) ) { // the poll under way tells of the port as it was
      port.next = true;
      return;
   }
   port.next = false;
   // On chips before Jericho2, a port number that the agent hasn't read yet counts from its first
   // packet. In all other cases the first read only gives the starting point, and the registers
   // are marked untouched for it.
   port.begun = port.chip->revision().majorRev < majorJericho2_ && !known_[ port.chip ].contains( port.number );
   for( auto & [ counter, its ] : port.rates )
      its.untouched = false;
   for( U32 column = 0; column != numColumns; ++column )
      for( U32 const counter : registersOf( port, static_cast<Column>( column ) ) ) {
         U32 const address = place( port, counter ).address;
         registers_[ port.chip.get() ][ address ] = { intf, static_cast<Column>( column ), counter };
         port.rates[ counter ].untouched = !port.begun;
      }
}

// ---- Packets ----

void Ports::count( Port & port, Column column, U32 counter, U64 amount ) {
   port.chip->countInc( place( port, counter ), amount );
   port.counted[ column ] += amount;
}

void Ports::send( U32 bursts, U32 packets ) {
   while( bursts-- && !ports_.empty() ) {
      Port & port = std::next( ports_.begin(), below( static_cast<U32>( ports_.size() ) ) )->second;
      bool const out = below( 2 );
      U32 const kind = below( 3 );
      Counts const frames = burst( packets );
      // A burst for a chip that is gone is used up, but neither counted nor added to what was
      // sent.
      if( port.chip->gone() )
         continue;
      count( port, out ? packetsOut : packetsIn, out ? framesOut[ kind ] : framesIn[ kind ], frames.packets );
      count( port, out ? bytesOut : bytesIn, out ? octetsOut : octetsIn, frames.bytes );
      sent_ += frames;
      // One burst in eight goes on and brings errors too, and if it comes in, discards where the
      // chip has a register for them.
      if( below( 8 ) )
         continue;
      if( out )
         count( port, errorsOut, badFramesOut[ kind ], 1 + below( 9 ) );
      else
         count( port, errorsIn, badFramesIn[ below( std::size( badFramesIn ) ) ], 1 + below( 9 ) );
      std::vector<U32> const discards = registersOf( port, discardsIn );
      if( !discards.empty() )
         count( port, discardsIn, discards[ below( static_cast<U32>( discards.size() ) ) ], 1 + below( 99 ) );
   }
}

// Of six equal chances two refuse reads, and each other change has one. An empty string means that
// nothing was changed.
Vek::String Ports::change() {
   if( ports_.empty() )
      return "";
   auto & [ intf, port ] = *std::next( ports_.begin(), below( static_cast<U32>( ports_.size() ) ) );
   switch( below( 6 ) ) {
   case 0: {
      Vek::String const name = intf.stringValue();
      if( hasSubIntfs( name ) )
         return "";
      switch_.move( name );
      return "move " + name;
   }
   case 5:
      return breakOut( intf.stringValue() );
   case 1: // somebody else writes its settings
      port.chip->wordsIs( Chip::place( MibCounterCtrl::WithStorage( port.chip->revision().chipType() ), port.number ),
         { below( 1 << 16 ) } );
      return "misprogram " + intf.stringValue();
   case 2: {
      // Gives 0, 30, 60 or 90; with 0, handlePollCount() uses the usual interval.
      U32 const seconds = 30 * below( 4 );
      configs_->intfConfig( intf )->loadIntervalIs( { seconds } );
      return Vek::format( "load-interval %u %s", seconds, intf );
   }
   default:
      // The port's other registers are left alone, so handlePublished() can meet a port that is
      // read only in part.
      for( U32 const counter : { framesIn[ 0 ], framesOut[ 0 ], octetsIn } )
         port.chip->errorIs( place( port, counter ), 1 + below( 2 ), 1 ); // no answer, or an error
      return "refuse " + intf.stringValue();
   }
}

bool Ports::hasSubIntfs( Vek::String const & port ) const {
   // The dot keeps Ethernet3/10.5 from being taken for a part of Ethernet3/1.
   for( auto const & [ other, id ] : switch_.status()->systemPhyPortId() )
      if( other.view().starts_with( port + "." ) )
         return true;
   return false;
}

// While nothing comes or goes there: what a chip tells later would be the next port's. Tests of single ports do it in the
// midst of traffic.
Vek::String Ports::breakOut( Vek::String port ) {
   // Two slashes mean a port that is split already: Ethernet3/1/2 is cut to Ethernet3/1, and its
   // parts /1 and /2 are merged.
   bool const split = std::count( port.begin(), port.end(), '/' ) == 2;
   if( split )
      port.resize( port.rfind( '/' ) );
   std::vector<Vek::String> const before = split ? std::vector{ port + "/1", port + "/2" } : std::vector{ port };
   // Gives the agent two polls to empty the registers. Only then is it checked that the ports are
   // still there and hold nothing unread, as either may have changed meanwhile.
   switch_.run( pollsOfAPort );
   for( Vek::String const & its : before )
      if( hasSubIntfs( its ) || !ports_.contains( its ) || !isQuiet( ports_.at( its ) ) )
         return "";
   if( split )
      switch_.merge( port );
   else
      switch_.split( port );
   switch_.run( pollsOfAPort );
   return ( split ? "merge " : "split " ) + port;
}

// By its queues, here and on the chips where the packets came in.
U64 Ports::discardsOut( Nelto::IntfId const & intf ) const {
   U64 packets = 0;
   // Other kinds of traffic are skipped by the cast; without any queues the sum is 0.
   for( Traffic const * const its : switch_.traffic() )
      if( auto const queues = dynamic_cast<Queues const *>( its ) )
         for( Queues::Block const & queue : queues->ofPort( intf ) )
            packets += queue[ 2 ];
   return packets;
}

Shown Ports::shown() const {
   Shown all;
   for( auto const & [ intf, port ] : ports_ ) {
      Row const & its = port.counted;
      // Rounded after the unit is applied: 125.3 bytes/s are 1002.4 bits/s and show as 1002.
      auto const rate = [ &port = port ]( Column column, F64 unit ) {
         return static_cast<U64>( std::llround( unit * Ports::rate( port, column ) ) );
      };
      all[ intf.stringValue() ] = { its[ packetsIn ], its[ bytesIn ], rate( packetsIn, 1 ), rate( bytesIn, 8 ),
         its[ errorsIn ], its[ discardsIn ], its[ packetsOut ], its[ bytesOut ], rate( packetsOut, 1 ),
         rate( bytesOut, 8 ), its[ errorsOut ], discardsOut( intf ) };
   }
   return all;
}

} // namespace Sim
