/*
 * Plays the part of the QoS agent, which says for each port whose congestion marks are counted,
 * and tells where each chip generation keeps those counts. The entries lie in one slice per card,
 * so ports of a card can vanish together. configure() also notes when the port's card came;
 * handleStart() compares that time and begins anew where the card is another one.
 */
#include "sim/Marks.h"

#include "features/Qos.h"
#include "flexcounters/FlexCounters.h"
#include "kora/CrpsCounters.h"

namespace Sim {

using namespace Hardware::Kora;

namespace {
// The index is the column, so the order has to match the column names in the constructor.
constexpr U32 queues[] = { 3, 5 }; // each serves the traffic class of its number
} // namespace

Vek::String CongestionMarks::change() {
   if( below( 2 ) || objects().empty() )
      return toggle();
   Vek::String const port = somePort();
   // Taking a port away and adding it again is tried only while an agent runs; without one it is
   // told anew instead.
   if( below( 2 ) || !switch_.agent() ) {
      tellAnew( port );
      return kind() + " anew " + port;
   }
   remove( port ); // the QoS agent wants no marks counted there, and then it does again
   add( port );
   return kind() + " " + port;
}

Shown CongestionMarks::shown() const {
   Shown all = PortTraffic::shown();
   // The base gives packets and bytes by turns: 7, 900, 0, 0 becomes 7, 0. A port with two zeros
   // isn't shown.
   for( auto & [ port, counts ] : all )
      counts = { counts[ 0 ], counts[ 2 ] }; // nobody counts the bytes
   std::erase_if( all, []( auto const & its ) { return its.second == Numbers( 2 ); } );
   return all;
}

void CongestionMarks::handleStart() {
   PortTraffic::handleStart();
   // Comes after the base has put back ports that were away. One that configure() has just set up
   // already holds the present time, and isn't begun twice.
   for( Vek::String const & port : objects() )
      if( std::exchange( cardTimes_[ port ], switch_.cardTime( port ) ) != switch_.cardTime( port ) )
         beginAnew( port );
}

Vek::Ptr<Vek::Dir> CongestionMarks::slices() const {
   return switch_.entity<Vek::Dir>( Vek::String( Switch::cellPath ) + "/qos/hardware/status/slice" );
}

Vek::String CongestionMarks::sliceOf( Vek::String const & port ) const {
   return "KoraFapNi-" + intfIdToLinecardName( *switch_.status(), port );
}

void CongestionMarks::tellAnew( Vek::String const & port ) { // queue by queue, or with all others of its card
   if( !isAnyEnabled( { FlexCounters::EgressEcn_ } ) )       // it has no counters that could stay
      configure( port, true );
   else if( below( 2 ) ) {
      auto const status = Vek::make<Qos::EcnIntfCounterStatus>();
      status->intfIdIs( port );
      slices()->entity<Qos::SliceHwStatus>( sliceOf( port ) )->ecnIntfCounterHwStatusIs( port, status );
      // The status is in place before its queues are enabled, so an agent can see it with none or
      // one of them.
      for( U32 const queue : queues ) {
         passTime();
         status->counterEnabledIs( queue, true );
      }
   } else {
      slices()->entityIs( sliceOf( port ), Vek::make<Qos::SliceHwStatus>() );
      // Goes through a copy, as the set may change while time passes. The new slice is empty, so
      // every port of the card needs its entry again.
      for( Vek::String const & other : std::set( objects() ) )
         if( sliceOf( other ) == sliceOf( port ) ) {
            passTime();
            configure( other, true );
         }
   }
}

void CongestionMarks::configure( Vek::String const & port, bool there ) {
   auto const slice =
      slices()->createEntity( sliceOf( port ), Vek::type<Qos::SliceHwStatus>() ).cast<Qos::SliceHwStatus>();
   if( !there ) {
      slice->ecnIntfCounterHwStatusDel( port );
      return;
   }
   cardTimes_[ port ] = switch_.cardTime( port );
   auto const status = Vek::make<Qos::EcnIntfCounterStatus>();
   status->intfIdIs( port );
   for( U32 const queue : queues )
      status->counterEnabledIs( queue, true );
   slice->ecnIntfCounterHwStatusIs( port, status );
}

// For port number 9 and queue 3, the first two chips have their base + 600 (9 * 64 + 3 * 8),
// Jericho2 has 777 (3 * 256 + 9) and the later ones have 75 (9 * 8 + 3).
std::optional<U32> CongestionMarks::address( Vek::String const & port, U32 column, FapId fap, U32 core ) const {
   auto const number = numberAt( port, fap, core );
   if( !number )
      return std::nullopt;
   U32 const tc = queues[ column ];
   switch( FapRevMajor const major = switch_.chip( fap )->revision().majorRev ) {
   case majorJericho_:
   case majorJerichoPlus_:
      return CrpsCounters::egressEntryRangeBase( CrpsCounters::ecn_, major ) + ( *number << 6 | tc << 3 );
   case majorJericho2_:
      return tc << 8 | *number;
   case majorJericho2c_:
   case majorJericho2cPlus_:
   case majorQumran2a_:
      return *number << 3 | tc;
   default:
      return std::nullopt;
   }
}

} // namespace Sim
