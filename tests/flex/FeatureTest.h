/*
 * Gives each test the state objects that a counter machine is constructed from, and short calls
 * that change them as the rest of the system would. The constructor ties the state database, the
 * chip status and the clear request into `common`; a test then names chips and features and makes
 * its machine from `status` and `common`.
 */
#pragma once
// A feature's machine by itself, with the state database and the shared tables. What counter engines there are, the
// test says.

#include "agent/AgentTypes.h"
#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>

namespace KoraCounters {

struct FeatureTest : testing::Test {
   FeatureTest() {
      Vek::System::timeIs( 1 );
      common->entityManagerIs( entities );
      common->koraStatusIs( koraStatus );
      common->clearCountersRequestIs( clearRequest );
   }

   // Replaces the whole allocation under one fixed key, so a feature that is not listed is
   // switched off, and an empty list switches off all of them.
   void countedIs( std::initializer_list<FlexCounters::FeatureId> features ) {
      Hardware::Kora::SourceAndFapType const key{ { Hardware::Kora::Counters::ingressFlex_, 0 } };
      auto const allocation = Vek::make<Hardware::Kora::CrpsSourceAllocationInfo>( key );
      for( FlexCounters::FeatureId const feature : features )
         allocation->featureIdIs( feature );
      status->sourceAllocationInfoIs( allocation );
   }

   void chipIs( Hardware::Kora::FapId fap, Hardware::Kora::FapRevision revision ) {
      koraStatus->fapRevisionIs( fap, revision );
      koraStatus->fapTypeIs( fap, Hardware::Kora::fapRevToFapType( revision ) );
      koraStatus->supportedFapRevMajorIs( revision.majorRev, Hardware::Kora::fapRevToFapType( revision ) );
      // Chip numbers begin at 0, so chip 1 makes this 2. It never shrinks, whatever order the
      // chips come in.
      koraStatus->maxFapsInSystemIs( std::max<U32>( koraStatus->maxFapsInSystem(), fap + 1 ) );
      koraStatus->maxNumCoresPerFapIs( 2 );
   }

   void clear( char const * what ) { // as the command line asks
      clearRequest->requestIs( what );
      clearRequest->requestIs( "" );
   }

   template<class T>
   Vek::Ptr<T> table( char const * path ) const { // as another agent writes it
      return mountTable<T>( entities, path, VekPlinx::writer );
   }

   // Declared first, so it is there before the other members and outlives them.
   SharedRoot root;
   Vek::Ptr<Keldo::EntityManager> const entities = Vek::make<Keldo::EntityManager>();
   Vek::Ptr<Hardware::Kora::Status> const koraStatus = Vek::make<Hardware::Kora::Status>();
   Vek::Ptr<ClearCountersRequest> const clearRequest = Vek::make<ClearCountersRequest>();
   Vek::Ptr<FlexCounterCommonSmInfo> const common = Vek::make<FlexCounterCommonSmInfo>();
   Vek::Ptr<Hardware::Kora::CounterEngineStatus> const status = Vek::make<Hardware::Kora::CounterEngineStatus>();
};

} // namespace KoraCounters
