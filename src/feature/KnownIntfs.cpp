/*
 * Merges what several agents' tables tell of interfaces into the one collection intf, and keeps
 * beside it which interface each VLAN's packets belong to. A change in a watched table leads to
 * handleIntf(), which asks all sources again instead of going by that change alone. Cards and
 * VLANs come in by handleCard() and handleVlan(). The VLANs' interfaces outlast the agent, so the
 * constructor checks what it finds there once the sources can answer.
 */
#include "feature/KnownIntfs.h"

#include "vek/Trace.h"

#include <cmath>
#include <memory>

namespace KoraCounters {

using Hardware::Kora::Status;
using Interface::EthIntfStatusDir;
using Interface::IntfConfigDir;
using Interface::SubIntfStatusDir;
using Nelto::IntfId;
using Nelto::SubIntfId;

namespace {

Vek::Trace trace( "KnownIntfs" );

bool isPort( IntfId const & intfId ) {
   return Nelto::EthIntfId::isEthIntfId( intfId ) && !SubIntfId::isSubIntfId( intfId );
}

bool isNewer( Hardware::Kora::SlotInfo const & slot, Vek::Seconds than ) { // none is there: it isn't
   // An infinite time must not pass: stored in newestCard_, it would leave no later card newer.
   return slot.cardGenIdTime > than && std::isfinite( slot.cardGenIdTime );
}

// Whose sub-interface it is, or itself.
IntfId parentOf( IntfId const & intfId ) { return intfId.view().substr( 0, intfId.view().rfind( '.' ) ); }

} // namespace

KnownIntfs::KnownIntfs(
   Vek::Ptr<FlexCounterCommonSmInfo const> const & common, Vek::Ptr<UxoL3Intf::Table const> const & uxoL3IntfTable )
   : koraStatus_( common->koraStatus(), this, { { Status::slotInfoAttr, &KnownIntfs::handleCard } } ),
     uxoL3IntfTable_( uxoL3IntfTable ),
     bridgingConfig_( common->entityManager()->mounted<Bridging::Config const>( "bridging/config" ), this,
        { { Bridging::Config::vlanAttr, &KnownIntfs::handleVlan } } ) {
   VEK_ASSERT( uxoL3IntfTable_ );
   vlanIntfs_.writerIs( "KoraCounters/vlanIntfs" );
   vlanIntfs_.resize( Bridging::VlanId::bounds.max + 1 );
   newestCard_.writerIs( "KoraCounters/newestCard" );
   newestCard_.resize( 1 );

// The closure shares the watch, which so lives as long as its entry in sources_. What a table
// holds already is handled right after it is added, with what the sources before it tell. A table
// that is null adds nothing.
#define SOURCE( tells, Its, x, its )                                                                                 \
   if( Vek::Ptr<Its const> const all = its ) {                                                                       \
      std::shared_ptr<Vek::Watch<Its const>> const watch(                                                            \
         new Vek::Watch<Its const>( all, this, { { Its::x##Attr, &KnownIntfs::handleIntf } } ) );                    \
      sources_.push_back(                                                                                            \
         [ watch ]( IntfId const & intfId ) { return ( *watch )->x##Has( intfId ) ? +tells : 0; } );                 \
      for( auto const & [ intfId, value ] : all->x() )                                                               \
         handleIntf( intfId );                                                                                       \
   }
   auto & entities = *common->entityManager();
   auto const configs = [ & ]( char const * path ) { return entities.mounted<IntfConfigDir const>( path ); };
   // isThere() lets lag_ count only for interfaces that are in intf already, so these go in before
   // any source is handled.
   if( auto const lags = configs( "interface/config/eth/lag" ) )
      for( auto const & [ intfId, config ] : lags->intfConfig() )
         intfIs( intfId, {} );
   SOURCE( status_, EthIntfStatusDir, intfStatus, common->ethIntfStatusDir() )
   SOURCE(
      status_, SubIntfStatusDir, intfStatus, entities.mounted<SubIntfStatusDir const>( "interface/status/subintf" ) )
   SOURCE( place_, Status, systemPhyPortId, common->koraStatus() )
   SOURCE( more_, UxoL3Intf::Table, intfL3Id, uxoL3IntfTable )
   SOURCE( more_, IntfConfigDir, intfConfig, configs( "interface/config/subintf" ) )
   SOURCE( more_, IntfConfigDir, intfConfig, configs( "interface/config/eth/vlan" ) )
   SOURCE( lag_, IntfConfigDir, intfConfig, configs( "interface/config/eth/lag" ) )
#undef SOURCE

   for( U32 vlan = 0; vlan != vlanIntfs_.size(); ++vlan )
      if( auto [ intfId, hasLeft ] = vlanIntfs_[ vlan ]; intfId != IntfId() ) {
         // A number that is told decides: an interface kept at VLAN 100 and now numbered 200 has
         // left 100. Without one, the stored flag stands.
         auto const l3Id = uxoL3IntfTable_->intfIdToL3Id( intfId );
         if( l3Id )
            hasLeft = l3Id != vlan;
         bool const known = intfHas( intfId ); // it may have gone while there was no agent
         vlanIntfIs( vlan, known ? VlanIntf{ intfId, hasLeft } : VlanIntf() );
         // An interface can stand at several VLANs, all but one of them left. The one it hasn't
         // left wins in either order, and a left one serves only while there is no number at all.
         if( known && !l3Id && !( hasLeft && intf( intfId ) ) )
            intfIs( intfId, vlan ); // its number isn't told yet
      }
   // VLANs that became ordinary while no agent ran are caught here.
   for( Bridging::VlanId const vlanId : bridgingConfig_->vlan() )
      handleVlan( vlanId );
}

U32 KnownIntfs::told( IntfId const & intfId ) const {
   U32 all = 0;
   for( auto const & source : sources_ )
      all |= source( intfId );
   return all;
}

bool KnownIntfs::isThere( IntfId const & intfId ) const {
   U32 const its = told( intfId );
   if( its & status_ )
      return true;
   // A number or configuration doesn't count for a port, as both can outlive its card.
   if( isPort( intfId ) )
      return its & place_ && std::isfinite( slotOf( intfId ).cardGenIdTime );
   IntfId const liesOn = parentOf( intfId );
   // With lag_ alone, 8 & 4 is 0 for a newcomer, but 8 & 12 keeps one that is known. A name
   // without a dot is its own parent and no port here, and a parent that is a port is settled
   // above, so this calls itself once at most.
   return its & ( intfHas( intfId ) ? more_ | lag_ : more_ ) && ( !isPort( liesOn ) || isThere( liesOn ) );
}

Hardware::Kora::SlotInfo KnownIntfs::slotOf( IntfId const & intfId ) const {
   return koraStatus_->slotInfo( intfIdToLinecardName( *koraStatus_, intfId ) );
}

void KnownIntfs::vlanIntfIs( U32 vlan, VlanIntf const & its ) {
   // Writes to vlanIntfs_ go through here, or isSubIntfVlan(), which reads the bits alone, would
   // answer for a former interface.
   if( vlanIntfs_.is( vlan, its ) )
      subIntfVlans_[ vlan ] = Nelto::SubIntfId::isSubIntfId( its.intfId );
}

void KnownIntfs::handleIntf( IntfId const & intfId ) {
   handleIntfAlone( intfId );
   if( !isPort( intfId ) )
      return;
   // The dot keeps the port's name from matching longer ones: "3/1." isn't the beginning of
   // "3/10.5".
   Vek::String const onIt = intfId.stringValue() + '.';
   for( auto next = subIntfs_.lower_bound( onIt ); next != subIntfs_.end() && next->startsWith( onIt ); ) {
      // A copy, since handleIntfAlone() may erase the element that next points to. upper_bound()
      // finds the following one either way.
      IntfId const its = *next;
      handleIntfAlone( its );
      next = subIntfs_.upper_bound( its );
   }
}

void KnownIntfs::handleIntfAlone( IntfId const & intfId ) {
   U32 const its = told( intfId );
   VEK_TRACE( trace, 0, intfId,
      isThere( intfId )      ? " is there"
         : intfHas( intfId ) ? " goes"
                             : " isn't there",
      ". Told are its:", its & status_ ? " status" : "", its & place_ ? " port" : "",
      its & more_ ? " number or configuration" : "", its & lag_ ? " port-channel" : "" );
   // This goes by more_ alone, not by isThere(): a sub-interface whose port is gone stays in the
   // set, so that handleIntf() finds it when the port comes back.
   if( !( its & more_ ) )
      subIntfs_.erase( intfId );
   else if( SubIntfId::isSubIntfId( intfId ) )
      subIntfs_.insert( intfId );
   if( isThere( intfId ) ) {
      auto const before = intf( intfId ), l3Id = uxoL3IntfTable_->intfIdToL3Id( intfId );
      if( l3Id && uxoL3IntfTable_->l3IdToIntfId( l3Id ) == intfId )
         vlanIntfIs( l3Id, { intfId } ); // unless another one has taken it over, and this one is about to leave
      // Moving from 100 to 200, it keeps 100 as a VLAN it has left, for counts that come late. If
      // its number is merely lost, l3Id is 0 and 100 stays its own. A VLAN that another interface
      // has taken over isn't touched.
      if( before && before != l3Id && vlanIntfs_[ before ].intfId == intfId ) {
         vlanIntfIs( before, { intfId, l3Id != 0 } );
         handleVlan( before ); // it may have become an ordinary one already
      }
      // Comes after the VLANs, so that who hears of it finds ofVlan() up to date.
      intfIs( intfId, l3Id ? l3Id : before );
   } else if( intfHas( intfId ) ) {
      // All are searched, since VLANs that it has left may still be its own.
      for( U32 vlan = 0; vlan != vlanIntfs_.size(); ++vlan )
         if( vlanIntfs_[ vlan ].intfId == intfId )
            vlanIntfIs( vlan, {} );
      intfDel( intfId );
   }
}

void KnownIntfs::cardsAreNew() {
   if( !koraStatus_ )
      return;
   // Read before handleCard() below raises it, or no card would be newer any more. At 0 no card
   // has been known yet, and nobody has to go.
   F64 const newest = newestCard_[ 0 ];
   for( auto const & [ intfId, l3Id ] : intf() )
      if( newest && Nelto::EthIntfId::isEthIntfId( intfId ) && isNewer( slotOf( intfId ), newest ) ) {
         // Watchers hear it go and come under the same name and number, while its VLANs stay as
         // they are.
         intfDel( intfId );
         intfIs( intfId, l3Id );
      }
   for( auto const & [ slotName, slot ] : koraStatus_->slotInfo() )
      handleCard( slotName );
}

void KnownIntfs::handleCard( Vek::String const & slotName ) {
   if( auto const slot = koraStatus_->slotInfo( slotName ); isNewer( slot, newestCard_[ 0 ] ) )
      newestCard_.is( 0, slot.cardGenIdTime );
   // Also done when the card is gone, for isThere() then turns its ports down. Their
   // sub-interfaces follow through handleIntf().
   for( auto const & [ intfId, port ] : koraStatus_->systemPhyPortId() )
      if( isPort( intfId ) && intfIdToLinecardName( *koraStatus_, intfId ) == slotName )
         handleIntf( intfId );
}

void KnownIntfs::handleVlan( Bridging::VlanId const & vlanId ) {
   IntfId const intfId = ofVlan( vlanId );
   // A VLAN that hardware still gives to the interface is kept, even if it is configured. One that
   // was left, say 100 after a move to 200, becomes nobody's here.
   if( bridgingConfig_->vlanHas( vlanId ) && uxoL3IntfTable_->intfIdToL3Id( intfId ) != vlanId
      && Nelto::VlanIntfId::vlanId( intfId ) != vlanId )
      vlanIntfIs( vlanId, {} );
}

} // namespace KoraCounters
