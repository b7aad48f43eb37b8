/*
 * Asks a mount group for the paths that the counter features read or write, from one table of
 * path, type and mode grouped by feature. Control runs straight through: the table is built, then
 * each row goes to doMount in the order written. Nothing is returned or kept, so whoever passes
 * the group has to close it afterwards and fetch the mounted objects itself. The paths are handed
 * over as they stand, with no cell prefix.
 */
#include "agent/FeatureMounts.h"

#include "agent/AgentTrace.h"
#include "agent/AgentTypes.h"
#include "flex/SubIntfCounterControlSm.h"

namespace KoraCounters {

// The table is built anew on each call because the sub-interface row depends on hasServiceTypes();
// both arms of that choice spell out Keldo::Mount, since bare braces cannot stand in a conditional
// expression. The three vxlan rows appear under egress tunnels and again under VTEP decapsulation,
// so 25 rows ask for 22 different paths; change the type or mode of such a pair together. The
// status of the MPLS table reset is the only row mounted for writing, and its config has the same
// type but is read.
void doFlexCounterFeatureMounts( Vek::Ptr<Keldo::MountGroup> const & mounts ) {
   VEK_TRACE( agentTrace, 8, "Agent::doFlexCounterFeatureMounts" );
   using Vek::type;
   // clang-format off
   Keldo::Mount const rows[] = {
      // MPLS labels
      { "hardware/counter/mplsLfib/clear/config",             type<Uxo::FlexCounter::MplsLfibCliClearConfig>(),   "r" },
      { "hardware/counter/mplsLfib/counterTableReset/status", type<Uxo::FlexCounter::MplsLfibCounterTableReset>(), "w" },
      { "hardware/counter/mplsLfib/counterTableReset/config", type<Uxo::FlexCounter::MplsLfibCounterTableReset>(), "r" },
      // egress tunnels
      { "hardware/counter/tunnel/clear/config",               type<Uxo::FlexCounter::TunnelCliClearConfig>(),     "r" },
      { "te/segmentrouting/srtepolicy/allpolicy",             type<SrTePolicy::PolicySelectionInput>(),           "r" },
      { "te/segmentrouting/srtepolicy/policycounterclear",    type<SrTePolicy::Counters::PolicyCliClearConfig>(), "r" },
      { "te/segmentrouting/srtepolicy/policykeyidmap",        type<SrTePolicy::PolicyKeyToIdMap>(),               "r" },
      { "vxlan/hardware/counter",                             type<Vxlan::VxlanHwCounter>(),                      "r" },
      { "vxlan/hardware/status",                              type<Vxlan::VxlanHwStatusDir>(),                    "r" },
      { "hardware/kora/tunnel/vxlan/herVtepStatus",           type<Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir>(),     "r" },
      // IPv4 multicast
      { "hardware/counter/ipv4Mcast/clear/config",            type<Uxo::FlexCounter::Ipv4McastCliClearConfig>(),  "r" },
      { "routing/multicast/vrf/config",                       type<Routing::Multicast::Fib::VrfConfig>(),         "r" },
      // sFlow accelerator
      { "hardware/sflowAccel/config",                         type<Hardware::SflowAccel::Config>(),               "r" },
      { "sflow/counterConfig",                                type<Sflow::CounterConfig>(),                       "r" },
      { "hardware/kora/sflowAccel/sflowPPMapping",            type<Hardware::Kora::SflowAccelPPMapping>(),        "r" },
      // VLAN interfaces
      { "interface/config/eth/vlan",                          type<Interface::VlanIntfConfigDir>(),               "r" },
      { "interface/status/eth/vlan",                          type<Interface::VlanIntfStatusDir>(),               "r" },
      // sub-interfaces: who knows those of pseudowires
      SubIntfCounterControlSm::hasServiceTypes()
         ? Keldo::Mount{ "interface/external/serviceType/winner", type<YaloExt::ServiceIntfTypeWinner>(),         "r" }
         : Keldo::Mount{ "pseudowire/agent/subintf",          type<Interface::SubIntfPwStatus>(),                 "r" },
      // decap groups
      { "hardware/counter/decapGroup/clear/config",           type<Uxo::FlexCounter::DecapGroupCliClearConfig>(), "r" },
      // VTEP decapsulation
      { "vxlan/hardware/counter",                             type<Vxlan::VxlanHwCounter>(),                      "r" },
      { "vxlan/hardware/status",                              type<Vxlan::VxlanHwStatusDir>(),                    "r" },
      { "hardware/kora/tunnel/vxlan/herVtepStatus",           type<Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir>(),     "r" },
      // GRE tunnel interfaces
      { "interface/config/tunnel/intf",                       type<Interface::TunnelIntfConfigDir>(),             "r" },
      { "interface/status/tunnel/intf",                       type<Interface::TunnelIntfStatusDir>(),             "r" },
      { "routing/hardware/status",                            type<Routing::Hardware::Status>(),                  "r" },
   };
   // clang-format on
   for( Keldo::Mount const & mount : rows )
      mounts->doMount( mount );
}

} // namespace KoraCounters
