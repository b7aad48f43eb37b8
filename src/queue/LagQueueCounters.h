#pragma once
// The queue counters of port-channels: sums of what the queues of their members have counted while they were members.
// Each configured port-channel has an entry for every traffic class, on the way out also by destination and for classes
// that can't be told apart.

#include "features/Ports.h"
#include "interface/Interfaces.h"
#include "queue/IntfQueueCountersAccessor.h"
#include "queue/LagQueueTable.h"

namespace KoraCounters {

class LagQueueCounters {
 public:
   // Goes on with the counts of all port-channels that are still configured.
   LagQueueCounters( Vek::Ptr<QueueCountersTables> const & tables, Vek::Ptr<Lag::Config const> const & lagConfig,
      Vek::Ptr<Interface::EthLagIntfConfigDir const> const & lags, bool chassisSupportsEgqTm );

   void handleLag( Nelto::IntfId const & lagIntfId ); // was configured, or no longer is
   void clear( Vek::String const & name );            // "all", or a port-channel

   bool isMember( Nelto::IntfId const & phyIntfId ) const {
      return lagConfig_->phyIntf( phyIntfId ).lagIntfId != Nelto::IntfId();
   }

   // What the queues of a member have counted of late.
   void updateCounters( Nelto::IntfId const & phyIntfId, IntfQueueStats const & queues, bool egress,
      std::function<bool( TrafficClass )> const & isAmbiguousTc );

 private:
   template<class F>
   void forEachIngressKey( Nelto::IntfId const & lagIntfId, F const & f ) const;
   template<class F>
   void forEachEgressKey( Nelto::IntfId const & lagIntfId, F const & f ) const;

   Vek::Ptr<QueueCountersTables> const tables_; // keeps the maps
   Vek::Ptr<Lag::Config const> const lagConfig_;
   Vek::Ptr<Interface::EthLagIntfConfigDir const> const lags_;
   bool const chassisSupportsEgqTm_;
   IngressLagQueues const ingress_;
   EgressLagQueues const egress_;
};

} // namespace KoraCounters
