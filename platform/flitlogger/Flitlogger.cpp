/*
 * Keeps a binary trace in a mapped file, a header followed by a ring of segments, and turns such a
 * file back into lines of text. initialize_handle() makes one Log for a path, and nextSegment()
 * moves it on, over the oldest segment once the ring is full. read() may run while the trace is
 * being written: it copies each segment, drops those that changed meanwhile, and sorts the others
 * by number before addLines() decodes their records.
 */
#include "flitlogger/Flitlogger.h"

#include "plinx/Mem.h"
#include "vek/Env.h"
#include "vek/FilesOfTheDead.h"
#include "vek/Trace.h"

#include <filesystem>
#include <map>
#include <memory>
#include <numeric>

namespace Flitlogger {

namespace {

Vek::Trace trace( "Flitlogger" );

constexpr U64 leastSegment = 4096;

Log::Header & headerOf( Plinx::Mapping const & mapping ) {
   return *reinterpret_cast<Log::Header *>( mapping.data() );
}

Log::Segment & segmentOf( Plinx::Mapping const & mapping, U64 index, U64 segmentSize ) {
   return *reinterpret_cast<Log::Segment *>( mapping.data() + sizeof( Log::Header ) + index * segmentSize );
}

// Takes values off the front of a record, and never more than there is.
class Input {
 public:
   explicit Input( std::string_view bytes ) : rest_( bytes ) {}

   bool empty() const { return rest_.empty(); }

   std::string_view take( U64 size ) {
      std::string_view const bytes = rest_.substr( 0, size );
      rest_.remove_prefix( bytes.size() );
      return bytes;
   }

   template<class T>
   T get() {
      // Starts at zero, so that bytes missing from a record that is cut short count as 0.
      T value{};
      std::string_view const bytes = take( sizeof value );
      std::memcpy( &value, bytes.data(), bytes.size() );
      return value;
   }

 private:
   std::string_view rest_;
};

void addLines( std::vector<Vek::String> & lines, U64 cycles, Input pieces, F64 cyclesPerSecond ) {
   Vek::String line = Vek::format( "%.6f ", static_cast<F64>( cycles ) / cyclesPerSecond );
   // A kind that isn't listed adds nothing, but its bytes are taken, so the loop still ends.
   while( !pieces.empty() )
      switch( pieces.get<Kind>() ) {
      case Kind::text:
         line += pieces.take( pieces.get<U16>() );
         break;
      case Kind::number:
         line += Vek::text( pieces.get<U64>() );
         break;
      case Kind::integer:
         line += Vek::text( pieces.get<std::int64_t>() );
         break;
      case Kind::real:
         line += Vek::text( pieces.get<F64>() );
         break;
      case Kind::duration:
         // For example, 3000 cycles at 3e9 a second are 1.000 us.
         line += Vek::format( "%.3f us", static_cast<F64>( pieces.get<U64>() ) / cyclesPerSecond * 1e6 );
         break;
      // Takes up the rest of the record and makes a line for each numbered value, all beginning
      // with the text so far. With ": " between, the pairs 1, 5 and 2, 7 give lines ending in "1:
      // 5" and "2: 7"; without pairs there is no line.
      case Kind::each: {
         pieces.get<Kind>();
         Vek::String const between( pieces.take( pieces.get<U16>() ) );
         while( !pieces.empty() ) {
            auto const its = pieces.get<Numbered>();
            lines.push_back( line + std::to_string( its.number ) + between + std::to_string( its.value ) );
         }
         return;
      }
      }
   lines.push_back( line );
}

constexpr std::size_t keptOfTheDead = 4; // traces, for whoever wonders what happened

Vek::String pathOf( Vek::String const & file ) {
   char const * const wanted = Env::flitloggerDir();
   std::error_code none;
   Vek::String const folder = wanted && std::filesystem::is_directory( wanted, none )
      ? wanted
      : VekSharedMem::RootPath( "Flitlogger", false );
   Vek::String path = folder + '/' + file;
   // The search begins behind the folder, whose own name may contain the same characters. The
   // cleanup needs the path before the process id replaces the pattern.
   if( auto const at = path.find( "%d", folder.size() ); at != path.npos ) {
      Vek::removeFilesOfTheDead( path, std::filesystem::file_type::regular, keptOfTheDead );
      path.replace( at, 2, std::to_string( getpid() ) );
   }
   return path;
}

} // namespace

Log::Log( Plinx::Mapping mapping, U64 segmentSize ) : mapping_( std::move( mapping ) ), segmentSize_( segmentSize ) {
   nextSegment( 0 );
}

bool Log::nextSegment( U64 recordSize ) {
   // A record that wouldn't fit even an empty segment is refused before anything changes, so the
   // current segment stays in use.
   if( recordSize > segmentSize_ - sizeof( Segment ) )
      return false;
   F64 cyclesPerSecond;
   do // there is none in the first millisecond of a process
      cyclesPerSecond = Vek::System::cyclesPerSecond();
   while( !cyclesPerSecond );
   // Written again with every segment, so that read() converts times by the latest clock rate.
   headerOf( mapping_ ) = { Header::expected, cyclesPerSecond, segmentSize_ };
   segment_ = &segmentOf( mapping_, ++number_ % segments, segmentSize_ );
   // read() passes over number 0, so the segment counts as invalid until its new number is set,
   // after the reset of its fill level.
   segment_->number = 0;
   segment_->used = 0;
   segment_->number = number_;
   next_ = reinterpret_cast<std::byte *>( segment_ + 1 );
   end_ = reinterpret_cast<std::byte *>( segment_ ) + segmentSize_;
   return true;
}

Handle initialize_handle( Vek::String const & file, SizeSpec const & sizes, char const *, U32, U32 ) {
   static auto & logs = *new std::map<Vek::String, std::unique_ptr<Log>>; // timers may end after everything else
   Vek::String const path = pathOf( file );
   // A path that already has a log keeps it, whatever sizes are asked for now. After a failure the
   // entry stays null, the caller gets null, and the next call tries again.
   std::unique_ptr<Log> & log = logs[ path ];
   if( !log ) {
      // The sizes are in units of 1024 bytes and are shared out among the segments: 512 and 512
      // make 1048576 bytes in all, unless the least segment size demands more.
      U64 const segmentSize =
         std::max( leastSegment, std::accumulate( sizes.begin(), sizes.end(), U64{ 0 } ) * 1024 / Log::segments );
      if( Plinx::Mapping mapping = Mem::mapNewFile( path, sizeof( Log::Header ) + Log::segments * segmentSize ) )
         log = std::make_unique<Log>( std::move( mapping ), segmentSize );
      else
         VEK_TRACE( trace, 0, "No fast trace, cannot make ", path );
   }
   return log.get();
}

void initialize(
   Vek::String const & file, SizeSpec const & sizes, char const *, U32, U32, MultiThreading, bool, U32 ) {
   defaultFlitloggerHandle = initialize_handle( file, sizes, nullptr, 0, 0 );
}

std::vector<Vek::String> read( Vek::String const & path ) {
   std::vector<Vek::String> lines;
   Plinx::Mapping const mapping( path );
   if( mapping.size() < sizeof( Log::Header ) || headerOf( mapping ).format != Log::Header::expected )
      return lines;
   Log::Header const header = headerOf( mapping );
   // Dividing the file's size, rather than multiplying the segment's, can't overflow on a damaged
   // header.
   if( header.segmentSize < leastSegment || header.segmentSize > ( mapping.size() - sizeof header ) / Log::segments )
      return lines;
   std::map<U64, Vek::String> copies;
   for( U64 index = 0; index < Log::segments; ++index ) {
      Log::Segment const & segment = segmentOf( mapping, index, header.segmentSize );
      U64 const number = segment.number;
      // Limited to the segment, since the value may be damaged or changing and the copy must not
      // run past the end.
      U64 const used = std::min<U64>( segment.used, header.segmentSize - sizeof segment );
      Vek::String copy( reinterpret_cast<char const *>( &segment + 1 ), used );
      // Keeps the second look at the number behind the copy; otherwise a change during the copy
      // could go unnoticed.
      std::atomic_thread_fence( std::memory_order_acquire );
      if( number && segment.number == number ) // not overwritten meanwhile
         copies[ number ] = std::move( copy );
   }
   for( auto const & [ number, copy ] : copies )
      for( Input records( copy ); !records.empty(); ) {
         auto const record = records.get<Log::Record>();
         // A record's size includes its own header. A smaller one, such as 0, counts as a bare
         // header, so the subtraction can't wrap.
         U64 const pieces = std::max( record.size, sizeof record ) - sizeof record;
         addLines( lines, record.cycles, Input( records.take( pieces ) ), header.cyclesPerSecond );
      }
   return lines;
}

} // namespace Flitlogger
