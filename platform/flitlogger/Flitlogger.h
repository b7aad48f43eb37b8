#pragma once
// The fast trace: binary records in a ring of shared memory, cheap enough for hot paths. What the agent did last can
// be read while it runs and after it died.
//
//    FLIT( Flitlogger::defaultFlitloggerHandle, "genIdChanged", " fapId ", fapId );
//    Flitlogger::BlockTimer const timer( Flitlogger::defaultFlitloggerHandle, "handleTimer" );
//    for( Vek::String const & line : Flitlogger::read( path ) ) …
//
//  - A record costs no memory from the heap, no lock and no system call. Without a handle nothing is evaluated.
//  - Pieces are texts, numbers and what converts to them. Texts are cut at 1,000 characters.
//  - What a loop finds belongs in one record, as Each: a time stamp and the texts cost more than the values.
//  - The ring forgets its oldest eighth at a time.
//  - Handles live as long as the process. One thread writes.

#include "plinx/Reader.h"
#include "vek/Loop.h"

#include <span>

namespace Flitlogger {

using SizeSpec = std::array<U32, 10>; // in KiB; the ring is as large as all together

enum MultiThreading : U32 {}; // 0 is all there is

struct Duration {
   U64 cycles;
};

struct [[gnu::packed]] Numbered {
   U16 number;
   U64 value;
};

// The last piece of a record that is read as many lines: the pieces before, a number, `between`, its value.
struct Each {
   std::string_view between;
   std::span<Numbered const> values;
};

// How a piece lies in a record: its kind, then the value; before a text's characters, their number as U16. Each has its
// text and then all values, up to the record's end.
enum class Kind : U8 { text, number, integer, real, duration, each };

template<U64 size>
struct Literal { // its length is no work at run time
   char const * text;
};

template<class T>
auto coded( T & value ) {
   if constexpr( std::is_array_v<T> && std::is_const_v<std::remove_extent_t<T>> )
      return Literal<sizeof( T ) - 1>{ value };
   else if constexpr( std::convertible_to<T &, std::string_view> )
      return std::string_view( value ).substr( 0, 1000 );
   else if constexpr( requires { std::string_view( value.view() ); } )
      return std::string_view( value.view() ).substr( 0, 1000 );
   else if constexpr( std::floating_point<T> )
      return F64{ value };
   else if constexpr( std::signed_integral<T> )
      return std::int64_t{ value };
   else if constexpr( std::same_as<std::remove_const_t<T>, Duration> || std::same_as<std::remove_const_t<T>, Each> )
      return value;
   else
      return static_cast<U64>( value );
}

// One trace file. It holds a header and segments, which are written one after the other, over and over.
class Log {
 public:
   struct Header {
      static constexpr U64 expected = 0x31474f4c54494c46; // "FLITLOG1"

      U64 format;
      F64 cyclesPerSecond;
      U64 segmentSize; // in bytes, with its own header
   };

   struct Segment {
      std::atomic<U64> number; // ever growing; 0 while it is emptied
      std::atomic<U64> used;   // bytes of complete records
   };

   struct Record { // its pieces follow
      U64 size;    // in bytes, all together
      U64 cycles;
   };

   static constexpr U64 segments = 8;

   explicit Log( Plinx::Mapping mapping, U64 segmentSize );

   void write( auto &&... pieces ) { append( coded( pieces )... ); }

 private:
   template<class... Pieces>
   void append( Pieces const &... pieces ) {
      Record const record{ sizeof record + ( sizeOf( pieces ) + ... ), Vek::System::cycles() };
      if( record.size > static_cast<U64>( end_ - next_ ) && !nextSegment( record.size ) )
         return;
      std::byte * to = next_;
      put( to, record );
      ( putPiece( to, pieces ), ... );
      next_ = to;
      segment_->used.store(
         static_cast<U64>( next_ - reinterpret_cast<std::byte *>( segment_ + 1 ) ), std::memory_order_release );
   }

   template<class T>
   static U64 sizeOf( T const & ) {
      return sizeof( Kind ) + sizeof( T );
   }

   static U64 sizeOf( std::string_view text ) { return sizeof( Kind ) + sizeof( U16 ) + text.size(); }

   template<U64 size>
   static U64 sizeOf( Literal<size> ) {
      return sizeof( Kind ) + sizeof( U16 ) + size;
   }

   static U64 sizeOf( Each const & each ) {
      return sizeof( Kind ) + sizeOf( each.between ) + each.values.size_bytes();
   }

   template<class T>
   static void put( std::byte *& to, T const & value ) {
      std::memcpy( to, &value, sizeof value );
      to += sizeof value;
   }

   static void putPiece( std::byte *& to, std::string_view text ) {
      put( to, Kind::text );
      put( to, static_cast<U16>( text.size() ) );
      std::memcpy( to, text.data(), text.size() );
      to += text.size();
   }

   template<U64 size>
   static void putPiece( std::byte *& to, Literal<size> literal ) {
      putPiece( to, std::string_view( literal.text, size ) );
   }

   static void putPiece( std::byte *& to, Each const & each ) {
      put( to, Kind::each );
      putPiece( to, each.between );
      std::memcpy( to, each.values.data(), each.values.size_bytes() );
      to += each.values.size_bytes();
   }

   template<class T>
   static void putPiece( std::byte *& to, T const & value ) {
      put( to, kindOf( value ) );
      put( to, value );
   }

   static constexpr Kind kindOf( U64 ) { return Kind::number; }
   static constexpr Kind kindOf( std::int64_t ) { return Kind::integer; }
   static constexpr Kind kindOf( F64 ) { return Kind::real; }
   static constexpr Kind kindOf( Duration ) { return Kind::duration; }

   bool nextSegment( U64 recordSize ); // false: no segment can hold it

   // Of what others might write to the file, nothing is read back.
   Plinx::Mapping const mapping_;
   U64 const segmentSize_;
   U64 number_ = 0; // of the segment being written
   Segment * segment_ = nullptr;
   std::byte * next_ = nullptr;
   std::byte * end_ = nullptr;
};

using Handle = Log *;

// One for all libraries of the process, whatever else they hide. Null until initialize().
[[gnu::visibility( "default" )]] inline Handle defaultFlitloggerHandle = nullptr;

// A file of its own, in the directory that FLITLOGGERDIR names, else among the shared files. "%d" in its name becomes
// the process id. Asked again for the same file: the same handle. Null, with a trace, when it cannot be made.
Handle initialize_handle( Vek::String const & file, SizeSpec const & sizes, char const *, U32, U32 );

void initialize(
   Vek::String const & file, SizeSpec const & sizes, char const *, U32, U32, MultiThreading, bool, U32 );

// The records as lines, oldest first: seconds, a blank, and the pieces.
std::vector<Vek::String> read( Vek::String const & path );

#define FLIT( handle, ... )                                                                                          \
   do {                                                                                                              \
      if( Flitlogger::Log * const flitlog = ( handle ) )                                                             \
         flitlog->write( __VA_ARGS__ );                                                                              \
   } while( false )

// Records how long the enclosing block took.
class BlockTimer {
 public:
   BlockTimer( Handle log, char const * name )
      : log_( log ),
        name_( name ),
        start_( log ? Vek::System::cycles() : 0 ) {}

   ~BlockTimer() { FLIT( log_, name_, " took ", Duration{ Vek::System::cycles() - start_ } ); }

   BlockTimer( BlockTimer const & ) = delete;

 private:
   Handle const log_;
   char const * const name_;
   U64 const start_;
};

} // namespace Flitlogger
