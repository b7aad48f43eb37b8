#include "sim/Routes.h"

namespace Sim {

using Hardware::Kora::CounterHwKey;

Vek::String MplsRoutes::change() {
   Vek::String const route = someObject();
   if( objects().contains( route ) )
      return below( 2 ) ? toggle() : ( clear( below( 2 ) ? "all" : route ), kind() + " clear" );
   add( route );
   return kind() + " " + route;
}

Nelto::BoundedMplsLabelStack MplsRoutes::labelsOf( Vek::String const & route ) {
   return { 1, { static_cast<U32>( std::stoul( route.substr( 6 ) ) ) } };
}

void MplsRoutes::configure( Vek::String const & route, bool there ) {
   keyIs<Hardware::Kora::LfibCounterHwKeyMapTable>( "hardware/kora/mplsLfib/counterkeyinfo",
      { numberOf( route ), FapId::anyFap() }, Mpls::RouteKey{ labelsOf( route ) }, there );
}

void MplsRoutes::requestClear( Vek::String const & route ) {
   clearRequestIs<Uxo::FlexCounter::MplsLfibCliClearConfig>(
      "hardware/counter/mplsLfib/clear/config", labelsOf( route ) );
}

void MulticastRoutes::configure( Vek::String const & route, bool there ) {
   FlexCounters::CounterIndex const index = indexOf( route );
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

void MulticastRoutes::requestClear( Vek::String const & route ) {
   clearRequestIs<Uxo::FlexCounter::Ipv4McastCliClearConfig>(
      "hardware/counter/ipv4Mcast/clear/config", indexOf( route ) );
}

} // namespace Sim
