/*
 * Publishes or withdraws a sampled flow: the source address comes from its name, the rest of its
 * key is fixed, and its counter key is written for each chip number the system can have.
 */
#include "sim/Flows.h"

#include "features/Sampling.h"

namespace Sim {

void SampledFlows::configure( Vek::String const & flow, bool there ) {
   FlowTracking::IpFlowKey const key{ addressOf( flow ), addressOf( "10.3.0.1" ), 49152, 443, 6 };
   auto const offloaded = switch_.table<FlowTracking::HoFlowStatus>( "flowtracking/sampled/hwOffload/status" );
   auto const keysAre = [ & ] {
      for( U32 fap = 0; fap != switch_.status()->maxFapsInSystem(); ++fap )
         keyIs<Hardware::Kora::SampFlowTrackCounterHwKeyMapTable>(
            "hardware/kora/counter/sampledFlowTracking/counterkeymap", { numberOf( flow ), fap },
            Hardware::Kora::SampledFlow{ key, "Ethernet1/1" }, there );
   };
   // A new flow gets its status entry before its counter keys.
   if( there ) {
      offloaded->hoFlowIs( { key } );
      keysAre();
   } else
      inEitherOrder( switch_, below( 4 ), keysAre, [ & ] { offloaded->hoFlowDel( key ); } );
}

} // namespace Sim
