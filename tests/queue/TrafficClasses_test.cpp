/*
 * Checks that a traffic class leads to a queue pair of its port and that the pair, with the low
 * two bits of the class, leads back to it. Each test fills the configured maps, those of the
 * hardware or both, and TrafficClassMappingSm merges them into one mapping that the lookup
 * functions read. The mapping outlives the state machine, so stopping and starting the latter
 * plays a restart of the agent.
 */
#include "queue/CounterQueueUtil.h"
#include "queue/TrafficClassMappingSm.h"

#include <gtest/gtest.h>

using namespace KoraCounters;

namespace {

struct TrafficClasses : testing::Test {
   void queuesAre( std::array<U32, 8> const & queues ) {
      for( U32 tc = 0; tc != 8; ++tc )
         status->tcToTxQueueIs( tc, queues[ tc ] );
   }

   void start() {
      // Without this the new state machine would be built while the old one still reacts to the
      // same maps.
      sm = nullptr;
      sm = Vek::make<TrafficClassMappingSm>( mapping, status, hwStatus );
   }

   Vek::Ptr<Qos::Status> const status = Vek::make<Qos::Status>();
   Vek::Ptr<Qos::HwStatus> const hwStatus = Vek::make<Qos::HwStatus>();
   Vek::Ptr<TrafficClassMapping> const mapping = Vek::make<TrafficClassMapping>();
   Vek::Ptr<TrafficClassMappingSm> sm;
};

// What a chip tells of a packet leads back to its class, or to the lowest of those that look the same.
TEST_F( TrafficClasses, areFoundAgainByTheirQueueAndLowBits ) {
   std::array<U32, 8> const mappings[] = { { 0, 1, 2, 3, 4, 5, 6, 7 }, { 7, 6, 5, 4, 3, 2, 1, 0 },
      { 0, 0, 0, 0, 0, 0, 0, 0 }, { 1, 1, 2, 2, 1, 3, 2, 4 } };
   start();
   for( auto const & queues : mappings ) {
      queuesAre( queues );
      for( U32 const pairs : { 1, 2, 8 } )
         for( U32 tc = 0; tc != 8; ++tc ) {
            // Only classes that are 4 apart have the same low bits. In the last mapping classes 0
            // and 4 are both on queue 1, so with eight pairs both give offset 6 and low bits 0,
            // and the way back ends at class 0.
            U32 const partner = tc ^ 4;
            bool const ambiguous = pairs == 1 || ( pairs == 8 && queues[ tc ] == queues[ partner ] );
            EXPECT_EQ( isAmbiguousTc( tc, pairs, mapping ), ambiguous ) << pairs << " " << tc;
            auto const offset = queueOffsetFromTc( pairs, tc, mapping );
            ASSERT_TRUE( offset );
            EXPECT_EQ( tcFromQueueOffsetAndTcLsb( pairs, *offset, tc & 3, mapping ), ambiguous ? tc & 3 : tc );
         }
   }
   // The last mapping is still in force: class 3 is on queue 2, and 7 - 2 = 5.
   EXPECT_EQ( queueOffsetFromTc( 8, 3, mapping ), 5u ) << "the last pair serves the lowest queue";
   EXPECT_EQ( tcFromQueueOffsetAndTcLsb( 8, 0, 0, mapping ), TrafficClass::all ) << "no class uses queue 7";
   EXPECT_EQ( tcFromQueueOffsetAndTcLsb( 1, 3, 0, mapping ), TrafficClass::all ) << "the port has no such pair";
}

TEST_F( TrafficClasses, withoutAQueueHaveNoCounters ) {
   start();
   EXPECT_FALSE( mapping->mappingValid() );
   EXPECT_EQ( mapping->mappingVersionNumber(), 0u );
   queuesAre( { 0, 1, 2, 3, 4, 5, 6, 16 } );
   EXPECT_EQ( queueOffsetFromTc( 8, 6, mapping ), 1u );
   EXPECT_FALSE( queueOffsetFromTc( 8, 7, mapping ) );
   // Neither 9 nor 15 is one of the eight queues, so it doesn't matter which source decides.
   hwStatus->tcToTxQueueIs( 7, 9 );
   status->tcToTxQueueIs( 7, 15 );
   EXPECT_FALSE( queueOffsetFromTc( 8, 7, mapping ) ) << "a port has eight";
}

// Nothing is configured, and the hardware tells its own only after the agent has started, or not yet to the next one.
TEST_F( TrafficClasses, mayBeToldLate ) {
   start();
   for( U32 tc = 0; tc != 8; ++tc ) {
      hwStatus->tcToCosIs( tc, 7 - tc );
      hwStatus->tcToTxQueueIs( tc, tc );
   }
   // The first round ends by deleting all that the hardware told and starting again. The second
   // must find the same values, kept by the mapping alone.
   for( bool const told : { true, false } ) {
      EXPECT_TRUE( mapping->mappingValid() );
      for( U32 tc = 0; tc != 8; ++tc ) {
         EXPECT_EQ( mapping->tcToCos( tc ), 7 - tc );
         EXPECT_EQ( queueOffsetFromTc( 8, tc, mapping ), 7 - tc );
      }
      if( told )
         for( U32 tc = 0; tc != 8; ++tc ) {
            hwStatus->tcToCosDel( tc );
            hwStatus->tcToTxQueueDel( tc );
         }
      start();
   }
}

TEST_F( TrafficClasses, areValidAgainAlsoWithoutQueues ) {
   status->tcToCosIs( 3, 5 );
   start();
   mapping->mappingValidIs( false ); // killed in the last step of a rebuild
   start();
   EXPECT_TRUE( mapping->mappingValid() );
}

TEST_F( TrafficClasses, followQosAndSurviveTheAgent ) {
   for( U32 tc = 0; tc != 8; ++tc )
      hwStatus->tcToCosIs( tc, tc );
   status->tcToCosIs( 3, 5 );
   queuesAre( { 0, 1, 2, 3, 4, 5, 6, 7 } );
   start();
   EXPECT_TRUE( mapping->mappingValid() );
   EXPECT_EQ( mapping->tcToCos( 3 ), 5 );
   EXPECT_EQ( mapping->tcToCos( 4 ), 4 ) << "the hardware decides where nothing is configured";

   U32 const version = mapping->mappingVersionNumber();
   start();
   // Class 12 is outside 0 to 7 and must not count as a change.
   status->tcToTxQueueIs( 12, 1 );
   EXPECT_EQ( mapping->mappingVersionNumber(), version ) << "nothing has changed";
   status->tcToTxQueueIs( 1, 5 );
   EXPECT_EQ( mapping->mappingVersionNumber(), version + 1 );
   hwStatus->tcToTxQueueIs( 1, 2 );
   // With the configuration gone, the hardware's values come through: cos 3 for class 3 and queue
   // 2 for class 1.
   status->tcToCosDelAll();
   status->tcToTxQueueDelAll();
   EXPECT_EQ( mapping->tcToCos( 3 ), 3 ) << "nothing is configured any more";
   EXPECT_EQ( mapping->tcToTxQueue( 1 ), 2 );

   sm = nullptr;
   mapping->mappingValidIs( false ); // killed in the last step of a rebuild
   start();
   EXPECT_TRUE( mapping->mappingValid() );
   EXPECT_GT( mapping->mappingVersionNumber(), version + 3 );
}

} // namespace
