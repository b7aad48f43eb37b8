#include "uxo/ShmemManager.h"

#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

using namespace Uxo::Counters;

struct DebugCounts : testing::Test {
   Vek::Ptr<ShmemManager> made( U32 size, ShmemFileMode mode, U64 registers = 1 ) {
      dir->managerDel( 3 );
      dir->managerIs( 3, size, mode, registers );
      return dir->manager( 3 );
   }

   SharedRoot const root;
   Vek::Ptr<ShmemManagerDir> const dir = Vek::make<ShmemManagerDir>();
};

TEST_F( DebugCounts, takeEachKindOfValue ) {
   auto const counts = made( 5, fresh_ );
   for( U64 const value : { 7, 9, 4 } ) {
      counts->doIncrement( 0, value );
      counts->doSet( 1, value );
      counts->doWatermark( 2, value, false );
      counts->doWatermark( 3, value, true );
      counts->doIncrement( 5, value ); // beyond the end
   }
   auto const all = [ & ]( Vek::String const & snapshot ) {
      std::vector<U64> values;
      for( U32 index = 0; index != 6; ++index )
         values.push_back( counts->counter( snapshot, index ) );
      return values;
   };
   EXPECT_EQ( all( "" ), ( std::vector<U64>{ 20, 4, 9, 4, 0, 0 } ) );
   EXPECT_EQ( all( "never taken" ), all( "" ) );

   counts->doSnapshotValue( "clear", { 0 } );
   for( U32 const index : { 1, 2, 3 } )
      counts->doClear( index );
   EXPECT_EQ( all( "clear" ), ( std::vector<U64>( 6 ) ) );
   counts->doIncrement( 0, 5 );
   counts->doWatermark( 2, 1, false );
   counts->doWatermark( 3, 6, true ); // the least since the clear
   EXPECT_EQ( all( "clear" ), ( std::vector<U64>{ 5, 0, 1, 6, 0, 0 } ) );
   EXPECT_EQ( all( "" ), ( std::vector<U64>{ 25, 0, 1, 6, 0, 0 } ) );
}

// Else nearly 2^64 had been counted since the clear.
TEST_F( DebugCounts, beginAnewWithWhoCountsThem ) {
   auto const counts = made( 2, fresh_ );
   counts->doTotal( 1, 1000 );
   counts->doSnapshotValue( "clear", { 1 } );
   counts->doTotal( 1, 1200 );
   EXPECT_EQ( counts->counter( "clear", 1 ), 200u );
   counts->doTotal( 1, 10 );
   EXPECT_EQ( counts->counter( "clear", 1 ), 10u );
   EXPECT_EQ( counts->counter( "", 1 ), 10u );
}

TEST_F( DebugCounts, stayForTheSameCard ) {
   auto counts = made( 2, fresh_ );
   counts->doIncrement( 0, 100 );
   counts->doWatermark( 1, 8, true );
   counts->doSnapshotValue( "clear", { 0 } );
   counts->timestampIs( 12.5 );

   counts = made( 2, keep_ );
   counts->doIncrement( 0, 1 );
   counts->doWatermark( 1, 9, true );
   EXPECT_EQ( counts->counter( "", 0 ), 101u );
   EXPECT_EQ( counts->counter( "clear", 0 ), 1u );
   EXPECT_EQ( counts->counter( "", 1 ), 8u );
   EXPECT_EQ( counts->timestamp(), 12.5 );

   struct {
      U32 size;
      ShmemFileMode mode;
      U64 registers;
   } const others[] = { { 2, fresh_, 1 }, { 3, keep_, 1 }, { 3, keep_, 2 } }; // another card; more registers; others
   for( auto const & [ size, mode, registers ] : others ) {
      counts->doIncrement( 0, 50 );
      counts->doSnapshotValue( "clear", { 0 } );
      counts = made( size, mode, registers );
      counts->doIncrement( 0, 2 );
      EXPECT_EQ( counts->counter( "", 0 ), 2u ) << size;
      EXPECT_EQ( counts->counter( "clear", 0 ), 2u ) << size;
      EXPECT_EQ( counts->counter( "", 1 ), 0u ) << size;
   }
}

// Else the least since then would be 0 until the next clear.
TEST_F( DebugCounts, haveNoValueAfterAClearInWhichTheAgentDied ) {
   auto counts = made( 1, fresh_ );
   counts->doWatermark( 0, 8, true );
   Vek::afterWrite = [] { throw 0; };
   EXPECT_THROW( counts->doClear( 0 ), int );
   Vek::afterWrite = nullptr;
   counts = made( 1, keep_ );
   counts->doWatermark( 0, 9, true );
   EXPECT_EQ( counts->counter( "", 0 ), 9u );
}

TEST_F( DebugCounts, areThereForOtherProcesses ) {
   Plinx::ArrayReader<U64> count( Mem::root(), "KoraDebugCounters/3/count" );
   Plinx::TableReader<Plinx::Text<64>, ShmemSnapshot> snapshot( Mem::root(), "KoraDebugCounters/3/snapshot" );
   auto const counts = made( 1000, fresh_ );
   for( char const * const name : { "agent", "clear", "recent" } ) {
      counts->doIncrement( 999, 10 );
      counts->doSnapshotValue( name, { 999 } );
   }
   counts->doIncrement( 999, 1 );
   auto const since = [ & ](
                         char const * name ) { return count[ 999 ] - count[ snapshot.lookup( name )->first + 999 ]; };
   EXPECT_EQ( count[ 999 ], 31u );
   EXPECT_EQ( since( "agent" ), 21u );
   EXPECT_EQ( since( "recent" ), 1u );
}

// Another card comes while somebody reads what has been counted since the last clear.
TEST_F( DebugCounts, neverShowAgainWhatWasCleared ) {
   std::atomic<U64> reads, most = 0;
   auto const read = [ & ]( std::stop_token const & end ) {
      Plinx::ArrayReader<U64> count( Mem::root(), "KoraDebugCounters/3/count" );
      Plinx::TableReader<Plinx::Text<64>, ShmemSnapshot> snapshot( Mem::root(), "KoraDebugCounters/3/snapshot" );
      for( ; !end.stop_requested(); ++reads )
         try {
            auto const then = snapshot.lookup( "clear" );
            U64 const cleared = then ? count[ then->first ] : 0;
            U64 const packets = count[ 0 ] - cleared;
            if( snapshot.lookup( "clear" ) == then )
               most = std::max( most.load(), packets );
         } catch( Ilvon::Exception const & ) { // on a busy machine the writer may rest in the midst of it
         }
   };
   for( U32 round = 0; round != 100 && most <= 5; ++round ) {
      auto const counts = made( 5000, fresh_ );
      counts->doIncrement( 0, 1'000'000 );
      for( char const * const name : { "clear", "agent" } )
         counts->doSnapshotValue( name, { 0 } );
      counts->doIncrement( 0, 5 );
      reads = 0;
      std::jthread const reader( read );
      while( reads < 10 )
         std::this_thread::yield();
      made( 5000, fresh_ );
   }
   EXPECT_EQ( most, 5u );
}

TEST_F( DebugCounts, tellSnapshotsApartByTheirWholeNames ) {
   auto const counts = made( 1, fresh_ );
   Vek::String const name( 63, 'n' );
   for( char const * const end : { "", "1", "2" } ) {
      counts->doSnapshotValue( name + end, { 0 } );
      counts->doIncrement( 0, 10 );
   }
   EXPECT_EQ( counts->counter( name, 0 ), 30u );
   EXPECT_EQ( counts->counter( name + "1", 0 ), 20u );
   EXPECT_EQ( counts->counter( name + "2", 0 ), 10u );
}

} // namespace
