#pragma once
// Shared tables of the features that count by tunnel or multicast route.

#include "flexcounters/FeatureId.h"
#include "plinx/Table.h"

namespace FlexCounters {

struct PacketsAndOctets {
   U64 packets = 0;
   U64 octets = 0;

   PacketsAndOctets & operator+=( PacketsAndOctets const & other ) {
      packets += other.packets;
      octets += other.octets;
      return *this;
   }

   VEK_VALUE( PacketsAndOctets, packets, octets );
};

template<class Key, class Counts = PacketsAndOctets>
struct CounterEntry {
   Key key{};
   Counts counts{};

   VEK_VALUE( CounterEntry, key, counts );
};

struct ActiveCounterKey {
   CounterIndex key = 0;

   VEK_VALUE( ActiveCounterKey, key );
};

struct CounterKeyTable : Vek::Entity { // what other agents want counted
   PLINX_MAP( CounterIndex, ActiveCounterKey, counterKey );
};

struct RateEntry { // a second
   CounterIndex key = 0;
   F64 packetRate = 0;
   F64 octetRate = 0;

   VEK_VALUE( RateEntry, key, packetRate, octetRate );
};

struct RateCounterTable : Vek::Entity {
   PLINX_MAP( CounterIndex, RateEntry, rate );
};

} // namespace FlexCounters
