/*
 * Answers questions about the process environment and keeps the feature toggles. A toggle question
 * goes first to a map of answers by name; on a miss the toggle file is parsed and the result,
 * default included, is stored in the map. toggleIs() writes to the same map, so an answer given
 * before the first question keeps the file from being read.
 */
#include "vek/Env.h"

#include "vek/Trace.h"

#include <cctype>
#include <cstdlib>
#include <fstream>
#include <map>
#include <optional>

bool inSimulation() {
   static bool const simulated = std::getenv( "SIMULATION_VMID" );
   return simulated;
}

namespace Env {

bool flitloggerDisabled() { return std::getenv( "FLITLOGGER_DISABLE" ); }

char const * flitloggerDir() { return std::getenv( "FLITLOGGERDIR" ); }

bool performanceTestFltrace() { return std::getenv( "ENABLE_PERFORMANCE_TEST_FLTRACE" ); }

Vek::String dmaOwner( char const * sourcePath ) {
   char const * const process = std::getenv( "AGENT_PROCESS_NAME" );
   return process ? Vek::String( process ) : Vek::String( "@" ) + sourcePath;
}

} // namespace Env

namespace {

using Toggles = std::map<Vek::String, bool>;

Vek::Trace trace( "Toggles" );

// Reads {"name": true, "other": false} and nothing else. Names have no escapes.
class TogglesFile {
 public:
   explicit TogglesFile( std::istream & in ) : in_( in ) {}

   std::optional<Toggles> read() {
      Toggles toggles;
      if( !take( '{' ) )
         return {};
      if( !take( '}' ) ) {
         do {
            Vek::String name;
            // A name runs to the next quote, blanks included. If that quote is missing, getline
            // takes the rest of the input and the search for ':' fails.
            if( !take( '"' ) || !std::getline( in_, name, '"' ) || name.find( '\\' ) != name.npos || !take( ':' ) )
               return {};
            std::optional<bool> const on = truth();
            if( !on )
               return {};
            // A repeated name keeps its last value.
            toggles[ name ] = *on;
         } while( take( ',' ) );
         if( !take( '}' ) )
            return {};
      }
      // Blanks may follow the closing brace; anything else leaves eof unset, and the whole file is
      // refused.
      in_ >> std::ws;
      return in_.eof() ? std::optional( toggles ) : std::nullopt;
   }

 private:
   bool take( char expected ) {
      if( ( in_ >> std::ws ).peek() != expected )
         return false;
      in_.get();
      return true;
   }

   std::optional<bool> truth() {
      Vek::String word;
      // The whole run of letters is taken before comparing, so "truest" is refused instead of read
      // as true.
      for( in_ >> std::ws; std::isalpha( in_.peek() ); )
         word += static_cast<char>( in_.get() );
      if( word == "true" || word == "false" )
         return word == "true";
      return {};
   }

   std::istream & in_;
};

Toggles & answers() {
   static Toggles & all = *new Toggles; // asked during static initialisation, too
   return all;
}

bool toggleFromFile( Vek::String const & name, Vek::String const & file, bool byDefault ) {
   char const * const directory = std::getenv( "TOGGLE_DIR" );
   if( !directory )
      return byDefault;
   std::ifstream in( Vek::String( directory ) + "/" + file );
   if( !in )
      return byDefault;
   auto const toggles = TogglesFile( in ).read();
   // A missing directory or file gives the default silently; contents that don't parse are traced
   // as well.
   if( !toggles )
      VEK_TRACE( trace, 0, file, " is no object of truth values; ", name, " stays ", byDefault );
   return toggles && toggles->contains( name ) ? toggles->at( name ) : byDefault;
}

} // namespace

bool getToggleState( Vek::String const & name, Vek::String const & file, bool byDefault ) {
   auto const known = answers().find( name );
   if( known != answers().end() )
      return known->second;
   // Stored by name alone: a later question with another file or default still gets this answer.
   return answers()[ name ] = toggleFromFile( name, file, byDefault );
}

void toggleIs( Vek::String const & name, bool on ) { answers()[ name ] = on; }
