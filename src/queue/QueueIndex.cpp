/*
 * Turns an interface and a traffic class into the place of their counts within one core's block of
 * the counter memory. Both functions go from the interface to its system port and from there to
 * the port's traffic manager map, then build the entry address and scale it to counters. They keep
 * no state, and a step that fails gives nullopt. The offset of the core is not part of the result.
 */
#include "queue/QueueIndex.h"

#include "base/AgentTrace.h"
#include "queue/QueuePlaces.h"

namespace KoraCounters {

using Hardware::Kora::CoreMap;
using Hardware::Kora::EgressQueueCrpsIndex;
using Hardware::Kora::EgressTmCrpsIndex;
using Hardware::Kora::FapId;
using Hardware::Kora::LocalCoreId;
using Hardware::Kora::PortMap;
using Hardware::Kora::SystemPhyPortId;
using KoraTm::PortTmMap;

std::optional<U32> getIngressIndex( Vek::Ptr<Hardware::Kora::Status const> const & status,
   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping, Nelto::IntfId const & intfId, U32 tc ) {
   SystemPhyPortId const port = status->systemPhyPortId( intfId );
   if( port.isNull() ) {
      VEK_TRACE( agentTrace, 8, "getIngressIndex", " ", intfId, " sysPhyPortId not found" );
      return std::nullopt;
   }
   if( !tmMapping->tmMapValid() ) {
      VEK_TRACE( agentTrace, 8, "getIngressIndex", " tmMapping not valid" );
      return std::nullopt;
   }
   PortTmMap const & its = tmMapping->portTmMap( port );
   // A port without a map is known by its equality with a default one.
   if( its == PortTmMap() ) {
      VEK_TRACE( agentTrace, 8, "getIngressIndex", " ", intfId, " portTmMap not found" );
      return std::nullopt;
   }
   // A VOQ has two entries: with baseVoq 96 and tc 3 the entry is 2 * 99 = 198 and the index 396.
   // The dropped packets follow at 398.
   U32 const entry = 2 * ( its.baseVoq + tc ); // those let in, and those dropped
   // A port with limited classes must not reach past its numTcs, to VOQs that are not its own. The
   // second test bounds the other ports too.
   if( ( its.tcLimited && tc >= its.numTcs ) || entry > CrpsCounters::IngressQueueCounters::maxEntry() ) {
      VEK_TRACE( agentTrace, 8, "getIngressIndex", " ", intfId, " TC: ", tc, " not supported" );
      return std::nullopt;
   }
   return entry * countersPerEntry;
}

std::optional<EgressIndex> getEgressIndex( Vek::Ptr<Hardware::Kora::Status const> const & status,
   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping, Nelto::IntfId const & intfId, TrafficClass tc,
   EgressIndexType type, Vek::Ptr<TrafficClassMapping const> const & tcMapping ) {
   SystemPhyPortId const port = status->systemPhyPortId( intfId );
   if( port.isNull() ) {
      VEK_TRACE( agentTrace, 8, "getEgressIndex", " ", intfId, " sysPhyPortId not found" );
      return std::nullopt;
   }
   VEK_TRACE( agentTrace, 3, "getEgressIndex", " ", "systemPhyPortId[ ", intfId, " ] ", port );
   PortMap const & portMap = status->portMap( port );
   CoreMap const & coreMap = status->coreMap( port );
   if( portMap == PortMap() || coreMap == CoreMap() ) {
      VEK_TRACE( agentTrace, 8, "getEgressIndex", " ", intfId, portMap == PortMap() ? " portMap" : " coreMap",
         " not found for systemPortId ", port );
      return std::nullopt;
   }
   PortTmMap const & its = tmMapping->portTmMap( port );
   bool const local = port.isLocal();
   EgressIndex found{ local ? FapId::myFap() : portMap.fapId, local ? LocalCoreId::all() : coreMap.core,
      portMap.fapPortId, its.numQPairs };
   VEK_TRACE( agentTrace, 3, "getEgressIndex", " fapPortId ", found.fapPortId, " egress index Type ", +type );
   // The port's fields are filled by now, whatever the type. This way out comes before the
   // revision is looked up and leaves index at 0.
   if( type == egressPortOnly_ )
      return found;
   auto const major = fapRevMajorFromFapIdForCounters( status, found.fapId );
   try {
      if( type == egressTmIndex_ ) {
         auto const pair =
            tc == TrafficClass::all ? std::optional( 0u ) : queueOffsetFromTc( its.numQPairs, tc, tcMapping );
         if( !pair )
            return std::nullopt;
         EgressTmCrpsIndex index( local ? fapRevMajorForEgressTmCounters( status ) : major );
         // With baseQPair 40, an offset of 1 and class 6 this is queue pair 41 with low bits 2.
         // While destination class and admission result are 0, storageAddress() gives 41 << 4 | 2
         // << 2 = 664, and the index is 1328.
         index.qPairIs( its.baseQPair + *pair );
         index.tcLsbIs( tc & 3 );
         found.index = storageAddress( index ) * countersPerEntry;
      } else {
         EgressQueueCrpsIndex index( local ? fapRevMajorForEgressCounters( status ) : major );
         index.fapPortIs( found.fapPortId );
         index.tcIs( tc );
         found.index = index.entryAddr() * countersPerEntry;
      }
   } catch( Vek::RangeException const & problem ) { // whoever mapped the port was wrong
      VEK_TRACE( agentTrace, 0, "getEgressIndex", " ", intfId, " ", problem.what() );
      return std::nullopt;
   }
   return found;
}

} // namespace KoraCounters
