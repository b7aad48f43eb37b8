/*
 * Checks the helpers that look up facts about a chassis, from a Status filled by hand with the
 * revisions it supports, and the rule by which a card counts as handled. No switch or agent is
 * needed, as the helpers take what they need as arguments.
 */
#include "queue/CounterQueueUtil.h"

#include "flexcounters/FlexCounters.h"

#include <gtest/gtest.h>

#include <limits>

using namespace Hardware::Kora;
using namespace KoraCounters;
using Sources = std::vector<Counters::CrpsSource>;

namespace {

Vek::Ptr<Status> chassisWith( std::initializer_list<FapRevMajor> majors ) {
   auto const status = Vek::make<Status>( "kora" );
   for( FapRevMajor const major : majors )
      status->supportedFapRevMajorIs( major, fapRevToFapType( { major } ) );
   return status;
}

} // namespace

TEST( CounterQueueUtil, knowsWhereAChassisCountsItsEgressQueues ) {
   // Two revisions that share a source give it once, and a chassis of both kinds gives both
   // sources.
   struct {
      std::initializer_list<FapRevMajor> majors;
      Sources sources;
   } const cases[] = {
      { { majorAradPlus_ }, { { 2, 0 } } },
      { { majorJericho_, majorJericho2_ }, { { 3, 0 } } },
      { { majorArad_, majorJericho2_ }, { { 2, 0 }, { 3, 0 } } },
   };
   for( auto const & [ majors, sources ] : cases ) {
      auto const chassis = chassisWith( majors );
      Sources its;
      U32 largest = 0;
      for( auto const & info : crpsSourceInfoForFeature( chassis, FlexCounters::EgressQueue_ ) ) {
         its.push_back( info.crpsSource );
         // With two sources the table is sized by the greater memory, not by their sum.
         largest = std::max( largest, CrpsCounters::maxCountersMemSize( chassis, info.crpsSource ) );
      }
      EXPECT_EQ( its, sources );
      EXPECT_EQ( maxTableEntriesForFeatureId( chassis, FlexCounters::EgressQueue_ ), largest / 8 );
   }
   auto const mixed =
      chassisWith( { majorArad_, majorAradPlus_, majorJericho2_, majorJericho2c_, majorJericho2cPlus_ } );
   EXPECT_EQ( fapRevMajorForEgressCounters( mixed ), majorArad_ );
   EXPECT_EQ( fapRevMajorForEgressTmCounters( mixed ), majorJericho2c_ ) << "the first with the most entries";
   EXPECT_EQ( fapRevMajorForEgressCounters( chassisWith( { majorJericho2_ } ) ), majorUnknown_ );
   EXPECT_EQ( fapRevMajorForEgressTmCounters( chassisWith( { majorArad_ } ) ), majorUnknown_ );
}

TEST( CounterQueueUtil, theSumOfAllFapsHasTheMostCores ) {
   auto const chassis = chassisWith( { majorJericho2_ } );
   chassis->maxFapsInSystemIs( 4 );
   chassis->maxNumCoresPerFapIs( 2 );
   chassis->fapNumCoresIs( 3, 1 );
   EXPECT_EQ( numCoresForFap( chassis, 3 ), 1u );
   EXPECT_EQ( numCoresForFap( chassis, 2 ), 0u );
   // FAPs 0 to 3 exist, so 4 is the sum, which gets the limit of 2. FAP 2 has told no cores and
   // gets 0.
   EXPECT_EQ( numCoresForFap( chassis, 4 ), 2u );
}

TEST( CounterQueueUtil, aCardIsHandledOnce ) {
   constexpr F64 out = std::numeric_limits<F64>::infinity();
   // A card is handled if its time is neither 0 nor the one handled, and either later than that or
   // following an empty slot: 7 after infinity counts, 5 after 7 doesn't.
   struct {
      F64 handled;
      F64 card;
      bool handle;
   } const cases[] = { { 0, 0, false }, { 0, 5, true }, { 5, 5, false }, { 5, out, true }, { out, out, false },
      { out, 7, true }, { out, 0, false }, { 7, 5, false } };
   for( auto const & [ handled, card, handle ] : cases ) {
      SlotInfo slot;
      slot.cardGenIdTime = card;
      EXPECT_EQ( shouldHandleCardRemoval( slot, handled ), handle ) << handled << " " << card;
   }
}
