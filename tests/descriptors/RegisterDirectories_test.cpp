#include "agent/AgentFactory.h"
#include "agent/CounterAgent.h"
#include "sim/Switch.h"

#include <gtest/gtest.h>

using Hardware::Kora::FapRevision;

TEST( RegisterDirectories, HoldTheMajorsThatArePresentAndSizeTheCommandRings ) {
   Sim::Switch sw;
   sw.card( 3, Sim::Jericho2B0 ).ports( 8 );
   auto const & agent = dynamic_cast<KoraCounters::Agent &>( *sw.start( KoraCounters::agentFactory ) );
   ASSERT_EQ( agent.debugDescriptor()->descs(), 2u );
   ASSERT_EQ( agent.intfCounterRegDir()->fapRegInfos(), 2u );
   auto const interfaces = agent.intfCounterRegDir()->fapRegInfo( FapRevision::fapRevJericho2B1() );
   ASSERT_TRUE( interfaces );

   // In words: the reads of all debug registers of a Jericho2 B1, and of 48 interfaces on each of its cores.
   EXPECT_EQ( agent.dmaSizePerCop(), 4 * ( 42928 + 2 * 48 * interfaces->maxTotalDescWidthPerIntf( 8, 2 ) ) );
}
