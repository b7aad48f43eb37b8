#include "sim/Vlans.h"

namespace Sim {

using namespace Hardware::Kora;
using Bridging::HwEnabled;

namespace {

constexpr U32 smallestFrame = 64;
constexpr U32 largestFrame = 9216;
constexpr Direction directions[] = { in, out };

// Where the chips count them. An engine has room for all VLANs, and a VLAN's address is its number.
constexpr Counters::CrpsSource sources[] = { { Counters::ingressFlex_, 8 }, { Counters::egressFlex_, 4 } };
constexpr FlexCounters::FeatureId features[] = { FlexCounters::VlanIngress_, FlexCounters::VlanEgress_ };

} // namespace

Vlans::Vlans( Switch & itsSwitch, U32 seed )
   : switch_( itsSwitch ),
     random_( seed ),
     config_( switch_.entity<Bridging::Config>( "bridging/config" ) ),
     requests_( switch_.entity<Bridging::VlanCountersCliReq>( "bridging/vlan/clireq" ) ),
     hwEnabled_( switch_.entity<HwEnabled>( "bridging/hwenabled" ), this,
        { { HwEnabled::vlanIngressCountersEnabledAttr, &Vlans::handleEnabled },
           { HwEnabled::vlanEgressCountersEnabledAttr, &Vlans::handleEnabled } } ) {}

// ---- Packets ----

void Vlans::send( U32 bursts, U32 packets ) {
   std::vector<FapId> faps;
   for( auto const & [ fap, name ] : switch_.status()->fapName() )
      faps.push_back( fap );
   while( bursts-- && !vlans_.empty() && !faps.empty() ) {
      U32 const vlan = *std::next( vlans_.begin(), below( static_cast<U32>( vlans_.size() ) ) );
      Direction const direction = directions[ below( 2 ) ];
      FapId const fap = faps[ below( static_cast<U32>( faps.size() ) ) ];
      U32 const core = below( switch_.status()->fapNumCores( fap ) );
      Counts burst{ 1 + below( packets ), 0 };
      burst.bytes = burst.packets * ( smallestFrame + below( largestFrame - smallestFrame ) ) + below( 64 );
      if( switch_.count( features[ direction ], fap, core, vlan, burst ) ) {
         counted_[ { vlan, direction } ] += burst;
         sent_ += burst;
      }
   }
}

Vlans::Ledger Vlans::untaken( Chip const & chip ) {
   Ledger its;
   for( auto const & [ at, counts ] : chip.untaken() )
      for( Direction const direction : directions )
         if( at.source == sources[ direction ] )
            its[ { at.address, direction } ] += counts;
   return its;
}

Vlans::Ledger Vlans::untaken() const {
   Ledger all;
   for( auto const & [ fap, name ] : switch_.status()->fapName() )
      if( auto const chip = switch_.chip( fap ); !gone_.contains( chip ) )
         for( auto const & [ key, counts ] : untaken( *chip ) )
            all[ key ] += counts;
   return all;
}

Counts Vlans::shown( U32 vlan, Direction direction ) const {
   auto const at = [ key = std::pair( vlan, direction ) ]( Ledger const & ledger ) {
      auto const it = ledger.find( key );
      return it == ledger.end() ? Counts() : it->second;
   };
   return enabled_[ direction ] ? at( counted_ ) - at( before_ ) : at( last_ );
}

std::map<U32, VlanCounts> Vlans::shown() const {
   std::map<U32, VlanCounts> counts;
   if( enabled_[ in ] || enabled_[ out ] )
      for( U32 const vlan : vlans_ )
         counts[ vlan ] = { shown( vlan, in ), shown( vlan, out ) };
   return counts;
}

// ---- When counting begins ----

// The VLAN shows this much now. What the chips still hold comes on top.
void Vlans::beginWith( U32 vlan, Direction direction, Counts const & shown, Ledger const & untaken ) {
   std::pair const key( vlan, direction );
   auto const held = untaken.find( key );
   before_[ key ] = counted_[ key ] - shown - ( held == untaken.end() ? Counts() : held->second );
   last_[ key ] = shown;
}

void Vlans::add( U32 vlan ) {
   vlans_.insert( vlan );
   config_->vlanIs( vlan );
   for( Direction const direction : directions )
      beginWith( vlan, direction, {}, untaken() );
}

void Vlans::remove( U32 vlan ) {
   vlans_.erase( vlan );
   config_->vlanDel( vlan );
}

void Vlans::clear( Vek::String const & what ) {
   requests_->clearCountersRequestIs( what, switch_.moment() );
   Ledger const held = untaken();
   for( U32 const vlan : vlans_ )
      if( what == "all" || what == std::to_string( vlan ) )
         for( Direction const direction : directions )
            beginWith( vlan, direction, {}, held );
}

void Vlans::handleEnabled() {
   std::array const now{ hwEnabled_->vlanIngressCountersEnabled(), hwEnabled_->vlanEgressCountersEnabled() };
   handleGone();
   Ledger const held = untaken();
   for( Direction const direction : directions )
      if( now[ direction ] != enabled_[ direction ] ) {
         for( U32 const vlan : vlans_ )
            beginWith( vlan, direction, shown( vlan, direction ), held );
         enabled_[ direction ] = now[ direction ];
      }
   if( !now[ in ] && !now[ out ] ) // the tables are gone
      last_.clear();
}

// ---- Accidents ----

void Vlans::handleGone() {
   for( auto const & [ fap, name ] : switch_.status()->fapName() )
      if( auto const chip = switch_.chip( fap ); chip->gone() && gone_.insert( chip ).second )
         for( auto const & [ key, counts ] : untaken( *chip ) ) {
            counted_[ key ] = counted_[ key ] - counts;
            lost_ += counts;
         }
}

void Vlans::pull( U32 slot ) {
   for( auto const & [ fap, name ] : switch_.status()->fapName() )
      if( fap / switch_.status()->maxFapsPerSlot() == slot )
         switch_.chip( fap )->goneIs( switch_.chip( fap )->accesses() );
   handleGone();
   switch_.pull( slot );
}

} // namespace Sim
