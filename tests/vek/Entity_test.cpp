/*
 * Tests the attribute macros and watches of entities: which changes are told, to whom, in which
 * order, and what reactions may do meanwhile. The fixed cases let small watchers write a log and
 * compare it with the expected text. A random test then nests such operations in each other, keeps
 * its own record of the watches under way and checks every notice against it. Many cases turn on
 * who still holds an entity while a reaction runs.
 */
#include "vek/Entity.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <random>

using Vek::make;
using Vek::Ptr;
using Vek::String;
using Vek::Watch;

namespace {

struct Part : Vek::Entity {
   explicit Part( String const & name, U32 size = 0 ) : Entity( name ), size( size ) {}

   U32 const size;
};

struct Subject : Vek::Entity {
   VEK_ATTR( U32, value );
   VEK_ATTR( F64, rate );
   VEK_ATTR( Ptr<Part>, part );
   VEK_COLL( U32, U32, count );
   VEK_COLL( U32, Ptr<Part>, member );
   VEK_HASH( U32, U32, hashed );
   VEK_KEYED( String, Ptr<Part>, name, filed );
   VEK_MADE( String, Part, made );
   VEK_MADE_ONE( Part, one );
   VEK_SET( U32, number );
   VEK_QUEUE( U32, job );
};

struct Special : Subject {};

struct Stranger : Vek::Entity {
   VEK_ATTR( U32, value );
};

template<class T>
constexpr bool mayWatchValue = decltype( Subject::valueAttr )::isOf<T>;
// Stranger has an attribute of the same name, so the check must go by the class that declares it
// and not by the name.
static_assert( mayWatchValue<Subject const> && mayWatchValue<Special> && !mayWatchValue<Stranger> );

// Writes down every notice: "*" for a handler without a key, then the key for one with.
struct Listener : Vek::Entity {
   // Rows for one attribute run in the order listed: a change of count under key 3 gives "*" from
   // any, then "3 " from number.
   explicit Listener( Ptr<Subject> const & subject )
      : subject( subject, this,
         { { Subject::valueAttr, &Listener::any }, { Subject::rateAttr, &Listener::any },
            { Subject::partAttr, &Listener::any }, { Subject::countAttr, &Listener::any },
            { Subject::countAttr, &Listener::number }, { Subject::memberAttr, &Listener::any },
            { Subject::memberAttr, &Listener::number }, { Subject::hashedAttr, &Listener::number },
            { Subject::filedAttr, &Listener::text }, { Subject::madeAttr, &Listener::text },
            { Subject::oneAttr, &Listener::any }, { Subject::numberAttr, &Listener::any },
            { Subject::numberAttr, &Listener::number }, { Subject::jobAttr, &Listener::number } } ) {}

   void any() { heard += "*"; }

   void number( U32 key ) { heard += std::to_string( key ) + " "; }

   void text( String const & key ) { heard += key + " "; }

   String heard;
   Watch<Subject> subject;
};

// The steps share one subject and each starts from the state the one before it left, so their
// order matters. valueInc( -8 ) wraps from 7 to ~0u, and NaN is told twice because it is not equal
// to itself. Emptying the plain values of count gives a bare "*" without keys, while emptying the
// objects or the set names each key.
TEST( Entity, tellsWhatChangedAndNothingElse ) {
   auto const s = make<Subject>();
   auto const a = make<Part>( "a" );
   auto const b = make<Part>( "b" );
   F64 const nan = std::numeric_limits<F64>::quiet_NaN();
   // A null pointer removes its key, so the emptying of member names only 1 and 3. The queue's
   // four calls give two notices, whose keys are the indexes 0 and 1, not the queued 10 and 11.
   struct {
      char const * what;
      std::function<void()> change;
      char const * heard;
   } const steps[] = {
      { "a new value", [ & ] { s->valueIs( 7 ); }, "*" },
      { "the same value", [ & ] { s->valueIs( 7 ); }, "" },
      { "a difference", [ & ] { EXPECT_EQ( s->valueInc( -8 ), ~0u ); }, "*" },
      { "no difference", [ & ] { s->valueInc( 0 ); }, "" },
      { "NaN", [ & ] { s->rateIs( nan ); }, "*" },
      { "NaN again", [ & ] { s->rateIs( nan ); }, "*" },
      { "an object", [ & ] { s->partIs( a ); }, "*" },
      { "the same object", [ & ] { s->partIs( a ); }, "" },

      { "a key", [ & ] { s->countIs( 3, 0 ); }, "*3 " },
      { "the same under the key", [ & ] { s->countIs( 3, 0 ); }, "" },
      { "another under the key", [ & ] { s->countIs( 3, 1 ); }, "*3 " },
      { "an absent key counted", [ & ] { EXPECT_EQ( s->countInc( 1, 0 ), 0u ); }, "*1 " },
      { "an absent key removed", [ & ] { s->countDel( 9 ); }, "" },
      { "a key removed", [ & ] { EXPECT_EQ( s->countDel( 3 ), 1u ); }, "*3 " },
      { "values emptied", [ & ] { s->countDelAll(); }, "*" },
      { "an empty collection emptied", [ & ] { s->countDelAll(); }, "" },

      { "objects under keys", [ & ] { s->memberIs( 2, b ), s->memberIs( 1, a ), s->memberIs( 3, a ); }, "*2 *1 *3 " },
      { "null under a key", [ & ] { s->memberIs( 2, nullptr ); }, "*2 " },
      { "null under an absent key", [ & ] { s->memberIs( 2, nullptr ); }, "" },
      { "objects emptied", [ & ] { s->memberDelAll(); }, "*1 *3 " },

      { "a hashed key", [ & ] { s->hashedIs( 5, 1 ); }, "5 " },
      { "an object under its name", [ & ] { s->filedIs( a ), s->filedIs( a ); }, "a " },
      { "a set", [ & ] { s->numberIs( 2 ), s->numberIs( 1 ), s->numberIs( 2 ); }, "*2 *1 " },
      { "a set emptied", [ & ] { s->numberDelAll(), s->numberDelAll(); }, "*1 *2 " },
      { "a queue", [ & ] { s->jobEnq( 10 ), s->jobEnq( 11 ), s->jobDeq(), s->jobDeq(); }, "0 1 " },
   };
   auto const listener = make<Listener>( s );
   for( auto const & step : steps ) {
      step.change();
      EXPECT_EQ( std::exchange( listener->heard, "" ), step.heard ) << step.what;
   }
   EXPECT_THROW( s->filedIs( nullptr ), Vek::NullArgument );
   EXPECT_EQ( s->jobEnq( 0 ), 2u ) << "indexes are never used again";
}

TEST( Entity, makesItsMembersOnce ) {
   auto const s = make<Subject>();
   auto const listener = make<Listener>( s );

   auto const member = s->madeIs( "a", 5 );
   EXPECT_EQ( member->name() + std::to_string( member->size ), "a5" );
   EXPECT_EQ( s->madeIs( "a", 5u ), member );
   EXPECT_THROW( s->madeIs( "a", 6 ), Vek::Reinstantiation );
   EXPECT_EQ( std::exchange( listener->heard, "" ), "a " );

   auto const one = s->oneIs( "x", 1 );
   EXPECT_EQ( one->parent(), s.get() );
   EXPECT_EQ( s->oneIs( String( "x" ), 1 ), one );
   // Other arguments replace a single member, where the keyed one above throws. The old part lives
   // on through one but loses its parent.
   auto const other = s->oneIs( "x", 2 );
   EXPECT_EQ( one->parent(), nullptr );
   EXPECT_EQ( other->parent(), s.get() );
   EXPECT_EQ( s->oneDel(), other );
   EXPECT_EQ( s->one(), nullptr );
   EXPECT_EQ( listener->heard, "***" );
}

// A watcher that runs a function of the test on every change.
struct Reactor : Vek::Entity {
   Reactor( Ptr<Subject> const & subject, std::function<void()> reaction )
      : reaction( std::move( reaction ) ),
        subject( subject, this, { { Subject::valueAttr, &Reactor::react } } ) {}

   void react() { reaction(); }

   std::function<void()> reaction;
   Watch<Subject> subject;
};

// On valueIs( 1 ) a writes "a" and b writes "b1", then raises the value to 2. That tells a, b and
// c in full before b writes its last "/" and the outer round reaches c, which thus hears twice.
TEST( Entity, tellsInTheOrderOfWatching ) {
   auto const s = make<Subject>();
   String heard;
   auto const a = make<Reactor>( s, [ & ] { heard += "a"; } );
   auto const b = make<Reactor>( s, [ & ] {
      heard += "b" + std::to_string( s->value() );
      if( s->value() < 2 )
         s->valueInc( 1 ); // the inner round is over before c hears of the outer one
      heard += "/";
   } );
   auto const c = make<Reactor>( s, [ & ] { heard += "c"; } );
   s->valueIs( 1 );
   EXPECT_EQ( std::exchange( heard, "" ), "ab1ab2/c/c" );

   a->subject.notifierIs( s ); // no change, so it keeps its place
   s->valueIs( 3 );
   EXPECT_EQ( std::exchange( heard, "" ), "ab3/c" );
   // Ending the watch and beginning it anew gives up the place, so a now comes after c.
   a->subject.notifierIs( nullptr );
   a->subject.notifierIs( s );
   s->valueIs( 4 );
   EXPECT_EQ( std::exchange( heard, "" ), "b4/ca" );

   b->reaction = [] { throw std::runtime_error( "b" ); };
   // The exception leaves through the setter and cuts the round short: c and a miss this change,
   // but hear the next one.
   EXPECT_THROW( s->valueIs( 5 ), std::runtime_error );
   EXPECT_EQ( heard, "" );
   b->reaction = [] {};
   s->valueIs( 6 );
   EXPECT_EQ( heard, "ca" );
}

struct Replayer : Vek::Entity {
   // The flag on the count row asks for a notice as soon as a watch begins; the value row waits
   // for a change.
   explicit Replayer( Ptr<Subject> const & subject )
      : subject( subject, this,
         { { Subject::countAttr, &Replayer::count, true }, { Subject::valueAttr, &Replayer::value } } ) {}

   void count() { heard += "count" + std::to_string( subject->counts() ) + " "; }

   void value() { heard += "value "; }

   String heard;
   Watch<Subject> subject;
};

TEST( Entity, replaysRowsMarkedNow ) {
   auto const s = make<Subject>();
   s->countIs( 1, 1 );
   auto const replayer = make<Replayer>( s );
   replayer->subject.notifierIs( s );
   replayer->subject.notifierIs( make<Subject>() );
   replayer->subject.notifierIs( nullptr );
   EXPECT_EQ( replayer->heard, "count1 count0 " );
}

TEST( Entity, ownersOnTheirWayOutHearNothing ) {
   auto const s = make<Subject>();
   int heard = 0;
   struct Leaving : Reactor {
      using Reactor::Reactor;

      // Runs before the members are destroyed, so the watch still exists here, yet its
      // half-destroyed owner must not be told.
      ~Leaving() override { subject->valueInc( 1 ); }
   };
   Ptr<Reactor> leaving = make<Leaving>( s, [ & ] {
      ++heard;
      leaving = nullptr; // only this reaction holds it now
      s->valueInc( 1 );
   } );
   s->valueIs( 1 );
   EXPECT_EQ( heard, 1 );
   // One from the test, one from the reaction after it let go, and one from the destructor; only
   // the first was heard.
   EXPECT_EQ( s->value(), 3u );
}

struct Maker : Vek::Entity {
   VEK_MADE_ONE( Listener, listener );
};

// The local pointers keep the listeners alive, so their silence comes from being taken down by the
// maker and not from being destroyed.
TEST( Entity, ownersThatTheirMakerTookDownHearNothing ) {
   auto const s = make<Subject>();
   auto const maker = make<Maker>();
   auto const deleted = maker->listenerIs( s );
   s->valueIs( 1 );
   EXPECT_EQ( maker->listenerDel(), deleted );
   auto const replaced = maker->listenerIs( s );
   auto const present = maker->listenerIs( make<Subject>() );
   s->valueIs( 2 );
   EXPECT_EQ( deleted->heard + "/" + replaced->heard, "*/" );
   present->subject->valueIs( 1 );
   EXPECT_EQ( present->heard, "*" );
}

// Lets go of an entity as soon as it hears of it.
struct Dropper : Vek::Entity {
   explicit Dropper( Ptr<Subject> & subject ) : subject( subject ) { watch.notifierIs( subject ); }

   // Clears the test's own pointer through the reference, then the watch. After both, only the
   // setter in progress can keep the entity alive.
   void drop() {
      subject = nullptr;
      watch.notifierIs( nullptr );
   }

   Ptr<Subject> & subject;
   Watch<Subject> watch{ this,
      { { Subject::valueAttr, &Dropper::drop }, { Subject::memberAttr, &Dropper::drop },
         { Subject::numberAttr, &Dropper::drop }, { Subject::madeAttr, &Dropper::drop },
         { Subject::oneAttr, &Dropper::drop } } };
};

// Each change gets a plain reference, which holds no count, so the setter has to keep its entity
// alive until it has told everyone and has its result.
TEST( Entity, settersSurviveTheLossOfTheirEntity ) {
   void ( *const changes[] )( Subject & ) = {
      []( Subject & s ) { EXPECT_EQ( s.valueInc( 2 ), 2u ); },
      []( Subject & s ) { s.memberDelAll(); },
      []( Subject & s ) { s.numberDelAll(); },
      []( Subject & s ) { EXPECT_EQ( s.madeIs( "a", 5 )->size, 5u ); },
      []( Subject & s ) { EXPECT_EQ( s.oneIs( "a", 5 )->size, 5u ); },
   };
   for( auto const change : changes ) {
      auto subject = make<Subject>();
      // Two keys, so that emptying the collection still has work to do after the first notice
      // dropped the entity.
      for( U32 const key : { 1, 2 } ) {
         subject->memberIs( key, make<Part>( "" ) );
         subject->numberIs( key );
      }
      auto const dropper = make<Dropper>( subject );
      change( *subject );
      EXPECT_EQ( subject, nullptr );
   }
}

TEST( Entity, walksGoOnAfterAnyChange ) {
   auto const s = make<Subject>();
   for( U32 const key : { 1, 3, 5, 7 } ) {
      s->countIs( key, key );
      s->hashedIs( key, key );
   }
   String walked;
   // The ordered walk goes by key: from 3 it skips the removed 5, misses 2, which lies behind, and
   // finds 6, which lies ahead.
   for( auto const & [ key, value ] : s->count() ) {
      walked += std::to_string( key ) + " ";
      s->countDel( key );
      if( key == 3 ) {
         s->countDel( 5 );
         s->countIs( 2, 0 ); // behind the walk
         s->countIs( 6, 0 ); // before it
      }
   }
   EXPECT_EQ( walked, "1 3 6 7 " );
   EXPECT_EQ( s->counts(), 1u );

   String seen;
   for( auto const & [ key, value ] : s->hashed() ) {
      seen += std::to_string( key ) + " ";
      if( seen.size() > 2 )
         continue;
      // Removes a key that is still ahead, whichever came first, then adds many so that the table
      // may grow during the walk.
      s->hashedDel( key == 5 ? 7 : 5 );
      for( U32 added = 100; added != 200; ++added )
         s->hashedIs( added, 0 );
   }
   // Three of the four first keys make six characters; a late key such as 100 would add four more.
   EXPECT_EQ( seen.size(), 6u ) << "other than the remaining keys of the start: " << seen;
}

// Machines whose reactions do at random whatever they may: change the watched and other entities, end, begin and
// re-point watches, drop machines and entities, themselves included, and throw. Each change knows who has to hear
// of it, and in which order.
class Storm {
 public:
   explicit Storm( U32 seed ) : random_( seed ) {
      for( auto & subject : subjects_ )
         subject = make<Subject>();
   }

   void step() {
      // Shared by all nested calls of act in this step, so that reactions setting off reactions
      // come to an end.
      budget_ = 100;
      try {
         act();
      } catch( Thrown const & ) {
      }
   }

   U64 heard = 0;

 private:
   struct Thrown {};

   struct Machine : Vek::Entity {
      Machine( Storm & storm, Ptr<Subject> const & subject ) : storm( storm ) { watch( subject ); }

      // Keeps the record in step with the watch. The same subject keeps its number, as a watch
      // keeps its place; another one gets the next higher number, so the sorted set lists watches
      // in the order they began.
      void watch( Ptr<Subject> const & subject ) {
         if( subject == input )
            return;
         storm.watches_.erase( number );
         if( subject )
            storm.watches_.insert( number = ++storm.lastWatch_ );
         input.notifierIs( subject );
      }

      void hear() {
         storm.hear( number );
         storm.act();
      }

      Storm & storm;
      U32 number = 0; // of the present watch: a new one each time it begins
      Watch<Subject> input{ this,
         { { Subject::valueAttr, &Machine::hear }, { Subject::countAttr, &Machine::hear } } };
   };

   struct Change {
      // Notes who watches the subject before the change is made; whoever begins later is not due a
      // notice of it.
      Change( Storm & storm, Subject const & subject ) : storm( storm ) {
         for( U32 const watch : storm.watches_ )
            if( storm.watched( watch ) == &subject )
               due.push_back( watch );
         storm.changes_.push_back( this );
      }

      // Also runs when a Thrown passes through, so changes_ stays a proper stack.
      ~Change() { storm.changes_.pop_back(); }

      Storm & storm;
      std::vector<U32> due;
      std::size_t next = 0;
   };

   Subject const * watched( U32 watch ) const {
      for( auto const & machine : machines_ )
         if( machine && machine->number == watch )
            return machine->input.get();
      return nullptr;
   }

   // Checks a notice against the innermost change, since a nested round ends before the outer one
   // goes on. Watches passed over must have ended: with 2, 5 and 9 due and a notice to 5, watch 2
   // must be out of watches_, and next then points to 9. A watch that is not due drives next to
   // the end and fails the assertion.
   void hear( U32 watch ) {
      ++heard;
      Change & change = *changes_.back();
      while( change.next != change.due.size() && change.due[ change.next ] != watch )
         EXPECT_FALSE( watches_.contains( change.due[ change.next++ ] ) ) << "passed over";
      ASSERT_LT( change.next++, change.due.size() ) << "told out of turn";
      EXPECT_TRUE( watches_.contains( watch ) ) << "told after its end";
   }

   void change( Subject & subject ) {
      Change change( *this, subject );
      U32 const key = pick( 8 );
      switch( pick( 4 ) ) {
      case 0:
         // A fresh number each time, so that it counts as a change even where the key exists.
         subject.countIs( key, ++lastValue_ );
         break;
      case 1:
         // Removing an absent key is no change, so nobody is due a notice.
         subject.countHas( key ) ? void( subject.countDel( key ) ) : change.due.clear();
         break;
      case 2:
         subject.counts() ? subject.countDelAll() : change.due.clear();
         break;
      default:
         subject.valueInc( 1 );
      }
      // Whoever is still due after the round must have stopped watching. An exception skips this
      // check, because it rightly leaves the rest untold.
      while( change.next != change.due.size() )
         EXPECT_FALSE( watches_.contains( change.due[ change.next++ ] ) ) << "not told";
   }

   // Called from step and from hear, so it also runs inside setters, walks and other reactions, as
   // deeply as the budget lets it.
   void act() {
      for( U32 actions = pick( 4 ); actions && budget_; --actions ) {
         --budget_;
         // References to the places, not copies of the pointers: a nested act may refill them
         // while the old entity is in use, and no extra holder hides that.
         auto & subject = subjects_[ pick( subjects_.size() ) ];
         auto & machine = machines_[ pick( machines_.size() ) ];
         switch( pick( 16 ) ) {
         case 0:
            subject = make<Subject>();
            break; // the old one lives on while it is watched or telling
         case 1:
            machineIs( machine, nullptr );
            break;
         case 2:
         case 3:
            machineIs( machine, make<Machine>( *this, subject ) );
            break;
         case 4:
         case 5:
            if( machine )
               machine->watch( pick( 4 ) ? subject : nullptr );
            break;
         case 6:
            // Keys must strictly rise whatever act does to the collection: after 3, last is 4, so
            // another 3 or a 2 fails.
            for( U32 last = 0; auto const & [ key, value ] : subject->count() ) {
               EXPECT_GE( key, std::exchange( last, key + 1 ) );
               act();
            }
            break;
         case 7:
            throw Thrown();
         default:
            try {
               change( *subject );
            } catch( Thrown const & ) {
               if( pick( 2 ) )
                  throw;
            }
         }
      }
   }

   void machineIs( Ptr<Machine> & place, Ptr<Machine> const & machine ) {
      // Struck off before the pointer goes, since a machine in the midst of its reaction lives on
      // but must hear nothing more.
      if( place )
         watches_.erase( place->number );
      place = machine;
   }

   U32 pick( std::size_t choices ) { return random_() % choices; }

   std::mt19937 random_;
   std::array<Ptr<Subject>, 4> subjects_;
   std::array<Ptr<Machine>, 12> machines_;
   std::set<U32> watches_; // under way, in the order in which they began
   std::vector<Change *> changes_;
   U32 lastWatch_ = 0;
   U32 lastValue_ = 0;
   U32 budget_ = 0;
};

TEST( Entity, survivesAnythingThatReactionsDo ) {
   for( U32 seed = 0; seed != 50 && !HasFailure(); ++seed ) {
      // Names the seed in a failure; it fixes every choice of the storm, so the run can be
      // repeated.
      SCOPED_TRACE( seed );
      Storm storm( seed );
      for( int steps = 0; steps != 5000 && !HasFailure(); ++steps )
         storm.step();
      EXPECT_GT( storm.heard, 1000u );
   }
}

} // namespace
