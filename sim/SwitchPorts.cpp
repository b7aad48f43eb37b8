// How the simulated switch maps its ports: numbers, queues and places on their chips, as everybody else expects them.

#include "interface/Interfaces.h"
#include "sim/Switch.h"
#include "vek/Trace.h"

namespace Sim {

using namespace Hardware::Kora;
using Nelto::IntfId;

namespace {
constexpr U32 fapPortsPerCore = 64;
constexpr U32 idsPerPort = 2; // the other one is that of a port on its lanes, which isn't active

IntfId laneOf( IntfId const & port ) { return port.stringValue() + "/4"; }
}

Card & Card::ports( U32 count ) {
   switch_.change( [ & ] {
      for( U32 port = 0; port != count; ++port )
         switch_.addPort( *this );
   } );
   return *this;
}

// Queues go out in whole blocks of voqsPerPort, from the first run of free blocks that is long
// enough; one queue more than voqsPerPort takes two blocks. A count of 0 reserves nothing:
// search_n then returns the beginning, so the port gets firstPortVoq as a base that it doesn't
// own.
U16 Switch::takeVoqs( U32 count ) {
   U32 const blocks = ( count + voqsPerPort - 1 ) / voqsPerPort;
   auto const free = std::search_n( voqs_.begin(), voqs_.end(), blocks, false );
   VEK_ASSERT( free != voqs_.end(), "no queues are left" );
   std::fill_n( free, blocks, true );
   return static_cast<U16>( firstPortVoq + ( free - voqs_.begin() ) * voqsPerPort );
}

// The entry is a copy, so the active mark, the time and the base queue set here don't reach the
// caller's. The number must be free, which is checked before queues are taken.
void Switch::addPort( SystemPhyPortId id, KoraTm::PortTmMap port ) {
   VEK_ASSERT( !tmMapping_->portTmMapHas( id ), "no number is left for ", port.intfId );
   port.active = true;
   port.genTime = moment();
   port.baseVoq = takeVoqs( port.numVoqs );
   status_->systemPhyPortIdIs( port.intfId, id );
   status_->intfIdIs( id, port.intfId );
   tmMapping_->portTmMapIs( id, port );
   for( U32 voq = 0; voq != port.numVoqs; ++voq )
      tmMapping_->voqMapIs( port.baseVoq + voq, { port.intfId, static_cast<U8>( voq ), true } );
}

void Switch::addPort( Card & card, IntfId const & intf ) { addPort( card, intf, card.ports_++ ); }

void Switch::addPort( Card & card, IntfId const & intf, IntfId const & former ) {
   // Undoes the numbering of the overload below: a number 6 above the start of its slot gives
   // index 3. Index and queue pairs must be read before removePort, which deletes the entries they
   // come from.
   U32 const index = status_->systemPhyPortId( former ) % SystemPhyPortId::portsPerSlot / idsPerPort;
   U16 const baseQPair = port( former ).baseQPair;
   removePort( former );
   addPort( card, intf, index, baseQPair );
}

// Ports are dealt out to the cores of one chip, then to the next chip, then one place further on
// each core. With 2 cores and 3 chips, index 7 gives chip 7 / 2 % 3 = 0, core 7 % 2 = 1 and number
// 7 / 2 / 3 = 1.
void Switch::addPort( Card & card, IntfId const & intf, U32 index, std::optional<U16> baseQPair ) {
   U32 const cores = numCoresForFapRevMajor( card.revision_.majorRev );
   U32 const chip = index / cores % static_cast<U32>( card.chips_.size() );
   U32 const core = index % cores;
   U32 const number = index / cores / static_cast<U32>( card.chips_.size() ); // on its core
   U32 const serdes = core * maxNifPortsPerCore( card.revision_.majorRev ) + number;
   VEK_ASSERT( number < std::min( fapPortsPerCore, maxNifPortsPerCore( card.revision_.majorRev ) ), card.slotName(),
      " has no room for another port" );

   // From number 25 on, the pairs move up by one group of 8: number 24 has base 192, number 25 has
   // 208, and 200 to 207 are left out.
   bool const skips = fapRevToFapType( card.revision_ ) == fapTypeJericho_ && number >= 25; // MTU counters are there
   SystemPhyPortId const id = card.slot_ * SystemPhyPortId::portsPerSlot + index * idsPerPort;
   KoraTm::PortTmMap port;
   // An empty name asks for a default one. On a fixed system index 0 becomes Ethernet1/1 and index
   // 1 Ethernet2; otherwise index 0 in slot 3 becomes Ethernet3/1.
   port.intfId = intf != IntfId() ? intf
      : status_->fixedSystem()    ? IntfId( Vek::format( index % 2 ? "Ethernet%u" : "Ethernet%u/1", index + 1 ) )
                                  : IntfId( Vek::format( "Ethernet%u/%u", card.slot_, index + 1 ) );
   port.fapId = card.fap( chip );
   port.coreId = core;
   port.fapPortId = static_cast<U16>( core * fapPortsPerCore + number );
   port.numVoqs = voqsPerPort;
   port.baseQPair = baseQPair.value_or( static_cast<U16>( 8 * ( number + skips ) ) ); // it may have changed hands
   port.numQPairs = 8;
   addPort( id, port );
   // The addPort above worked on a copy of its own, so the active mark and base queue that it set
   // aren't in here. This entry goes into tmMapping_ alone, without a number in status_.
   KoraTm::PortTmMap inactive = port;
   inactive.intfId = laneOf( port.intfId );
   inactive.fapPortId += fapPortsPerCore / 2;
   inactive.numVoqs = 0;
   inactive.baseQPair += 4;
   inactive.numQPairs = 2;
   tmMapping_->portTmMapIs( id + 1, inactive );

   status_->portMapIs( id, { port.fapId, port.fapPortId } );
   status_->portMapToIntfIdIs( { port.fapId, port.fapPortId }, port.intfId );
   status_->coreMapIs( id, { port.fapId, port.coreId } );
   status_->outTmPortIs( id, port.baseQPair );
   status_->numQPairsIs( id, port.numQPairs );
   status_->primarySerdesIs( port.intfId, serdes );
   status_->nifPortIdIs( port.intfId, serdes );
   status_->qsgmiiIdIs( port.intfId, AradQsgmiiId::null() );
}

void Switch::addLocalPort( IntfId const & intf ) { // without queues of its own on the way out
   KoraTm::PortTmMap port;
   port.intfId = intf;
   port.fapId = FapId::myFap();
   port.coreId = 2;
   port.numVoqs = status_->queuesPerGenericCoppPort();
   addPort( SystemPhyPortId::localSlot * SystemPhyPortId::portsPerSlot + localPorts_++, port );
}

void Switch::subIntf( IntfId const & intf ) {
   Vek::String const name = intf.stringValue();
   IntfId const parent = name.substr( 0, name.rfind( '.' ) );
   KoraTm::PortTmMap port = this->port( parent );
   port.intfId = intf;
   port.subIntf = true;
   port.numVoqs = status_->numVoqsPerSubIntf();
   port.baseQPair = port.noQPair;
   port.numQPairs = 0;
   Card & card = cards_.at( status_->systemPhyPortId( parent ).slotId() );
   // The first subinterface gets the last number of the slot, the next one the number before it.
   // Should they ever meet the ports, the check in addPort stops it.
   U32 const id = ( card.slot_ + 1 ) * SystemPhyPortId::portsPerSlot - ++card.subIntfs_; // ports come from below
   change( [ & ] { addPort( id, port ); } );
}

void Switch::removeSubIntf( IntfId const & intf ) {
   change( [ & ] { removePort( intf ); } );
}

void Switch::move( IntfId const & intf ) {
   SystemPhyPortId const id = status_->systemPhyPortId( intf );
   KoraTm::PortTmMap former = port( intf );
   former.active = false;
   former.numVoqs = 0;
   change( [ & ] {
      removePort( intf );
      // Where places are kept, the old number stays taken by an inactive entry of the same name,
      // while status_ points to the new one. That is why removePort looks for a name in the whole
      // map.
      if( keepsPlaces( id.slotId() ) )
         tmMapping_->portTmMapIs( id, former );
      addPort( cards_.at( id.slotId() ), intf );
   } );
}

// The first half takes over index and queue pairs of the whole port, the second gets the card's
// next index. If Ethernet3/1 has index 0 on a card with 4 ports, /1 stays at 0 and /2 goes to 4;
// after a merge and another split, /2 goes to 5.
void Switch::split( IntfId const & intf ) {
   Card & card = cards_.at( status_->systemPhyPortId( intf ).slotId() );
   change( [ & ] {
      addPort( card, intf.stringValue() + "/1", intf );
      addPort( card, intf.stringValue() + "/2" );
   } );
}

void Switch::merge( IntfId const & intf ) {
   IntfId const first = intf.stringValue() + "/1";
   Card & card = cards_.at( status_->systemPhyPortId( first ).slotId() );
   change( [ & ] {
      removePort( intf.stringValue() + "/2" );
      addPort( card, intf, first );
   } );
}

void Switch::removePort( IntfId const & intf ) { // from all its places
   for( auto const & [ id, port ] : tmMapping_->portTmMap() )
      if( port.intfId == intf || port.intfId == laneOf( intf ) )
         removePort( id );
}

void Switch::removePorts( U32 slot ) {
   for( auto const & [ id, port ] : tmMapping_->portTmMap() )
      if( id.slotId() == slot )
         removePort( id );
}

void Switch::removePort( SystemPhyPortId id ) {
   KoraTm::PortTmMap const port = tmMapping_->portTmMapDel( id );
   // Inactive lanes and the old places of moved ports end here, as status_ doesn't have their name
   // under this number. Going on would delete the maps and free the queues of a port that is in
   // use.
   if( status_->systemPhyPortId( port.intfId ) != id )
      return; // nothing else is there
   status_->systemPhyPortIdDel( port.intfId );
   status_->intfIdDel( id );
   status_->portMapToIntfIdDel( status_->portMapDel( id ) );
   status_->coreMapDel( id );
   status_->outTmPortDel( id );
   status_->numQPairsDel( id );
   status_->primarySerdesDel( port.intfId );
   status_->nifPortIdDel( port.intfId );
   status_->qsgmiiIdDel( port.intfId );
   for( U32 voq = 0; voq != port.numVoqs; ++voq )
      tmMapping_->voqMapDel( port.baseVoq + voq );
   // Must round as takeVoqs does, or blocks would stay taken or be freed under another port.
   std::fill_n( voqs_.begin() + ( port.baseVoq - firstPortVoq ) / voqsPerPort,
      ( port.numVoqs + voqsPerPort - 1 ) / voqsPerPort, false );
}

// Asks for the card in the port's slot, not for the port: one whose card is out keeps its number
// in status_ but isn't there. announceInterfaces then drops its status and leaves its
// configuration.
bool Switch::hasPort( IntfId const & intf ) const {
   return cards_.contains( status_->systemPhyPortId( intf ).slotId() );
}

KoraTm::PortTmMap Switch::port( IntfId const & intf ) const {
   VEK_ASSERT( status_->systemPhyPortIdHas( intf ), "there is no port ", intf );
   return tmMapping_->portTmMap( status_->systemPhyPortId( intf ) );
}

// Once the ports are mapped, or no longer.
void Switch::announceInterfaces() {
   using namespace Interface;
   auto const eth = entity<EthIntfStatusDir>( "interface/status/eth/intf" );
   auto const phyConfig = entity<AllEthPhyIntfConfigDir>( "interface/config/eth/phy/all" );
   auto const phy = entity<AllEthPhyIntfStatusDir>( "interface/status/eth/phy/all" );
   auto const subConfig = entity<SubIntfConfigDir>( "interface/config/subintf" );
   auto const sub = entity<SubIntfStatusDir>( "interface/status/subintf" );
   auto const come = [ & ]( IntfId const & intf, IntfConfigDir & configs, auto & statuses, auto const & status ) {
      configs.intfConfigIs( intf, Vek::make<EthPhyIntfConfig>() );
      statuses.intfStatusIs( intf, status );
      eth->intfStatusIs( intf, status );
   };
   // Names are gathered first, because the loop that takes interfaces away deletes from the very
   // collection it has searched.
   auto const changed = []( auto const & intfs, auto const & hasChanged ) {
      Busy const busy;
      std::vector<IntfId> all;
      for( auto const & [ intf, its ] : intfs )
         if( hasChanged( intf ) )
            all.push_back( intf );
      return all;
   };
   for( IntfId const & intf : changed( status_->systemPhyPortId(),
           [ & ]( IntfId const & its ) { return hasPort( its ) && !eth->intfStatusHas( its ); } ) )
      if( isSubIntf( status_, status_->systemPhyPortId( intf ) ) )
         come( intf, *subConfig, *sub, Vek::make<SubIntfStatus>() );
      else
         come( intf, *phyConfig, *phy, Vek::make<EthPhyIntfStatus>() );

   for( IntfId const & intf : changed( eth->intfStatus(), [ & ]( IntfId const & its ) {
           return !hasPort( its ) && ( phy->intfStatusHas( its ) || sub->intfStatusHas( its ) );
        } ) ) {
      eth->intfStatusDel( intf );
      phy->intfStatusDel( intf );
      sub->intfStatusDel( intf );
      if( status_->systemPhyPortIdHas( intf ) )
         continue; // still configured
      phyConfig->intfConfigDel( intf );
      subConfig->intfConfigDel( intf );
   }
}

} // namespace Sim
