// What a record costs in each counter feature, beside what it would with plain hash maps: a look-up of the name that the
// address stands for, one of that name's counts, and an addition. "ratio" says how many times as long. More than 2 is too
// slow. A new feature is a row at the end.

#include "bench/Seconds.h"
#include "flex/AclCountersControlSm.h"
#include "flex/EgressIpCounterControlSm.h"
#include "flex/MplsLfibCounterControlSm.h"
#include "flex/SubIntfCounterControlSm.h"
#include "flex/SviCounterControlSm.h"
#include "flex/VlanCounterControlSm.h"
#include "flex/VlanTcCounterControlSm.h"
#include "flexcounters/FlexCounters.h"
#include "sampling/EgressEcnCounterControlSm.h"
#include "sampling/Ipv4McastCounterControlSm.h"
#include "sampling/SampledFlowTrackingCounterControlSm.h"
#include "sampling/SflowAccelCounterControlSm.h"
#include "sim/Root.h"
#include "tunnel/DecapGroupCounterControlSm.h"
#include "tunnel/EgressTunnelCounterControlSm.h"
#include "tunnel/GreTunnelIntfCounterControlSm.h"
#include "tunnel/VtepDecapCounterControlSm.h"

#include <benchmark/benchmark.h>

#include <random>

namespace {

using namespace FlexCounters;
using namespace KoraCounters;

// Every row registers one benchmark while the program's static variables are initialized. When it
// runs, feature() builds a System of its own, makes the control state machine from it and feeds
// that 4,096 random records. The same numbers then go through two hash maps for comparison. The
// numbers must lie among the objects that System has entered, or the row would time records for
// something unknown.
constexpr U32 objects = 2000;

// Everything that the features read, for objects 1 to `objects`.
struct System {
   // The tables are filled before the two helpers at the end are made from them, and common gets
   // its pointers first. State machines are made only after all of this, in feature().
   System() {
      common->entityManagerIs( entities );
      common->koraStatusIs( koraStatus );
      koraStatus->supportedFapRevMajorIs( Hardware::Kora::majorJericho2c_, Hardware::Kora::fapTypeJericho2_ );
      koraStatus->fapRevisionIs( 0, Hardware::Kora::FapRevision::fapRevJericho2cA1() );
      koraStatus->fapTypeIs( 0, Hardware::Kora::fapTypeJericho2_ );
      koraStatus->fapNameIs( 0, "Fap1/0" );
      koraStatus->maxFapsInSystemIs( 1 );
      koraStatus->maxNumCoresPerFapIs( 2 );
      auto const ports = Vek::make<Interface::EthIntfStatusDir>();
      ports->intfStatusIs( "Ethernet1", Vek::make<Interface::IntfStatus>() );
      ports->intfStatusIs( "Ethernet2", Vek::make<Interface::IntfStatus>() );
      common->ethIntfStatusDirIs( ports );
      Hardware::Kora::SlotInfo slot;
      slot.slotType = Hardware::Kora::linecardSlot;
      slot.slotState = Hardware::Kora::slotStateInitialized_;
      koraStatus->slotInfoIs( "Linecard1", slot );
      auto const slice = Vek::make<Qos::SliceHwStatus>();
      // With eight classes on each of 256 ports there are 2,048 pairs, more than the 2,000 objects
      // that a row draws from.
      for( U32 port = 0; port != 256; ++port ) {
         Nelto::IntfId const intf = Vek::format( "Ethernet1/%u", port );
         koraStatus->portMapToIntfIdIs( { 0, port }, intf );
         auto const marks = Vek::make<Qos::EcnIntfCounterStatus>();
         for( U32 tc = 0; tc != 8; ++tc )
            marks->counterEnabledIs( tc, true );
         slice->ecnIntfCounterHwStatusIs( intf, marks );
      }
      for( U32 tc = 0; tc != 8; ++tc )
         classes->tcToTxQueueIs( tc, tc );
      slices->entityIs( "KoraFapNi-Linecard1", slice );
      // These are only created here and get no content, so that a state machine which looks them
      // up finds them.
      entities->entityIs<Routing::Multicast::Fib::VrfConfig>( "routing/multicast/vrf/config" );
      entities->entityIs<Uxo::FlexCounter::Ipv4McastCliClearConfig>( "hardware/counter/ipv4Mcast/clear/config" );
      entities->entityIs<Hardware::SflowAccel::Config>( "hardware/sflowAccel/config" );
      entities->entityIs<Sflow::CounterConfig>( "sflow/counterConfig" );
      entities->entityIs<Vxlan::VxlanHwStatusDir>( "vxlan/hardware/status" );
      entities->entityIs<Vxlan::VxlanHwCounter>( "vxlan/hardware/counter" );
      entities->entityIs<Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir>( "hardware/kora/tunnel/vxlan/herVtepStatus" );
      auto const subIntfs = entities->entityIs<Interface::SubIntfStatusDir>( "interface/status/subintf" );
      auto const samples =
         entities->entityIs<Hardware::Kora::SflowAccelPPMapping>( "hardware/kora/sflowAccel/sflowPPMapping" );
      for( U32 i = 1; i <= objects; ++i ) {
         l3->l3IdIs( Vek::format( "Vlan%u", i ), i );
         // VLANs take the numbers 1 to 2000 and these sub-interfaces 2001 to 4000, so that no two
         // share one. Ethernet1.1, for instance, gets 2001. The row for SubIntfL3Ingress_ starts
         // at objects + 1 for this reason.
         l3->l3IdIs( Vek::format( "Ethernet1.%u", i ), objects + i );
         // One name serves several tables below: the sub-interface's key, its status, its system
         // port and its sample index must all speak of the same interface.
         Nelto::IntfId const bridged = Vek::format( "Ethernet2.%u", i );
         keyIs<Hardware::Kora::SviEgressCounterHwKeyMapTable>(
            "svi/egress/counterkeyinfo", { i, 0 }, Bridging::VlanId( i ) );
         keyIs<Hardware::Kora::SubIntfCounterHwKeyMapTable>(
            "l2subintf/egress/counterkeyinfo/config", { i, 0 }, bridged );
         keyIs<Hardware::Kora::LfibCounterHwKeyMapTable>(
            "mplsLfib/counterkeyinfo", { i, FapId::anyFap() }, Mpls::RouteKey{ { 1, { i } } } );
         keyIs<Hardware::Kora::CounterHwKeyMapTable>(
            "ipv4Mcast/counterkeyinfo", { i, FapId::anyFap() }, CounterIndex( i ) );
         keyIs<Hardware::Kora::SampFlowTrackCounterHwKeyMapTable>( "counter/sampledFlowTracking/counterkeymap",
            { i, 0 }, Hardware::Kora::SampledFlow{ { {}, {}, static_cast<U16>( i ) }, bridged } );
         keyIs<Hardware::Kora::CounterHwKeyMapTable>( "tunnel/counterkeyinfo", { i, 0 },
            Tunnel::TunnelTable::TunnelId::convertToTunnelValue( Tunnel::TunnelTable::greTunnelIntf_, i ) );
         keyIs<Hardware::Kora::GreTunnelIntfCounterHwKeyMapTable>(
            "counter/gretunnelintf/ingress/counterkeymap/config", { i, FapId::anyFap() },
            Nelto::IntfId( Vek::format( "Tunnel%u", i ) ) );
         Nelto::IpGenAddr const end = Nelto::IpGenAddr::parse( Vek::format( "10.0.%u.%u", i / 256, i % 256 ) );
         keyIs<Hardware::Kora::DecapGroupCounterHwKeyMapTable>(
            "counter/decapGroup/counterkeymap/config", { i, 2 }, end );
         keyIs<Hardware::Kora::VtepDecapCounterHwKeyMapTable>(
            "counter/vtepDecap/counterkeymap/config", { i, 2 }, end );
         subIntfs->intfStatusIs( bridged, Vek::make<Interface::SubIntfStatus>() );
         koraStatus->systemPhyPortIdIs( bridged, i );
         koraStatus->portMapIs( i, { 0, 0 } );
         samples->counterIdxIs( bridged, i );
      }
      // Set only once the port map is complete.
      koraStatus->portMapValidIs( true );
      // Must come before the next line, which hands it on to the VLAN helper.
      knownIntfs = Vek::make<KnownIntfs>( common, l3 );
      vlanCounts = Vek::make<VlanCommonCountersHelper>( knownIntfs );
   }

   template<class Table, class Object>
   void keyIs( char const * name, decltype( Table::Entry::key ) const & key, Object const & object ) {
      // Mounts the table as its writer, under the common prefix, and adds one entry. The key's
      // type comes from the table and is not deduced, which lets callers pass it in bare braces,
      // while the object's type is deduced and has to be spelled out.
      mountTable<Table>( otherAgents, Vek::String( "hardware/kora/" ) + name, VekPlinx::writer )
         ->entry()
         .is( { key, object } );
   }

   // Comes first, so that it exists before all other members and goes after them.
   Sim::Root const root;
   Vek::Ptr<Keldo::EntityManager> const entities = Vek::make<Keldo::EntityManager>();
   // Separate from entities, which the features get through common: the key tables are written
   // through this one.
   Vek::Ptr<Keldo::EntityManager> const otherAgents = Vek::make<Keldo::EntityManager>();
   Vek::Ptr<FlexCounterCommonSmInfo> const common = Vek::make<FlexCounterCommonSmInfo>();
   Vek::Ptr<Hardware::Kora::Status> const koraStatus = Vek::make<Hardware::Kora::Status>();
   Vek::Ptr<TrafficClassMapping> const classes = Vek::make<TrafficClassMapping>();
   Vek::Ptr<Vek::Dir> const slices = Vek::make<Vek::Dir>( "slices" );
   Vek::Ptr<Bridging::HwEnabled> const hwEnabled = Vek::make<Bridging::HwEnabled>();
   Vek::Ptr<UxoL3Intf::Table> const l3 = Vek::make<UxoL3Intf::Table>( "uxoL3IntfTable" );
   Vek::Ptr<KnownIntfs> knownIntfs;
   Vek::Ptr<VlanCommonCountersHelper> vlanCounts;
};

// `shift` is where the object's number stands in the chip's address, and `first` the lowest one.
template<class Sm, class Inputs>
void feature( benchmark::State & state, FeatureId id, U32 shift, Inputs const & inputs, U32 first = 1 ) {
   // Declared before the state machine, so that it outlives it. A new one for each run keeps rows
   // from seeing each other's counts.
   System const system;
   auto const status = Vek::make<Hardware::Kora::CounterEngineStatus>();
   auto const allocation = Vek::make<Hardware::Kora::CrpsSourceAllocationInfo>(
      Hardware::Kora::SourceAndFapType{ { Hardware::Kora::Counters::ingressFlex_, 0 } } );
   allocation->featureIdIs( id );
   status->sourceAllocationInfoIs( allocation );
   // The tuple's elements become the constructor's arguments after status and common, so their
   // order has to match that constructor.
   auto const sm = std::apply(
      [ & ]( auto const &... its ) { return Vek::make<Sm>( status, system.common, its... ); }, inputs( system ) );

   // Drawn before the clock starts, so that random numbers cost neither side anything. They run
   // from first to first + 1999: 1 to 2000 by default, and 3 to 2002 where an object has three
   // addresses and the first object's lowest is 3.
   std::vector<U32> numbers( 4096 );
   std::minstd_rand random;
   for( U32 & number : numbers )
      number = first + static_cast<U32>( random() % objects );
   std::unordered_map<U32, Nelto::IntfId> keyMap;
   std::unordered_map<Nelto::IntfId, PacketsAndOctets> counts;
   // Sends every number once outside the measurement, so that what a feature does only at the
   // first record of an object is not timed. A number drawn twice merely sets its count to zero
   // again.
   for( U32 const number : numbers ) { // all are known
      counts[ keyMap[ number ] = Vek::format( "Ethernet1.%u", number ) ] = {};
      sm->updateCounters( id, 0, 0, number << shift, 1, 64 );
   }
   F64 records = Vek::never, additions = Vek::never; // the best of each, since a busy machine only adds to them
   U64 packets = 1;                                  // more each time, for the counters that run on
   for( auto _ : state ) {
      F64 const its = secondsOf( [ & ] {
         // The loop above sent 1, so the first timed record brings 2 and each later one a packet
         // more. The value never repeats or falls, even from one iteration to the next.
         for( U32 const number : numbers )
            sm->updateCounters( id, 0, 0, number << shift, ++packets, 64 );
      } );
      additions = std::min( additions, secondsOf( [ & ] {
         // Neither look-up is checked for a miss, because the loop above has entered all numbers
         // in both maps.
         for( U32 const number : numbers )
            counts.find( keyMap.find( number )->second )->second += { 1, 64 };
      } ) );
      records = std::min( records, its );
      state.SetIterationTime( its );
   }
   // Each iteration handles all 4,096 numbers, so the rate is in records and not in passes.
   state.SetItemsProcessed( static_cast<int64_t>( state.iterations() * numbers.size() ) );
   state.counters[ "ratio" ] = records / additions;
   // Only a label: the row still counts as a success and keeps its times.
   if( records > 2 * additions )
      state.SetLabel( "TOO SLOW" );
}

template<class Sm, class Inputs>
void row( FeatureId id, U32 shift, Inputs const & inputs, U32 first = 1 ) {
   // Captures by value, since the benchmark runs long after row() has returned.
   benchmark::RegisterBenchmark( ( "feature/" + stringValue( id ) ).c_str(), [ = ]( benchmark::State & state ) {
      feature<Sm>( state, id, shift, inputs, first );
   } )->UseManualTime();
}

// The value itself means nothing; initializing it is what runs the registrations before main().
bool const rows = [] {
   // This and the next ones choose what a constructor takes beyond status and common. They get the
   // System as an argument because it does not exist yet when the rows are registered.
   auto const vlans = []( System const & its ) { return std::tuple( its.hwEnabled, its.vlanCounts ); };
   auto const classes = []( System const & its ) { return std::tuple( its.vlanCounts, its.knownIntfs ); };
   auto const intfs = [](
                         System const & its ) { return std::tuple( its.hwEnabled, its.vlanCounts, its.knownIntfs ); };
   auto const marks = []( System const & its ) {
      return std::tuple( Vek::make<VoqCounters::Status>(), its.classes, its.slices );
   };
   auto const eventors = []( System const & ) {
      return std::tuple(
         Vek::make<IreEventorCounterTable>(), Vek::make<Hardware::Kora::CoprocessorAssociatedInfo>() );
   };
   auto const nothing = []( System const & ) { return std::tuple(); };
   row<VlanCounterControlSm>( VlanIngress_, 0, vlans );
   // Shifted by three, number 5 becomes address 40. The low three bits stay 0, so only the first
   // of each eight addresses is used.
   row<VlanTcCounterControlSm>( VlanTcIngress_, 3, classes );
   row<SviCounterControlSm>( SviIngress_, 0, intfs );
   row<SviCounterControlSm>( SviEgress_, 0, intfs );
   // Draws from 2001 to 4000, the numbers that System gave to the sub-interfaces of Ethernet1. The
   // next row keeps to 1 to 2000, the keys of the table for bridged ones.
   row<SubIntfCounterControlSm>( SubIntfL3Ingress_, 0, intfs, objects + 1 );
   row<SubIntfCounterControlSm>( SubIntfL2Egress_, 0, intfs );
   row<MplsLfibCounterControlSm>( MplsLfib_, 0, nothing );
   row<AclCountersControlSm>( AclIngress_, 0, nothing );
   row<AclCountersControlSm>( Acl19_, 0, nothing );
   row<IpCounterControlSm>( // three for each VLAN, as with the next one and those of VXLAN
      IpVsiIngress_, 0,
      []( System const & its ) { return std::tuple( its.vlanCounts, its.hwEnabled, its.knownIntfs ); }, 3 );
   row<EgressIpCounterControlSm>(
      IpEgress_, 0, []( System const & its ) { return std::tuple( its.hwEnabled, its.knownIntfs ); }, 3 );
   row<EgressTunnelCounterControlSm>( EgressTunnel_, 0, nothing );
   row<DecapGroupCounterControlSm>( DecapGroup_, 0, nothing );
   row<GreTunnelIntfCounterControlSm>( GreTunnelIntfIngress_, 0, nothing );
   row<GreTunnelIntfCounterControlSm>( GreTunnelIntfEgress_, 0, nothing );
   row<VtepDecapCounterControlSm>( VtepDecap_, 0, nothing, 3 );
   row<Ipv4McastCounterControlSm>( Ipv4Mcast_, 0, nothing );
   row<EgressEcnCounterControlSm>( EgressEcn_, 0, marks );
   row<SampledFlowTrackingCounterControlSm>( SampledFlowTracking_, 0, nothing );
   row<SflowAccelCounterControlSm>( SflowAccel_, 0, eventors );
   return true;
}();

} // namespace
