#pragma once
// What all code for queue counters asks of the chassis in the same way.

#include "kora/CrpsCounters.h"
#include "koracounters/VoqCounters.h"

namespace KoraCounters {

// 0 for a FAP that is not there. The id after the last FAP stands for all of them, and has the cores of the largest.
U32 numCoresForFap( Vek::Ptr<Hardware::Kora::Status const> const & status, Hardware::Kora::FapId fapId );

bool isNonSubIntfPortChannelIntfId( Nelto::IntfId const & intfId );

// Egress queues are counted on their way out on some majors (Egq) and by the traffic manager on others (EgqTm). A
// chassis may hold both.
bool chassisSupportsEgqQueueCounters( Vek::Ptr<Hardware::Kora::Status const> const & status );
bool chassisSupportsEgqTmQueueCounters( Vek::Ptr<Hardware::Kora::Status const> const & status );

// The major whose layout egress entries of ports follow that exist on every FAP. Only for a chassis that counts so.
Hardware::Kora::FapRevMajor fapRevMajorForEgressCounters( Vek::Ptr<Hardware::Kora::Status const> const & status );
Hardware::Kora::FapRevMajor fapRevMajorForEgressTmCounters( Vek::Ptr<Hardware::Kora::Status const> const & status );

// Where this chassis counts ingress VOQs or egress queues, and how many counts a FAP needs room for.
std::vector<Hardware::Kora::CrpsCounters::CrpsSourceInfo> crpsSourceInfoForFeature(
   Vek::Ptr<Hardware::Kora::Status const> const & status, FlexCounters::FeatureId featureId );
U32 maxTableEntriesForFeatureId(
   Vek::Ptr<Hardware::Kora::Status const> const & status, FlexCounters::FeatureId featureId );

// Whether a slot has a newer card than the one handled last, or none. Some who handle cards keep its time in
// slotHandledGenIdTime and look at a new port map only; the queue-counter reactor has slotInfoCardGenIdTime.
bool shouldHandleCardRemoval( Vek::Ptr<Hardware::Kora::Status const> const & status,
   Vek::Ptr<VoqCounters::Status const> const & handled, Hardware::Kora::SlotInfo const & slot );
bool shouldHandleCardRemoval(
   Vek::Ptr<VoqCounters::Status const> const & handled, Hardware::Kora::SlotInfo const & slot );

// Whether the source's counts reach us by DMA. All its features agree on that.
bool allocUsesFifoDmaToSupe( Hardware::Kora::CrpsSourceAllocationInfoPtr const & allocInfo );

} // namespace KoraCounters
