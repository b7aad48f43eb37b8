// How other programs read what the agent publishes: with these two headers, and types that aren't the agent's.

#include "plinx/Catalogue.h"

#include "features/Sampling.h"
#include "flexcounters/CounterPublisher.h"
#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>

namespace {

// No table in the folder at all is an error, while one table missing among others reads as empty.
TEST( Catalogue, tellsWhoLooksInAFolderWithoutTables ) {
   SharedRoot const root;
   Catalogue::TableReader ports( Catalogue::ports );
   Catalogue::PairReader vlans( Catalogue::vlans );
   EXPECT_THROW( ports.lookup( "Ethernet1" ), Ilvon::Exception );
   EXPECT_THROW( vlans.for_each( []( auto const &... ) {} ), Ilvon::Exception );
   Plinx::Map<U32, U32> another;
   another.writerIs( "some/other", 0 );
   EXPECT_FALSE( ports.lookup( "Ethernet1" ) );
   EXPECT_NO_THROW( vlans.for_each( []( auto const &... ) {} ) );
   // A map of U32 to U32 under the ports' file name has another layout; the reader throws instead
   // of taking its bytes for its own.
   another.writerIs( Catalogue::ports.file(), 0 );
   EXPECT_THROW( ports.lookup( "Ethernet1" ), Ilvon::Exception );
}

// The writer's key has a hash of its own, which readers don't know.
TEST( Catalogue, findsKeysWithGaps ) {
   SharedRoot const root;
   Uxo::FlexCounter::CounterPublisher<FlowTracking::IpFlowKey> flows( "flow" );
   flows.setupCounterMemory();
   FlowTracking::IpFlowKey key{ Nelto::IpGenAddr::parse( "10.0.0.1" ), Nelto::IpGenAddr::parse( "10.0.0.2" ), 80, 0,
      6 };
   constexpr std::uint16_t all = 40;
   // Each port gets its own number of packets, so counts that end up at the wrong key show.
   for( key.dstPort = 1; key.dstPort <= all; ++key.dstPort )
      flows.updateCounterEntry( key, { key.dstPort, 0 } );
   key.dstPort = 7;
   flows.deleteCounterEntry( key );
   key.dstPort = 9;
   // Port 9 has 9 packets before it is cleared. What readers subtract must leave just the 100 that
   // come afterwards.
   flows.clearCounterEntry( key );
   flows.updateCounterEntry( key, { 100, 0 } );

   Catalogue::PairReader reader( Catalogue::EntryPair<Catalogue::Flow>{ "flow/current", "flow/snapshot" } );
   std::map<std::uint16_t, std::uint64_t> shown, expected;
   Catalogue::Flow flow;
   reader.for_each( [ & ]( Catalogue::Flow const & its, auto const & now, auto const & then ) {
      shown[ its.destinationPort ] = now.counts.packets - then.counts.packets;
      // Keeps one flow that the reader itself gave out, so that the second lookup below needs only
      // another port: 7, the one deleted.
      flow = its;
   } );
   for( std::uint16_t port = 1; port <= all; ++port )
      expected[ port ] = port == 9 ? 100 : port;
   expected.erase( 7 );
   EXPECT_EQ( shown, expected );
   EXPECT_TRUE( reader.lookup( flow ) );
   flow.destinationPort = 7;
   EXPECT_FALSE( reader.lookup( flow ) );
}

} // namespace
