// Shared memory is full for a while, and features are switched on and off meanwhile. Once there is room again, each packet is
// shown once.

#include "tests/plinx/ChildProcess.h"
#include "tests/plinx/SharedRoot.h"
#include "tests/road/Road.h"
#include "tests/road/Seeds.h"

#include <sys/statvfs.h>

namespace {

void life( U32 seed ) {
   Road road( seed );
   road.sw.card( 1, Sim::JerichoB0 ).ports( 2 );
   road.sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   for( Sim::Traffic * const its : road.sw.traffic() )
      its->addSome();
   road.start();
   // On for two of three, as any number but 0 switches it on.
   for( Sim::Traffic * const its : road.sw.traffic() )
      its->countingIs( road.below( 3 ) );
   road.forward( 10 );
   for( U32 times = 0; times != 5; ++times ) {
      struct statvfs memory;
      statvfs( Mem::root().c_str(), &memory );
      Vek::String const filler = Mem::root() + "/filler";
      // The free blocks are read anew each time, as the tables may have grown. The filler is sized
      // to leave fewer than 100 of them, and at times none.
      Mem::mapNewFile( filler, ( memory.f_bavail - road.below( 100 ) ) * memory.f_frsize );
      for( U32 some = road.below( 4 ); some; --some )
         road.someTraffic().countingIs( road.below( 2 ) );
      road.forward( 5 );
      if( road.below( 2 ) )
         road.someTraffic().clear( "all" );
      road.forward( 5 );
      // The name has to be free for the next round too.
      unlink( filler.c_str() );
      road.check();
   }
}

} // namespace

class FullMemory : public testing::TestWithParam<U32> {};

TEST_P( FullMemory, isOverOnceThereIsRoom ) {
   // A child tries the mount first, so that a system that forbids it skips the test and doesn't
   // fail it.
   if( !ChildProcess( [] { return smallRoot( "size=100m" ); } ).succeeded() )
      GTEST_SKIP() << "may not mount a file system";
   // Failures noted in the child don't reach the parent's records, so its result has to carry
   // them.
   EXPECT_TRUE( ChildProcess( [] {
      smallRoot( "size=100m" );
      life( GetParam() );
      return !HasFailure();
   } ).succeeded() );
}

INSTANTIATE_TEST_SUITE_P( Seeds, FullMemory, seeds( 4 ) );
