#pragma once
// The tables that the counters agent publishes: path, key and record of each, as the agent itself mounts them. Any process
// may read them, with no more of the agent than this header and plinx/Reader.h, which need C++20:
//
//    Catalogue::TableReader ports( Catalogue::ports );
//    if( std::optional<Catalogue::Port> const port = ports.lookup( "Ethernet3/1" ) )
//       std::cout << port->inErrors << " packets came in damaged\n";
//
//    Catalogue::PairReader vlans( Catalogue::vlans );
//    vlans.for_each( []( std::uint16_t vlan, Catalogue::Vlan const & total, Catalogue::Vlan const & snapshot ) {
//       std::cout << vlan << ": " << total.inPackets - snapshot.inPackets << " packets came in\n";
//    } );
//
// A `Table` tells its counts as they are. A `Pair` is two tables of the same keys: running totals, and a snapshot of them
// at the last clear. What has been counted since then is the difference, which wraps like all counts; neither table means
// anything alone. Queues of ports have a reader of their own.
//
// A table is empty until somebody switches its feature on. Readers raise Ilvon::Exception when there is no table at all,
// which means that the agent doesn't run or has its files elsewhere, and when a table has records of another layout.

#include "plinx/Reader.h"

#include <cstdio>
#include <map>

namespace Catalogue {

struct Place {
   Plinx::Text<96> path;

   std::string file() const { return std::string( path.view() ); }
   std::string folder() const { return file().substr( 0, path.view().rfind( '/' ) ); }
   std::string name() const { return file().substr( path.view().rfind( '/' ) + 1 ); }
};

template<class K, class R>
struct Table : Place {};

struct Array : Place {}; // of counts

template<class K, class R>
struct Pair {
   constexpr Pair( std::string_view itsTotals, std::string_view itsSnapshots )
      : totals{ { itsTotals } },
        snapshots{ { itsSnapshots } } {}

   Table<K, R> totals, snapshots;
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
   std::uint64_t samples, datagrams;
   std::array<std::uint64_t, 6> others;
   std::uint64_t packets; // that the samples stand for
};

constexpr std::uint16_t allAccelerators = 0xfffe;
constexpr Table<std::uint16_t, Accelerator> accelerators{ "hardware/sflowAccel/counters/fpgaCounter" };

// ---- Queues ----

struct QueueCounts {
   std::uint64_t packets, bytes, droppedPackets, droppedBytes;

   bool operator==( QueueCounts const & ) const = default;
};

// Where the counts of a port's queue are. `QueueReader` below reads them.
template<class K>
struct QueuePlace {
   K key;
   std::uint32_t index, version;

   bool operator==( QueuePlace const & ) const = default;
};

template<class K>
struct Queues {
   Pair<K, QueuePlace<K>> places;
   char const * feature;
};

struct QueueIn {
   std::uint16_t core;
   Intf intf;
   std::uint8_t trafficClass;

   auto operator<=>( QueueIn const & ) const = default;
};

constexpr std::uint16_t anyChip = 0x7ff;

struct QueueOut {
   std::uint16_t chip, core; // or `anyChip`
   Intf intf;
   std::uint8_t trafficClasses, dropPrecedences; // a bit for each
   std::uint32_t multicast;

   auto operator<=>( QueueOut const & ) const = default;
};

constexpr Queues<QueueIn> queuesIn{ { "flexCounter/table/IngressVoq/all/current/ingressVoqCountersMap",
                                       "flexCounter/table/IngressVoq/all/snapshot/ingressVoqCountersMap" },
   "IngressVoq" };
constexpr Queues<QueueOut> queuesOut{ { "flexCounter/table/EgressQueue/all/current/egressQueueCountersMap",
                                         "flexCounter/table/EgressQueue/all/snapshot/egressQueueCountersMap" },
   "EgressQueue" };

inline Array queueCounts( char const * when, unsigned chip, char const * feature ) { // "current" or "snapshot"
   char path[ 80 ];
   std::snprintf( path, sizeof path, "%s-fap%02u-%s/queueCounter", when, chip, feature );
   return { path };
}

// By chip: how it counts queues that leave. 1: each drop precedence, 2: all together, 0: nobody has told what it is. A
// queue that is on any chip has a place for either way, and where it goes the other way, a chip counts other queues.
constexpr Array queueOutWays{ "flexCounter/table/EgressQueue/all/way" };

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
inline Array ruleCells( unsigned chip ) {
   char path[ 40 ];
   std::snprintf( path, sizeof path, "aclCounters/fap%02u/aclCounter", chip );
   return { path };
}

struct Rule {
   std::uint16_t core;
   std::uint32_t address;

   auto operator<=>( Rule const & ) const = default;
};

// The others have a table for each chip and feature: "Acl19", "Acl20" and "Acl50".
inline Table<Rule, Entry<Rule>> ruleTable( unsigned chip, char const * feature ) {
   char path[ 60 ];
   std::snprintf( path, sizeof path, "aclCounters/fap%02u-%s/aclCounterEntry", chip, feature );
   return { path };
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

inline Table<Plinx::Text<64>, DebugCounts> debugSnapshots( unsigned chip ) {
   return { "KoraDebugCounters/" + std::to_string( chip ) + "/snapshot" };
}

inline Array debugCounts( unsigned chip ) { return { "KoraDebugCounters/" + std::to_string( chip ) + "/count" }; }

struct Samples { // packets that a chip sent for sampling
   std::uint16_t chip;
   std::uint64_t packets;

   bool operator==( Samples const & ) const = default;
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

// ---- Readers ----

template<class K, class R>
class TableReader : Plinx::TableReader<K, R> {
   using Base = Plinx::TableReader<K, R>;

 public:
   explicit TableReader( Table<K, R> const & its, std::string const & root = Plinx::root() )
      : Base( root, its.file() ),
        its_( its ),
        root_( root ) {}

   std::optional<R> lookup( K const & key, Plinx::Hint const & hint = {} ) {
      R record;
      return isThere() && Base::lookup( key, record, hint ) ? std::optional( record ) : std::nullopt;
   }

   template<class F>
   void for_each( F const & f ) { // f( record )
      if( isThere() )
         Base::for_each( f );
   }

   // Gets the first record at or after `slot`, and its slot. Hints from there spare look-ups the search.
   bool next( Plinx::U32 & slot, R & record ) { return isThere() && Base::next( slot, record ); }

   bool isThere() { // false: nobody has written there yet
      Plinx::Found const found = Base::found();
      if( found == Plinx::Found::another )
         throw Ilvon::Exception( "Records of another layout in " + its_.file() );
      if( found == Plinx::Found::nothing && !Plinx::hasTables( root_ ) )
         throw Ilvon::Exception( "No tables below " + root_ + ", where SHARED_MEM_ROOT would name another folder" );
      return found == Plinx::Found::table;
   }

 private:
   Place const its_;
   std::string const root_;
};

// By index. It reads 0 beyond the end, and its size is 0 while nobody has written there.
struct ArrayReader : Plinx::ArrayReader<std::uint64_t> {
   explicit ArrayReader( Array const & its, std::string const & root = Plinx::root() )
      : Plinx::ArrayReader<std::uint64_t>( root, its.file() ) {}
};

// A change takes microseconds, if its writer gets to run. Who meets one looks again, until look() finds all settled, or for a
// second: then its writer has died, and the next agent puts it in order.
template<class F>
void untilSettled( F const & look ) {
   using Clock = std::chrono::steady_clock;
   bool settled = look();
   for( auto const end = Clock::now() + std::chrono::seconds( 1 ); !settled && Clock::now() < end; settled = look() )
      usleep( 100 );
}

template<class K, class R>
class PairReader {
 public:
   explicit PairReader( Pair<K, R> const & its, std::string const & root = Plinx::root() )
      : totals_( its.totals, root ),
        snapshots_( its.snapshots, root ) {}

   // Both as they were at one moment. None while one of them is missing: the object has just come, or is about to go.
   std::optional<std::pair<R, R>> lookup( K const & key, Plinx::Hint const & hint = {} ) {
      Both both;
      untilSettled( [ & ] { return look( key, hint, both ); } );
      return both;
   }

   template<class F>
   void for_each( F const & f ) {    // f( key, total, snapshot )
      std::map<K, Plinx::Hint> keys; // a key mostly has the same slot in both tables
      R total;
      for( Plinx::U32 slot = 0; totals_.next( slot, total ); ++slot )
         keys[ Plinx::Table<K, R>::keyOf( total ) ].slot = slot;
      untilSettled( [ & ] {
         std::erase_if( keys, [ & ]( auto const & its ) {
            Both both;
            bool const settled = look( its.first, its.second, both );
            if( both )
               f( its.first, both->first, both->second );
            return settled;
         } );
         return keys.empty();
      } );
   }

 private:
   using Both = std::optional<std::pair<R, R>>;

   // False: they are changing. While both do, there is a total without its snapshot.
   bool look( K const & key, Plinx::Hint const & hint, Both & both ) {
      std::optional<R> const snapshot = snapshots_.lookup( key, hint ), total = totals_.lookup( key, hint );
      if( snapshot != snapshots_.lookup( key, hint ) )
         return false;
      if( total && snapshot )
         both.emplace( *total, *snapshot );
      return snapshot || !total || !snapshots_.isThere();
   }

   TableReader<K, R> totals_;
   TableReader<K, R> snapshots_;
};

// What each queue of a port has let through and dropped since its last clear. The counts lie in a row, at the index that a
// table tells, in an array for each chip; the last one has those of chips that are gone. Their sum counts. The version in
// the snapshots' table is odd while they are cleared or move, and another one after that.
template<class K>
class QueueReader {
 public:
   explicit QueueReader( Queues<K> const & its, std::string const & root = Plinx::root() )
      : root_( root ),
        feature_( its.feature ),
        places_( its.places.snapshots, root ),
        ways_( queueOutWays, root ) {}

   // A queue that an agent has left half changed when it died isn't told until the next one has put it in order.
   template<class F>
   void for_each( F const & f ) { // f( key, counts )
      findChips();
      std::vector<Found> queues;
      Found its;
      for( its.slot = 0; places_.next( its.slot, its.place ); ++its.slot )
         queues.push_back( its );
      untilSettled( [ & ] {
         findParts(); // after the places: counts may have moved to others
         auto changing = queues.begin();
         for( Found & queue : queues )
            if( !tell( queue, f ) )
               *changing++ = queue;
         queues.erase( changing, queues.end() );
         return queues.empty();
      } );
   }

 private:
   using Place = QueuePlace<K>;

   struct Found {
      std::uint32_t slot;
      Place place;
   };

   using Counts = std::array<std::uint64_t, sizeof( QueueCounts ) / sizeof( std::uint64_t )>;

   struct Chip {
      std::string file;
      ArrayReader now, then;
      std::vector<bool> parts{}; // of the file that have ever been written: to look at others would take memory

      bool counts( std::uint32_t index ) const {
         std::size_t const part = ( Plinx::headerSize + std::size_t{ index } * sizeof( std::uint64_t ) ) / partSize;
         return part < parts.size() && parts[ part ];
      }
   };

   static constexpr std::size_t partSize = 4096; // no page is smaller

   bool isOn( std::size_t chip, K const & key ) {
      if constexpr( std::same_as<K, QueueOut> ) {
         if( key.chip != anyChip )
            return key.chip == chip;
         std::uint64_t const way = ways_[ static_cast<std::uint32_t>( chip ) ];
         return !way || way == ( key.dropPrecedences == 0x0f ? 2 : 1 );
      }
      return true;
   }

   void findChips() {
      for( ;; ) {
         auto const number = static_cast<unsigned>( chips_.size() );
         Array const now = queueCounts( "current", number, feature_ ),
                     then = queueCounts( "snapshot", number, feature_ );
         Chip chip{ Plinx::arrayPath( root_, now.file() ), ArrayReader( now, root_ ), ArrayReader( then, root_ ) };
         if( !chip.now.size() )
            return;
         chips_.push_back( std::move( chip ) );
      }
   }

   void findParts() {
      for( Chip & chip : chips_ ) {
         chip.parts.clear();
         int const file = open( chip.file.c_str(), O_RDONLY | O_CLOEXEC );
         for( off_t at = 0; ( at = lseek( file, at, SEEK_DATA ) ) >= 0; ) {
            auto const first = static_cast<std::size_t>( at ) / partSize;
            at = lseek( file, at, SEEK_HOLE );
            chip.parts.resize( first );
            chip.parts.resize( ( static_cast<std::size_t>( at ) + partSize - 1 ) / partSize, true );
         }
         if( file >= 0 )
            close( file );
      }
   }

   // False: it is changing, or has moved. One that has gone is settled.
   template<class F>
   bool tell( Found & its, F const & f ) {
      std::uint32_t const first = its.place.index;
      Counts counts{};
      for( std::size_t chip = 0; chip != chips_.size(); ++chip )
         if( isOn( chip, its.place.key ) && chips_[ chip ].counts( first ) )
            for( std::uint32_t at = 0; at != counts.size(); ++at )
               counts[ at ] += chips_[ chip ].now[ first + at ] - chips_[ chip ].then[ first + at ];
      std::atomic_thread_fence( std::memory_order_acquire );
      Found now{ its.slot, {} };
      if( !places_.next( now.slot, now.place ) || now.slot != its.slot || now.place.key != its.place.key )
         return true;
      bool const settled = now.place == its.place && now.place.version % 2 == 0;
      if( settled )
         f( its.place.key, std::bit_cast<QueueCounts>( counts ) );
      its = now;
      return settled;
   }

   std::string const root_;
   char const * const feature_;
   TableReader<K, Place> places_;
   ArrayReader ways_;
   std::vector<Chip> chips_;
};

} // namespace Catalogue
