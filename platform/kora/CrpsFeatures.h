#pragma once
// The counter features as the chips count them, one row each. What the geometry, the allocation policy and the
// feature information say about a feature, they say from here.

#include "flexcounters/FlexCounters.h"
#include "kora/CrpsCounters.h"

#include <algorithm>
#include <array>

namespace Hardware::Kora {

struct CrpsFeature {
   enum Table { noTable, table, aclTable, indirectAclTable }; // the last two while their toggles are on

   enum Majors : U32 { // the bit of each major
      anyMajor = 0,
      arads = 1 << majorArad_ | 1 << majorAradPlus_,
      qumranAx = 1 << majorQumranAx_,
      jerichos = 1 << majorJericho_ | 1 << majorJerichoPlus_ | qumranAx,
   };

   FlexCounters::FeatureId id = FlexCounters::Invalid_;
   Counters::CrpsSource sources[ 3 ]; // that can count it, best first
   U32 size[ 3 ] = {};                // counters it needs on each family; 0: not counted there
   Table inTable = noTable;           // its counts go to a table of its own rather than to the source's memory
   S32 packetBytes = 0;               // to be added to the chips' bytes for each packet
   U32 notOn = anyMajor;              // majors that can't count it
   CrpsCounters::CounterStorageType storage = CrpsCounters::packetsAndBytes_;
   bool sharesSource = false; // with other features

   constexpr bool isOn( FapType family ) const { return family != fapTypeUnknown_ && size[ family - 1 ] != 0; }

   constexpr bool isOn( Counters::CrpsSource const & source ) const {
      return source.sourceType != Counters::notAllocated_
         && std::find( std::begin( sources ), std::end( sources ), source ) != std::end( sources );
   }
};

// A feature that counts by VLAN also stands in two lists: `commonTables` in CrpsFeatures.cpp, since a VLAN that two features
// count would show each packet twice, and SubIntfCounterControlSm::isCounted(), since routed sub-interfaces have VLANs, too.
// clang-format off
inline constexpr auto crpsFeatures = [] {
   using namespace FlexCounters;
   using F = CrpsFeature;
   auto features = std::to_array<CrpsFeature>( {
      //                       sources, best first          Arad   Jericho Jericho2
      { IpIngress_,            { { 4, 7 } },              { 8192,  8192,   771 }, F::table },
      { SubIntfL3Ingress_,     { { 4, 8 } },              { 4096,  4096,  4096 }, F::table },
      { SubIntfL3Egress_,      { { 5, 4 } },              { 4096,  4096,  4096 }, F::table },
      { SviIngress_,           { { 4, 9 } },              { 8192,  8192,  8192 }, F::table },
      { SviEgress_,            { { 5, 5 } },              { 4096,  4096,  4096 }, F::table },
      { VlanIngress_,          { { 4, 8 } },              { 4096,  4096,  4096 }, F::table },
      { VlanEgress_,           { { 5, 4 } },              { 4096,  4096,  4096 }, F::table },
      { VlanTcIngress_,        { { 4, 10 } },            { 32768, 32768, 32768 }, F::table },
      { AclIngress_,           { { 4, 0 }, { 4, 1 }, { 4, 2 } }, { 8192, 8192, 8192 }, F::aclTable },
      { EgressAclDrop_,        { { 2, 0 } },             { 32852,    91,  4210 }, F::noTable },
      { Acl15_,                { { 5, 0 } },              { 8192,  8192,  8192 }, F::aclTable },
      { PbrIngress_,           { { 4, 1 }, { 4, 0 }, { 4, 2 } }, { 8192, 8192, 8192 }, F::aclTable },
      { Acl18_,                { { 4, 3 } },              { 8192,  8192,  8192 }, F::aclTable },
      { Acl19_,                { { 4, 4 } },              { 4096,  4096,  4096 }, F::indirectAclTable },
      { Acl20_,                { { 5, 1 } },              { 4096,  4096,  4096 }, F::indirectAclTable },
      { EgressTunnel_,         { { 5, 8 } },              { 8192,  8192,  8192 }, F::table, -4 },
      { IngressVoq_,           { { 1, 1 } },             { 65536, 65536, 65536 }, F::noTable },
      { EgressQueue_,          { { 2, 0 } },             { 32852,     0,     0 }, F::noTable, -4 },
      { EgressQueue_,          { { 3, 0 } },                 { 0, 16384, 16384 }, F::noTable, -4 },
      { EgressTunnel28_,       { { 5, 8 } },              { 8192,  8192,  8192 }, F::table, -4 },
      { VtepDecap_,            { { 4, 16 } },            { 32768, 32768, 24576 }, F::table },
      { IpIngress30_,          { { 4, 7 } },              { 8192,  8192,   771 }, F::table },
      { MplsLfib_,             { { 4, 13 } },             { 8192,  8192,  8192 }, F::table },
      { EgressTunnel32_,       { { 5, 8 } },              { 8192,  8192,  8192 }, F::table, -4 },
      { Ipv4Mcast_,            { { 4, 14 } },             { 8192,  8192,  8192 }, F::table },
      { MaxQueueSize_,         { { 1, 0 } },             { 32768, 32768, 32768 }, F::table, 0, F::anyMajor, CrpsCounters::maximum_ },
      { DecapGroup_,           { { 4, 15 } },            { 32768, 32768,  8192 }, F::table },
      { SubIntfL2Ingress_,     { { 4, 12 } },             { 8192,  8192,  8192 }, F::table },
      { SubIntfL2Egress_,      { { 5, 6 } },              { 8192,  8192,  8192 }, F::table, -4 },
      { GreTunnelIntfIngress_, { { 4, 17 } },             { 4096,  4096,  4096 }, F::table },
      { GreTunnelIntfEgress_,  { { 5, 9 } },              { 8192,  8192,  8192 }, F::table },
      { Acl42_,                { { 4, 5 } },              { 8192,  8192,  8192 }, F::aclTable },
      { IpEgress_,             { { 5, 7 } },              { 8192,  8192, 12288 }, F::table, -4 },
      { IpVsiIngress_,         { { 4, 11 } },                { 0, 12288, 12288 }, F::table, 0, F::arads },
      { EgressEcn_,            { { 2, 0 } },                 { 0, 16512,  4096 }, F::noTable, 0, F::arads | F::qumranAx },
      { Acl46_,                { { 5, 2 } },              { 8192,  8192,  8192 }, F::aclTable },
      { Acl47_,                { { 4, 6 } },              { 8192,  8192,  8192 }, F::aclTable },
      { SflowAccel_,           { { 6, 0 } },                 { 0,     0,   256 }, F::table, 0, F::arads | F::jerichos, CrpsCounters::packets_ },
      { Acl50_,                { { 5, 3 } },              { 4096,  4096,  4096 }, F::indirectAclTable },
      { TapAggIngress_,        { { 4, 2 }, { 4, 0 }, { 4, 1 } }, { 8192, 8192, 8192 }, F::aclTable },
      { SampledFlowTracking_,  { { 4, 18 } },            { 16384, 16384, 16384 }, F::table },
   } );
   for( F & feature : features )
      for( F const & other : features )
         for( Counters::CrpsSource const & source : other.sources )
            feature.sharesSource |= other.id != feature.id && feature.isOn( source );
   return features;
}();
// clang-format on

// The row of a feature, on any family or on that one. An empty row where there is none.
CrpsFeature const & crpsFeature( FlexCounters::FeatureId feature );
CrpsFeature const & crpsFeature( FlexCounters::FeatureId feature, FapType family );

} // namespace Hardware::Kora
