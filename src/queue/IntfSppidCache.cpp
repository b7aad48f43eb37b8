#include "queue/IntfSppidCache.h"

#include "vek/Trace.h"

namespace KoraCounters {

using Hardware::Kora::FapId;
using Hardware::Kora::SystemPhyPortId;
using KoraTm::PortTmMap;
using Nelto::IntfId;

namespace {

Vek::Trace trace( "IntfSppidCache" );

struct CardPorts {
   U32 first;
   U32 end;
   F64 genIdTime;
};

std::vector<CardPorts> cardPorts( Hardware::Kora::Status const & status ) {
   std::vector<CardPorts> cards;
   for( auto const & [ name, slot ] : status.slotInfo() )
      if( slot.slotType == Hardware::Kora::linecardSlot && status.firstSystemPhyPortIdHas( slot.slotId ) ) {
         U32 const first = status.firstSystemPhyPortId( slot.slotId );
         cards.push_back( { first, first + status.numSystemPhyPortIds( slot.slotId ), slot.cardGenIdTime } );
      }
   return cards;
}

bool hasQueuesOnEachFap( IntfId const & intfId ) {
   return Nelto::FabricMcastIntfId::isFabricMcastIntfId( intfId ) || Nelto::QueueIntfId::isQueueIntfId( intfId );
}

} // namespace

IntfSppidCache::IntfSppidCache(
   Vek::Ptr<Hardware::Kora::Status const> const & koraStatus, Vek::Ptr<KoraTm::TmMapping const> const & tmMapping ) {
   VEK_TRACE( trace, 8, "handleInitialized" );
   VEK_ASSERT( koraStatus->portMapValid() );
   VEK_ASSERT( tmMapping->tmMapValid() );
   auto const cards = cardPorts( *koraStatus );
   for( auto const & [ port, portTmMap ] : tmMapping->portTmMap() ) {
      IntfId const intfId = isSubIntf( koraStatus, port ) ? koraStatus->intfId( port ) : portTmMap.intfId;
      if( intfId == IntfId() )
         continue;
      auto const card = std::find_if( cards.rbegin(), cards.rend(),
         [ &port ]( CardPorts const & its ) { return port >= its.first && port < its.end; } );
      systemPhyPortIdIs( intfId, port );
      intfIdIs( port, intfId );
      genIdTimeIs( intfId, card == cards.rend() ? portTmMap.genTime : card->genIdTime );
   }
}

bool isIngressIntfValid( IntfId const & intfId, Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
   Vek::Ptr<IntfSppidCache const> const & cache ) {
   VEK_TRACE( trace, 8, "isIngressIntfValid", " intfId: ", intfId );
   if( hasQueuesOnEachFap( intfId ) ) {
      bool const isQueue = Nelto::QueueIntfId::isQueueIntfId( intfId );
      VEK_TRACE(
         trace, 8, "isIngressIntfValid", " intfId: ", intfId, isQueue ? " is queue (dropVoq)" : " is fabricMcast" );
      return true;
   }
   char const * problem = nullptr;
   SystemPhyPortId const port = cache->systemPhyPortId( intfId );
   if( port.isNull() )
      problem = " sysPhyPortId not found";
   else if( !tmMapping->tmMapValid() )
      problem = " tmMapping not valid";
   else if( tmMapping->portTmMap( port ) == PortTmMap() )
      problem = " portTmMap not found";
   if( problem )
      VEK_TRACE( trace, 8, "isIngressIntfValid", " intfId: ", intfId, problem );
   return !problem;
}

bool isEgressIntfValid( IntfId const & intfId, Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
   Vek::Ptr<IntfSppidCache const> const & cache ) {
   VEK_TRACE( trace, 8, "isEgressIntfValid", " intfId: ", intfId );
   SystemPhyPortId const port = cache->systemPhyPortId( intfId );
   if( port.isNull() ) {
      VEK_TRACE( trace, 8, "isEgressIntfValid", " ", intfId, " sysPhyPortId not found" );
      return false;
   }
   VEK_TRACE( trace, 3, "isEgressIntfValid", " ", "sysPhyPortId[ ", intfId, " ] ", port );
   if( !tmMapping->tmMapValid() ) {
      VEK_TRACE( trace, 8, "isEgressIntfValid", " intfId: ", intfId, " tmMapping not valid" );
      return false;
   }
   PortTmMap const & portTmMap = tmMapping->portTmMap( port );
   if( portTmMap.intfId != intfId ) {
      VEK_TRACE(
         trace, 8, "isEgressIntfValid", " intfId: ", intfId, " does not match portTmMap intfId ", portTmMap.intfId );
      return false;
   }
   if( portTmMap.subIntf ) {
      VEK_TRACE( trace, 8, "isEgressIntfValid", " intfId: ", intfId, " is a subIntf" );
      return false;
   }
   if( portTmMap.fapId != FapId::myFap() && tmMapping->fapTmMap( portTmMap.fapId ) == KoraTm::FapTmMap() ) {
      VEK_TRACE(
         trace, 8, "isEgressIntfValid", " intfId: ", intfId, " fapId: ", portTmMap.fapId, " fapTmMap not found" );
      return false;
   }
   if( portTmMap.baseQPair == PortTmMap::noQPair ) {
      VEK_TRACE( trace, 8, "isEgressIntfValid", " ", intfId, " baseQPair is invalid for sysPhyPortId ", port );
      return false;
   }
   if( !portTmMap.numQPairs ) {
      VEK_TRACE( trace, 8, "isEgressIntfValid", " ", intfId, " numQPairs is 0 for sysPhyPortId ", port );
      return false;
   }
   return true;
}

bool isIngressIntfChanged( IntfId const & intfId, Vek::Ptr<VoqCounters::Status const> const & handled,
   Vek::Ptr<IntfSppidCache const> const & cache ) {
   VEK_TRACE( trace, 8, "isIngressIntfChanged", " intfId: ", intfId );
   if( cache->systemPhyPortId( intfId ).isLocal() || hasQueuesOnEachFap( intfId ) )
      return false;
   VEK_TRACE( trace, 8, "shouldHandleIngressInterface", " intfId: ", intfId );
   return !handled->ingressIntfHandledGenIdTimeHas( intfId )
      || cache->genIdTime( intfId ) > handled->ingressIntfHandledGenIdTime( intfId );
}

bool isEgressIntfChanged( IntfId const & intfId, Vek::Ptr<VoqCounters::Status const> const & handled,
   Vek::Ptr<IntfSppidCache const> const & cache ) {
   VEK_TRACE( trace, 8, "isEgressIntfChanged", " intfId: ", intfId );
   if( cache->systemPhyPortId( intfId ).isLocal() )
      return false;
   VEK_TRACE( trace, 8, "shouldHandleEgressInterface", " intfId: ", intfId );
   return !handled->egressIntfHandledGenIdTimeHas( intfId )
      || cache->genIdTime( intfId ) > handled->egressIntfHandledGenIdTime( intfId );
}

} // namespace KoraCounters
