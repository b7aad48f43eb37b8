/*
 * Checks the agent's debug socket, the 63-bit number that may be absent, the cleaning up after
 * dead processes and the reporting of interrupts. The handlers are driven by the activity manager
 * in this very thread: a test writes to a socket or raises an interrupt, runs the loop and then
 * looks at the result. Where periods matter, the clock is set first and moved by hand, so nothing
 * really waits for them.
 */
#include "interrupts/Interrupts.h"
#include "ozy/AgentSocket.h"
#include "ozy/MaybeU63.h"
#include "vek/FilesOfTheDead.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

using Ozy::MaybeU63;
using Vek::activityManager;
using Vek::make;
using Vek::Ptr;
using Vek::String;
using Vek::System;

namespace {

// Returns once nothing is ready any more. An activity that stays ready without making progress
// would keep it here for good.
void runLoop() {
   while( activityManager().runOnce() )
      ;
}

TEST( MaybeU63, addsModuloItsWidthAndKeepsAbsence ) {
   U64 const top = 1ull << 63;
   struct {
      MaybeU63 a, b;
      char const * sum;
   } const cases[] = {
      { {}, {}, "0" },
      { 2, 3, "5" },
      { top - 1, 3, "2" },
      { top - 1, top - 1, "9223372036854775806" },
      { 2, top, "None" },
      { ~0ull, 2, "None" },
      { top, top, "None" },
   };
   for( auto const & [ a, b, sum ] : cases ) {
      EXPECT_EQ( Vek::text( a + b ), sum );
      // The text of a sum leads back to it, and that holds for an absent one, too.
      EXPECT_EQ( MaybeU63::parse( sum ), a + b );
   }
   EXPECT_FALSE( MaybeU63( top + 5 ).present() );
   EXPECT_EQ( MaybeU63( top + 5 ).value(), 0u );
   EXPECT_THROW( MaybeU63::parse( "5x" ), Vek::ParseError );
}

// An agent's side of the debug socket, and clients for it.
class Socket : public testing::Test {
 protected:
   struct Echo : Ozy::AgentSocketCallback {
      Echo( Socket & test ) : AgentSocketCallback( "echo", "debug" ), test( test ) {}

      void handleCommand( U32 fd, String text ) override {
         // Lets go of the handler in the middle of its own call. What follows uses only the
         // parameters, as the callback itself may be gone by then.
         if( text == "end" )
            test.handler = nullptr;
         // The brackets make leading blanks and empty commands visible in the answer.
         dprintf( static_cast<int>( fd ), "[%s]\n", text.c_str() );
      }

      Socket & test;
   };

   // The handler exists already, since members are initialized before the constructor's body runs.
   Socket() { handler->agentSocketCallbackIs( make<Echo>( *this ) ); }

   int connected() const {
      int const fd = socket( AF_UNIX, SOCK_STREAM, 0 );
      sockaddr_un address{ AF_UNIX, {} };
      // One byte less than there is room for, so that the path stays terminated.
      handler->path().copy( address.sun_path, sizeof address.sun_path - 1 );
      EXPECT_EQ( connect( fd, reinterpret_cast<sockaddr const *>( &address ), sizeof address ), 0 );
      return fd;
   }

   // Runs the loop after writing, so that the answer is there when the test asks for it.
   static void say( int fd, String const & text ) {
      EXPECT_EQ( write( fd, text.data(), text.size() ), static_cast<ssize_t>( text.size() ) );
      runLoop();
   }

   // Never blocks: recv gives -1 if nothing has come, and that must become 0 before it is turned
   // into a size.
   static String answer( int fd ) {
      char text[ 1024 ];
      return String(
         text, static_cast<std::size_t>( std::max( recv( fd, text, sizeof text, MSG_DONTWAIT ), ssize_t{} ) ) );
   }

   Ptr<Ozy::AgentSocketHandlerSm> handler = make<Ozy::AgentSocketHandlerSm>( "Tester" );
};

TEST_F( Socket, runsEachLineUnderItsCommandType ) {
   using std::filesystem::perms;
   EXPECT_EQ( std::filesystem::status( handler->path() ).permissions(), perms::owner_read | perms::owner_write );
   int const a = connected();
   int const b = connected();
   // Only whole lines are run. The "de" waits for its rest, which comes later as "bug last", while
   // the other client's lines go through in between.
   say( a, "debug show 3\ndebug\nde" );
   say( b, "debug  other\nlist all\n" );
   EXPECT_EQ( answer( a ), "[show 3]\n[]\n" );
   // Just one blank separates type and command, so the second one of "debug  other" belongs to the
   // command.
   EXPECT_EQ( answer( b ), "[ other]\nunknown command type: list\n" );
   say( a, "bug last" );
   // Ends the client's sending side only: the last line counts without a line end, and its answer
   // can still come back.
   shutdown( a, SHUT_WR );
   runLoop();
   EXPECT_EQ( answer( a ), "[last]\n" );
   close( a );
   close( b );
}

TEST_F( Socket, noClientEndsTheAgent ) {
   int const gone = connected();
   // Two commands, so that there is another answer to write after the first has met the closed
   // connection. By default, SIGPIPE would end the process.
   EXPECT_EQ( write( gone, "debug a\ndebug b\n", 16 ), 16 );
   close( gone ); // before anything is read: the answers meet a closed connection
   runLoop();

   int const endless = connected();
   // A line without end is not collected forever. Each write is expected to succeed, so the
   // connection has to last until the fifth chunk and be closed after it.
   for( int chunk = 0; chunk != 5; ++chunk )
      say( endless, String( 1000, 'x' ) );
   char byte;
   EXPECT_EQ( read( endless, &byte, 1 ), 0 ) << "still open";
   close( endless );
}

TEST_F( Socket, aNewClientTakesTheOldestsPlace ) {
   std::vector<int> clients;
   for( U32 number = 0; number != 20; ++number ) {
      clients.push_back( connected() );
      runLoop();
   }
   char byte;
   // Of 20 clients, the fourth has been closed and the fifth still answers, so 16 are served at a
   // time.
   EXPECT_EQ( read( clients[ 3 ], &byte, 1 ), 0 ) << "still open";
   say( clients[ 4 ], "debug old\n" );
   say( clients[ 19 ], "debug new\n" );
   EXPECT_EQ( answer( clients[ 4 ] ) + answer( clients[ 19 ] ), "[old]\n[new]\n" );
   std::for_each( clients.begin(), clients.end(), close );
}

TEST_F( Socket, waitsUntilThereAreDescriptorsAgain ) {
   System::timeIs( System::currentTime() );
   int const client = connected();
   std::vector<int> taken;
   // Uses up the descriptors while a connection waits to be accepted. That keeps the listening
   // socket readable, yet the loop has to come to an end instead of trying again and again.
   for( int fd; ( fd = dup( 0 ) ) >= 0; )
      taken.push_back( fd );
   runLoop(); // ends
   std::for_each( taken.begin(), taken.end(), close );
   EXPECT_EQ( write( client, "debug\n", 6 ), 6 );
   // The handler tries again by time, within two seconds, and then finds both the client and what
   // it has written meanwhile.
   activityManager().runUntil( System::currentTime() + 2 );
   EXPECT_EQ( answer( client ), "[]\n" );
   close( client );
}

TEST( FilesOfTheDead, areRemovedButForTheNewest ) {
   namespace fs = std::filesystem;
   fs::path const folder = fs::temp_directory_path() / ( "dead-" + std::to_string( getpid() ) );
   fs::create_directories( folder );
   pid_t const dead = fork();
   if( !dead )
      _exit( 0 );
   // Until it is waited for, a process that has ended still keeps its number.
   waitpid( dead, nullptr, 0 );
   auto const make = [ & ]( String const & name, int age ) {
      std::ofstream( folder / name ) << name;
      fs::last_write_time( folder / name, fs::file_time_type::clock::now() - std::chrono::hours( age ) );
   };
   // Of the dead one's two files, the older goes and the newest stays. The file of this living
   // process stays although it is older still, as do the two names that do not fit the pattern:
   // four of five remain.
   make( "agent-" + std::to_string( dead ) + ".0", 2 );
   make( "agent-" + std::to_string( dead ) + ".1", 1 );
   make( "agent-" + std::to_string( getpid() ) + ".0", 3 );
   make( "agent-" + std::to_string( dead ) + ".0.notes", 4 );
   make( "agent-of-others", 4 );
   Vek::removeFilesOfTheDead( folder / "agent-%d.?", fs::file_type::regular, 1 );
   EXPECT_FALSE( fs::exists( folder / ( "agent-" + std::to_string( dead ) + ".0" ) ) );
   EXPECT_EQ( std::distance( fs::directory_iterator( folder ), {} ), 4 );
   fs::remove_all( folder );
}

TEST( TemporaryFolder, isOthersToo ) {
   namespace fs = std::filesystem;
   fs::path const former = fs::temp_directory_path(), folder = former / ( "socket-" + std::to_string( getpid() ) );
   // Both names begin like those of the handler's own files, but neither may be cleared away by
   // it.
   fs::path const notes = folder / "Tester-20251224-notes", trace = folder / "Tester-4194999.fl";
   fs::create_directories( notes );
   std::ofstream( trace ) << "of an agent that died";
   setenv( "TMPDIR", folder.c_str(), 1 );
   EXPECT_FALSE( make<Ozy::AgentSocketHandlerSm>( "Tester" )->path().empty() );
   EXPECT_TRUE( fs::exists( notes ) && fs::exists( trace ) );
   fs::remove_all( folder );
   EXPECT_EQ( make<Ozy::AgentSocketHandlerSm>( "Tester" )->path(), "" ); // and the agent works without
   setenv( "TMPDIR", former.c_str(), 1 );
}

TEST_F( Socket, commandsMayEndIt ) {
   // Copied, because the handler is gone when the path is checked.
   String const path = handler->path();
   int const fd = connected();
   // Both lines arrive in one piece, and the second is still answered after the first has dropped
   // the handler.
   say( fd, "debug end\ndebug more\n" );
   EXPECT_EQ( answer( fd ), "[end]\n[more]\n" );
   EXPECT_FALSE( handler );
   EXPECT_FALSE( std::filesystem::exists( path ) );
   close( fd );
}

TEST( Interrupts, reportsRegisteredOnesOnceInAQuietPeriod ) {
   using namespace Kora::Interrupts;
   System::timeIs( System::currentTime() );
   auto const start = System::currentTime();
   auto const status = make<KoraInterruptStatus>();
   auto const data = make<AgentInterruptData>( "CrpsInterruptData" );
   data->interruptIs( 7, true );
   KoraInterruptData const fap1{ "Fap1", 7 }, fap2{ "Fap2", 7 }, other{ "Fap1", 8 };
   status->interruptIs( fap2, start - 5 );
   auto const handler = make<KoraHandlerSm>( status, data, 120.0 );
   activityManager().runUntil( start );
   EXPECT_EQ( data->interruptLastReportedTime( fap2 ), start - 5 ) << "raised before the handler was there";

   // Time moves first, so that whatever is due before the new interrupt has happened when it
   // comes.
   auto const raise = [ & ]( KoraInterruptData const & key, Vek::Seconds after ) {
      activityManager().runUntil( start + after );
      status->interruptIs( key, start + after );
   };
   raise( fap1, 10 );
   raise( other, 10 );
   EXPECT_EQ( data->interruptLastReportedTime( fap1 ), start + 10 );
   EXPECT_FALSE( data->interruptLastReportedTimeHas( other ) );
   raise( fap1, 20 );
   // The report at 10 opens a quiet period of 120 seconds. The interrupts at 20 and 30 are held
   // back until 130, and then only the latest is reported: at 129 the time is still start + 10, at
   // 131 it is start + 30.
   raise( fap1, 30 );
   activityManager().runUntil( start + 129 );
   EXPECT_EQ( data->interruptLastReportedTime( fap1 ), start + 10 );
   activityManager().runUntil( start + 131 );
   EXPECT_EQ( data->interruptLastReportedTime( fap1 ), start + 30 ) << "lost";
   status->interruptDel( fap1 );
   EXPECT_FALSE( data->interruptLastReportedTimeHas( fap1 ) );
}

TEST( Interrupts, noStatusReportsNothing ) {
   using namespace Kora::Interrupts;
   auto const data = make<AgentInterruptData>( "CrpsInterruptData" );
   // A null status is allowed: the handler runs but has nothing to watch.
   auto const handler = make<KoraHandlerSm>( nullptr, data, 120.0 );
   runLoop();
   EXPECT_EQ( data->interruptLastReportedTimes(), 0u );
}

} // namespace
