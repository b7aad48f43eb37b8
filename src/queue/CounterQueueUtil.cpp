/*
 * Answers questions about the chassis from the status passed in, and keeps no state of its own.
 * One group goes through the supported majors to find which sources count egress queues, whose
 * layout to follow and how much room is needed; another decides whether a slot has changed its
 * card. The last turns traffic classes into queue pairs and back, and those two directions have to
 * be changed together.
 */
#include "queue/CounterQueueUtil.h"

#include "flexcounters/FlexCounters.h"
#include "vek/Trace.h"

#include <algorithm>
#include <cmath>

namespace KoraCounters {

using Hardware::Kora::CrpsSourceAllocationInfoPtr;
using Hardware::Kora::FapId;
using Hardware::Kora::FapRevMajor;
using Hardware::Kora::majorUnknown_;
using Hardware::Kora::SlotInfo;
using Hardware::Kora::Status;
using Hardware::Kora::useEgqTm;

namespace {

Vek::Trace trace( "CounterQueueUtil" );

// Looks at the majors that the chassis supports, not at the chips plugged in, so the answer
// doesn't change when a card comes or goes.
bool someMajorHas( Vek::Ptr<Status const> const & status, bool egqTm ) {
   for( auto const & [ major, fapType ] : status->supportedFapRevMajor() )
      if( useEgqTm( major ) == egqTm )
         return true;
   return false;
}

} // namespace

U32 numCoresForFap( Vek::Ptr<Status const> const & status, FapId fapId ) {
   return fapId == status->maxFapsInSystem() ? status->maxNumCoresPerFap() : status->fapNumCores( fapId );
}

bool isNonSubIntfPortChannelIntfId( Nelto::IntfId const & intfId ) {
   return Nelto::PortChannelIntfId::isPortChannelIntfId( intfId ) && !Nelto::SubIntfId::isSubIntfId( intfId );
}

bool chassisSupportsEgqQueueCounters( Vek::Ptr<Status const> const & status ) {
   return someMajorHas( status, false );
}

bool chassisSupportsEgqTmQueueCounters( Vek::Ptr<Status const> const & status ) {
   return someMajorHas( status, true );
}

FapRevMajor fapRevMajorForEgressCounters( Vek::Ptr<Status const> const & status ) {
   FapRevMajor chosen = majorUnknown_;
   for( auto const & [ major, fapType ] : status->supportedFapRevMajor() ) {
      if( useEgqTm( major ) )
         continue;
      // The first one will do, because the check below makes sure that the others have groups of
      // the same size. A major of another size stops here, before entries are laid out wrongly.
      if( chosen == majorUnknown_ )
         chosen = major;
      VEK_ASSERT( CrpsCounters::egressEntryGroupSize( major ) == CrpsCounters::egressEntryGroupSize( chosen ) );
   }
   return chosen;
}

FapRevMajor fapRevMajorForEgressTmCounters( Vek::Ptr<Status const> const & status ) {
   using Entries = CrpsCounters::EgressTmQueueCounters;
   // Here the majors may differ in size, and the one with the most entries wins, so that its
   // layout has room for the others. Of 1024 and 4096 it is the one with 4096; among equals the
   // first stays.
   FapRevMajor chosen = majorUnknown_;
   for( auto const & [ major, fapType ] : status->supportedFapRevMajor() )
      if( useEgqTm( major )
         && ( chosen == majorUnknown_ || Entries::numEntries( major ) > Entries::numEntries( chosen ) ) )
         chosen = major;
   return chosen;
}

std::vector<CrpsCounters::CrpsSourceInfo> crpsSourceInfoForFeature(
   Vek::Ptr<Status const> const & status, FlexCounters::FeatureId featureId ) {
   std::vector<CrpsCounters::CrpsSourceInfo> sources;
   auto const add = [ & ]( Hardware::Kora::Counters::CrpsSource const & source ) {
      sources.push_back( { Hardware::Kora::validateSource( source ), CrpsCounters::packetsAndBytes_ } );
   };
   switch( featureId ) {
   case FlexCounters::IngressVoq_:
      add( ingressVoqSource );
      break;
   case FlexCounters::EgressQueue_:
      // Two separate questions: a chassis that holds both kinds of chip gets both sources.
      if( chassisSupportsEgqQueueCounters( status ) )
         add( egressQueueSource );
      if( chassisSupportsEgqTmQueueCounters( status ) )
         add( egressTmSource );
      break;
   default:
      VEK_FATAL( "Unhandled featureId ", featureId );
   }
   return sources;
}

U32 maxTableEntriesForFeatureId( Vek::Ptr<Status const> const & status, FlexCounters::FeatureId featureId ) {
   U32 entriesToAlloc = 0;
   // The largest source decides, not their sum: sources of 16384 and 49152 bytes need 2048 and
   // 6144 counts, so the result is 6144. Without a source the result stays 0 and the check below
   // fails.
   for( auto const & info : crpsSourceInfoForFeature( status, featureId ) )
      entriesToAlloc =
         std::max<U32>( entriesToAlloc, CrpsCounters::maxCountersMemSize( status, info.crpsSource ) / sizeof( U64 ) );
   VEK_ASSERT( entriesToAlloc > 0, "maxTableEntriesForFeatureId invalid num of ", featureId, " alloc entries ", 0 );
   return entriesToAlloc;
}

// A slot without a card has an infinite time; so has one whose card's going was handled. 0: nobody has told yet.
bool isAnotherCard( F64 genIdTime, F64 handledGenIdTime ) {
   // Handled 100 and the card goes: infinite is greater, so it is handled and infinite is
   // recorded. Infinite again: nothing new. A card of 250 then isn't greater, and needs the second
   // half to be seen. That half leaves out 0, which would otherwise pass for a card.
   return genIdTime > handledGenIdTime || ( genIdTime && std::isinf( handledGenIdTime ) && !std::isinf( genIdTime ) );
}

bool shouldHandleCardRemoval( SlotInfo const & slot, F64 handledGenIdTime ) {
   VEK_TRACE( trace, 8, "shouldHandleCardRemoval", " slotId: ", slot.slotId );
   return isAnotherCard( slot.cardGenIdTime, handledGenIdTime );
}

bool allocUsesFifoDmaToSupe( CrpsSourceAllocationInfoPtr const & allocInfo ) {
   VEK_ASSERT( allocInfo );
   // The first feature is read below, so there has to be one.
   VEK_ASSERT( !allocInfo->featureId().empty() );
   bool const first = CrpsCounters::useFifoDmaToSupe( *allocInfo->featureId().begin() );
   for( FlexCounters::FeatureId const feature : allocInfo->featureId() ) {
      bool const its = CrpsCounters::useFifoDmaToSupe( feature );
      VEK_ASSERT( its == first, " featureId has value: ", +its, " but another feature had ", +first );
   }
   return first;
}

// ---- Traffic classes ----

Qos::Cos qosCosFromTc(
   Vek::Ptr<Qos::Status const> const & status, Vek::Ptr<Qos::HwStatus const> const & hwStatus, TrafficClass tc ) {
   Qos::Cos const configured = status->tcToCos( tc.value() );
   return configured.isNull() ? hwStatus->tcToCos( tc.value() ) : configured;
}

Qos::TxQueueId qosTxQueueFromTc(
   Vek::Ptr<Qos::Status const> const & status, Vek::Ptr<Qos::HwStatus const> const & hwStatus, TrafficClass tc ) {
   Qos::TxQueueId const configured = status->tcToTxQueue( tc.value() );
   return configured.isNull() ? hwStatus->tcToTxQueue( tc.value() ) : configured;
}

bool isAmbiguousTc( TrafficClass tc, U32 numQPairs, Vek::Ptr<TrafficClassMapping const> const & mapping ) {
   // With one pair just the two low bits are left, so classes 1 and 5 look the same. With two
   // pairs the pair tells the halves apart and no class is ambiguous. With eight it depends on
   // which classes are mapped to one queue.
   return numQPairs == 1 || ( numQPairs == 8 && mapping->isAmbiguousTc( tc ) );
}

std::optional<U32> queueOffsetFromTc(
   U32 numQPairs, TrafficClass tc, Vek::Ptr<TrafficClassMapping const> const & mapping ) {
   constexpr U32 classes = CrpsCounters::trafficClasses();
   VEK_ASSERT( tc < classes );
   // With 2 pairs, class 5 gives 5 * 2 / 8 = 1 and so offset 0, while class 3 gives 0 and offset
   // 1. The queue is compared before it is subtracted, since an unsigned offset would wrap around.
   U32 const queue = numQPairs == 8 ? mapping->tcToTxQueue( tc ).value() : tc * numQPairs / classes;
   return queue < numQPairs ? std::optional( numQPairs - 1 - queue ) : std::nullopt;
}

TrafficClass tcFromQueueOffsetAndTcLsb(
   U32 numQPairs, U32 queueOffset, U32 tcLsb, Vek::Ptr<TrafficClassMapping const> const & mapping ) {
   if( queueOffset >= numQPairs )
      return TrafficClass::all;
   switch( numQPairs ) {
   case 1:
      return tcLsb;
   case 2:
      // Offset 0 is the upper half: low bits 1 mean class 5 there, and class 1 at offset 1.
      return queueOffset ? tcLsb : tcLsb + 4;
   case 8:
      // Undoes the reversal in queueOffsetFromTc: offset 0 is queue 7.
      return mapping->txQTcLsbToTc( { static_cast<U8>( 7 - queueOffset ), static_cast<U8>( tcLsb ) } );
   default:
      return TrafficClass::all;
   }
}

} // namespace KoraCounters
