/*
 * Lets the counts of ports follow the port map, and tells the counter addresses of IP packets.
 * handlePortMap() compares each port's place with the one remembered in ports_ and loses, removes
 * or adds counts accordingly. While no agent runs, ports that vanish are only noted in gone_, and
 * handleStart() settles them before the base class starts. Kinds that don't count by port number
 * keep their counts through a move.
 */
#include "sim/PortTraffic.h"

#include "features/Bridging.h"
#include "kora/CrpsCounters.h"
#include "uxo/Uxo.h"

namespace Sim {

using namespace Hardware::Kora;

PortTraffic::PortTraffic( Switch & itsSwitch, U32 seed, std::vector<char const *> columns, FeatureId feature,
   std::vector<FeatureId> const & others )
   : PublishedTraffic( itsSwitch, seed, std::move( columns ), { feature }, others ),
     status_( switch_.status(), this, { { Status::portMapVersionNumberAttr, &PortTraffic::handlePortMap } } ),
     clears_( switch_.entity<CliReqConfig>( "hardware/kora/system/config/clireq" ), this,
        { { CliReqConfig::clearCountersRequestAttr, &PortTraffic::handleClearRequest } } ) {}

void PortTraffic::handlePortMap() {
   for( auto it = ports_.begin(); it != ports_.end(); ) {
      // Steps on before the entry may be erased below.
      auto const & [ port, place ] = *it++;
      if( switch_.hasPort( port ) ) {
         // ports_ gets the new places only in the second loop; earlier, a move would go unnoticed
         // here.
         PortMap const now = status_->portMap( status_->systemPhyPortId( port ) );
         if( now != place && isByPort() )
            lose( port );
      } else if( switch_.agent() ) {
         // The name is a reference into ports_, so the erasure has to come last.
         remove( port );
         ports_.erase( port );
      } else // the next one finds out, though it may be back by then
         gone_.insert( port );
   }
   for( auto const & [ intf, id ] : status_->systemPhyPortId() )
      if( switch_.hasPort( intf ) && !Nelto::SubIntfId::isSubIntfId( intf ) ) {
         ports_[ intf.stringValue() ] = status_->portMap( id );
         // A port noted in gone_ is still among the objects, so one that is back already isn't
         // added a second time.
         if( !objects().contains( intf.stringValue() ) )
            add( intf.stringValue() );
      }
}

void PortTraffic::handleClearRequest( Vek::String const & what ) {
   if( isByPort() )
      beginAnew( what );
}

void PortTraffic::handleStart() {
   // The set is emptied first, so whatever is noted during the loop waits for the next start. A
   // port that is back is removed all the same, and so begins with new counts.
   for( Vek::String const & port : std::exchange( gone_, {} ) ) {
      remove( port );
      if( switch_.hasPort( port ) )
         add( port );
      else
         ports_.erase( port );
   }
   PublishedTraffic::handleStart();
}

std::optional<U32> PortTraffic::numberAt( Vek::String const & port, FapId fap, U32 core ) const {
   if( !switch_.hasPort( port ) )
      return std::nullopt;
   auto const its = switch_.port( port );
   return its.fapId == fap && its.coreId == core ? std::optional<U32>( its.fapPortId ) : std::nullopt;
}

// ---- IP ----

Vek::String IpPackets::change() {
   if( below( 2 ) || objects().empty() )
      return toggle();
   Vek::String const port = somePort();
   switch_.clear( port );
   return kind() + " clear " + port;
}

// On Jericho2 a port has three neighbouring entries: number 4 has 15, 16 and 17. Elsewhere the
// core is bit 11 and type 2 sets bit 12, while MPLS flips the core bit. Number 4 on core 1 has
// 2176 for type 1, 6272 for type 2 and 128 for MPLS.
std::optional<U32> IpPackets::address( Vek::String const & port, U32 column, FapId fap, U32 core ) const {
   auto const number = numberAt( port, fap, core );
   if( !number )
      return std::nullopt;
   if( switch_.family( fap ) == fapTypeJericho2_ )
      return 3 * ( *number + 1 ) + column;
   bool const isMpls = column == 2;
   return ( *number & 0x3f ) << 5 | ( core ^ isMpls ) << 11 | ( column == 1 ) << 12;
}

Vek::String RoutedPackets::change() {
   if( below( 2 ) || objects().empty() )
      return toggle();
   Vek::String const port = somePort();
   tellAnew( port );
   return kind() + " anew " + port;
}

// The encapsulation entries stay. The VLAN comes back with the same number, as vlans_ remembers
// it.
void RoutedPackets::tellAnew( Vek::String const & port ) {
   switch_.entity<Bridging::Config>( "bridging/config" )->internalVlanDel( port );
   passTime();
   configure( port, true );
}

// Newer chips count by the port's internal VLAN, older ones by the encapsulation that its packets get.
void RoutedPackets::configure( Vek::String const & port, bool there ) {
   // The first port gets 2410, the next 2411. Nothing is taken out of the map, so a number never
   // passes to another port.
   U32 const vlan = vlans_.try_emplace( port, 2410 + vlans_.size() ).first->second;
   auto const bridging = switch_.entity<Bridging::Config>( "bridging/config" );
   auto const encaps = switch_.table<Uxo::HwEgressEncapInfoTable>( "hardware/uxo/egressencapinfo" );
   if( there )
      bridging->internalVlanIs( port, vlan );
   else
      bridging->internalVlanDel( port );
   U32 const offset = CrpsCounters::crpsCountersFactory( majorJericho_ )->egressEncapIndexOffset();
   for( U32 fap = 0; fap != switch_.status()->maxFapsInSystem(); ++fap )
      if( there )
         encaps->egressEncapInfoIs( { { vlan + offset, fap }, port, "", FlexCounters::ip1_ } );
      else
         encaps->egressEncapInfoDel( { vlan + offset, fap } );
}

// The port's number matters only for finding out whether it is on this core. VLAN 2411 is at 7233
// on Jericho2 and at 2411 elsewhere. configure() must have run for the port, else at() throws.
std::optional<U32> RoutedPackets::address( Vek::String const & port, U32, FapId fap, U32 core ) const {
   if( !numberAt( port, fap, core ) )
      return std::nullopt;
   U32 const vlan = vlans_.at( port );
   return switch_.family( fap ) == fapTypeJericho2_ ? 3 * vlan : vlan;
}

} // namespace Sim
