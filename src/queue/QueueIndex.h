#pragma once
// Where the counter engine's memory (CounterEngineAccessor.h) holds the queues of an interface. An index counts 64-bit
// words from the start of a core's block.

#include "queue/CounterQueueUtil.h"

#include "koratm/TmMapping.h"

namespace KoraCounters {

// On the way in, on every FAP. None: the interface has no queue for the class.
std::optional<U32> getIngressIndex( Vek::Ptr<Hardware::Kora::Status const> const & status,
   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping, Nelto::IntfId const & intfId, U32 tc );

enum EgressIndexType : U32 {
   egressQueueIndex_ = 0, // as FAPs count that do so on their way out
   egressPortOnly_ = 1,   // no index
   egressTmIndex_ = 2,    // as the traffic manager counts
};

struct EgressIndex {
   Hardware::Kora::FapId fapId;        // myFap() for a local port
   Hardware::Kora::LocalCoreId coreId; // all() for a local port
   U32 fapPortId = 0;
   U32 numQPairs = 0;
   U32 index = 0;

   VEK_VALUE( EgressIndex, fapId, coreId, fapPortId, numQPairs, index );
};

// On the way out. TrafficClass::all: the port's first queue. None: the interface has no port, or the class no queue.
std::optional<EgressIndex> getEgressIndex( Vek::Ptr<Hardware::Kora::Status const> const & status,
   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping, Nelto::IntfId const & intfId, TrafficClass tc,
   EgressIndexType type, Vek::Ptr<TrafficClassMapping const> const & tcMapping = nullptr );

} // namespace KoraCounters
