#pragma once
// The counter features by number. Only who names one needs this, so that another one costs nobody else a build.

#include "flexcounters/FeatureId.h"

namespace FlexCounters {

// clang-format off
#define FEATURE_IDS                                                                                                    \
   Invalid_ = 0,                IpIngress_ = 3,              SubIntfL3Ingress_ = 6,       SubIntfL3Egress_ = 7,        \
   SviIngress_ = 8,             SviEgress_ = 9,              VlanIngress_ = 10,           VlanEgress_ = 11,            \
   VlanTcIngress_ = 12,         AclIngress_ = 13,            EgressAclDrop_ = 14,         Acl15_ = 15,                 \
   PbrIngress_ = 17,            Acl18_ = 18,                 Acl19_ = 19,                 Acl20_ = 20,                 \
   EgressTunnel_ = 21,          IngressVoq_ = 22,            EgressQueue_ = 23,           EgressTunnel28_ = 28,        \
   VtepDecap_ = 29,             IpIngress30_ = 30,           MplsLfib_ = 31,              EgressTunnel32_ = 32,        \
   Ipv4Mcast_ = 33,             MaxQueueSize_ = 36,          DecapGroup_ = 37,            SubIntfL2Ingress_ = 38,      \
   SubIntfL2Egress_ = 39,       GreTunnelIntfIngress_ = 40,  GreTunnelIntfEgress_ = 41,   Acl42_ = 42,                 \
   IpEgress_ = 43,              IpVsiIngress_ = 44,          EgressEcn_ = 45,             Acl46_ = 46,                 \
   Acl47_ = 47,                 SflowAccel_ = 48,            Acl50_ = 50,                 TapAggIngress_ = 51,         \
   SampledFlowTracking_ = 52
// clang-format on

enum FeatureId : U32 { FEATURE_IDS };

} // namespace FlexCounters
