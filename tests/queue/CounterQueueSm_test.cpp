/*
 * Counts into the memory of a simulated switch, changes the state that CounterQueueSm watches, and
 * looks which counts are left. The cards and ports are there before the reactor starts. The
 * counters and the record of handled cards outlive it, so replacing it plays a restart of the
 * agent. Results are read right after a change, so the reaction has to be over by then.
 */
#include "queue/CounterQueueSm.h"

#include "flexcounters/FlexCounters.h"
#include "queue/QueueIndex.h"
#include "queue/QueuePlaces.h"
#include "sim/Switch.h"

#include <gtest/gtest.h>

namespace {

using namespace KoraCounters;
using Hardware::Kora::LocalCoreId;
using Hardware::Kora::Counters::CrpsSource;
using Nelto::IntfId;
using Vek::make;

// The reactor on the state of a simulated switch, without its engines. Slot 1 counts egress queues on their way out, slot
// 2 by the traffic manager.
struct Reactor : testing::Test {
   // Two FAP numbers belong to a slot, so slot 1 begins with FAP 2 and slot 2 with FAP 4. The four
   // slots take 0 to 7, and 8 lies behind them.
   static constexpr U32 older = 2, newer = 4, sumOfAll = 8; // FAPs

   struct Entry { // of the memory of a source
      CrpsSource source;
      U32 fap, core, number;

      VEK_VALUE( Entry, source, fap, core, number );
   };

   using Entries = std::set<Entry>;

   Reactor() {
      sw.card( 1, Sim::AradPlusA0 ).ports( 2 );
      sw.card( 2, Sim::JerichoB0 ).ports( 4 );
      Hardware::Kora::SystemLimits::instance()->totalVoqsIs( sw.status()->totalVoqs() );
      for( auto const type : { Hardware::Kora::fapTypeArad_, Hardware::Kora::fapTypeJericho_ } )
         for( CrpsSource const & source : { ingressVoqSource, egressQueueSource, egressTmSource } ) {
            auto const allocation =
               make<Hardware::Kora::CrpsSourceAllocationInfo>( Hardware::Kora::SourceAndFapType{ source, type } );
            allocation->featureIdIs( FlexCounters::EgressAclDrop_ );
            engines->sourceAllocationInfoIs( allocation );
         }
      accessor = make<CounterEngineAccessor>(
         sw.status(), tmMapping, make<TrafficClassMapping>(), engines, sw.state(), true );
      start();
   }

   void start() {
      // Without this line the old reactor would live until the new one is built, and both would
      // react to the same state.
      sm = nullptr;
      sm = make<CounterQueueSm>( sw.status(), tmMapping, request, mlagRequest, handled, accessor,
         make<Uxo::Counters::CliConfig>(), make<Uxo::Counters::InternalDrop::InternalDropSm>( drops ) );
   }

   // The first queue of an interface on its way in, on any FAP.
   Entry in( IntfId const & intf, U32 fap ) const {
      // The index counts single counters and the memory is addressed by entry, hence the division.
      return { ingressVoqSource, fap, 0, *getIngressIndex( sw.status(), tmMapping, intf, 0 ) / countersPerEntry };
   }

   Entry out( IntfId const & intf, bool byTm ) const {
      // The flag picks index and source together: false fits the ports of slot 1, true those of
      // slot 2.
      auto const port =
         getEgressIndex( sw.status(), tmMapping, intf, TrafficClass::all, byTm ? egressTmIndex_ : egressQueueIndex_ );
      return { byTm ? egressTmSource : egressQueueSource, port->fapId, port->coreId, port->index / countersPerEntry };
   }

   void count( Entries const & entries ) const {
      for( Entry const & its : entries )
         accessor->shmemAccessor( its.source )->writeCounter( its.fap, its.core, its.number, { 5 }, true );
   }

   Entries left( Entries const & counted ) const { // since the last clear
      Entries some;
      for( Entry const & its : counted )
         if( accessor->shmemAccessor( its.source )->readCounter( its.fap, its.core, its.number, true ) != 0 )
            some.insert( its );
      return some;
   }

   Sim::Switch sw{ 4 };
   Vek::Ptr<KoraTm::TmMapping> const tmMapping = sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
   Vek::Ptr<Hardware::Kora::CounterEngineStatus> const engines = make<Hardware::Kora::CounterEngineStatus>();
   Vek::Ptr<ClearCountersRequest> const request = make<ClearCountersRequest>();
   Vek::Ptr<Hardware::Kora::ClearEgressMlagCountersRequest> const mlagRequest =
      make<Hardware::Kora::ClearEgressMlagCountersRequest>();
   Vek::Ptr<VoqCounters::Status> const handled = make<VoqCounters::Status>();
   Vek::Ptr<Uxo::Counters::InternalDrop::Status> const drops = make<Uxo::Counters::InternalDrop::Status>();
   Vek::Ptr<CounterEngineAccessor> accessor;
   // Declared last and so destroyed first, while the state it works on is still there.
   Vek::Ptr<CounterQueueSm> sm;
};

TEST_F( Reactor, clearsAnInterfaceAndNoOther ) {
   IntfId const one = "Ethernet1/1", two = "Ethernet2/2", neighbour = "Ethernet2/4";
   sw.subIntf( "Ethernet2/2.10" );
   // A queue towards a port is counted on the chips where packets come in, so Ethernet1/1 has
   // entries on both FAPs, and one clear has to reach both.
   Entries const all{ in( one, older ), in( one, newer ), out( one, false ), in( two, older ), in( two, sumOfAll ),
      out( two, true ), in( neighbour, older ), out( neighbour, true ), in( "Ethernet2/2.10", older ) };
   struct {
      char const * name;
      Entries cleared;
   } const cases[] = {
      { "Ethernet1/1", { in( one, older ), in( one, newer ), out( one, false ) } },
      { "Ethernet2/2", { in( two, older ), in( two, sumOfAll ), out( two, true ) } },
      { "Ethernet2/2.10", { in( "Ethernet2/2.10", older ) } },
      { "Ethernet7/1", {} },
      { "", {} },
      { "all", all },
   };
   for( auto const & [ name, cleared ] : cases ) {
      // Counted anew for each case, so nothing cleared by the case before is missing: for
      // Ethernet2/2.10 one of nine entries goes and eight stay.
      count( all );
      request->requestIs( name );
      Entries rest = all;
      std::erase_if( rest, [ & ]( Entry const & its ) { return cleared.contains( its ); } );
      EXPECT_EQ( left( all ), rest ) << name;
   }
}

TEST_F( Reactor, forgetsACardOnce ) {
   IntfId const intf = "Ethernet2/1";
   // Both are counted on FAP 2, although the first queue leads to a port of slot 2.
   Entries const ofCard{ in( intf, older ), out( "Ethernet1/1", false ) };
   Entries const others{ in( intf, newer ), in( intf, sumOfAll ), out( intf, true ) };
   count( ofCard );
   count( others );
   auto const slot = sw.status()->slotInfoDel( "Linecard2" ); // it is told anew
   sw.pull( 1 );
   sw.status()->slotInfoIs( "Linecard2", slot );
   EXPECT_EQ( left( ofCard ), Entries() );
   EXPECT_EQ( left( others ), others );
   count( ofCard );
   sw.move( "Ethernet2/3" ); // another port map
   // The pull is recorded as handled. A new reactor that took it for news would clear what was
   // counted since.
   start();
   EXPECT_EQ( left( ofCard ), ofCard );
   sm = nullptr;
   sw.card( 1, Sim::AradPlusA0 ); // nobody saw it come
   start();
   EXPECT_EQ( left( ofCard ), Entries() );
   EXPECT_EQ( left( others ), others );
   auto card = sw.status()->slotInfo( "Linecard1" );
   card.cardGenIdTime = sw.moment();
   // The slot is told amid the change and the counting follows. The clear has to come with the
   // slot, not when the maps are ready, or these counts would be lost.
   sw.change( [ & ] { // others are at work on the port map
      sw.status()->slotInfoIs( "Linecard1", card );
      count( ofCard );
   } );
   EXPECT_EQ( left( ofCard ), ofCard );
}

// Its chip has its name and revision only after its slot is told.
TEST_F( Reactor, addsTheFirstDropsOfTheNextCard ) {
   Entries const drop{ { egressQueueSource, older, 0,
      CrpsCounters::egressEntryRangeBase( CrpsCounters::aclDrop_, Hardware::Kora::majorAradPlus_ ) } };
   auto const told = [ this ] {
      sw.run( 6 );
      return drops->internalDrop().lookup( { "EgressAclDropCounter", older } )->drops.count;
   };
   auto const & status = sw.status();
   count( drop );
   EXPECT_EQ( told(), 5 );
   auto const name = status->fapNameDel( older );
   auto const revision = status->fapRevisionDel( older );
   auto next = status->slotInfo( "Linecard1" );
   next.cardGenIdTime = sw.moment();
   status->slotInfoIs( "Linecard1", next );
   status->fapNameIs( older, name );
   status->fapRevisionIs( older, revision );
   count( drop );
   // Both cards count 5 in the same place. The total keeps the first 5 and has to take the second
   // as new, though the memory reads the same.
   EXPECT_EQ( told(), 10 );
}

// The next card is of another family, which keeps its drops where this one counts something else.
TEST_F( Reactor, takesNothingOfTheFormerCardForDrops ) {
   count( { { egressQueueSource, older, 0,
      CrpsCounters::egressEntryRangeBase( CrpsCounters::aclDrop_, Hardware::Kora::majorJericho_ ) } } );
   // From here on the entry is read as drops, and it still holds the 5 of the former card.
   sw.status()->fapRevisionIs( older, Sim::JerichoB0 ); // before its slot is told
   auto next = sw.status()->slotInfo( "Linecard1" );
   next.cardGenIdTime = sw.moment();
   sw.status()->slotInfoIs( "Linecard1", next );
   EXPECT_EQ( drops->internalDrop().lookup( { "EgressAclDropCounter", older } )->drops.count, 0 );
}

TEST_F( Reactor, subInterfacesBeginAnewWithEachPort ) {
   IntfId const intf = "Ethernet2/1.10";
   sw.subIntf( intf );
   Entries const queue{ in( intf, older ) };
   count( queue );
   sw.move( "Ethernet2/3" );
   start();
   EXPECT_EQ( left( queue ), queue );
   auto port = sw.port( intf );
   // A new time under the same name means a sub-interface made anew, to which the former counts
   // don't belong.
   port.genTime = sw.moment();
   tmMapping->portTmMapIs( sw.status()->systemPhyPortId( intf ), port );
   EXPECT_EQ( left( queue ), Entries() );
}

TEST_F( Reactor, clearsWhatMlagPeersAreDenied ) {
   EgressCounterKey const one{ "Ethernet1/1", {} }, other{ "Ethernet2/1", {} };
   for( EgressCounterKey const & key : { one, other } )
      accessor->egressAclCounterIs( key, { 6 } );
   accessor->egressMcastRoutedTtl1DropCounterIs( newer, 0, 7 );
   mlagRequest->versionInc( 1 );
   for( EgressCounterKey const & key : { one, other } )
      EXPECT_EQ( accessor->egressAclCounter( key ).mlagCounter, 0u );
   EXPECT_EQ( accessor->egressMcastRoutedTtl1DropCounter( newer ), 7u ) << "they stand side by side";

   accessor->egressAclCounterIs( other, { 6 } );
   auto const revision = sw.status()->fapRevisionDel( newer ); // nobody tells where they stand
   mlagRequest->versionInc( 1 );
   EXPECT_EQ( accessor->egressMcastRoutedTtl1DropCounter( newer ), Ozy::MaybeU63( ~0ull ) );
   sw.status()->fapRevisionIs( newer, revision );
   // The request came while the revision was away, and still it has to be carried out once that is
   // back.
   EXPECT_EQ( accessor->egressAclCounter( other ).mlagCounter, 0u );

   // Each pass lets the clear get one write further, until one gets through without a throw.
   for( U32 writes = 2; HasFailure() == false;
        ++writes ) { // until the agent dies over it, and the next one does the rest
      for( EgressCounterKey const & key : { one, other } )
         accessor->egressAclCounterIs( key, { 6 } );
      // With writes = 2 the hook returns after the first write and throws after the second.
      Vek::afterWrite = [ left = writes ]() mutable {
         if( !--left )
            throw std::exception();
      };
      bool isOver = false;
      try {
         mlagRequest->versionInc( 1 );
         isOver = true;
      } catch( std::exception const & ) {
      }
      // Taken off at once: if the clear got through, the count is still above 0, and a later write
      // could throw outside the try.
      Vek::afterWrite = nullptr;
      if( isOver )
         break;
      start();
      // Wherever the clear was cut off, the new reactor has to see that it is unfinished and
      // complete it for both interfaces.
      for( EgressCounterKey const & key : { one, other } )
         EXPECT_EQ( accessor->egressAclCounter( key ).mlagCounter, 0u ) << writes;
   }
}

} // namespace
