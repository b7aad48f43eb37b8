#pragma once
// What the agent tells people: traces for its developers, log messages for operators, and its last words.
//
//    namespace { Vek::Trace trace( "FifoDmaSm" ); }
//    VEK_TRACE( trace, 0, "Fap: ", fapId, " fifo: ", fifoId );
//    VEK_ASSERT( recorded == cop, "assume a FAP can have at most 1 coprocessor" );
//
// What users rely on:
//  - Pieces are evaluated only where the level is on, or the assertion fails. They print as Vek::text() does, with
//    nothing between them.
//  - Handles of one name share their switches. No level is on until somebody says so.
//  - VEK_ASSERT and VEK_FATAL never return, throw or unwind: they write to stderr and abort.
//  - All of it may be used during static initialisation.

#include "vek/Value.h"

#include <functional>
#include <map>
#include <vector>

namespace Vek {

class Trace { // one static object a source file
 public:
   using Sink = std::function<void( String const & name, U32 level, String const & text )>;

   explicit Trace( char const * name );
   ~Trace();

   Trace( Trace const & ) = delete;
   Trace & operator=( Trace const & ) = delete;

   bool on( U32 level ) const { return mask_ >> level & 1; }

   [[gnu::cold]] void line( U32 level, std::initializer_list<Piece> pieces ) const;

   // Bit n for level n, for the handles of that name, also those made later.
   static void maskIs( String const & name, U32 mask );

   static void sinkIs( Sink sink ); // null: stderr again

 private:
   char const * const name_;
   U32 mask_;
};

#define VEK_TRACE( trace, level, ... )                                                                               \
   do {                                                                                                              \
      if( __builtin_expect( ( trace ).on( level ), false ) )                                                         \
         ( trace ).line( level, { __VA_ARGS__ } );                                                                   \
   } while( false )

// Ends the process, even if a piece of the message throws.
class Stop {
 public:
   Stop( char const * what, char const * file, int line ) : what_( what ), file_( file ), line_( line ) {}

   ~Stop() { now( {} ); }

   [[noreturn, gnu::cold]] void now( std::initializer_list<Piece> pieces ) const noexcept;

 private:
   char const * const what_;
   char const * const file_;
   int const line_;
};

#define VEK_ASSERT( expression, ... )                                                                                \
   ( __builtin_expect( static_cast<bool>( expression ), true )                                                       \
         ? static_cast<void>( 0 )                                                                                    \
         : Vek::Stop( "assertion failed: " #expression __VA_OPT__( ": " ), __FILE__, __LINE__ )                      \
              .now( { __VA_ARGS__ } ) )

#define VEK_FATAL( ... ) Vek::Stop( "", __FILE__, __LINE__ ).now( { __VA_ARGS__ } )

enum LogSeverity : U32 { logError = 3, logWarning = 4, logInformation = 6 }; // as syslog numbers them

constexpr char const * ContactSupport = "Contact your support representative if the problem persists.";
constexpr char const * NoActionRequired = "No action is required.";

// A message for operators, declared once as a static object. No more than `messages` of it appear in a `window` of
// seconds, counted apart for each value of the first `keyArguments` arguments. Window 0: no limit.
class LogHandle {
 public:
   using Sink = std::function<void( String const & id, LogSeverity severity, String const & text )>;

   LogHandle( String id, LogSeverity severity, String format, String explanation, String action, Seconds window,
      F64 messages, U8 keyArguments );
   ~LogHandle();

   LogHandle( LogHandle const & ) = delete;
   LogHandle & operator=( LogHandle const & ) = delete;

   static std::vector<LogHandle const *> const & all(); // in the order of their making

   static void sinkIs( Sink sink ); // null: stderr again

   void log( std::initializer_list<FormatArgument> arguments ) const;

   String const id;
   LogSeverity const severity;
   String const format;
   String const explanation;
   String const action;
   Seconds const window;
   F64 const messages;
   U8 const keyArguments;

 private:
   struct Window {
      Seconds end = 0;
      F64 sent = 0;
   };

   mutable std::map<String, Window> windows_;
};

template<class... Arguments>
void log( LogHandle const & handle, Arguments const &... arguments ) {
   handle.log( { FormatArgument( arguments )... } );
}

} // namespace Vek
