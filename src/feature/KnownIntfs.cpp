#include "feature/KnownIntfs.h"

#include <cmath>

namespace KoraCounters {

using Interface::EthIntfStatusDir;
using Interface::IntfConfigDir;
using Interface::SubIntfStatusDir;
using Nelto::IntfId;
using Nelto::SubIntfId;

namespace {

bool isPort( IntfId const & intfId ) {
   return Nelto::EthIntfId::isEthIntfId( intfId ) && !SubIntfId::isSubIntfId( intfId );
}

bool isNewer( Hardware::Kora::SlotInfo const & slot, Vek::Seconds than ) { // none is there: it isn't
   return slot.cardGenIdTime > than && std::isfinite( slot.cardGenIdTime );
}

IntfId parentOf( IntfId const & subIntfId ) { return subIntfId.view().substr( 0, subIntfId.view().rfind( '.' ) ); }

} // namespace

KnownIntfs::KnownIntfs(
   Vek::Ptr<FlexCounterCommonSmInfo const> const & common, Vek::Ptr<UxoL3Intf::Table const> const & uxoL3IntfTable )
   : ethIntfStatusDir_(
      common->ethIntfStatusDir(), this, { { EthIntfStatusDir::intfStatusAttr, &KnownIntfs::handleIntf } } ),
     koraStatus_( common->koraStatus(), this,
        { { Hardware::Kora::Status::systemPhyPortIdAttr, &KnownIntfs::handleIntf },
           { Hardware::Kora::Status::slotInfoAttr, &KnownIntfs::handleCard } } ),
     subIntfStatusDir_( common->entityManager()->mounted<SubIntfStatusDir const>( "interface/status/subintf" ), this,
        { { SubIntfStatusDir::intfStatusAttr, &KnownIntfs::handleIntf } } ),
     subIntfConfigDir_( common->entityManager()->mounted<IntfConfigDir const>( "interface/config/subintf" ), this,
        { { IntfConfigDir::intfConfigAttr, &KnownIntfs::handleIntf } } ),
     vlanIntfConfigDir_( common->entityManager()->mounted<IntfConfigDir const>( "interface/config/eth/vlan" ), this,
        { { IntfConfigDir::intfConfigAttr, &KnownIntfs::handleIntf } } ),
     lagIntfConfigDir_( common->entityManager()->mounted<IntfConfigDir const>( "interface/config/eth/lag" ), this,
        { { IntfConfigDir::intfConfigAttr, &KnownIntfs::handleIntf } } ),
     uxoL3IntfTable_( uxoL3IntfTable, this, { { UxoL3Intf::Table::intfL3IdAttr, &KnownIntfs::handleIntf } } ),
     bridgingConfig_( common->entityManager()->mounted<Bridging::Config const>( "bridging/config" ), this,
        { { Bridging::Config::vlanAttr, &KnownIntfs::handleVlan } } ) {
   VEK_ASSERT( uxoL3IntfTable_ );
   vlanIntfs_.writerIs( "KoraCounters/vlanIntfs" );
   vlanIntfs_.resize( Bridging::VlanId::bounds.max + 1 );
   newestCard_.writerIs( "KoraCounters/newestCard" );
   newestCard_.resize( 1 );
   auto const addAll = [ this ]( auto const & intfs ) {
      for( auto const & [ intfId, its ] : intfs )
         handleIntfAlone( intfId );
   };
   if( ethIntfStatusDir_ )
      addAll( ethIntfStatusDir_->intfStatus() );
   if( koraStatus_ )
      addAll( koraStatus_->systemPhyPortId() );
   addAll( subIntfStatusDir_->intfStatus() );
   addAll( uxoL3IntfTable_->intfL3Id() );
   addAll( subIntfConfigDir_->intfConfig() );
   addAll( vlanIntfConfigDir_->intfConfig() );
   for( U32 vlan = 0; vlan != vlanIntfs_.size(); ++vlan )
      if( auto [ intfId, hasLeft ] = vlanIntfs_[ vlan ]; intfId != IntfId() ) {
         auto const l3Id = uxoL3IntfTable_->intfIdToL3Id( intfId );
         if( l3Id )
            hasLeft = l3Id != vlan;
         bool const known = intfHas( intfId ) // it may have gone while there was no agent
            || lagIntfConfigDir_->intfConfigHas( intfId );
         vlanIntfIs( vlan, known ? VlanIntf{ intfId, hasLeft } : VlanIntf() );
         if( known && !l3Id && !( hasLeft && intf( intfId ) ) )
            intfIs( intfId, vlan ); // its number isn't told yet
      }
   for( Bridging::VlanId const vlanId : bridgingConfig_->vlan() )
      handleVlan( vlanId );
}

bool KnownIntfs::hasStatus( IntfId const & intfId ) const {
   return ( ethIntfStatusDir_ && ethIntfStatusDir_->intfStatusHas( intfId ) )
      || subIntfStatusDir_->intfStatusHas( intfId );
}

bool KnownIntfs::hasMore( IntfId const & intfId ) const {
   return uxoL3IntfTable_->intfIdToL3Id( intfId ) || subIntfConfigDir_->intfConfigHas( intfId )
      || vlanIntfConfigDir_->intfConfigHas( intfId )
      || ( intfHas( intfId ) && lagIntfConfigDir_->intfConfigHas( intfId ) );
}

bool KnownIntfs::isThere( IntfId const & intfId ) const {
   if( hasStatus( intfId ) )
      return true;
   if( isPort( intfId ) )
      return isPortThere( intfId );
   IntfId const liesOn = SubIntfId::isSubIntfId( intfId ) ? parentOf( intfId ) : intfId;
   return ( !isPort( liesOn ) || isPortThere( liesOn ) ) && hasMore( intfId );
}

bool KnownIntfs::isPortThere( IntfId const & port ) const {
   return hasStatus( port ) || ( koraStatus_ && koraStatus_->systemPhyPortIdHas( port ) );
}

void KnownIntfs::vlanIntfIs( U32 vlan, VlanIntf const & its ) {
   if( vlanIntfs_.is( vlan, its ) )
      subIntfVlans_[ vlan ] = Nelto::SubIntfId::isSubIntfId( its.intfId );
}

void KnownIntfs::handleIntf( IntfId const & intfId ) {
   handleIntfAlone( intfId );
   if( !isPort( intfId ) )
      return;
   Vek::String const onIt = intfId.stringValue() + '.';
   for( auto next = subIntfs_.lower_bound( onIt ); next != subIntfs_.end() && next->startsWith( onIt ); ) {
      IntfId const its = *next;
      handleIntfAlone( its );
      next = subIntfs_.upper_bound( its );
   }
}

void KnownIntfs::handleIntfAlone( IntfId const & intfId ) {
   if( !hasMore( intfId ) )
      subIntfs_.erase( intfId );
   else if( SubIntfId::isSubIntfId( intfId ) )
      subIntfs_.insert( intfId );
   if( isThere( intfId ) ) {
      auto const before = intf( intfId ), l3Id = uxoL3IntfTable_->intfIdToL3Id( intfId );
      if( l3Id && uxoL3IntfTable_->l3IdToIntfId( l3Id ) == intfId )
         vlanIntfIs( l3Id, { intfId } ); // unless another one has taken it over, and this one is about to leave
      if( before && before != l3Id && vlanIntfs_[ before ].intfId == intfId ) {
         vlanIntfIs( before, { intfId, l3Id != 0 } );
         handleVlan( before ); // it may have become an ordinary one already
      }
      intfIs( intfId, l3Id ? l3Id : before );
   } else if( intfHas( intfId ) ) {
      for( U32 vlan = 0; vlan != vlanIntfs_.size(); ++vlan )
         if( vlanIntfs_[ vlan ].intfId == intfId )
            vlanIntfIs( vlan, {} );
      intfDel( intfId );
   }
}

void KnownIntfs::cardsAreNew() {
   if( !koraStatus_ )
      return;
   F64 const newest = newestCard_[ 0 ];
   for( auto const & [ intfId, l3Id ] : intf() )
      if( newest && Nelto::EthIntfId::isEthIntfId( intfId )
         && isNewer( koraStatus_->slotInfo( Hardware::Kora::intfIdToLinecardName( intfId ) ), newest ) ) {
         intfDel( intfId );
         intfIs( intfId, l3Id );
      }
   for( auto const & [ slotName, slot ] : koraStatus_->slotInfo() )
      handleCard( slotName );
}

void KnownIntfs::handleCard( Vek::String const & slotName ) {
   if( auto const slot = koraStatus_->slotInfo( slotName ); isNewer( slot, newestCard_[ 0 ] ) )
      newestCard_.is( 0, slot.cardGenIdTime );
}

void KnownIntfs::handleVlan( Bridging::VlanId const & vlanId ) {
   IntfId const intfId = ofVlan( vlanId );
   if( bridgingConfig_->vlanHas( vlanId ) && uxoL3IntfTable_->intfIdToL3Id( intfId ) != vlanId
      && Nelto::VlanIntfId::vlanId( intfId ) != vlanId )
      vlanIntfIs( vlanId, {} );
}

} // namespace KoraCounters
