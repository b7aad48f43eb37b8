#pragma once
// How far the queue counters have come with the ports, cards and traffic classes that they know.

#include "features/Qos.h"
#include "fru/Fru.h"
#include "kora/Ids.h"

namespace KoraCounters {

using Hardware::Kora::Counters::TrafficClass;
using Hardware::Kora::Counters::TxQTcLsb;

// The traffic classes' queues, worked out from configuration and hardware. Not valid while it is being rebuilt.
struct TrafficClassMapping : Vek::Entity {
   VEK_ATTR( bool, mappingValid );
   VEK_ATTR( U32, mappingVersionNumber ); // raised by each rebuild
   VEK_COLL( TrafficClass, Qos::Cos, tcToCos );
   VEK_HASH( TrafficClass, Qos::TxQueueId, tcToTxQueue ); // looked up for every counter record
   VEK_HASH( TxQTcLsb, TrafficClass, txQTcLsbToTc );
   VEK_COLL( TrafficClass, bool, isAmbiguousTc ); // shares queue and low bits with another class
};

namespace VoqCounters {

struct Config : Vek::Entity {
   VEK_ATTR( F64, pollPeriod ); // seconds; 0 or infinite: no polls
};

// What was handled, by the generation time of card or port. It survives a restart of the agent, which then does only
// what is left; the two version numbers are therefore written last.
struct Status : Vek::Entity {
   VEK_ATTR( Vek::String, agentSocketName, "KoraCounters" );
   VEK_COLL( Fru::SlotId, F64, slotInfoCardGenIdTime );
   VEK_COLL( Fru::SlotId, F64, slotHandledGenIdTime );
   VEK_COLL( Nelto::IntfId, F64, subIntfHandledGenIdTime );
   VEK_COLL( Nelto::IntfId, F64, ingressIntfHandledGenIdTime ); // absent is not 0
   VEK_COLL( Nelto::IntfId, F64, egressIntfHandledGenIdTime );  // absent is not 0
   VEK_ATTR( U32, lastHandledPortMapVersionNumber );
   VEK_ATTR( U32, trafficClassMappingVersionNumberHandled );
   VEK_COLL( TrafficClass, Qos::TxQueueId, tcToTxQueue );
};

} // namespace VoqCounters

} // namespace KoraCounters
