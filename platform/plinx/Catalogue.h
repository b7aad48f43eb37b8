#pragma once
// The tables that the counters agent publishes: path, key and record of each. Any process may use them, with no more of
// the agent than this header and plinx/Reader.h:
//
//    Catalogue::PairReader vlans( "/dev/shm/kora", Catalogue::vlans );
//    vlans.for_each( []( std::uint16_t vlan, Catalogue::Vlan const & total, Catalogue::Vlan const & snapshot ) {
//       std::cout << vlan << ": " << total.inPackets - snapshot.inPackets << " packets came in\n";
//    } );
//
// A `Table` tells its counts as they are. A `Pair` is two tables of the same keys: running totals, and a snapshot of them
// at the last clear. What has been counted since then is the difference, which wraps like all counts; neither table means
// anything alone.
//
// Records have the layout of the agent's own, which src/agent/CatalogueLayouts.cpp compares when it is built.
// Keys with gaps between their members (rules, flows, queues, drops) are found by walks only, not by look-ups.

#include "plinx/Reader.h"

#include <cstdio>

namespace Catalogue {

template<class K, class R>
struct Table {
   using Key = K;
   using Record = R;

   char const * path;

   std::string folder() const { return std::string( path, std::string_view( path ).rfind( '/' ) ); }
};

template<class K, class R>
struct Pair {
   using Key = K;
   using Record = R;

   char const * totals;
   char const * snapshots;
};

// For the agent: whether its own type may stand in for one of these.
template<class Ours, class Theirs>
constexpr bool isAlike = sizeof( Ours ) == sizeof( Theirs ) && alignof( Ours ) == alignof( Theirs );

using Intf = Plinx::Text<32>; // an interface's name

// ---- Interfaces ----

struct Port { // Ethernet ports. The top bit of outBytes, queueDiscards and Ethernet statistics stands for "no count"
   Intf intf;
   std::uint64_t outUnicast, outMulticast, outBroadcast, inUnicast, inMulticast, inBroadcast, unused, outBytes,
      inBytes, inDiscards, inErrors, queueDiscards, outErrors;
   double timestamp;
   double rateTime, inPacketRate, outPacketRate, inByteRate, outByteRate; // a second
   std::array<std::uint64_t, 35> ethernet;
   std::array<std::uint64_t, 16> pauses; // by kind and priority
};

constexpr Table<Intf, Port> ports{ "counters/ethIntf/KoraCounters/current/counter" };

struct IntfCounts { // of interfaces that features count; only packets and bytes
   Intf intf;
   std::uint64_t outPackets, outMulticast, outBroadcast, inPackets, inMulticast, inBroadcast, unused, outBytes,
      inBytes, others[ 4 ];
   double timestamp;
   double rateTime, inPacketRate, outPacketRate, inByteRate, outByteRate; // a second, of the totals alone

   bool operator==( IntfCounts const & ) const = default;
};

constexpr Pair<Intf, IntfCounts> vlanIntfs{ "interface/counter/svi/current/counter",
   "interface/counter/svi/snapshot/counterSnapshot" };
constexpr Pair<Intf, IntfCounts> subIntfs{ "interface/counter/subintf/current/counter",
   "interface/counter/subintf/snapshot/counterSnapshot" };
constexpr Pair<Intf, IntfCounts> greTunnels{ "interface/counter/tunnel/fastpath/current/counter",
   "interface/counter/tunnel/fastpath/snapshot/counterSnapshot" };

struct Denied { // packets that access lists have dropped, by the port that they came in at
   Intf intf;
   std::uint64_t packets;
   std::uint64_t total; // the agent's own notes
   std::uint32_t place;
};

constexpr Table<Intf, Denied> denied{ "interface/status/counter/acldrop/KoraCounters/counter" };

// ---- What features count ----

struct Counts {
   std::uint64_t packets, bytes;

   bool operator==( Counts const & ) const = default;
};

template<class K, class C = Counts>
struct Entry {
   K key;
   C counts;

   bool operator==( Entry const & ) const = default;
};

template<class K, class C = Counts>
using EntryPair = Pair<K, Entry<K, C>>;

struct Vlan { // the chips count all its packets as unicast ones
   std::uint16_t vlan;
   std::uint64_t inBytes, inPackets, inMulticast, inBroadcast, outBytes, outPackets, outMulticast, outBroadcast;

   bool operator==( Vlan const & ) const = default;
};

constexpr Pair<std::uint16_t, Vlan> vlans{ "bridging/vlan/counter/vlanCounter",
   "bridging/vlan/counterSnapshot/vlanCounterSnapshot" };

struct IntfClass {
   Intf intf;
   std::uint8_t number; // traffic class, or transmit queue

   auto operator<=>( IntfClass const & ) const = default;
};

constexpr EntryPair<IntfClass> trafficClasses{ "counter/vlanTc/current", "counter/vlanTc/snapshot" };
constexpr EntryPair<IntfClass, std::uint64_t> congestionMarks{ "counter/ecn/current", "counter/ecn/snapshot" };

struct IntfPackets {
   Intf intf;
   std::uint32_t type; // 1 and 2: IP, 3: MPLS

   auto operator<=>( IntfPackets const & ) const = default;
};

constexpr EntryPair<IntfPackets> ipIn{ "counter/ip/IpIngress/current", "counter/ip/IpIngress/snapshot" }; // by port
constexpr EntryPair<IntfPackets> ipRoutedIn{ "counter/ip/IpVsiIngress/current",
   "counter/ip/IpVsiIngress/snapshot" }; // by the interface that routes them
constexpr EntryPair<IntfPackets> ipOut{ "counter/ip/IpEgress/current", "counter/ip/IpEgress/snapshot" };
constexpr EntryPair<Intf> mplsIn{ "counter/mplsInterfaceIngress/current", "counter/mplsInterfaceIngress/snapshot" };

struct Labels { // of an MPLS route
   std::uint32_t size;
   std::array<std::uint32_t, 12> label; // outermost first, then zeros

   auto operator<=>( Labels const & ) const = default;
};

struct Address {
   std::uint32_t family;               // 1: IPv4, 2: IPv6
   std::array<std::uint8_t, 16> bytes; // IPv4 in the first four, then zeros

   auto operator<=>( Address const & ) const = default;
};

struct Policy { // for traffic to an endpoint
   Address endpoint;
   std::uint32_t color;

   auto operator<=>( Policy const & ) const = default;
};

struct VtepCounts { // of what came out of a VXLAN tunnel
   Counts dropped, known, unknown;

   bool operator==( VtepCounts const & ) const = default;
};

constexpr EntryPair<Labels> mplsRoutes{ "counter/mplsLfib/current", "counter/mplsLfib/snapshot" };
constexpr EntryPair<std::uint64_t> multicastRoutes{ "counter/ipv4Mcast/current", "counter/ipv4Mcast/snapshot" };
struct Rate { // a second
   std::uint64_t route;
   double packets, bytes;
};

constexpr Table<std::uint64_t, Rate> multicastRates{ "counter/ipv4Mcast/rate/rate" };

constexpr EntryPair<std::uint64_t> tunnels{ "counter/tunnel/current", "counter/tunnel/snapshot" };
constexpr EntryPair<Policy> policies{ "srTePolicy/policyCounterTable/policyCounter",
   "srTePolicy/policyCounterTable/policySnapshot" };
constexpr EntryPair<Address> decapGroups{ "counter/decapGroup/current", "counter/decapGroup/snapshot" };
constexpr EntryPair<Address, VtepCounts> vteps{ "counter/vtepDecap/current", "counter/vtepDecap/snapshot" };

struct Flow {
   Address source, destination;
   std::uint16_t sourcePort, destinationPort;
   std::uint8_t protocol;

   auto operator<=>( Flow const & ) const = default;
};

struct FlowCounts {
   std::uint64_t packets, bytes;
   Intf intf; // where it was seen last, and when
   double time;

   bool operator==( FlowCounts const & ) const = default;
};

constexpr EntryPair<Flow, FlowCounts> sampledFlows{ "counter/sampledFlowTracking/current",
   "counter/sampledFlowTracking/snapshot" }; // which nobody clears

struct Accelerator {          // of samples
   std::uint16_t accelerator; // `allAccelerators`: their sum
   std::uint32_t unused, clears;
   std::uint64_t samples;
   std::array<std::uint64_t, 8> others;
};

constexpr std::uint16_t allAccelerators = 0xfffe;
constexpr Table<std::uint16_t, Accelerator> accelerators{ "hardware/sflowAccel/counters/fpgaCounter" };

// ---- Queues ----

struct QueueCounts {
   std::uint64_t packets, bytes, droppedPackets, droppedBytes;

   bool operator==( QueueCounts const & ) const = default;
};

// The counts of a port's queue lie in a row, at `index`, in an array for each chip; the last one has those of chips that
// are gone. Their sum counts. Who reads them looks whether the version in the snapshots' table is even before, and the same
// after: it changes when they are cleared or move.
template<class K>
struct QueuePlace {
   K key;
   std::uint32_t index, version;

   bool operator==( QueuePlace const & ) const = default;
};

struct QueueIn {
   std::uint16_t core;
   Intf intf;
   std::uint8_t trafficClass;

   auto operator<=>( QueueIn const & ) const = default;
};

struct QueueOut {
   std::uint16_t chip, core; // chip 0x7ff: any
   Intf intf;
   std::uint8_t trafficClasses, dropPrecedences; // a bit for each
   std::uint32_t multicast;

   auto operator<=>( QueueOut const & ) const = default;
};

constexpr Pair<QueueIn, QueuePlace<QueueIn>> queuesIn{
   "flexCounter/table/IngressVoq/all/current/ingressVoqCountersMap",
   "flexCounter/table/IngressVoq/all/snapshot/ingressVoqCountersMap"
};
constexpr Pair<QueueOut, QueuePlace<QueueOut>> queuesOut{
   "flexCounter/table/EgressQueue/all/current/egressQueueCountersMap",
   "flexCounter/table/EgressQueue/all/snapshot/egressQueueCountersMap"
};

// Of "IngressVoq" or "EgressQueue", "current" or "snapshot".
inline std::string queueCounts( char const * when, unsigned chip, char const * feature ) {
   char path[ 80 ];
   std::snprintf( path, sizeof path, "%s-fap%02u-%s/queueCounter", when, chip, feature );
   return path;
}

struct PortChannelQueue { // that leaves
   Intf intf;
   std::uint8_t trafficClasses;
   std::uint32_t multicast;

   auto operator<=>( PortChannelQueue const & ) const = default;
};

using PortChannelOut = Entry<PortChannelQueue, QueueCounts>;

constexpr EntryPair<IntfClass, QueueCounts> portChannelQueuesIn{
   "Lag/QueueCounter/currentTable/IngressVoq/ingressVoqCountersEntry",
   "Lag/QueueCounter/snapshotTable/IngressVoq/ingressVoqCountersEntry"
};
constexpr EntryPair<PortChannelQueue, QueueCounts> portChannelQueuesOut{
   "Lag/QueueCounter/currentTable/EgressQueue/egressQueueCountersEntry",
   "Lag/QueueCounter/snapshotTable/EgressQueue/egressQueueCountersEntry"
};

struct LongestQueue { // the last maximum that a chip told
   std::uint16_t chip, core;
   std::uint32_t queue;

   auto operator<=>( LongestQueue const & ) const = default;
};

struct QueueLength {
   LongestQueue key;
   std::uint32_t length;
   std::uint64_t microseconds; // when
};

constexpr Table<LongestQueue, QueueLength> longestQueues{ "flexCounter/table/MaxQueueSize/all/current/entry" };

struct TransmitQueues { // of a port; 0 to 7 unicast, 8 to 15 multicast
   struct Queue {
      std::uint8_t isMulticast;
      std::uint64_t bytes, packets, droppedBytes, droppedPackets;
   };

   struct Rates { // a second
      double bytes, packets, droppedBytes, droppedPackets;
   };

   Intf intf;
   std::uint64_t droppedPackets, droppedBytes;
   double rateTime;
   std::uint64_t hasQueue; // a bit for each
   std::array<Queue, 17> queue;
   std::uint64_t hasRates;
   std::array<Rates, 17> rates;
};

constexpr Table<Intf, TransmitQueues> transmitQueues{ "counters/queue/KoraCounters/current/intfQueueCounter" };

// ---- Access lists ----

// Rules that number their cells share an array for each chip: by core, address, and then packets and bytes.
inline std::string ruleCells( unsigned chip ) {
   char path[ 40 ];
   std::snprintf( path, sizeof path, "aclCounters/fap%02u/aclCounter", chip );
   return path;
}

struct Rule {
   std::uint16_t core;
   std::uint32_t address;

   auto operator<=>( Rule const & ) const = default;
};

// The others have a table for each chip and feature: "Acl19", "Acl20" and "Acl50".
inline std::string ruleTable( unsigned chip, char const * feature ) {
   char path[ 60 ];
   std::snprintf( path, sizeof path, "aclCounters/fap%02u-%s/aclCounterEntry", chip, feature );
   return path;
}

// ---- Chips ----

struct Core {        // what it lets into its ingress queues, and what it turns away there
   std::uint16_t id; // in the system
   std::uint64_t enqueuedBytes, discardedBytes;
};

constexpr Table<std::uint16_t, Core> cores{ "hardware/kora/fap/ingressBwCounters/ingressBwCounter" };

struct Drop {            // inside a chip
   Plinx::Text<44> name; // the same for all chips
   std::uint32_t chip;

   auto operator<=>( Drop const & ) const = default;
};

struct Drops {
   Drop key;
   std::uint64_t count;
   std::uint64_t total; // the agent's own notes
   double lastChange;   // since 1970
};

constexpr Table<Drop, Drops> drops{ "hardware/counter/internalDrop/KoraCounters/internalDrop" };

// The counts of a chip's debug registers lie in an array, those now and those at each snapshot. A table tells where each
// begins; the empty name stands for now.
struct DebugCounts {
   Plinx::Text<64> name;
   std::uint32_t first, size;
   double timestamp;
};

inline std::string debugSnapshots( unsigned chip ) {
   return "KoraDebugCounters/" + std::to_string( chip ) + "/snapshot";
}

inline std::string debugCounts( unsigned chip ) { return "KoraDebugCounters/" + std::to_string( chip ) + "/count"; }

struct Samples { // packets that a chip sent for sampling
   std::uint16_t chip;
   std::uint64_t packets;
};

struct Ipsec { // packets that went through a chip's IPsec engine
   std::uint32_t chip;
   std::uint64_t packets;
};

constexpr Table<std::uint32_t, Ipsec> ipsec{ "hardware/kora/fap/counters/ipsec/ipsecEngineCounter" };

struct Trend { // packets of the last poll through all ports of a kind
   Plinx::Text<32> name;
   std::uint32_t index, chipType;
   std::uint64_t inPackets, outPackets;
};

constexpr Table<Plinx::Text<32>, Trend> trends{ "hardware/counter/flowTrendMonitor/flowTrend" };

constexpr Table<std::uint16_t, Samples> samples{
   "hardware/kora/counter/ireEventorCounter/current/ireEventorCounter"
};

// ---- Reading pairs ----

template<class K, class R>
class PairReader {
 public:
   PairReader( std::string const & root, Pair<K, R> const & its )
      : totals_( root, its.totals ),
        snapshots_( root, its.snapshots ) {}

   // Both as they were at one moment. None while one of them is missing: the object has just come, or is about to go.
   std::optional<std::pair<R, R>> lookup( K const & key ) {
      std::optional<R> snapshot = snapshots_.lookup( key );
      for( int tries = 0; tries != 100; ++tries ) {
         std::optional<R> const total = totals_.lookup( key );
         if( snapshot != std::exchange( snapshot, snapshots_.lookup( key ) ) )
            continue;
         if( total && snapshot )
            return std::pair( *total, *snapshot );
         if( !total && !snapshot )
            break;
         sched_yield(); // or both are changing
      }
      return std::nullopt;
   }

   // f( key, total, snapshot ). Raises Ilvon::Exception when the table has records of another layout.
   template<class F>
   void for_each( F const & f ) {
      if( found() == Plinx::Found::another )
         throw Ilvon::Exception( "Records of another layout" );
      std::vector<K> keys;
      totals_.for_each( [ & ]( R const & total ) { keys.push_back( Plinx::Table<K, R>::keyOf( total ) ); } );
      for( K const & key : keys )
         if( auto const its = lookup( key ) )
            f( key, its->first, its->second );
   }

   Plinx::Found found() { return totals_.found(); }

 private:
   Plinx::TableReader<K, R> totals_;
   Plinx::TableReader<K, R> snapshots_;
};

} // namespace Catalogue
