#pragma once
// What other agents say of ports: port-channel members, MACsec protection, priority flow control, pseudowires.

#include "nelto/IntfId.h"
#include "vek/Entity.h"
#include "vek/Value.h"

namespace Lag {

struct EthPhyIntfLagConfig {
   Nelto::IntfId lagIntfId; // the port-channel; empty: not a member

   VEK_VALUE( EthPhyIntfLagConfig, lagIntfId );
};

struct Config : Vek::Entity {
   VEK_HASH( Nelto::IntfId, EthPhyIntfLagConfig, phyIntf ); // looked up for every counter record
};

} // namespace Lag

namespace Macsec {

struct Status : Vek::Entity {
   VEK_SET( Nelto::IntfId, intf ); // protected interfaces
};

} // namespace Macsec

namespace Pfc {

struct PortConfig : Vek::Entity {
   VEK_ATTR( bool, enabled );
   VEK_ATTR( U8, priorities ); // bit c for class of service c
};

struct WatchdogRecoveryConfig {
   F64 recoveryTimeout = 0;     // seconds without pause frames before a stuck class is released
   bool forcedRecovery = false; // release at the next poll

   VEK_VALUE( WatchdogRecoveryConfig, recoveryTimeout, forcedRecovery );
};

struct Config : Vek::Entity {
   VEK_COLL( Vek::String, Vek::Ptr<PortConfig>, portConfig ); // by interface name
   VEK_ATTR( F64, watchdogPollPeriod );                       // seconds; 0: no watchdog
   VEK_ATTR( F64, watchdogTimeout );
   VEK_ATTR( WatchdogRecoveryConfig, recoveryConfig );
};

} // namespace Pfc

namespace YaloExt {

struct ServiceIntfTypeWinner : Vek::Entity {
   VEK_COLL( Nelto::IntfId, U32, serviceType ); // 1 marks a pseudowire sub-interface
};

} // namespace YaloExt
