// What it costs to tell one watcher of a change, beside calling it through a pointer to its member.

#include "vek/Entity.h"

#include <benchmark/benchmark.h>

namespace {

// Small handlers are timed when called through a member pointer, when nobody watches, and when a
// change of an attribute or of one key in a collection reaches them. Machine ties them to Status
// when it is constructed, so it must stay alive while the loop runs.
struct Status : Vek::Entity {
   VEK_ATTR( U32, version );
   VEK_COLL( U32, U32, count );
};

struct Machine : Vek::Entity {
   explicit Machine( Vek::Ptr<Status> const & status )
      : status( status, this,
         { { Status::versionAttr, &Machine::handleVersion }, { Status::countAttr, &Machine::handleCount } } ) {}

   [[gnu::noinline]] void handleVersion() { benchmark::DoNotOptimize( ++handled ); }

   [[gnu::noinline]] void handleCount( U32 key ) { benchmark::DoNotOptimize( handled += key ); }

   // Stands before status, so it already has its 0 when the watch is constructed with this.
   U32 handled = 0;
   Vek::Watch<Status> status;
};

void pointerCall( benchmark::State & state ) {
   auto const machine = Vek::make<Machine>( nullptr );
   auto handler = &Machine::handleVersion;
   for( auto _ : state ) {
      // Hides the pointer's value, or the compiler could call the handler directly.
      benchmark::DoNotOptimize( handler );
      ( machine.get()->*handler )();
   }
}

void unwatchedAttribute( benchmark::State & state ) {
   auto const status = Vek::make<Status>();
   for( auto _ : state )
      benchmark::DoNotOptimize( status->versionInc( 1 ) );
}

void watchedAttribute( benchmark::State & state ) {
   auto const status = Vek::make<Status>();
   auto const machine = Vek::make<Machine>( status );
   for( auto _ : state )
      status->versionInc( 1 );
}

void watchedKey( benchmark::State & state ) {
   auto const status = Vek::make<Status>();
   auto const machine = Vek::make<Machine>( status );
   // Enters the key beforehand, so the loop only changes an existing entry.
   status->countIs( 1, 0 );
   for( auto _ : state )
      status->countInc( 1, 1 );
}

BENCHMARK( pointerCall );
BENCHMARK( unwatchedAttribute );
BENCHMARK( watchedAttribute );
BENCHMARK( watchedKey );

} // namespace
