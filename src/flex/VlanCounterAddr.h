#pragma once
// The addresses under which the chips count by VLAN: fields of one word, whose other bits mean nothing. Ask isValid()
// first; where the field holds no VLAN, vlanId() raises RangeException. buildCounterAddr() is for simulated systems.

#include "features/Bridging.h"
#include "features/Qos.h"

namespace KoraCounters {

template<U32 shift>
struct AddrWithVlan {
   U32 value = 0;

   bool isValid() const { return field() != 0 && field() != 0xfff; }

   Bridging::VlanId vlanId() const { return field(); }

 private:
   U32 field() const { return value >> shift & 0xfff; }
};

struct VlanCounterAddr : AddrWithVlan<0> { // also of L3 sub-interfaces, by their internal VLAN
   static U32 buildCounterAddr( Bridging::VlanId vlanId );
};

struct SviIngressCounterAddr : AddrWithVlan<0> {
   bool routedPkt() const { return value >> 12 & 1; }

   static U32 buildCounterAddr( Bridging::VlanId vlanId, bool routedPkt );
};

struct VlanTcCounterAddr : AddrWithVlan<3> {
   Qos::TrafficClass trafficClass() const { return value & 7; }

   static U32 buildCounterAddr( Bridging::VlanId vlanId, Qos::TrafficClass trafficClass );
};

} // namespace KoraCounters
