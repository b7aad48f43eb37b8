/*
 * Keeps process-wide registers of trace and log handles, and brings their messages to a sink or,
 * without one, to stderr. Handles enter themselves when made and leave when destroyed, so a switch
 * or a new sink can reach all that exist. Traces are filtered by a mask before line() is called,
 * log messages by a count per time window inside log(). Stop uses neither register nor sink.
 */
#include "vek/Trace.h"

#include "vek/Loop.h"

#include <cstdio>
#include <cstdlib>

namespace Vek {

namespace {

// Made by whoever comes first, and never destroyed: static objects of every library use them.
struct Traces {
   std::vector<Trace *> handles;
   // Kept by name apart from the handles, so a mask may be set before its handle exists.
   std::map<String, U32> masks;
   Trace::Sink sink;
};

Traces & traces() {
   static Traces & all = *new Traces;
   return all;
}

struct Logs {
   std::vector<LogHandle const *> handles;
   LogHandle::Sink sink;
};

Logs & logs() {
   static Logs & all = *new Logs;
   return all;
}

U32 maskOf( String const & name ) {
   // find() adds no entry for an unknown name; its mask 0 leaves all levels off.
   auto const & masks = traces().masks;
   auto const it = masks.find( name );
   return it == masks.end() ? 0 : it->second;
}

} // namespace

// The pointer is kept, not the characters, so the name must live as long as the handle.
Trace::Trace( char const * name ) : name_( name ), mask_( maskOf( name ) ) { traces().handles.push_back( this ); }

Trace::~Trace() { std::erase( traces().handles, this ); }

// Each handle holds a copy of its mask to keep on() cheap, so all are refreshed here. Mask 5 turns
// on levels 0 and 2.
void Trace::maskIs( String const & name, U32 mask ) {
   traces().masks[ name ] = mask;
   for( Trace * const handle : traces().handles )
      handle->mask_ = maskOf( handle->name_ );
}

void Trace::sinkIs( Sink sink ) { traces().sink = std::move( sink ); }

// The level is not tested here: VEK_TRACE does that before it evaluates the pieces.
void Trace::line( U32 level, std::initializer_list<Piece> pieces ) const {
   String const text = joinedPieces( pieces );
   if( traces().sink )
      traces().sink( name_, level, text );
   else
      std::fprintf( stderr, "%s %u: %s\n", name_, level, text.c_str() );
}

// An exception from a piece cannot leave a noexcept function; it ends in std::terminate().
void Stop::now( std::initializer_list<Piece> pieces ) const noexcept {
   std::fprintf( stderr, "%s%s (%s:%d)\n", what_, joinedPieces( pieces ).c_str(), file_, line_ );
   std::abort();
}

LogHandle::LogHandle( String id, LogSeverity severity, String format, String explanation, String action,
   Seconds window, F64 messages, U8 keyArguments )
   : id( std::move( id ) ),
     severity( severity ),
     format( std::move( format ) ),
     explanation( std::move( explanation ) ),
     action( std::move( action ) ),
     window( window ),
     messages( messages ),
     keyArguments( keyArguments ) {
   logs().handles.push_back( this );
}

LogHandle::~LogHandle() { std::erase( logs().handles, this ); }

// This is the live register: making or destroying a handle while walking it invalidates the
// iterators.
std::vector<LogHandle const *> const & LogHandle::all() { return logs().handles; }

void LogHandle::sinkIs( Sink sink ) {
   logs().sink = std::move( sink );
   // It has seen no message yet, and the clock may have begun anew.
   for( LogHandle const * const handle : logs().handles )
      handle->windows_.clear();
}

void LogHandle::log( std::initializer_list<FormatArgument> arguments ) const {
   // A NaN window fails this test too, and so sets no limit.
   if( window > 0 ) {
      String key;
      // The line break keeps "1", "23" apart from "12", "3". With no key arguments, all messages
      // share the empty key.
      for( std::size_t i = 0; i < std::min<std::size_t>( keyArguments, arguments.size() ); ++i )
         key += arguments.begin()[ i ].text + '\n';
      Seconds const now = System::currentTime();
      Window & current = windows_[ key ];
      // A window starts with a message, not at fixed times. With window 60 and messages 2, those
      // at 100 and 110 pass, one at 120 is dropped, and one at 160 starts anew.
      if( now >= current.end )
         current = { now + window, 0 };
      if( current.sent >= messages )
         return;
      ++current.sent;
   }
   String const text = formatted( format, arguments );
   if( logs().sink )
      logs().sink( id, severity, text );
   else
      std::fprintf( stderr, "%%%s-%u: %s\n", id.c_str(), severity, text.c_str() );
}

} // namespace Vek
