#pragma once
// Base of the features whose counts a polling machine publishes: they add up in tables of their own, and the machine
// asks for them every few seconds. feature/FlexCounterControlSm.h tells how to add one.

#include "feature/CountTable.h"
#include "feature/FlexCounterControlSm.h"
#include "feature/KnownIntfs.h"
#include "uxo/CounterPoller.h"

namespace KoraCounters {

// What an interface has counted, as it is published. The table is by object, an interface or its VLAN, and direction.
template<class Key, class Counts, class Object>
Interface::IntfStatistics intfStatistics( CountTable<Key, Counts> const & table, Object const & object ) {
   using Interface::IntfStatistics;
   auto const in = table.counter( { object, false } );
   auto const out = table.counter( { object, true } );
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

   void handleInitialized( std::vector<FeatureId> const & features, std::vector<FeatureId> const & others = {} ) {
      FlexCounterControlSm::handleInitialized( features, others );
      updateHwEnabled(); // an earlier agent may have left it otherwise
   }

   virtual Vek::Ptr<Poller> pollerFactory() = 0;
   virtual void handlePollerMade() {}
   virtual void handlePollerGone() {}

   // Tells others what is counted now, by isEnabled().
   virtual void updateHwEnabled() {}

   // Whether the tables are there after that feature got or lost its counter engines.
   virtual bool isNeeded( FeatureId ) const { return enabledFeatures(); }

   void doEnableOrDisableFeature( FeatureId feature ) override {
      VEK_TRACE( featureTrace(), 1, "doEnableOrDisableFeature featureId: ", feature );
      updateHwEnabled();
      counterMemoryInitializedIs( isNeeded( feature ) );
      poll();
   }

   void poll() {
      if( poller_ )
         poller_->handleObjects();
   }

   // Who takes an object's counts out of a table polls before, so that none is lost, and after,
   // so that the next ones are known to begin at 0.
   template<class Key>
   void pollObject( Key const & object ) {
      if( poller_ )
         poller_->handleObject( object );
   }

   template<class Key>
   void forgetObject( Key const & object ) { // if it is there all the same, it is another one
      if( poller_ )
         poller_->forgetObject( object );
   }

   // For the poller: what an interface shows of directions that aren't counted now.
   static U32 uncounted( bool ingressCounted, bool egressCounted ) {
      using Interface::IntfStatistics;
      constexpr U32 in = 1 << IntfStatistics::inUcastPkts | 1 << IntfStatistics::inOctets;
      constexpr U32 out = 1 << IntfStatistics::outUcastPkts | 1 << IntfStatistics::outOctets;
      return ( ingressCounted ? 0 : in ) | ( egressCounted ? 0 : out );
   }

   U32 numIntfs() const { // that the switch can have
      return this->template entity<Interface::Hardware::Capability const>( "interface/hardware/capability" )
         ->numIntfs();
   }

 private:
   void setupCounterMemory() final {
      VEK_TRACE( featureTrace(), 2, "setupCounterMemory" );
      VEK_TRACE( featureTrace(), 2, "startCounterPolling" );
      poller_ = pollerFactory();
      handlePollerMade();
   }

   void cleanupCounterMemory() final {
      VEK_TRACE( featureTrace(), 2, "doEnableOrDisableFeature stopping polling SM" );
      poller_->end();
      poller_ = nullptr;
      VEK_TRACE( featureTrace(), 2, "cleanupCounterMemory" );
      handlePollerGone();
   }

   Vek::Ptr<Poller> poller_; // polls as long as it lives
};

// Of interfaces. Each comes with its status, and is published as long as it is known.
template<class Poller>
class PolledIntfsSm : public PolledFeatureSm<Poller> {
 protected:
   using Polled = typename Poller::Polled;

   PolledIntfsSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Trace const & trace,
      Vek::Ptr<KnownIntfs const> const & knownIntfs )
      : PolledFeatureSm<Poller>( status, common, trace ),
        knownIntfs_( knownIntfs, this, { { KnownIntfs::intfAttr, &PolledIntfsSm::handleIntf } } ) {}

   virtual std::optional<Polled> intfStats( Nelto::IntfId const & intfId ) const = 0;
   virtual void handleIntfGone( Nelto::IntfId const & ) {}

   bool isKnown( Nelto::IntfId const & intfId ) const { return knownIntfs_->intfHas( intfId ); }

   Vek::Ptr<Poller> makePoller( Uxo::IntfPaths const & paths, U32 size ) {
      return Vek::make<Poller>(
         this->commonSmInfo()->entityManager(), paths, size,
         [ this ]( Nelto::IntfId const & intfId ) { return intfStats( intfId ); },
         [ this ]( Nelto::IntfId const & intfId ) { return isKnown( intfId ); } );
   }

 private:
   void handleIntf( Nelto::IntfId const & intfId ) {
      if( isKnown( intfId ) )
         return;
      handleIntfGone( intfId );
      this->forgetObject( intfId );
   }

   Vek::Watch<KnownIntfs const> const knownIntfs_;
};

} // namespace KoraCounters
