/*
 * Answers which interface sits on which system port, and whether it has queues or has been
 * replaced, from a copy of the maps. The constructor fills the copy from the full maps and
 * portsAre later swaps just the given ports, both through portIs, which keeps the tables in step.
 * portsOf_ indexes ports by FAP and core, so that hasQPairs and addSharing can find those with
 * overlapping queue pairs. The free functions at the end read the copy to judge a single
 * interface.
 */
#include "queue/IntfSppidCache.h"

#include "queue/CounterQueueUtil.h"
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
   std::optional<F64> genIdTime; // none: nobody has told yet which card is there
};

std::vector<CardPorts> cardPorts( Hardware::Kora::Status const & status ) {
   // slotInfo is keyed by name but the port ranges by slot, so the slots are indexed by their id
   // first.
   std::map<Fru::SlotId, Hardware::Kora::SlotInfo> slots;
   for( auto const & [ name, slot ] : status.slotInfo() )
      slots[ slot.slotId ] = slot;
   std::vector<CardPorts> cards;
   for( auto const & [ slotId, first ] : status.firstSystemPhyPortId() ) {
      // The range is half open: a first port of 100 with 50 ports gives an end of 150, and 149 is
      // the last on the card.
      CardPorts card{ first, first + status.numSystemPhyPortIds( slotId ), {} };
      if( auto const slot = slots.find( slotId ); slot != slots.end() )
         card.genIdTime = slot->second.cardGenIdTime;
      cards.push_back( card );
   }
   return cards;
}

// None: its card isn't known.
std::optional<F64> genIdTimeOf( SystemPhyPortId port, PortTmMap const & its, std::vector<CardPorts> const & cards ) {
   // The search runs backwards, so where two ranges overlap, the later one in the list wins. A
   // port on no card takes the time of its own mapping, while a port on a card that nobody has
   // described yet gets none.
   auto const card = std::find_if( cards.rbegin(), cards.rend(),
      [ &port ]( CardPorts const & card ) { return port >= card.first && port < card.end; } );
   return card == cards.rend() ? its.genTime : card->genIdTime;
}

// Where an interface has been before, an inactive port may stay under its name. That one is nobody's.
IntfId intfOf(
   Vek::Ptr<Hardware::Kora::Status const> const & koraStatus, SystemPhyPortId port, PortTmMap const & its ) {
   if( isSubIntf( koraStatus, port ) )
      return koraStatus->intfId( port );
   // Say an interface has moved from port 10 to port 11, and port 10 is left inactive under its
   // name. The status answers 11, so port 10 gets the empty IntfId and port 11 the name. An active
   // port keeps its name, and so does one whose name the status places nowhere.
   SystemPhyPortId const now = koraStatus->systemPhyPortId( its.intfId );
   return its.active || now.isNull() || now == port ? its.intfId : IntfId();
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
   for( auto const & [ port, its ] : tmMapping->portTmMap() )
      portIs( port, its, intfOf( koraStatus, port, its ), genIdTimeOf( port, its, cards ) );
}

// The old state of all given ports goes before any new state comes in. If an interface moves from
// port 10 to 11, taking the ports one at a time could put it on 11 while 10 still had it. That
// would raise isShared_, and removing 10 afterwards would delete the new mapping. If only 11 is
// given, the cache does hold two ports for it, and the answer is none.
std::optional<std::set<IntfId>> IntfSppidCache::portsAre( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping, Ports const & ports ) {
   std::set<IntfId> intfs;
   for( SystemPhyPortId const port : ports ) {
      PortTmMap const its = portTmMapDel( port );
      // The set to erase from is found by the old FAP and core, which the new mapping may no
      // longer give.
      portsOf_[ { its.fapId, its.coreId } ].erase( port );
      if( IntfId const before = intfIdDel( port ); before != IntfId() ) {
         systemPhyPortIdDel( before );
         genIdTimeDel( before );
         intfs.insert( before );
      }
   }
   auto const cards = cardPorts( *koraStatus );
   // A port that has left the mapping stays removed. Its former interface is already in the
   // result.
   for( SystemPhyPortId const port : ports )
      if( tmMapping->portTmMapHas( port ) ) {
         PortTmMap const & its = tmMapping->portTmMap( port );
         portIs( port, its, intfOf( koraStatus, port, its ), genIdTimeOf( port, its, cards ) );
         intfs.insert( intfId( port ) );
      }
   return isShared_ ? std::nullopt : std::optional( intfs );
}

// Expects that the port has no former state here, which is why portsAre removes it first. The
// mapping is stored even for a port that is nobody's, because such a port can still share queue
// pairs with others.
void IntfSppidCache::portIs(
   SystemPhyPortId port, PortTmMap const & its, IntfId const & intfId, std::optional<F64> genIdTime ) {
   portTmMapIs( port, its );
   if( its.numQPairs && !its.subIntf )
      portsOf_[ { its.fapId, its.coreId } ].insert( port );
   if( intfId == IntfId() )
      return;
   // This has to come before systemPhyPortIdIs, after which the test would find the interface just
   // added. The flag is raised and never lowered, so from then on portsAre answers none.
   isShared_ |= systemPhyPortIdHas( intfId );
   systemPhyPortIdIs( intfId, port );
   intfIdIs( port, intfId );
   if( genIdTime )
      genIdTimeIs( intfId, *genIdTime );
}

// Two half-open ranges overlap if each starts before the other ends. On one core, pairs 8 to 15
// and 12 to 13 share, as 12 < 16 and 8 < 14, while a port that starts at 16 doesn't.
IntfSppidCache::Ports IntfSppidCache::portsSharing( PortTmMap const & its ) const {
   Ports ports;
   if( auto const all = portsOf_.find( { its.fapId, its.coreId } ); all != portsOf_.end() )
      for( SystemPhyPortId const port : all->second )
         if( PortTmMap const & other = portTmMap( port );
             other.baseQPair < its.baseQPair + its.numQPairs && its.baseQPair < other.baseQPair + other.numQPairs )
            ports.insert( port );
   return ports;
}

// Activity is compared first, then the number: an active port with 2 queue pairs beats an inactive
// one with 8, and of two active ones 8 beats 2. The port itself compares equal and so doesn't rule
// itself out. In a tie, both have the pairs.
bool IntfSppidCache::hasQPairs( PortTmMap const & port ) const {
   return std::ranges::none_of( portsSharing( port ), [ & ]( SystemPhyPortId other ) {
      PortTmMap const & its = portTmMap( other );
      return std::pair( its.active, its.numQPairs ) > std::pair( port.active, port.numQPairs );
   } );
}

// Needs to run before portsAre, which replaces the old mappings read here. The loop walks a copy
// because merge inserts into ports, and the ports it adds aren't followed any further.
void IntfSppidCache::addSharing( Vek::Ptr<KoraTm::TmMapping const> const & tmMapping, Ports & ports ) const {
   for( SystemPhyPortId const port : Ports( ports ) )
      for( PortTmMap const & its : { portTmMap( port ), tmMapping->portTmMap( port ) } )
         ports.merge( portsSharing( its ) );
}

// Interfaces with queues on each FAP are accepted before the port lookup, as they need no port.
// For others a port with a mapping is enough; unlike on egress, the number of queue pairs isn't
// looked at.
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
   else if( cache->portTmMap( port ) == PortTmMap() )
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
   PortTmMap const & portTmMap = cache->portTmMap( port );
   // intfOf takes a sub-interface's name from the status, so the mapping cached for its port may
   // name another interface.
   if( portTmMap.intfId != intfId ) {
      VEK_TRACE(
         trace, 8, "isEgressIntfValid", " intfId: ", intfId, " does not match portTmMap intfId ", portTmMap.intfId );
      return false;
   }
   if( portTmMap.subIntf ) {
      VEK_TRACE( trace, 8, "isEgressIntfValid", " intfId: ", intfId, " is a subIntf" );
      return false;
   }
   // Only a FAP other than myFap needs an entry in the FAP map.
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

// An interface is tied to the generation time noted when it was handled. Without such a note it
// counts as changed, and that test comes first so that two times are compared only if one was
// noted.
bool isIngressIntfChanged( IntfId const & intfId, Vek::Ptr<VoqCounters::Status const> const & handled,
   Vek::Ptr<IntfSppidCache const> const & cache ) {
   VEK_TRACE( trace, 8, "isIngressIntfChanged", " intfId: ", intfId );
   if( cache->systemPhyPortId( intfId ).isLocal() || hasQueuesOnEachFap( intfId ) )
      return false;
   VEK_TRACE( trace, 8, "shouldHandleIngressInterface", " intfId: ", intfId );
   return !handled->ingressIntfHandledGenIdTimeHas( intfId )
      || isAnotherCard( cache->genIdTime( intfId ), handled->ingressIntfHandledGenIdTime( intfId ) );
}

// Interfaces with queues on each FAP have no exemption here, unlike on ingress.
bool isEgressIntfChanged( IntfId const & intfId, Vek::Ptr<VoqCounters::Status const> const & handled,
   Vek::Ptr<IntfSppidCache const> const & cache ) {
   VEK_TRACE( trace, 8, "isEgressIntfChanged", " intfId: ", intfId );
   if( cache->systemPhyPortId( intfId ).isLocal() )
      return false;
   VEK_TRACE( trace, 8, "shouldHandleEgressInterface", " intfId: ", intfId );
   return !handled->egressIntfHandledGenIdTimeHas( intfId )
      || isAnotherCard( cache->genIdTime( intfId ), handled->egressIntfHandledGenIdTime( intfId ) );
}

} // namespace KoraCounters
