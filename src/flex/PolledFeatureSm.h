#pragma once
// Base of the features whose counts a polling machine publishes: they add up in tables of their own, and the machine
// asks for them every few seconds. engine/FlexCounterControlSm.h tells how to add one.

#include "engine/FlexCounterControlSm.h"
#include "uxo/CounterPoller.h"

namespace KoraCounters {

// An interface's counts, as they are published.
inline Interface::IntfStatistics intfStatistics(
   FlexCounters::PacketsAndOctets const & in, FlexCounters::PacketsAndOctets const & out ) {
   using Interface::IntfStatistics;
   IntfStatistics statistics;
   statistics.counter[ IntfStatistics::inUcastPkts ] = in.packets;
   statistics.counter[ IntfStatistics::inOctets ] = in.octets;
   statistics.counter[ IntfStatistics::outUcastPkts ] = out.packets;
   statistics.counter[ IntfStatistics::outOctets ] = out.octets;
   return statistics;
}

template<class Poller>
class PolledFeatureSm : public FlexCounterControlSm {
 protected:
   using FlexCounterControlSm::FlexCounterControlSm;

   void handleInitialized() {
      FlexCounterControlSm::handleInitialized();
      updateHwEnabled(); // an earlier agent may have left it otherwise
   }

   virtual Vek::Ptr<Poller> pollerFactory() = 0;

   // Tells others what is counted now, by isEnabled().
   virtual void updateHwEnabled() {}

   // Whether the tables are there after that feature got or lost its counter engines.
   virtual bool isNeeded( FeatureId ) const { return anyEnabled(); }

   void doEnableOrDisableFeature( FeatureId feature ) override {
      VEK_TRACE( featureTrace(), 1, "doEnableOrDisableFeature featureId: ", feature );
      updateHwEnabled();
      counterMemoryInitializedIs( isNeeded( feature ) );
      if( poller_ )
         poller_->handleObjects();
   }

   Vek::Ptr<Poller> const & poller() const { return poller_; } // null while nothing is published

 private:
   void setupCounterMemory() final {
      VEK_TRACE( featureTrace(), 2, "setupCounterMemory" );
      poller_ = pollerFactory();
   }

   void cleanupCounterMemory() final {
      VEK_TRACE( featureTrace(), 2, "doEnableOrDisableFeature stopping polling SM" );
      poller_->end();
      poller_ = nullptr;
      VEK_TRACE( featureTrace(), 2, "cleanupCounterMemory" );
   }

   Vek::Ptr<Poller> poller_; // polls as long as it lives
};

} // namespace KoraCounters
