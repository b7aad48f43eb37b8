/*
 * Tests toggles read from JSON files and settings read from environment variables. The fixture
 * points TOGGLE_DIR at a directory of its own and removes both afterwards. Answers are kept for
 * the life of the process, so each test asks for toggle names that the other does not use.
 */
#include "vek/Env.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

struct ToggleTest : testing::Test {
   ToggleTest() {
      std::filesystem::create_directory( directory );
      setenv( "TOGGLE_DIR", directory.c_str(), 1 );
   }

   ~ToggleTest() override {
      unsetenv( "TOGGLE_DIR" );
      std::filesystem::remove_all( directory );
   }

   void write( Vek::String const & file, Vek::String const & text ) { std::ofstream( directory / file ) << text; }

   // The process id keeps test processes that run at the same time apart.
   std::filesystem::path const directory =
      std::filesystem::temp_directory_path() / ( "toggles." + std::to_string( getpid() ) );
};

TEST_F( ToggleTest, AnswersFromItsFileOnceAProcess ) {
   write( "Good.json", " { \"off\" : false,\n\"on\":true }\n" );
   // The default is the opposite of what the file says, so falling back to it would show.
   EXPECT_FALSE( getToggleState( "off", "Good.json", true ) );
   EXPECT_TRUE( getToggleState( "on", "Good.json", false ) );
   EXPECT_TRUE( getToggleState( "missing", "Good.json", true ) );
   EXPECT_TRUE( getToggleState( "elsewhere", "Missing.json", true ) );

   write( "Good.json", "{\"off\": true}" );
   EXPECT_FALSE( getToggleState( "off", "Good.json", true ) );

   toggleIs( "told", false );
   EXPECT_FALSE( getToggleState( "told", "Good.json", true ) );
}

TEST_F( ToggleTest, BadFilesGiveTheDefault ) {
   U32 n = 0;
   for( char const * const text : { "", "{", "[]", "{\"t%d\": 0}", "{\"t%d\": false", "{\"t%d\": false} x",
           "{\"t%d\": false,}", "{\"t%d\" false}", "{\"t%d\": falsey}", "{\"t%d\": false \"b\": true}" } ) {
      // A new name for every text, since an earlier answer would otherwise be given again: the
      // falsey text, for example, asks for t8.
      Vek::String const name = "t" + std::to_string( n++ );
      Vek::String contents = text;
      if( auto const at = contents.find( "t%d" ); at != contents.npos )
         contents.replace( at, 3, name );
      write( "Bad.json", contents );
      EXPECT_TRUE( getToggleState( name, "Bad.json", true ) ) << contents;
   }
}

TEST( Environment, CountsVariablesThatAreSetEmpty ) {
   // The surrounding environment may already set these.
   unsetenv( "FLITLOGGER_DISABLE" );
   unsetenv( "AGENT_PROCESS_NAME" );
   EXPECT_FALSE( Env::flitloggerDisabled() );
   EXPECT_EQ( Env::dmaOwner( "/src/FifoDmaSm" ), "@/src/FifoDmaSm" );
   setenv( "FLITLOGGER_DISABLE", "", 1 );
   setenv( "AGENT_PROCESS_NAME", "KoraCounters", 1 );
   EXPECT_TRUE( Env::flitloggerDisabled() );
   EXPECT_EQ( Env::dmaOwner( "/src/FifoDmaSm" ), "KoraCounters" );
   unsetenv( "FLITLOGGER_DISABLE" );
   unsetenv( "AGENT_PROCESS_NAME" );
}

} // namespace
