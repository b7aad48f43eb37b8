/*
 * Checks FifoDmaSm, which runs the DMA channels that bring counter records from a chip's FIFOs
 * into host memory. The tests write requests for engines to FifoDmaConfig, read the answers from
 * FifoDmaStatus, and look at the registers and the ring memory of a simulated chip. The fixture's
 * start() must come before want(), leave() and the register helpers, unless a test sets the card
 * and calls startSm() itself. Many tests make the chip vanish or show false status bits, or turn
 * on the bypass, under which requests are answered but the chip is not touched.
 */
#include "engine/FifoDmaSm.h"

#include "engine/LinecardDma.h"
#include "mem/Dmamem.h"
#include "sim/Switch.h"

#include <gtest/gtest.h>

#include <csignal>

using namespace Hardware::Kora;
using Counters::CoreCrpsInfo;
using Hardware::CmicFifoRdDmaCfg;
using Hardware::CmicFifoRdDmaStat;
using Map = Hardware::CmicRegisterMap;
using Sim::Chip;

namespace KoraCounters {
namespace {

constexpr Counters::CrpsSource flex{ Counters::ingressFlex_, 8 };
// Bits of the channel's status register. Tests combine them to force a state or to compare one:
// active | timeout is 1 + 16 = 17.
constexpr U32 active = 1u << 0, error = 1u << 1, aborted = 1u << 2, overflow = 1u << 3, timeout = 1u << 4,
              sbusTimeout = 1u << 5;

struct FifoDma : testing::Test {
   FifoDma() {
      Vek::LogHandle::sinkIs(
         [ this ]( Vek::String const &, Vek::LogSeverity, Vek::String const & text ) { logged.push_back( text ); } );
   }

   // The sink is shared by the whole process and refers to this fixture, so it must go before the
   // fixture does.
   ~FifoDma() override { Vek::LogHandle::sinkIs( nullptr ); }

   void start( FapRevision revision = Sim::Jericho2B0 ) {
      card = &sw.card( 3, revision, 2 );
      startSm();
      request = config->fifoDmaFapConfigIs( fap() );
   }

   void startSm() {
      sm = Vek::make<FifoDmaSm>(
         sw.status(), sw.entity<SliceConfig>( "hardware/kora/system/config/slice" ), config, status, bypass );
   }

   FapId fap() const { return card->fap( 1 ); } // not the first, so that its place in the memory matters

   Chip & chip() const { return *card->chip( 1 ); }

   Vek::Ptr<FifoDmaFapStatus> answer() const { return status->fifoDmaFapStatus( fap() ); }

   // The answer must be there when the setter returns, without a run of the simulation. leave()
   // expects the same.
   void want( CoreCrpsInfo const & engine ) {
      request->crpsEnableIs( engine );
      EXPECT_TRUE( answer()->crpsEnabledHas( engine ) );
   }

   void leave( CoreCrpsInfo const & engine ) {
      request->crpsEnableDel( engine );
      EXPECT_FALSE( answer()->crpsEnabledHas( engine ) );
   }

   CrpsCounters const & geometry() const { return *CrpsCounters::crpsCountersFactory( chip().revision().majorRev ); }

   U32 reg( U32 ( Map::*place )( U32, U32 ) const, U16 fifo ) const {
      // The map gives absolute addresses, while the FIFO's read() counts from the start of the
      // map.
      return chip().fifo( fifo ).read( ( Map().*place )( 0, 0 ) - Map::start );
   }

   // Loads the register into one shared copy and returns that. Setters change the copy alone, so a
   // test has to write it back, and the next call overwrites it.
   CmicFifoRdDmaCfg::WithStorage & channel( U16 fifo ) {
      *channelConfig.data() = reg( &Map::config, fifo );
      return channelConfig;
   }

   // Has a packet counted and returns whether its record has come to where the agent looks for it.
   bool delivers( CoreCrpsInfo const & engine ) {
      U16 const fifo = geometry().fifoIdForCrps( engine.localCoreId, engine.crpsId );
      // The number of unread records is also the place of the next one, as long as none has been
      // taken from this ring.
      U32 const before = reg( &Map::validEntries, fifo );
      chip().count( { flex, engine, ++address }, 64 );
      chip().flush();
      LinecardDma const chunk = linecardDma( card->slotName(), geometry(), 2, __FILE__ );
      U32 const words = geometry().hostmemEntryWidthWords();
      // The ring of chip 1 for this FIFO, then past the unread records at 4 bytes a word: 3
      // records of 4 words, for example, are 48 bytes.
      U32 const offset = geometry().hostmemOffset( 1, fifo ) + before * words * 4;
      auto * const record = static_cast<U32 *>( dmamem_ptr( chunk.physical + offset ) );
      // The bounds are checked before the memory is read, and a record of zeros alone counts as
      // not arrived.
      return reg( &Map::validEntries, fifo ) > before && offset + words * 4 <= chunk.size
         && std::any_of( record, record + words, []( U32 word ) { return word; } );
   }

   std::vector<Vek::String> logged;
   Sim::Switch sw;
   Sim::Card * card = nullptr;
   Vek::Ptr<FifoDmaConfig> const config = Vek::make<FifoDmaConfig>();
   Vek::Ptr<FifoDmaStatus> const status = Vek::make<FifoDmaStatus>();
   Vek::Ptr<BypassHardware> const bypass = bypassHardwareFactory();
   Vek::Ptr<FifoDmaSm> sm;
   Vek::Ptr<FifoDmaFapConfig> request;
   CmicFifoRdDmaCfg::WithStorage channelConfig{ Hardware::chipTypeUnknown_ };
   U32 address = 0;
};

struct FifoDmaOfFamily : FifoDma, testing::WithParamInterface<FapRevision> {};

TEST_P( FifoDmaOfFamily, recordsArriveWhileAnEngineIsWanted ) {
   start( GetParam() );
   CoreCrpsInfo const engine{ 0, 3 };
   U16 const fifo = geometry().fifoIdForCrps( 0, 3 );
   want( engine );
   EXPECT_TRUE( delivers( engine ) );
   EXPECT_TRUE( delivers( engine ) );
   EXPECT_EQ( reg( &Map::stat, fifo ), active );

   leave( engine );
   EXPECT_EQ( channel( fifo ).enable(), 0 );
   // The abort bit that stops a channel must not stay set once the stop is confirmed.
   EXPECT_EQ( channel( fifo ).abort(), 0 );
   EXPECT_FALSE( delivers( engine ) );
}

INSTANTIATE_TEST_SUITE_P( Families, FifoDmaOfFamily,
   testing::Values( Sim::AradB1, Sim::JerichoB0, Sim::QumranAxB0, Sim::Jericho2B0, Sim::Qumran2aB1 ) );

TEST_F( FifoDma, enginesOfACoreShareItsFifo ) {
   start();
   CoreCrpsInfo const one{ 1, 3 }, other{ 1, 4 }, stranger{ 2, 3 };
   want( one );
   EXPECT_TRUE( delivers( one ) );
   U64 const accesses = chip().accesses();
   want( other );
   leave( one );
   // Leaving a second time must not count against the FIFO, which the other engine still uses.
   leave( one );
   request->crpsEnableIs( stranger ); // there are two cores
   EXPECT_FALSE( answer()->crpsEnabledHas( stranger ) );
   EXPECT_EQ( chip().accesses(), accesses ) << "all that leaves a running FIFO alone";
   EXPECT_TRUE( delivers( other ) );
   leave( other );
   EXPECT_FALSE( channel( 1 ).enable() );
}

TEST_F( FifoDma, answersAppearCompleteAndGoWithTheirRequest ) {
   card = &sw.card( 3, Sim::Jericho2B0, 2 );
   config->fifoDmaFapConfigIs( fap() )->crpsEnableIs( { 0, 3 } );

   struct Asker : Vek::Entity {
      explicit Asker( Vek::Ptr<FifoDmaStatus> const & status )
         : status_( status, this, { { FifoDmaStatus::fifoDmaFapStatusAttr, &Asker::handleStatus } } ) {}

      void handleStatus( FapId fap ) {
         auto const answer = status_->fifoDmaFapStatus( fap );
         // How many engines the answer holds when it is announced, or 0 if it has been withdrawn.
         // The expected 1 shows that it doesn't appear empty first and fill up later.
         seen.push_back( answer ? answer->crpsEnableds() : 0 );
      }

      std::vector<U32> seen;
      Vek::Watch<FifoDmaStatus> const status_;
   };
   auto const asker = Vek::make<Asker>( status );

   startSm();
   EXPECT_EQ( asker->seen, std::vector<U32>{ 1 } );
   // Withdrawing the request touches no register, so the channel itself runs on, and the health
   // check ends with the request.
   U64 const accesses = chip().accesses();
   config->fifoDmaFapConfigDel( fap() );
   EXPECT_EQ( asker->seen, ( std::vector<U32>{ 1, 0 } ) );
   EXPECT_FALSE( sm->fifoDmaFapSm( fap() ) );
   sw.run( 20 );
   EXPECT_EQ( chip().accesses(), accesses );
}

TEST_F( FifoDma, aStopThatIsNeverConfirmedEndsInTime ) {
   start();
   CoreCrpsInfo const engine{ 0, 3 };
   want( engine );
   // The first argument forces bits on, the second forces them off. Here aborted never shows, so
   // the stop has to give up by itself, after 30 s.
   chip().fifo( 0 ).statusFaultIs( 0, aborted );
   Vek::Seconds const before = Vek::System::currentTime();
   leave( engine );
   EXPECT_NEAR( Vek::System::currentTime() - before, 30, 0.01 );
   EXPECT_FALSE( channel( 0 ).enable() );
   // Not confirmed, so the abort stays set; the next start has to cope with that.
   EXPECT_TRUE( channel( 0 ).abort() );
   want( engine );
   EXPECT_TRUE( delivers( engine ) );

   chip().fifo( 0 ).statusFaultIs( error, aborted );
   Vek::Seconds const later = Vek::System::currentTime();
   leave( engine );
   EXPECT_LT( Vek::System::currentTime() - later, 0.01 ) << "an error ends the wait";
}

// The card vanishes at each access of each operation, and is back afterwards.
TEST_F( FifoDma, cardsMayVanishAtAnyAccess ) {
   start();
   CoreCrpsInfo const engine{ 0, 3 };
   struct {
      char const * name;
      std::function<void()> prepare, operation;
   } const cases[] = {
      { "start", [ & ] { leave( engine ); }, [ & ] { want( engine ); } },
      { "stop", [ & ] { want( engine ); }, [ & ] { leave( engine ); } },
      { "health check", [ & ] { want( engine ); }, [ & ] { sw.run( 5 ); } },
      { "end of the bypass",
         [ & ] {
            leave( engine );
            bypass->enabledIs( true );
            want( engine );
         },
         [ & ] { bypass->enabledIs( false ); } },
   };
   struct sigaction before, after;
   sigaction( SIGBUS, nullptr, &before );
   for( auto const & c : cases )
      for( Chip::Absence const absence : { Chip::busError, Chip::allOnes } ) {
         U64 accesses = 0;
         // Each pass lets the card vanish one access later, until that point lies beyond the
         // accesses that the operation made in the last pass.
         for( U64 pulled = 0; pulled <= accesses; ++pulled ) {
            SCOPED_TRACE( Vek::format( "%s, access %d, absence %d", c.name, pulled, U32( absence ) ) );
            c.prepare();
            U64 const first = chip().accesses();
            chip().goneIs( first + pulled, Chip::forever, absence );
            c.operation();
            accesses = chip().accesses() - first;
            chip().goneIs( 0, 0 );
            bypass->enabledIs( false );

            leave( engine );
            want( engine );
            ASSERT_TRUE( delivers( engine ) );
         }
         EXPECT_GE( accesses, 2 ) << c.name;
      }
   sigaction( SIGBUS, nullptr, &after );
   // Whatever handles bus errors during the accesses must leave the process's own handler in
   // place.
   EXPECT_EQ( after.sa_handler, before.sa_handler );
}

// The chip misses one access while a FIFO starts or stops, and nobody asks again.
TEST_F( FifoDma, whatAChipHasMissedIsDoneSoon ) {
   start();
   CoreCrpsInfo const engine{ 0, 3 };
   want( engine );
   for( Chip::Absence const absence : { Chip::busError, Chip::allOnes } ) // the latter loses writes without a word
      for( U32 const way : { 0, 1, 2, 3 } )
         for( U64 missed = 0, accesses = 1; missed != accesses; ++missed ) {
            // The four ways: 0 stops, 1 starts, 2 stops under the bypass and 3 starts under it. In
            // the last two the chip is accessed only when the bypass ends.
            bool const starts = way % 2, bypassed = way / 2;
            SCOPED_TRACE( Vek::format( "%s, access %d, absence %d, bypassed %d", starts ? "start" : "stop", missed,
               U32( absence ), bypassed ) );
            auto const ask = [ & ]( bool enable ) { enable ? want( engine ) : leave( engine ); };
            ask( !starts );
            bypass->enabledIs( bypassed );
            U64 const first = chip().accesses();
            chip().goneIs( first + missed, 1, absence );
            Vek::Seconds const before = Vek::System::currentTime();
            ask( starts );
            bypass->enabledIs( false );
            ASSERT_LT( Vek::System::currentTime() - before, 0.01 ) << "the agent stood still";
            // The largest number of accesses seen so far sets the end of the loop, as a missed
            // access can shorten or lengthen an operation.
            accesses = std::max( accesses, chip().accesses() - first );
            bool const done = channel( 0 ).enable() == starts;
            logged.clear();
            // A long time passes in one step before the machine runs again; the repair must still
            // come within the next 5 s.
            Vek::System::timeIs( Vek::System::currentTime() + 30000 );
            sw.run( 5 );
            ASSERT_EQ( delivers( engine ), starts );
            if( absence == Chip::busError ) {
               // Only a start that was missed is logged, and just once; a missed stop is made good
               // without a message.
               ASSERT_EQ( logged.size(), starts && !done );
            }
         }
}

TEST_F( FifoDma, aRunningChannelGoesOnForWhoComesNext ) {
   start();
   CoreCrpsInfo const engine{ 0, 3 };
   want( engine );
   EXPECT_TRUE( delivers( engine ) );
   // With active still set this is a soft error, so the channel counts as running and need not
   // begin anew.
   chip().fifo( 0 ).statusFaultIs( sbusTimeout, 0 ); // its FIFO has let it wait once
   config->fifoDmaFapConfigDel( fap() );
   // The channel still runs from the earlier request; the new one must take it over with its
   // unread record.
   request = config->fifoDmaFapConfigIs( fap() );
   want( engine );
   sw.run( FifoDmaFapSm::longestPause );
   EXPECT_EQ( reg( &Map::validEntries, 0 ), 1 );
   EXPECT_TRUE( delivers( engine ) );

   // What isn't as this agent would have it begins anew, after the records that can be read have been taken. Nobody waits
   // for ever for that.
   auto const change = [ & ]( void ( CmicFifoRdDmaCfg::*field )( U32 ), U32 value ) {
      ( channel( 0 ).*field )( value );
      chip().fifo( 0 ).write( Map::configOffset, *channelConfig.data() );
   };
   // Each change makes the channel differ in one respect: the ring's address, the entry selection,
   // the beat count or an error in place of active.
   std::function<void()> const changes[] = {
      [ & ] { chip().fifo( 0 ).write( Map::startAddrLoOffset, 0 ); }, // somebody else's ring
      [ & ] { change( &CmicFifoRdDmaCfg::hostNumEntriesSelIs, 4 ); },
      [ & ] { change( &CmicFifoRdDmaCfg::beatCountIs, 1 ); },
      [ & ] { chip().fifo( 0 ).statusFaultIs( error, active ); },
   };
   for( auto const & its : changes )
      for( bool const bypassed : { false, true } ) { // as when an agent starts
         SCOPED_TRACE( Vek::joined( &its - changes, " bypassed ", bypassed ) );
         EXPECT_TRUE( delivers( engine ) );
         its();
         config->fifoDmaFapConfigDel( fap() );
         bypass->enabledIs( bypassed );
         request = config->fifoDmaFapConfigIs( fap() );
         want( engine );
         bypass->enabledIs( false );
         chip().fifo( 0 ).statusFaultIs( 0, 0 );
         // Only the last change, the error, leaves records to be read and so a pause; with the
         // others the channel begins anew at once and shows none.
         U32 const records = reg( &Map::validEntries, 0 );
         EXPECT_EQ( records != 0, &its == std::end( changes ) - 1 );
         // Here the records are reported as read, so the pause ends at the next poll. Otherwise
         // nobody reads them, and the pause must end after longestPause.
         if( bypassed )
            chip().fifo( 0 ).write( Map::entriesReadOffset, records );
         sw.run( bypassed ? FifoDmaFapSm::pausePollPeriod : FifoDmaFapSm::longestPause );
         EXPECT_EQ( reg( &Map::validEntries, 0 ), 0 );
         EXPECT_EQ( channel( 0 ).hostNumEntriesSel(), 8 );
         EXPECT_TRUE( delivers( engine ) );
      }
}

// Nobody has seen yet that it reads nothing.
TEST_F( FifoDma, aChannelThatWasSetForAnotherChipBeginsAnew ) {
   start();
   CoreCrpsInfo const engine{ 0, 3 };
   want( engine );
   // The status looks healthy, as no packet has come since. Only a comparison of the registers can
   // show that the channel must begin anew.
   chip().fifo( 0 ).write( Map::schanCommandOffset, 0 );
   config->fifoDmaFapConfigDel( fap() );
   request = config->fifoDmaFapConfigIs( fap() );
   want( engine );
   EXPECT_TRUE( delivers( engine ) );
}

// Whenever a packet is counted meanwhile, its record is in the ring until it is read, or still with the chip.
TEST_F( FifoDma, aChannelThatBeginsAnewLosesNoRecord ) {
   start();
   CoreCrpsInfo const engine{ 0, 3 };
   want( engine );
   U64 accesses = 1;
   for( U64 its = 0; its < accesses; ++its ) {
      config->fifoDmaFapConfigDel( fap() );
      request = config->fifoDmaFapConfigIs( fap() );
      // A setting that isn't the agent's, so that want() makes the channel begin anew.
      chip().fifo( 0 ).write( Map::config1Offset, 7 );
      U64 const first = chip().accesses();
      chip().accessHandler = [ & ] {
         if( chip().accesses() == first + its ) {
            chip().count( { flex, engine, 1 }, 64 );
            chip().flush();
         }
      };
      want( engine );
      chip().accessHandler = nullptr;
      accesses = std::max( accesses, chip().accesses() - first );
      U32 const read = reg( &Map::validEntries, 0 );
      chip().fifo( 0 ).write( Map::entriesReadOffset, read );
      sw.run( FifoDmaFapSm::pausePollPeriod );
      chip().flush();
      U32 const rest = reg( &Map::validEntries, 0 );
      // 1 + 0 if the record reached the ring before it was read, 0 + 1 if the chip held it until
      // the restart was over. A sum of 0 is a lost record, 2 a doubled one.
      EXPECT_EQ( read + rest, 1 ) << its;
      chip().fifo( 0 ).write( Map::entriesReadOffset, rest );
   }
}

// The chip misses that it should pause, and its error has gone when it is looked at again.
TEST_F( FifoDma, aChannelThatRecoversGoesOn ) {
   start();
   CoreCrpsInfo const engine{ 0, 3 };
   want( engine );
   EXPECT_TRUE( delivers( engine ) );
   config->fifoDmaFapConfigDel( fap() );
   request = config->fifoDmaFapConfigIs( fap() );
   chip().fifo( 0 ).statusFaultIs( error, 0 );
   // One access is lost without a bus error, so the machine can only notice by looking again.
   chip().goneIs( chip().accesses() + 2, 1, Chip::allOnes );
   want( engine );
   EXPECT_FALSE( channel( 0 ).abort() );
   chip().fifo( 0 ).statusFaultIs( 0, 0 );
   sw.run( FifoDmaFapSm::longestPause );
   chip().fifo( 0 ).statusFaultIs( error, 0 );
   sw.run( FifoDmaFapSm::healthCheckPollPeriod );
   EXPECT_EQ( sm->fifoDmaFapSm( fap() )->dmaStatErrors(), 1 );
   // The old record is still in the ring, so the channel was never begun anew.
   EXPECT_EQ( reg( &Map::validEntries, 0 ), 1 );
}

TEST_F( FifoDma, aSlotThatIsNotReadyIsAnsweredLater ) {
   card = &sw.card( 3, Sim::Jericho2B0, 2 );
   SlotInfo const ready = sw.status()->slotInfo( card->slotName() );
   SlotInfo off = ready;
   off.slotState = slotStateAbsent_;
   // First a new machine meets the slot that isn't ready, then a running one does.
   for( bool const live : { false, true } ) {
      sw.status()->slotInfoIs( card->slotName(), off );
      if( live )
         config->fifoDmaFapConfigDel( fap() );
      else
         startSm();
      request = config->fifoDmaFapConfigIs( fap() );
      request->crpsEnableIs( { 0, 3 } );
      sw.run( 5 );
      // No answer at all, rather than an empty one, tells the asker that the slot is not ready.
      EXPECT_FALSE( answer() );
      sw.status()->slotInfoIs( card->slotName(), ready );
      sw.run( 1 );
      ASSERT_TRUE( answer() );
      EXPECT_TRUE( delivers( { 0, 3 } ) );
   }
}

TEST_F( FifoDma, aCardThatIsAbsentWhenAskedForIsAnsweredAllTheSame ) {
   card = &sw.card( 3, Sim::Jericho2B0, 2 );
   chip().hardwarePresentIs( false );
   // Gone from the first access on. The slot still counts as ready, so requests are answered, but
   // the chip must not be touched.
   chip().goneIs( 0 );
   startSm();
   request = config->fifoDmaFapConfigIs( fap() );
   ASSERT_TRUE( answer() );
   want( { 0, 3 } );
   want( { 1, 3 } );
   leave( { 0, 3 } );
   sw.run( 20 );
   EXPECT_EQ( chip().accesses(), 0 );
   EXPECT_EQ( logged, std::vector<Vek::String>{} );
}

// As after its PCI link was down. Another card may be told there before its slot is.
TEST_F( FifoDma, aChipMayBeReachedByAnotherAccess ) {
   card = &sw.card( 3, Sim::Jericho2B0, 2 );
   auto const access = sw.entity<SliceConfig>( "hardware/kora/system/config/slice" )
                          ->cellConfig( card->slotName() )
                          ->fapConfig( card->fapName( 1 ) );
   auto const leadsTo = [ & ]( Vek::Ptr<Chip> const & its ) {
      auto const pciHam = Vek::make<Fru::PciHam>();
      pciHam->hamImplIs( its );
      access->fapTypeIs( fapRevToFapType( its->revision() ) );
      access->pciHamIs( pciHam );
      sw.run( FifoDmaFapSm::healthCheckPollPeriod );
   };
   auto const gone = Vek::make<Chip>( Sim::Jericho2B0 ), another = Vek::make<Chip>( Sim::AradB1 );
   gone->hardwarePresentIs( false );
   leadsTo( gone );
   startSm();
   request = config->fifoDmaFapConfigIs( fap() );
   CoreCrpsInfo const engine{ 0, 3 };
   want( engine );
   leadsTo( another );
   // It is of another chip type than the slot's card, so nothing may be written to it.
   EXPECT_EQ( another->accesses(), 0 );
   EXPECT_FALSE( delivers( engine ) );
   leadsTo( card->chip( 1 ) );
   EXPECT_TRUE( delivers( engine ) );
}

TEST_F( FifoDma, healthCheckJudgesTheStatus ) {
   start();
   want( { 1, 3 } );
   auto const & its = *sm->fifoDmaFapSm( fap() );
   U32 const firstPoll = its.fifoDmaHealthCheckPollCount();
   // error and aborted count as errors, as does a channel that shows bits but isn't active. The
   // other bits are soft errors while it is active, unless an error comes with them. All zeros and
   // all ones count as nothing.
   struct {
      U32 status;
      U32 errors, softErrors;
   } const cases[] = {
      { active, 0, 0 },
      { 0, 0, 0 }, // a missing chip may read like that
      { ~0u, 0, 0 },
      { active | error | overflow, 1, 0 },
      { active | aborted, 1, 0 },
      { sbusTimeout, 1, 0 },
      { active | overflow, 0, 1 },
      { active | timeout, 0, 1 },
      { active | sbusTimeout, 0, 1 },
   };
   for( auto const & c : cases ) {
      U32 const errors = its.dmaStatErrors(), softErrors = its.dmaStatSoftErrors();
      // Forcing the complement off fixes the whole register to the given value.
      chip().fifo( 1 ).statusFaultIs( c.status, ~c.status );
      sw.run( FifoDmaFapSm::healthCheckPollPeriod );
      EXPECT_EQ( its.dmaStatErrors() - errors, c.errors ) << c.status;
      EXPECT_EQ( its.dmaStatSoftErrors() - softErrors, c.softErrors ) << c.status;
   }
   EXPECT_EQ( its.fifoDmaHealthCheckPollCount() - firstPoll, std::size( cases ) );
   // Three cases are errors but only the first is logged, with its status: 1 + 2 + 8 = 11.
   EXPECT_EQ( logged, std::vector<Vek::String>{ "Counter DMA error (11) on FIFO 1 occurred for Fap3/1" } );
}

TEST_F( FifoDma, healthCheckClearsWhatItHasSeen ) {
   start();
   want( { 0, 3 } );
   U32 const ring = reg( &Map::startAddrLo, 0 );
   chip().fifo( 0 ).write( Map::startAddrLoOffset, 0 );
   EXPECT_FALSE( delivers( { 0, 3 } ) );
   chip().fifo( 0 ).write( Map::startAddrLoOffset, ring );
   EXPECT_EQ( reg( &Map::stat, 0 ), active | timeout );
   sw.run( 20 );
   EXPECT_EQ( reg( &Map::stat, 0 ), active );
   // Several checks have run in 20 s, but the first cleared the bit, so it is counted once.
   EXPECT_EQ( sm->fifoDmaFapSm( fap() )->dmaStatSoftErrors(), 1 );
}

TEST_F( FifoDma, channelsAreBroughtInLineWhenTheBypassEnds ) {
   struct {
      bool runs, wanted;
   } const cases[] = { { false, true }, { true, false }, { true, true } };
   start();
   CoreCrpsInfo const engine{ 0, 3 };
   for( auto const & c : cases ) {
      SCOPED_TRACE( Vek::format( "runs %d, wanted %d", c.runs, c.wanted ) );
      leave( engine );
      if( c.runs ) {
         want( engine );
         EXPECT_TRUE( delivers( engine ) );
      }
      U32 const records = reg( &Map::validEntries, 0 );

      bypass->enabledIs( true );
      U64 const accesses = chip().accesses();
      // Under the bypass the request is dropped, and renewed if wanted; it is answered, but the
      // channel keeps its former state.
      leave( engine );
      if( c.wanted )
         want( engine );
      sw.run( 20 );
      EXPECT_EQ( chip().accesses(), accesses );
      EXPECT_EQ( channel( 0 ).enable(), c.runs );

      bypass->enabledIs( false );
      EXPECT_EQ( channel( 0 ).enable(), c.wanted );
      if( c.runs && c.wanted ) {
         EXPECT_EQ( reg( &Map::validEntries, 0 ), records ) << "not disturbed";
      }
      EXPECT_EQ( delivers( engine ), c.wanted );
   }
}

TEST_F( FifoDma, healthCheckGoesOnAfterABypass ) {
   start();
   want( { 0, 3 } );
   bypass->enabledIs( true );
   sw.run( 3 );
   bypass->enabledIs( false );
   chip().fifo( 0 ).statusFaultIs( error, 0 );
   sw.run( 0 );
   auto const & its = *sm->fifoDmaFapSm( fap() );
   EXPECT_EQ( its.dmaStatErrors(), 1 ) << "at once";
   sw.run( 20 );
   // The error stays forced on, so each check counts it again: 1 at once and 4 more in 20 s, one
   // every 5 s.
   EXPECT_EQ( its.dmaStatErrors(), 5 );
}

} // namespace
} // namespace KoraCounters
