// Debug registers of all kinds, whatever happens to their chip, beside a plain account of what is to be shown.

#include "agent/AgentFactory.h"
#include "koracounters/DebugDescriptors.h"
#include "plinx/Mem.h"
#include "sim/DebugRegisters.h"
#include "tests/road/Seeds.h"
#include "uxo/DebugCounters.h"
#include "uxo/ShmemManager.h"

#include <functional>
#include <random>

namespace {

using namespace Uxo::Counters;
using Sim::Chip;

// A run of bits in a register's answer, with the count it should have led to. Slots are copied as
// plain values, which lets die() try out a further answer on a copy.
struct Slot {
   // Words are taken low one first, and bits beyond the answer read as zero. With first 30 and
   // last 33, bits 30 and 31 of word 0 become bits 0 and 1 of the value, and bits 0 and 1 of word
   // 1 become bits 2 and 3.
   U64 valueIn( std::vector<U32> const & words ) const {
      U64 value = 0;
      for( U32 bit = first; bit <= last && bit < 32 * words.size(); ++bit )
         value |= U64{ words[ bit / 32 ] >> bit % 32 & 1 } << ( bit - first );
      return value;
   }

   // A watermark without a value takes the first one as it is. Otherwise the 0 left by a clear
   // would win every minimum: after a clear, 9 then 5 must give 5, not 0.
   void take( U64 value ) {
      if( fetchType == increment_ )
         now += value;
      else if( fetchType == set_ || !hasValue )
         now = value;
      else
         now = fetchType == maxWatermark_ ? std::max( now, value ) : std::min( now, value );
      hasValue = true;
   }

   U32 index;
   U32 first;
   U32 last;
   CounterFetchType fetchType;
   U64 now = 0;
   bool hasValue = false;
   std::map<Vek::String, U64> then{}; // by snapshot
};

// What is expected of one descriptor's register. An answer is noted when the poll count moves and
// reaches the slots only when the fetch count moves; begun tells whether an earlier answer has
// already served as the start.
struct Register {
   Vek::String name;
   Chip::Place place;
   CounterFetchType fetchType;
   std::vector<Slot> slots;
   U32 errors = 0; // answers that will be bad
   bool begun = false;
   std::optional<std::vector<U32>> answer{}; // of the poll under way
};

// Keeps its own account of the counts from the agent's status and from the events it causes, then
// compares it with shared memory after each event. The agent's count values flow into the account
// only in die(), where the moment of death leaves more than one right outcome.
struct DebugLife : testing::TestWithParam<U32> {
   // Passes the agent's timestamp for one snapshot on to taken(). There is none for "agent", so
   // the events call taken() for that one themselves.
   struct Snapshot {
      Snapshot( DebugLife * itsLife, Vek::String const & itsName )
         : life( itsLife ),
           name( itsName ),
           status( itsLife->status->snapshotIs( itsName ), this,
              { { StatusSnapshot::timestampSnapshotAttr, &Snapshot::handleTaken } } ) {}

      void handleTaken() { life->taken( name ); }

      DebugLife * const life;
      Vek::String const name;
      Vek::Watch<StatusSnapshot const> const status;
   };

   DebugLife() {
      sw.card( 0, revision );
      sw.card( 1, Sim::Qumran2aB1 ); // polls go on without the other one
      config->snapshotIs( Vek::String( "mine" ) );
      sw.start( KoraCounters::agentFactory );
      chooseRegisters();
   }

   U32 below( U32 limit ) { return static_cast<U32>( random() % limit ); }

   // Picks at most three registers for each pairing of fetch type and fields(), in an order that
   // depends on the seed.
   void chooseRegisters() {
      auto const dir = descDirForFapRevision(
         sw.entity<KoraCounters::FapDescriptorDir>( "hardware/kora/counter/debug/descriptor" ), sw.status(), 0 );
      std::vector<Vek::Ptr<CounterDescriptor const>> all;
      // Counts the descriptors at each place. Those that share one are left out below, as words or
      // errors set there for one register would also reach the other.
      std::map<std::tuple<U32, U32, bool>, U32> places;
      for( auto const & [ index, its ] : dir->descriptor() )
         if( !its->isExternal() && !its->isUnstated() ) {
            all.push_back( its );
            ++places[ { its->blockAddr(), its->regAddr(), its->isTable() } ];
         }
      std::shuffle( all.begin(), all.end(), random );
      std::map<std::pair<CounterFetchType, bool>, U32> kinds;
      // The place is tested first, so a register that shares its place does not use up one of the
      // three turns of its kind.
      for( auto const & its : all ) {
         if( places[ { its->blockAddr(), its->regAddr(), its->isTable() } ] > 1
            || kinds[ { its->fetchType(), its->fields() } ]++ >= 3 )
            continue;
         Register reg{ its->name(), debugRegister( sw, 0, its->name() ), its->fetchType(), {} };
         for( auto const & [ index, field ] : its->field() )
            reg.slots.push_back( { index, field->firstBit(), field->lastBit(), field->fetchType() } );
         // Without fields the whole mask is one slot: a mask of 0xFFFF has a bit width of 16 and
         // gives bits 0 to 15.
         if( reg.slots.empty() )
            reg.slots.push_back(
               { its->index(), 0, static_cast<U32>( std::bit_width( its->mask() ) ) - 1, its->fetchType() } );
         registers.push_back( reg );
      }
   }

   // ---- The account ----

   void handlePollCount() {
      // The answer is copied here because the chip's words may change before it is fetched. Errors
      // are used up only while the chip is served: with errors at 2, two served polls give no
      // answer and the third reads the words.
      for( Register & reg : registers ) {
         reg.answer.reset();
         if( !sw.isServed( 0 ) )
            continue;
         if( reg.errors )
            --reg.errors;
         else
            reg.answer = sw.chip( 0 )->words( reg.place );
      }
   }

   void handleFetchCount() {
      // Taking the answer out keeps a second fetch from counting it twice. The first answer after
      // beginAnew() only sets begun and is dropped; a failed poll leaves begun as it was.
      for( Register & reg : registers )
         if( auto const answer = std::exchange( reg.answer, std::nullopt ) )
            if( std::exchange( reg.begun, true ) )
               for( Slot & slot : reg.slots )
                  slot.take( slot.valueIn( *answer ) );
   }

   // A clear never lowers an increment count: at 7 it stays 7, and 7 is stored under "clear".
   // Other kinds go back to 0 without a value on "clear", and ignore the other names, so their
   // snapshots stay at 0.
   void taken( Vek::String const & name ) {
      for( Register & reg : registers )
         for( Slot & slot : reg.slots )
            if( reg.fetchType == increment_ )
               slot.then[ name ] = slot.now;
            else if( name == "clear" )
               slot.now = slot.hasValue = false;
   }

   // Counts and snapshots are kept; only the next answer loses its weight, as the first of a new
   // start.
   void beginAnew() {
      for( Register & reg : registers ) {
         reg.begun = false;
         reg.answer.reset();
      }
   }

   // Compares the current count and four snapshots of each slot. A snapshot's counts lie at its
   // own first plus the slot's index; one that is absent on either side counts as 0.
   void expectAll() {
      Plinx::ArrayReader<U64> counts( Mem::root(), "KoraDebugCounters/0/count" );
      Plinx::TableReader<Plinx::Text<64>, ShmemSnapshot> snapshots( Mem::root(), "KoraDebugCounters/0/snapshot" );
      for( Register const & reg : registers )
         for( Slot const & slot : reg.slots ) {
            ASSERT_EQ( counts[ slot.index ], slot.now ) << reg.name << life;
            for( char const * const name : { "clear", "agent", "recent", "mine" } ) {
               auto const its = snapshots.lookup( name );
               auto const then = slot.then.find( name );
               ASSERT_EQ( its ? counts[ its->first + slot.index ] : 0, then == slot.then.end() ? 0 : then->second )
                  << reg.name << " " << name << life;
            }
         }
   }

   // ---- Events ----

   void request( char const * snapshot ) {
      sw.entity<CliConfigSnapshot>( "hardware/kora/counter/debug/cli/snapshot" )
         ->requestIs( Vek::String( snapshot ) )
         ->timestampSnapshotRequestIs( sw.moment() );
   }

   // In the midst of a poll or a clear. Each count is then as before or as after it.
   void die() {
      // Half of the draws stay below 100, so that early deaths are as common as those spread over
      // the wide range.
      sw.killAfter( below( 2 ) ? below( 100 ) : below( 20'000 ), sw.writes );
      char const * const name = below( 2 ) ? "clear" : "mine";
      if( below( 2 ) )
         sw.live( [ & ] { request( name ); } );
      else
         sw.run( 6 );
      // Lifted before anything else, so that the limit cannot strike the agent started below. If
      // the agent outlived it, the watches have kept the account and nothing needs mending.
      sw.killAfter( sw.never );
      if( sw.agent() )
         return;
      Plinx::ArrayReader<U64> counts( Mem::root(), "KoraDebugCounters/0/count" );
      Plinx::TableReader<Plinx::Text<64>, ShmemSnapshot> snapshots( Mem::root(), "KoraDebugCounters/0/snapshot" );
      for( Register & reg : registers ) {
         sw.chip( 0 )->errorIs( reg.place, reg.errors = 0 ); // who knows whether it has asked for the last one
         for( Slot & slot : reg.slots ) {
            // The slot as it would be had the pending answer been counted. With an increment count
            // of 10 and an answer of 3, shared memory may show 10 or 13, and the account follows
            // it.
            Slot after = slot;
            if( reg.answer && reg.begun )
               after.take( after.valueIn( *reg.answer ) );
            U64 const now = counts[ slot.index ];
            if( now != slot.now ) {
               if( now == after.now )
                  slot = after;
               else {
                  // Neither before nor after the answer, so a clear was under way: only 0 will do,
                  // and only for kinds that a clear sets back.
                  ASSERT_EQ( now, 0 ) << reg.name << life;
                  ASSERT_NE( reg.fetchType, increment_ ) << reg.name << life;
                  slot.now = slot.hasValue = false;
               }
            }
            if( reg.fetchType != increment_ ) // one that is being cleared may still show a value that counts no more
               slot.hasValue = counts[ snapshots.lookup( "" )->size + slot.index ];
            // Must follow the settling of slot.now, since a snapshot that changed may only hold
            // the current count.
            for( char const * const its : { "clear", "agent", "recent", "mine" } )
               if( auto const then = snapshots.lookup( its ) ) {
                  U64 const value = counts[ then->first + slot.index ];
                  if( value != slot.then[ its ] ) {
                     ASSERT_EQ( value, slot.now ) << reg.name << its << life;
                     slot.then[ its ] = value;
                  }
               }
         }
      }
      beginAnew();
      sw.start( KoraCounters::agentFactory );
      resetSince = false;
      if( sw.isServed( 0 ) )
         taken( "agent" );
   }

   // The register is drawn for every event, though only "errors" makes use of it.
   struct Event {
      char const * name;
      std::function<void( Register & reg )> happens;
   };

   std::vector<Event> const events{
      { "clear", [ this ]( auto & ) { request( "clear" ); } },
      { "snapshot", [ this ]( auto & ) { request( "mine" ); } },
      { "errors",
         [ this ]( Register & reg ) {
            // One to four bad answers, told to the chip and to the account alike, so that both run
            // out at the same poll.
            reg.errors = 1 + below( 4 );
            sw.chip( 0 )->errorIs( reg.place, 7, reg.errors );
         } },
      { "another poll interval, or none",
         [ this ]( auto & ) {
            sw.entity<CliConfig>( "hardware/kora/counter/debug/cli/config" )->pollIntervalIs( below( 3 ) * 2.5 );
         } },
      { "a poll is asked for", [ this ]( auto & ) { config->enqueueRequestInc( 1 ); } },
      { "its answers are asked for", [ this ]( auto & ) { config->processRequestInc( 1 ); } },
      { "the coprocessor comes or goes",
         [ this ]( auto & ) {
            bool const there = !sw.isServed( 0 );
            sw.coprocessorIs( 0, there );
            if( there ) {
               // If the chip was not reset in the meantime, the earlier start still holds and the
               // next answer counts in full.
               if( std::exchange( resetSince, false ) )
                  beginAnew();
               taken( "agent" );
            }
         } },
      { "the chip begins anew",
         [ this ]( auto & ) {
            sw.reset( 0 );
            for( Register & its : registers )
               its.errors = 0;
            // While the chip is not served, the new start is put off until the coprocessor is
            // back; an answer already noted can still be counted until then.
            resetSince = !sw.isServed( 0 );
            if( !resetSince ) {
               beginAnew();
               taken( "agent" );
            }
         } },
      { "another card, now and then",
         [ this ]( auto & ) {
            // Goes ahead in one of three draws. Unlike a reset, a new card also loses its counts
            // and snapshots, so the account is emptied before "agent" is taken at 0.
            if( below( 3 ) )
               return;
            sw.pull( 0 );
            sw.card( 0, revision );
            resetSince = false;
            beginAnew();
            for( Register & its : registers ) {
               its.errors = 0;
               for( Slot & slot : its.slots ) {
                  slot.now = slot.hasValue = false;
                  slot.then.clear();
               }
            }
            taken( "agent" );
         } },
      { "another agent",
         [ this ]( auto & ) {
            // An orderly stop keeps the counts, so only the start is forgotten, and there is
            // nothing to reconcile as after a death.
            sw.stop();
            beginAnew();
            sw.start( KoraCounters::agentFactory );
            resetSince = false;
            if( sw.isServed( 0 ) )
               taken( "agent" );
         } },
      { "death", [ this ]( auto & ) { die(); } },
      { "time passes", [ this ]( auto & ) { sw.run( below( 30 ) ? 6. * below( 100 ) / 100 : 400 ); } },
   };

   void happens() {
      // Draws beyond the last event fall back on it: with twelve events, 11, 12 and 13 all let
      // time pass, which gives it three chances in fourteen.
      U32 const which = std::min( below( 14 ), static_cast<U32>( events.size() - 1 ) );
      // Noted before it happens, so that a failure within the event already shows it at the end of
      // the history.
      life += Vek::format( "\n%s", events[ which ].name );
      events[ which ].happens( registers[ below( static_cast<U32>( registers.size() ) ) ] );
      sw.run( 0 );
   }

   // Must stay ahead of revision, which draws from it while the members are set up. One is added
   // because this generator treats seed 0 like seed 1, which would make two parameters run alike.
   std::minstd_rand random{ GetParam() + 1 };
   Sim::FapRevision const revision =
      std::array{ Sim::AradB1, Sim::JerichoB0, Sim::QumranAxB0, Sim::Jericho2B0, Sim::Jericho2cA1 }[ below( 5 ) ];
   Sim::Switch sw;
   Vek::Ptr<Config> const config = sw.entity<Config>( "hardware/kora/counter/debug/config" );
   Vek::Ptr<Status> const status = sw.entity<Status>( "hardware/kora/counter/debug/status" );
   std::vector<Register> registers;
   bool resetSince = false; // its coprocessor went
   Vek::String life;
   // Declared after the account they write to, so the watches are gone before the registers are
   // destroyed.
   Vek::Watch<Status const> const polls{ status, this,
      { { Status::pollCountAttr, &DebugLife::handlePollCount },
         { Status::fetchCountAttr, &DebugLife::handleFetchCount } } };
   Snapshot const clear{ this, "clear" }, recent{ this, "recent" }, mine{ this, "mine" };
};

TEST_P( DebugLife, showsWhatTheRegistersTold ) {
   // A failed ASSERT leaves only the function it stands in, so the loop has to ask for failures
   // itself.
   for( U32 step = 0; step != 100 && !HasFatalFailure(); ++step ) {
      for( Register & reg : registers ) {
         // Joining two draws with "and" leaves roughly a quarter of the bits set. The words are
         // drawn even when they are not used, and about a third of the registers get new ones at
         // each step, if there is a chip.
         std::vector<U32> words( 20 );
         for( U32 & word : words )
            word = random() & random();
         if( !below( 3 ) && sw.chip( 0 ) )
            sw.chip( 0 )->wordsIs( reg.place, words );
      }
      happens();
      expectAll();
   }
}

INSTANTIATE_TEST_SUITE_P( Seeds, DebugLife, seeds( 11 ) );

} // namespace
