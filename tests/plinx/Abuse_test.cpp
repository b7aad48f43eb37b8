// What the agent makes of files that others have removed, cut off, damaged or left half written, and of times when there
// is no room or no descriptor for its own.

#include "features/Routing.h"
#include "flexcounters/CounterPair.h"
#include "flexcounters/Tables.h"
#include "mem/Dmamem.h"
#include "plinx/Mount.h"
#include "tests/plinx/ChildProcess.h"
#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>

#include <chrono>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <set>
#include <stdarg.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/statvfs.h>
#include <thread>

// As Debian's kernel is set: in a folder like /tmp, nobody opens a file of others with O_CREAT, not even root.
extern "C" [[gnu::visibility( "default" )]] int openat( int in, char const * name, int flags, ... ) {
   va_list more;
   va_start( more, flags );
   mode_t const mode = va_arg( more, mode_t );
   va_end( more );
   struct stat folder, its;
   // Refuses only if the folder is both sticky and writable for others, and the regular file
   // belongs neither to the folder's owner nor to the caller. A mode of 01777 has both bits of
   // 01002, 0755 has none. With O_EXCL, an existing file is an error anyway.
   if( ( flags & ( O_CREAT | O_EXCL ) ) == O_CREAT && fstatat( in, ".", &folder, 0 ) == 0
      && ( folder.st_mode & 01002 ) == 01002 && fstatat( in, name, &its, AT_SYMLINK_NOFOLLOW ) == 0
      && S_ISREG( its.st_mode ) && its.st_uid != folder.st_uid && its.st_uid != geteuid() ) {
      errno = EACCES;
      return -1;
   }
   // Finds the library's function behind this one of the same name; a plain call would come back
   // here.
   static auto const real = reinterpret_cast<decltype( &openat )>( dlsym( RTLD_NEXT, "openat" ) );
   return real( in, name, flags, mode );
}

namespace AbuseTest { // whose tables are others than those of Storage_test.cpp

namespace {

using Record = FlexCounters::CounterEntry<U64, std::array<U64, 30>>;
using Table = Plinx::Map<U64, Record>;
using Reader = Plinx::TableReader<U64, Record>;
using View = Plinx::Table<U64, Record>;

Vek::String const path = "a/table";
constexpr uid_t nobody = 65534;

// Worked out at each call, because some tests change the root.
Vek::String file() { return Plinx::tablePath( Mem::root(), path ); }

Record record( U64 key, U64 value ) {
   Record made{ key, {} };
   made.counts.fill( value );
   return made;
}

// An absent record counts as 0, so tests that ask for presence write other values.
U64 valueOf( std::optional<Record> const & record ) { return record ? record->counts[ 0 ] : 0; }

// Maps the file a second time, as it is. Changes made through the view reach the writer and the
// readers without a call that would tell them.
template<class F>
void damage( F const & change ) {
   Plinx::Mapping const mapping = Mem::mapFile( file(), 0 );
   change( View( mapping, file() ) );
}

struct Dir : Vek::Entity {
   PLINX_MAP( U64, Record, table );
   PLINX_ARRAY( U64, array );
};

// The root is declared before the writer and so outlives it.
struct Abuse : testing::Test {
   SharedRoot root;
   Table writer;

   void write( U64 records, U64 value ) {
      // Lets go of the former table first, so that the file is taken over as by an agent that
      // starts again. With 0 records this only takes it over and repairs it.
      writer = Table();
      writer.writerIs( path, 16 );
      for( U64 key = 1; key <= records; ++key )
         writer.is( record( key, value ) );
   }
};

} // namespace

TEST_F( Abuse, halfWrittenRecordsAreWaitedForOnceAndTogether ) {
   write( 100, 7 );
   damage( []( View const & table ) {
      // Marks the first 50 slots, which hold keys 1 to 50 as these were written in order. Key 51
      // is whole and has to stay readable at once.
      for( U32 slot = 0; slot != 50; ++slot )
         table.state( slot ) |= table.changing;
      table->saved = 0;
   } );
   Reader reader( Mem::root(), path );
   auto const begin = std::chrono::steady_clock::now();
   for( U32 round = 0; round != 10; ++round ) {
      for( U64 key = 1; key <= 50; ++key )
         EXPECT_THROW( reader.lookup( key ), Ilvon::CorruptionDetectedException );
      EXPECT_EQ( valueOf( reader.lookup( 51 ) ), 7 );
      writer.is( record( 100, round ) ); // lives on
   }
   // There were 500 lookups of half written records. If each waited for only 2 ms, that would take
   // a second, so the wait must be shared by all of them and not begin again with each change of
   // the living writer.
   EXPECT_LT( std::chrono::steady_clock::now() - begin, std::chrono::milliseconds( 700 ) );
}

TEST_F( Abuse, whoWaitsForADeadWriterSeesWhatTheNextOneHasRepaired ) {
   write( 10, 7 );
   damage( []( View const & table ) { // it died while it made the index anew
      // Leaves the index marked as being made and its chains empty, so a search finds nothing
      // although the records are still there.
      table->links |= 3;
      for( U32 chain = 0; chain != table.capacity(); ++chain )
         table.chain( chain ) = 0;
   } );
   // The reader asks for the time before and after it searches, and then all the while it waits. That is when the next
   // writer comes: one in a thread of its own would be late on a busy machine.
   static Abuse * its;
   static U32 asked;
   its = this;
   asked = 0;
   auto const hundredths = std::exchange( Plinx::hundredths, [] {
      // The third question for the time falls into the wait. Comparing for equality lets the next
      // writer come just once, even if it asks for the time itself.
      if( ++asked == 3 )
         its->write( 0, 0 );
      return Vek::System::hundredths();
   } );
   Reader reader( Mem::root(), path );
   std::optional<Record> read;
   EXPECT_NO_THROW( read = reader.lookup( 3 ) );
   // Put back before the check, so that nothing later runs with a clock that refers to this test.
   Plinx::hundredths = hundredths;
   EXPECT_EQ( valueOf( read ), 7 );
}

TEST_F( Abuse, aKeyThatComesBackDuringAWalkIsMetOnce ) {
   write( 10, 1 );
   Reader reader( Mem::root(), path );
   std::multiset<U64> met;
   reader.for_each( [ & ]( Record const & its ) {
      met.insert( its.key );
      if( its.key == 1 ) {
         // The slots are freed in this order so that key 11 gets the slot of key 1, and key 1
         // comes back in that of key 5, which the walk has yet to reach. By slots alone, key 1
         // would be met twice.
         writer.del( 5 );
         writer.del( 1 );
         writer.is( record( 11, 1 ) ); // takes the one's slot
         writer.is( record( 1, 1 ) );
      }
   } );
   EXPECT_EQ( met.count( 1 ), 1 );
   EXPECT_EQ( met.count( 10 ), 1 );
}

TEST_F( Abuse, onlyWhatCountsOfAKeyIsRead ) {
   using Route = FlexCounters::CounterEntry<U64, Mpls::RouteKey>;
   using End = FlexCounters::CounterEntry<U64, Nelto::IpGenAddr>;
   Plinx::Map<U64, Route> routes, others;
   routes.writerIs( "routes", 1 );
   // The count is 2, so 300 is left over behind the labels. Likewise, the 99 below lies behind the
   // four bytes of an IPv4 address. Readers must get records without either.
   routes.is( { 1, { { 2, { 100, 200, 300 } } } } );
   others.readerIs( "routes" );
   Plinx::Map<U64, End> ends, otherEnds;
   ends.writerIs( "ends", 1 );
   ends.is( { 1, { Nelto::IpGenAddr::ipv4, { 10, 0, 0, 1, 99 } } } );
   otherEnds.readerIs( "ends" );
   EXPECT_EQ( others.lookup( 1 )->counts, ( Mpls::RouteKey{ { 2, { 100, 200 } } } ) );
   EXPECT_EQ( otherEnds.begin()->counts, Nelto::IpGenAddr::parse( "10.0.0.1" ) );
}

TEST_F( Abuse, nothingAndAnotherRecordAreNoEmptyTable ) {
   Reader reader( Mem::root(), path );
   EXPECT_EQ( reader.found(), Plinx::Found::nothing );
   write( 0, 0 );
   EXPECT_EQ( reader.found(), Plinx::Found::table );
   // The record has another size than the one the file was written with, which must be told apart
   // from a table without entries.
   Plinx::TableReader<U64, std::array<U64, 2>> other( Mem::root(), path );
   EXPECT_EQ( other.found(), Plinx::Found::another );
}

// The file goes, or a part of it; later its agent begins anew.
TEST_F( Abuse, whatWasRemovedOrCutOffIsFollowed ) {
   struct {
      char const * name;
      std::function<void( Vek::String const & )> end;
   } const ends[] = {
      { "removed", []( auto & file ) { std::filesystem::remove( file ); } },
      { "emptied", []( auto & file ) { std::filesystem::resize_file( file, 0 ); } },
      { "cut off in its first page", []( auto & file ) { std::filesystem::resize_file( file, 100 ); } },
      { "cut off behind it", []( auto & file ) { std::filesystem::resize_file( file, 8192 ); } },
   };
   Plinx::Array<U64> array;
   auto const writeArray = [ & ]( U64 value ) {
      array.writerIs( "a/array" );
      // 2000 numbers of 8 bytes need 16000 bytes. Index 3 lies near the start and 1999 near the
      // end, so a cut at 8192 takes the second.
      array.resize( 2000 );
      for( U32 const index : { 3, 1999 } )
         array.is( index, value );
   };
   // In a process of its own, since it stops the clock.
   EXPECT_TRUE( ChildProcess( [ & ] {
      U32 messages = 0;
      // Counts what is logged: files that go away are everyday events, and the reader is expected
      // to follow them silently.
      Vek::LogHandle::sinkIs( [ & ]( auto &, auto, auto & ) { ++messages; } );
      Vek::System::timeIs( 1 );
      // Moves the stopped clock by two seconds, which gives the mounted tables their turn to look
      // at the files again.
      auto const pass = [] { Vek::activityManager().runUntil( Vek::System::currentTime() + 2 ); };
      for( auto const & [ name, end ] : ends ) {
         SCOPED_TRACE( name );
         write( 100, 7 );
         writeArray( 7 );
         auto const entities = Vek::make<Keldo::EntityManager>();
         auto const dir = VekPlinx::mountTable<Dir>( entities, path.substr( 0, 1 ), VekPlinx::reader );
         // One hint for each key from 1 to 100. They are kept across the damage and the new file,
         // so stale hints get used, too.
         std::array<Plinx::Hint, 101> hints;
         auto const readsAll = [ & ]( U64 value ) {
            U64 right = 0;
            for( U64 key = 1; key <= 100; ++key ) {
               Record its;
               right += dir->table().lookup( key, its, hints[ key ] ) && its.counts[ 0 ] == value;
            }
            return right == 100;
         };
         EXPECT_TRUE( readsAll( 7 ) );
         EXPECT_EQ( dir->array( 3 ) + dir->array( 1999 ), 14 );
         end( file() );
         end( Plinx::arrayPath( Mem::root(), "a/array" ) );
         U64 met = 0;
         for( [[maybe_unused]] Record const & its : dir->table() )
            ++met;
         // A walk may end early only if the table admits it. Otherwise its user would take missing
         // records for deleted ones.
         EXPECT_TRUE( met == 100 || !dir->table().complete() ); // nobody takes counts away for that
         // Right or wrong does not matter here. Touching a mapping behind the end of its file
         // raises SIGBUS, and the lookups have to survive that.
         readsAll( 7 );
         pass();
         write( 100, 8 );
         writeArray( 8 );
         pass();
         EXPECT_TRUE( readsAll( 8 ) );
         EXPECT_EQ( dir->array( 3 ) + dir->array( 1999 ), 16 );
      }
      Vek::LogHandle::sinkIs( nullptr );
      EXPECT_EQ( messages, 0 );
      // Failed expectations in a child do not reach its parent; only the exit status does.
      return !HasFailure();
   } ).succeeded() );
}

// All that a writer reads back from its own file may be damaged.
TEST_F( Abuse, aWritersOwnHeaderIsNoIndex ) {
   struct {
      char const * name;
      std::function<void( View const & )> change;
   } const damages[] = {
      { "many slots", []( View const & table ) { table->used = 1 << 30; } },
      { "no slots", []( View const & table ) { table->used = 0; } },
      { "chains out of the table",
         []( View const & table ) {
            // Far outside the table, so following such a link without checking it would leave the
            // mapping.
            for( U32 slot = 0; slot != table.capacity(); ++slot )
               table.next( slot ) = table.chain( slot ) = 1 << 30;
         } },
      { "chains without end",
         []( View const & table ) {
            // Each link holds the same number, so whoever follows them without a limit goes round
            // forever.
            for( U32 slot = 0; slot != table.capacity(); ++slot )
               table.next( slot ) = table.chain( slot ) = 1;
         } },
   };
   for( auto const & [ name, change ] : damages )
      EXPECT_TRUE( ChildProcess( [ & ] {
         write( 12, 7 );
         Record found;
         Plinx::Hint hint;
         // Fills the hint while the table is still whole, so that the entry below is found without
         // the damaged index.
         writer.lookup( 5, found, hint ); // whoever comes by a hint sees no damage
         damage( change );
         Record * const entry = writer.entry( 5, hint );
         writer.commit( entry );
         writer.del( 12 );
         // Takes the table beyond the 16 records it was made for, so it has to grow out of damaged
         // contents.
         for( U64 key = 13; key != 50; ++key )
            writer.is( record( key, 7 ) );
         U64 sum = 0;
         for( Record const & its : writer )
            sum += its.key;
         Reader reader( Mem::root(), path );
         // Keys 1 to 49 add up to 1225, and without the deleted 12 that leaves 1213. A lost or
         // doubled record would change the sum.
         return sum == 49 * 50 / 2 - 12 && valueOf( reader.lookup( 5 ) ) == 7 && valueOf( reader.lookup( 49 ) ) == 7;
      } ).succeeded() )
         << name;
}

// Whoever comes before the agent may make the folders, and lay links or anything else there.
TEST_F( Abuse, whatIsInTheWayGivesWayAndLeadsNowhere ) {
   namespace fs = std::filesystem;
   fs::path const notes = fs::path( Mem::root() ) / "notes", home = fs::path( Mem::root() ) / "home";
   // These five bytes and the empty folder are the bait behind the links. Both are checked at the
   // end: a write through a link would show there.
   std::ofstream( notes ) << "mine\n";
   fs::create_directories( home );
   struct {
      char const * name;
      std::function<void( fs::path const & )> lay;
   } const things[] = {
      { "link", [ & ]( fs::path const & there ) { fs::create_symlink( notes, there ); } },
      { "folder", []( fs::path const & there ) { fs::create_directories( there / "full" ); } },
      { "pipe", []( fs::path const & there ) { mkfifo( there.c_str(), 0644 ); } },
      { "file of others, where everybody may lay one",
         []( fs::path const & there ) {
            std::ofstream file( there );
            // Sticky and writable for everybody, which is what the openat above asks for before it
            // refuses.
            fs::permissions( there.parent_path(), fs::perms( 01777 ) );
            [[maybe_unused]] bool const isOthers = lchown( there.c_str(), nobody, nobody ) == 0; // by root
         } },
   };
   for( auto const & [ name, lay ] : things ) {
      SCOPED_TRACE( name );
      // A fresh root for each thing. The notes and the home lie in the fixture's root, outside of
      // it, and see all the rounds.
      SharedRoot const root;
      fs::path const folder = Mem::root();
      fs::create_directories( folder / "a" );
      // Covers the finished files and also the name under which a new table is prepared.
      for( char const * const there : { "a/table.table", "a/table.table.new", "a/array.array", "a/plain", "dmamem" } )
         lay( folder / there );
      fs::create_directory_symlink( home, folder / "b" );
      // In "a" the files are in the way, while "b" is itself a link, which has to become a real
      // folder before anything is made in it.
      for( char const * const in : { "a", "b" } ) {
         Table table;
         EXPECT_TRUE( table.writerIs( Vek::String( in ) + "/table", 16 ) );
         table.is( record( 1, 7 ) );
         Plinx::Array<U64> array;
         EXPECT_TRUE( array.writerIs( Vek::String( in ) + "/array" ) );
         array.resize( 10 );
         array.is( 1, 7 );
         Mem::Shared( VekSharedMem::RootPath( in, false ), "plain", false, 0, false, false ).attach( 100, 0, "" );
         EXPECT_EQ( valueOf( Reader( Mem::root(), Vek::String( in ) + "/table" ).lookup( 1 ) ), 7 );
         EXPECT_EQ( Plinx::ArrayReader<U64>( Mem::root(), Vek::String( in ) + "/array" )[ 1 ], 7 );
      }
      EXPECT_TRUE( dmamem_alloc_func( "chunk", 100, "", 0 ) );
   }
   EXPECT_EQ( fs::file_size( notes ), 5 );
   EXPECT_TRUE( fs::is_empty( home ) );
}

// Where the root lies, everybody may have made it.
TEST_F( Abuse, aRootOfOthersGivesWay ) {
   namespace fs = std::filesystem;
   // Only root may give files away, and without that there is no root of others to test.
   if( geteuid() )
      GTEST_SKIP() << "may give nothing to others";
   fs::path const home = fs::path( Mem::root() ) / "home", shared = fs::path( Mem::root() ) / "shared";
   fs::create_directories( home );
   Mem::rootIs( shared );
   for( bool const isLink : { true, false } ) {
      if( isLink )
         fs::create_directory_symlink( home, shared );
      else
         fs::create_directories( shared / "a" );
      // Changes the owner of the link itself and not of the folder it leads to.
      ASSERT_EQ( lchown( shared.c_str(), nobody, nobody ), 0 );
      struct stat its;
      Table().readerIs( path );
      EXPECT_TRUE( lstat( shared.c_str(), &its ) == 0 && its.st_uid == nobody ) << "who only reads takes nothing";
      // The writer is the one who replaces it: afterwards there must be a real folder that belongs
      // to root, and nothing may have come through the link.
      write( 1, 7 );
      EXPECT_EQ( valueOf( Reader( shared, path ).lookup( 1 ) ), 7 );
      EXPECT_TRUE( lstat( shared.c_str(), &its ) == 0 && S_ISDIR( its.st_mode ) && !its.st_uid );
      EXPECT_TRUE( fs::is_empty( home ) );
      fs::remove_all( shared );
   }
}

// Whoever it belongs to. The environment names it when a process begins, so this test runs itself again.
TEST( NamedRoot, staysAsItIs ) {
   // This branch is the second run, in the process started below. It only makes a file under the
   // named root and leaves the judging to the first.
   if( Mem::isRootNamed() ) {
      Mem::mapFile( Mem::root() + "/a/file", 100 );
      return;
   }
   if( geteuid() )
      GTEST_SKIP() << "may give nothing to others";
   SharedRoot const root;
   std::filesystem::path const folder = Mem::root() + "/a";
   std::filesystem::create_directories( folder );
   for( Vek::String const & its : { Mem::root(), folder.string() } )
      ASSERT_EQ( chown( its.c_str(), nobody, nobody ), 0 );
   EXPECT_TRUE( ChildProcess( [] { // SharedRoot has named it to processes begun later
      // With sharding still set, the new process could count this test as another shard's and run
      // nothing.
      unsetenv( "GTEST_TOTAL_SHARDS" );
      unsetenv( "GTEST_SHARD_INDEX" );
      // Returns only if it fails, and then the comparison is false. Otherwise the exit status of
      // the new run decides.
      return execl( "/proc/self/exe", "test", "--gtest_brief=1", "--gtest_filter=NamedRoot.*", nullptr ) == 0;
   } ).succeeded() );
   // The folder is the only entry, so nothing was moved aside or made anew next to it.
   EXPECT_EQ( std::distance( std::filesystem::directory_iterator( Mem::root() ), {} ), 1 );
   EXPECT_TRUE( std::filesystem::exists( folder / "file" ) );
   setenv( "SHARED_MEM_ROOT", "", 1 );
   EXPECT_NE( Plinx::root(), "" );
}

TEST_F( Abuse, othersMayReadAndChangeNothingWhateverTheUmask ) {
   namespace fs = std::filesystem;
   for( mode_t const mask : { 0, 077 } ) {
      SharedRoot const root;
      // One level deeper, so that the root folder itself is made by the writer, under the mask
      // being tested.
      Mem::rootIs( Mem::root() + "/shared" );
      mode_t const former = umask( mask );
      // The first life makes the files. Their modes are then changed, with a mask of 077 to 0700
      // and 0600, and the second life has to bring back 0755 and 0644 on what it finds.
      for( U32 life = 0; life != 2; ++life ) {
         write( life ? 0 : 1, 7 );
         for( fs::path const & its :
            { fs::path( Mem::root() ), fs::path( Mem::root() ) / "a", fs::path( file() ) } ) {
            EXPECT_EQ( fs::status( its ).permissions(), fs::perms( fs::is_directory( its ) ? 0755 : 0644 ) ) << its;
            fs::permissions( // as once
               its, fs::perms( fs::is_directory( its ) ? 0777 : 0666 ) & ~fs::perms( mask ) );
         }
      }
      umask( former );
      EXPECT_EQ( valueOf( Reader( Mem::root(), path ).lookup( 1 ) ), 7 );
   }
}

// Somebody gives its file another name, or removes it.
TEST_F( Abuse, anArrayThatGrowsKeepsItsCounts ) {
   // After the first event the file has two names, after the second none. In both cases the counts
   // must come along when the array grows.
   void ( *const events[] )( std::filesystem::path const & ) = {
      []( auto const & its ) { std::filesystem::create_hard_link( its, its.string() + "-copy" ); },
      []( auto const & its ) { std::filesystem::remove( its ); },
   };
   Plinx::Array<U64> array;
   array.writerIs( "a/array" );
   for( auto const event : events ) {
      // Growing before the event gives the array a file under its own name again, which the second
      // round needs after the first.
      array.resize( array.size() + 10'000 );
      array.is( 1, 7 );
      event( Plinx::arrayPath( Mem::root(), "a/array" ) );
      array.resize( array.size() + 10'000 );
      EXPECT_EQ( array[ 1 ], 7 );
   }
}

TEST_F( Abuse, readersHoldUpNobody ) {
   Plinx::Array<U64> array;
   array.writerIs( "a/array" );
   std::ofstream( Mem::root() + "/dmamem" ); // as everybody could read it once
   dmamem_alloc_func( "chunk", 100, "", 0 );
   EXPECT_EQ( std::filesystem::status( Mem::root() + "/dmamem" ).permissions(), std::filesystem::perms( 0600 ) );
   int const file = open( Plinx::arrayPath( Mem::root(), "a/array" ).c_str(), O_RDONLY );
   // Whoever may read a file can also lock it, so the writer must not wait for a lock on the
   // array.
   ASSERT_EQ( flock( file, LOCK_EX ), 0 );
   // Opening a pipe for reading normally blocks until somebody writes to it. A reader that meets
   // one has to pass on and read 0.
   mkfifo( Plinx::arrayPath( Mem::root(), "a/pipe" ).c_str(), 0644 );
   EXPECT_TRUE( ChildProcess( [ & ] {
      // Ends the child if one of the two does block, so that the test fails instead of hanging.
      alarm( 10 );
      return array.resize( 20'000 ) && Plinx::ArrayReader<U64>( Mem::root(), "a/pipe" )[ 0 ] == 0;
   } ).succeeded() );
   close( file );
}

// Who makes it sees it at once.
TEST_F( Abuse, whatIsMissingIsSeldomLookedFor ) {
   Table table;
   Plinx::Array<U64> array;
   table.readerIs( path );
   array.readerIs( "a/array" );
   // Static, since the opener is a plain function pointer that cannot capture.
   static U32 opened;
   auto const usual = std::exchange( Plinx::Mapping::opener, []( char const * name, int flags ) {
      ++opened;
      return open( name, flags );
   } );
   U64 found = 0;
   for( U32 key = 0; key != 10'000; ++key )
      found += valueOf( table.lookup( key ) ) + array[ key ];
   Plinx::Mapping::opener = usual;
   EXPECT_EQ( found, 0 );
   // 20'000 reads of missing files may open fewer than 20, so a failed look has to be remembered
   // for a while.
   EXPECT_LT( opened, 20 );

   write( 1, 7 );
   // The same readers find the new files right away, although their last failed look was only a
   // moment ago.
   EXPECT_EQ( valueOf( table.lookup( 1 ) ), 7 );
   Plinx::Array<U64> numbers;
   numbers.writerIs( "a/array" );
   numbers.resize( 10 );
   numbers.is( 3, 7 );
   EXPECT_EQ( array[ 3 ], 7 );
}

TEST_F( Abuse, aSizeIsAHint ) {
   // The next power of two above 2^31 is 2^32, which no longer fits into 32 bits. The table must
   // still be made and hold its record.
   for( U32 const size : { ~0U, 1U << 31, ( 1U << 31 ) + 1 } ) {
      Table table;
      ASSERT_TRUE( table.writerIs( path, size ) );
      table.is( record( 1, size ) );
      EXPECT_EQ( valueOf( Reader( Mem::root(), path ).lookup( 1 ) ), size );
   }
}

TEST_F( Abuse, tablesNeedNoDescriptorToBeMadeAndRead ) {
   EXPECT_TRUE( ChildProcess( [ this ] {
      // Set in a child, since the limit holds for the whole process.
      rlimit const few{ 64, 64 };
      setrlimit( RLIMIT_NOFILE, &few );
      write( 1, 7 );
      Table others;
      others.readerIs( path );
      std::vector<int> used;
      for( U32 looks = 0; looks != 3; ++looks ) { // for what isn't there
         // Each round takes whatever descriptors the look before has left free. A look that fails
         // must not use up what the process needs for making tables later.
         for( int next; ( next = open( "/dev/null", O_RDONLY ) ) >= 0; )
            used.push_back( next );
         Plinx::Mapping const none( Mem::root() + "/none" );
      }
      Table table;
      table.writerIs( path + "2", 16 );
      table.is( record( 1, 8 ) );
      for( U64 key = 2; key <= 40; ++key ) // it moves to a longer file, and to another one
         writer.is( record( key, 7 ) );
      // This reader was there before the descriptors ran out and must follow the table to its new
      // file without one.
      bool const isFollowed = valueOf( others.lookup( 40 ) ) == 7;
      for( int const its : used )
         close( its );
      return isFollowed && valueOf( Reader( Mem::root(), path + "2" ).lookup( 1 ) ) == 8;
   } ).succeeded() );
}

TEST_F( Abuse, anArrayWhoseWriterDiedWhileItWasEmptiedIsReadOn ) {
   Plinx::Array<U64> array, next;
   array.writerIs( "a/array" );
   array.resize( 1'000 );
   array.is( 900, 7 );
   Plinx::Mapping const mapping = Mem::mapFile( Plinx::arrayPath( Mem::root(), "a/array" ), 0 );
   auto & replaced = reinterpret_cast<Plinx::FileHeader *>( mapping.data() )->replaced;
   // As if the writer had died while it was replacing the file: the mark stays and nobody takes it
   // away.
   replaced = 1;
   Plinx::ArrayReader<U64> reader( Mem::root(), "a/array" );
   auto const begin = std::chrono::steady_clock::now();
   U64 sum = 0;
   for( U32 index = 0; index != 1'000; ++index )
      sum += reader[ index ];
   EXPECT_EQ( sum, 7 );
   // Waiting anew for each of the 1'000 reads, even for a millisecond, would take longer than
   // this.
   EXPECT_LT( std::chrono::steady_clock::now() - begin, std::chrono::seconds( 1 ) ); // waits once
   next.writerIs( "a/array" );
   // The next writer clears the mark, which is seen here through the mapping made before.
   EXPECT_EQ( replaced, 0 );
}

// For lack of descriptors, or of memory to map it into.
TEST_F( Abuse, whatCannotBeOpenedAgainYetIsReadOnUnlessItWasCutOff ) {
   Plinx::Array<U64> array;
   array.writerIs( "a/array" );
   array.resize( 10 );
   array.is( 3, 7 );
   // The first opener fails outright. The second gives a descriptor that can only be written to,
   // so that opening works and mapping it for reading does not.
   for( auto const opener : { +[]( char const *, int ) { return errno = EMFILE, -1; },
           +[]( char const * name, int ) { return open( name, O_WRONLY ); } } ) {
      write( 100, 7 );
      Reader reader( Mem::root(), path );
      Plinx::ArrayReader<U64> numbers( Mem::root(), "a/array" );
      EXPECT_EQ( valueOf( reader.lookup( 100 ) ) + numbers[ 3 ], 14 );
      // Replaced only after both readers have their files, so just the opening again fails.
      auto const usual = std::exchange( Plinx::Mapping::opener, opener );
      array.resize( array.size() + 10'000 );
      std::filesystem::resize_file( file(), 8192 );
      std::this_thread::sleep_for( std::chrono::milliseconds( 30 ) ); // until it is looked for
      // The old mapping still has the 7. Index 9'999 reads as 0, whether it lies beyond the old
      // file or was never set.
      EXPECT_EQ( numbers[ 9'999 ] + numbers[ 3 ], 7 );
      // What was cut off cannot be read on, and an exception keeps it from being taken for an
      // absent key.
      EXPECT_THROW( reader.lookup( 100 ), Ilvon::CorruptionDetectedException );
      Plinx::Mapping::opener = usual;
   }
}

namespace {

U64 freeRoom() {
   struct statvfs memory;
   return statvfs( Mem::root().c_str(), &memory ) == 0 ? memory.f_bavail * memory.f_frsize : 0;
}

} // namespace

TEST( LittleRoom, isLeftToOthersAndUsedOnceThereIsMore ) {
   // Tried in a child first, so that the test is skipped where mounting is not allowed.
   if( !ChildProcess( [] { return smallRoot( "size=16m" ); } ).succeeded() )
      GTEST_SKIP() << "may not mount a file system";
   EXPECT_TRUE( ChildProcess( [] {
      smallRoot( "size=16m" );
      Vek::System::timeIs( 1 );
      Table table;
      table.writerIs( path, 1 << 14 ); // 4 MiB
      Vek::String const filler = Mem::root() + "/filler";
      // Leaves 6 MiB free, while a table of twice the size would need 8.
      Mem::mapNewFile( filler, freeRoom() - ( 6 << 20 ) );
      for( U64 key = 0; key != 1 << 14; ++key )
         table.is( record( key, 7 ) );

      U64 const before = freeRoom();
      std::atomic<U64> least = before;
      std::atomic<bool> ended = false;
      std::thread watch( [ & ] {
         // Looks at the free room all the while. The least must equal the room before, so the
         // table may not even take room for a moment and give it back.
         while( !ended )
            least = std::min( least.load(), freeRoom() );
      } );
      // Keys far from those already there, so each one is new to the full table.
      for( U64 key = 1 << 20; key != ( 1 << 20 ) + 300; ++key )
         table.is( record( key, 7 ) );
      ended = true;
      watch.join();

      // A table that comes when nothing is left.
      Mem::mapNewFile( filler + "2", freeRoom() );
      Table late;
      // With nothing left, writerIs says no, but the table still takes the record. It has to
      // appear in the file once there is room.
      bool right = least == before && !late.writerIs( path + "2", 16 );
      late.is( record( 1, 8 ) );
      unlink( filler.c_str() );
      unlink( ( filler + "2" ).c_str() );
      // The room alone changes nothing yet; the clock has to move for another attempt.
      Vek::activityManager().runUntil( 3 );
      table.is( record( 1 << 20, 7 ) );
      return right && valueOf( Reader( Mem::root(), path + "2" ).lookup( 1 ) ) == 8
         && valueOf( Reader( Mem::root(), path ).lookup( 1 << 20 ) ) == 7;
   } ).succeeded() );
}

// An agent dies while it changes both tables, and the next one while it finishes that.
TEST( CounterPair, isNeverSeenHalfChangedWhoeverDies ) {
   using Entry = FlexCounters::CounterEntry<U64, U64>;
   using Pair = Uxo::FlexCounter::CounterPair<U64, Entry>;
   // Runs the work in a child that ends in the hook's call number writes + 1: with 2, the first
   // two calls pass and the third exits. True means that it died, false that the work was finished
   // before that.
   auto const dies = []( U32 writes, auto const & work ) {
      return !ChildProcess( [ & ] {
         Vek::afterWrite = [ writes ]() mutable {
            // Ends without destructors or clean-up, as a killed process would.
            if( !writes-- )
               _exit( 1 );
         };
         work();
         return true;
      } ).succeeded();
   };
   bool isChanging = true;
   // Each round lets the first process die one write later, until it gets through. For each of
   // these points, the inner loop does the same with the process that recovers.
   for( U32 first = 0; isChanging; ++first ) {
      bool isRecovering = true;
      for( U32 second = 0; isRecovering; ++second ) {
         SharedRoot const root;
         Pair( "totals", "snapshots" ).is( { 1, 10 }, { 1, 3 } );
         // Shown is the total minus the snapshot: first 10 - 3 = 7, then 3 - ( 3 - 10 ) = 10,
         // where the snapshot wraps around in 64 bits and the subtraction wraps back. With only
         // one of the two changed, it would be 0 or 17.
         auto const changed = [] { Pair( "totals", "snapshots" ).is( { 1, 3 }, { 1, U64( 3 ) - 10 } ); };
         isChanging = dies( first, changed );
         // Merely opening the pair finishes what the dead process has begun, and this may be cut
         // short as well.
         isRecovering = dies( second, [] { Pair( "totals", "snapshots" ); } );
         Plinx::TableReader<U64, Entry> totals( Mem::root(), "totals" ), snapshots( Mem::root(), "snapshots" );
         Entry total, snapshot; // a reader of pairs would wait for the dead each time
         U64 const shown =
            totals.lookup( 1, total ) && snapshots.lookup( 1, snapshot ) ? total.counts - snapshot.counts : 10;
         ASSERT_TRUE( shown == 7 || shown == 10 ) << shown << " after writes " << first << " and " << second;
      }
      // Stops the test if a change never gets through, instead of letting it go on forever.
      ASSERT_LT( first, 100 );
   }
}

} // namespace AbuseTest
