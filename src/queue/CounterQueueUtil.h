#pragma once
// What all code for queue counters asks of the chassis in the same way.

#include "kora/CrpsCounters.h"
#include "koracounters/VoqCounters.h"

#include <optional>

namespace KoraCounters {

constexpr Hardware::Kora::Counters::CrpsSource ingressVoqSource{ Hardware::Kora::Counters::ingressVoq_, 1 };
constexpr Hardware::Kora::Counters::CrpsSource egressQueueSource{ Hardware::Kora::Counters::egressQueue_, 0 };
constexpr Hardware::Kora::Counters::CrpsSource egressTmSource{ Hardware::Kora::Counters::egressTm_, 0 };

using Hardware::Kora::CrpsCounters;

constexpr U32 trafficClasses = CrpsCounters::trafficClasses();

// 0 for a FAP that is not there. The id after the last FAP stands for all of them, and has the cores of the largest.
U32 numCoresForFap( Vek::Ptr<Hardware::Kora::Status const> const & status, Hardware::Kora::FapId fapId );

bool isNonSubIntfPortChannelIntfId( Nelto::IntfId const & intfId );

// Egress queues are counted on their way out on some majors (Egq) and by the traffic manager on others (EgqTm). A
// chassis may hold both.
bool chassisSupportsEgqQueueCounters( Vek::Ptr<Hardware::Kora::Status const> const & status );
bool chassisSupportsEgqTmQueueCounters( Vek::Ptr<Hardware::Kora::Status const> const & status );

// The major whose layout egress entries of ports follow that exist on every FAP. `majorUnknown_` where no chip counts
// so: then there is no such entry.
Hardware::Kora::FapRevMajor fapRevMajorForEgressCounters( Vek::Ptr<Hardware::Kora::Status const> const & status );
Hardware::Kora::FapRevMajor fapRevMajorForEgressTmCounters( Vek::Ptr<Hardware::Kora::Status const> const & status );

// Where this chassis counts ingress VOQs or egress queues, and how many counts a FAP needs room for.
std::vector<CrpsCounters::CrpsSourceInfo> crpsSourceInfoForFeature(
   Vek::Ptr<Hardware::Kora::Status const> const & status, FlexCounters::FeatureId featureId );
U32 maxTableEntriesForFeatureId(
   Vek::Ptr<Hardware::Kora::Status const> const & status, FlexCounters::FeatureId featureId );

// Whether a slot, or a port's, has a newer card than the one handled last, or none. The port map's number says nothing of
// that: who maps ports may begin anew while no agent runs, and come to the same one. Everybody who handles cards keeps a time
// of his own.
bool isAnotherCard( F64 genIdTime, F64 handledGenIdTime );
bool shouldHandleCardRemoval( Hardware::Kora::SlotInfo const & slot, F64 handledGenIdTime );

// Whether the source's counts reach us by DMA. All its features agree on that.
bool allocUsesFifoDmaToSupe( Hardware::Kora::CrpsSourceAllocationInfoPtr const & allocInfo );

// ---- Traffic classes ----

// As configured; where the configuration says nothing, as the hardware has it. Null, or invalid, where neither does.
Qos::Cos qosCosFromTc(
   Vek::Ptr<Qos::Status const> const & status, Vek::Ptr<Qos::HwStatus const> const & hwStatus, TrafficClass tc );
Qos::TxQueueId qosTxQueueFromTc(
   Vek::Ptr<Qos::Status const> const & status, Vek::Ptr<Qos::HwStatus const> const & hwStatus, TrafficClass tc );

// A port has 1, 2 or 8 queue pairs for its eight traffic classes, and the last pair serves the lowest classes. A chip
// tells of a packet's class only its pair and two low bits. So a class that shares both with another is ambiguous.
bool isAmbiguousTc( TrafficClass tc, U32 numQPairs, Vek::Ptr<TrafficClassMapping const> const & mapping );

// Which pair of a port serves the class; none where it has no queue.
std::optional<U32> queueOffsetFromTc(
   U32 numQPairs, TrafficClass tc, Vek::Ptr<TrafficClassMapping const> const & mapping );

// And back: the lowest of ambiguous classes, TrafficClass::all where no class is counted like that.
TrafficClass tcFromQueueOffsetAndTcLsb(
   U32 numQPairs, U32 queueOffset, U32 tcLsb, Vek::Ptr<TrafficClassMapping const> const & mapping );

// The classes that a counter of the class counts, a bit for each.
constexpr U8 tcBitmap( TrafficClass tc, bool ambiguous ) {
   return static_cast<U8>( 1 << tc | ambiguous << ( tc ^ 4 ) );
}

} // namespace KoraCounters
