#include "sim/Routes.h"

namespace Sim {

using Hardware::Kora::CounterHwKey;

Vek::String MplsRoutes::change() {
   Vek::String const route = someObject();
   if( objects().contains( route ) )
      return below( 2 ) ? toggle() : ( clear( "all" ), kind() + " clear" );
   add( route );
   return kind() + " " + route;
}

void MplsRoutes::configure( Vek::String const & route, bool there ) {
   Mpls::RouteKey key;
   key.labelStack.labels = 1;
   key.labelStack.label[ 0 ] = static_cast<U32>( std::stoul( route.substr( 6 ) ) );
   keyIs<Hardware::Kora::LfibCounterHwKeyMapTable>(
      "hardware/kora/mplsLfib/counterkeyinfo", { numberOf( route ), FapId::anyFap() }, key, there );
}

void MulticastRoutes::configure( Vek::String const & route, bool there ) {
   FlexCounters::CounterIndex const index = std::stoul( route.substr( 6 ) );
   auto const active = switch_.table<FlexCounters::CounterKeyTable>( "hardware/kora/ipv4Mcast/activecounterkeys" );
   auto const keyIsThere = [ & ] {
      keyIs<Hardware::Kora::CounterHwKeyMapTable>(
         "hardware/kora/ipv4Mcast/counterkeyinfo", { numberOf( route ), FapId::anyFap() }, index, there );
   };
   if( there ) {
      active->counterKeyIs( { index } );
      keyIsThere();
   } else
      inEitherOrder( switch_, below( 4 ), keyIsThere, [ & ] { active->counterKeyDel( index ); } );
}

} // namespace Sim
