#pragma once
// Quality of service: how traffic classes map to queues and priorities, and the ECN counters of queues.

#include "nelto/IntfId.h"
#include "vek/Entity.h"
#include "vek/Value.h"

namespace Qos {

VEK_ID( Cos, U8, 0, 7, 8, "Cos::value < Cos::min or > Cos::null not allowed" ); // null: no class

VEK_ID(
   TrafficClass, U8, 0, 15, 16, "TrafficClass::value < TrafficClass::min or > TrafficClass::invalid not allowed" );

VEK_ID( TxQueueId, U8, 0, 15, 16, "TxQueueId::value < TxQueueId::min or > TxQueueId::invalid not allowed" );

struct TrafficClassMap : Vek::Entity {
   VEK_COLL( TrafficClass, Cos, tcToCos );
   VEK_COLL( TrafficClass, TxQueueId, tcToTxQueue );
};

struct Status : TrafficClassMap {};   // as configured
struct HwStatus : TrafficClassMap {}; // decides where the configuration says nothing

struct ChipCounter : Vek::Entity {
   VEK_ATTR( U64, ecnCount );
};

struct SliceHwCounter : Vek::Entity {
   VEK_MADE( Vek::String, ChipCounter, perChipCount ); // by FAP name
   VEK_ATTR( Vek::Seconds, counterUpdateTime );        // last count or removal in the slice
};

struct HwCounter : Vek::Entity {
   VEK_MADE( Vek::String, SliceHwCounter, sliceHwCounter ); // by linecard
};

struct EcnIntfCounterStatus : Vek::Entity {
   VEK_ATTR( Nelto::IntfId, intfId );
   VEK_COLL( TxQueueId, bool, counterEnabled );
};

struct SliceHwStatus : Vek::Entity {
   VEK_COLL( Nelto::IntfId, Vek::Ptr<EcnIntfCounterStatus>, ecnIntfCounterHwStatus );
};

struct EcnCounterKey {
   Nelto::IntfId intfId;
   TxQueueId txQueueId;

   VEK_VALUE( EcnCounterKey, intfId, txQueueId );
};

} // namespace Qos
