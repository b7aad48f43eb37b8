#pragma once
// Which queues there are, and where their counts lie in the memory of a FAP, as the port map, the traffic manager and
// the traffic classes have it. The memory of a core begins after that of the one before.

#include "kora/CrpsIndex.h"
#include "koracounters/QueueCounters.h"
#include "queue/IntfSppidCache.h"

#include <optional>

namespace KoraCounters {

constexpr U32 countersPerEntry = 2; // packets and bytes

// Counts of a core, on any FAP.
U32 countersPerCore(
   Vek::Ptr<Hardware::Kora::Status const> const & status, Hardware::Kora::Counters::CrpsSource const & source );

// Each family arranges the addresses of its traffic manager in a way of its own. Memory has one for all.
inline U32 storageAddress( Hardware::Kora::EgressTmCrpsIndex const & index ) {
   return index.qPair() << 4 | index.tcLsb() << 2 | index.destinationClass() << 1 | index.admissionResult();
}

template<class Key>
using QueuePlaces = std::unordered_map<Key, U32>; // the index of its first count

// Those of all ports and of the chips themselves, or of some ports only.
using SomePorts = std::optional<IntfSppidCache::Ports>;
QueuePlaces<IngressVoqKey> ingressQueuePlaces( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping, Vek::Ptr<IntfSppidCache const> const & intfs,
   SomePorts const & ports );

// A traffic class without a queue has no place.
QueuePlaces<EgressQueueKey> egressQueuePlaces( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping, Vek::Ptr<TrafficClassMapping const> const & tcMapping,
   Vek::Ptr<IntfSppidCache const> const & intfs, SomePorts const & ports );

// The queue that goes on with the counts of one that was there. None: it's over with them.
std::optional<IngressVoqKey> heirOf( IngressVoqKey const & key, QueuePlaces<IngressVoqKey> const & places );
std::optional<EgressQueueKey> heirOf( EgressQueueKey key, QueuePlaces<EgressQueueKey> const & places );

// Whether the traffic manager counts it, on FAPs that do so.
inline bool isEgressTmEntry( EgressQueueKey const & key ) { return key.dpBitmap == 0x0f; }

} // namespace KoraCounters
