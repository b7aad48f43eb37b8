#pragma once
// The switch's interfaces as their agents publish them, one directory a kind, and the writers' announcements of
// the interfaces whose counters they publish.

#include "interface/Rates.h"
#include "nelto/IntfId.h"
#include "vek/Entity.h"

namespace Interface {

struct IntfStatus : Vek::Entity {}; // its presence says it all

using EthPhyIntfStatus = IntfStatus;

struct SubIntfStatus : IntfStatus {
   VEK_ATTR( U32, mode ); // 4 marks an L2 sub-interface
};

struct EthPhyIntfConfig : Vek::Entity {
   VEK_ATTR( LoadInterval, loadInterval );
};

template<class Status>
struct IntfStatusDir : Vek::Entity {
   VEK_COLL( Nelto::IntfId, Vek::Ptr<Status>, intfStatus );
};

struct AllEthPhyIntfStatusDir : IntfStatusDir<EthPhyIntfStatus> {};
struct EthIntfStatusDir : IntfStatusDir<IntfStatus> {};
struct SubIntfStatusDir : IntfStatusDir<SubIntfStatus> {};
struct VlanIntfStatusDir : IntfStatusDir<IntfStatus> {};
struct TunnelIntfStatusDir : IntfStatusDir<IntfStatus> {};

struct IntfConfigDir : Vek::Entity {
   VEK_COLL( Nelto::IntfId, Vek::Ptr<EthPhyIntfConfig>, intfConfig );
};

struct AllEthPhyIntfConfigDir : IntfConfigDir {}; // an interface without entry is not published
struct SubIntfConfigDir : IntfConfigDir {};
struct VlanIntfConfigDir : IntfConfigDir {};
struct TunnelIntfConfigDir : IntfConfigDir {};
struct EthLagIntfConfigDir : IntfConfigDir {}; // the configured port-channels

struct SubIntfPwStatus : Vek::Entity {
   VEK_SET( Nelto::IntfId, subIntf ); // pseudowire sub-interfaces
};

struct GlobalIntfConfig : Vek::Entity {
   VEK_ATTR( LoadInterval, loadInterval );
};

namespace Hardware {

struct Capability : Vek::Entity {
   VEK_ATTR( U32, numIntfs );
};

} // namespace Hardware

struct EthIntfCounterWriterStatus : Vek::Entity { // its name names the writer's table
   VEK_COLL( Nelto::IntfId, bool, intf );
};

struct AclDropConfig : Vek::Entity {
   VEK_COLL( Nelto::IntfId, bool, intf ); // false stays when an interface goes
   VEK_ATTR( Vek::String, writerMountName );
};

namespace QueueCounter {

struct WriterConfig : Vek::Entity {
   VEK_COLL( Nelto::IntfId, bool, intf );
   VEK_ATTR( Vek::String, writerMountName ); // part of the path of the writer's table
   VEK_ATTR( U32, numUnicastQueues );
   VEK_ATTR( U32, numMulticastQueues );
};

} // namespace QueueCounter

} // namespace Interface
