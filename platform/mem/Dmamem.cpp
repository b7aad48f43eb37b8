#include "mem/Dmamem.h"

#include "plinx/Mem.h"
#include "plinx/OpenFile.h"
#include "vek/Trace.h"

#include <cstddef>
#include <map>
#include <span>
#include <sys/file.h>

namespace {

struct Chunk {
   char name[ 64 ];
   char owner[ 64 ];
   U32 physical;
   U32 size;  // 0: no chunk
   U64 check; // over what stands before

   bool isSound() const { return size && check == sum(); }

   U64 sum() const {
      U64 hash = 0, word;
      for( U64 at = 0; at != offsetof( Chunk, check ); at += sizeof word ) {
         std::memcpy( &word, reinterpret_cast<char const *>( this ) + at, sizeof word );
         hash = Vek::mixed( hash, word );
      }
      return hash;
   }
};

Vek::Trace trace( "Dmamem" );

constexpr U64 fileSize = 1ULL << 32; // as far as physical addresses reach
constexpr U32 alignment = 1U << 16;  // whole pages on every machine
constexpr U32 firstAddress = 1U << 20;
constexpr U32 maxChunks = 1024;
constexpr U32 listSize = maxChunks * sizeof( Chunk );
static_assert( listSize <= firstAddress );

Vek::String path() { return Mem::root() + "/dmamem"; }

std::span<Chunk> chunksOf( Plinx::Mapping const & memory ) {
   return { reinterpret_cast<Chunk *>( memory.data() ), memory ? maxChunks : 0 };
}

// As the machine has it: there for whoever wants it, also while the process may open no more files.
struct Opened {
   Vek::String root; // tests change it
   Plinx::Mapping mapping;
   int file = -1;

   static Opened const & its() {
      static Opened memory;
      if( memory.root != Mem::root() || !memory.mapping || memory.file < 0 ) {
         if( memory.file >= 0 )
            close( memory.file );
         memory.root = Mem::root();
         memory.file = Mem::openFile( path(), O_RDWR | O_CREAT, 0600 ); // or any reader could hold its lock
         if( fchown( memory.file, geteuid(), getegid() ) == 0 )         // or somebody else's, who has made it first
            fchmod( memory.file, 0600 );
         Mem::guard();
         memory.mapping = {};
         if( Mem::allocate( memory.file, 0, listSize ) == 0 ) // each chunk makes it longer
            memory.mapping = Plinx::Mapping( memory.file, fileSize, PROT_READ | PROT_WRITE );
      }
      return memory;
   }
};

// The list of its chunks, locked against other processes.
class Memory {
 public:
   Memory() : memory_( Opened::its() ) {
      while( flock( file(), LOCK_EX ) != 0 && errno == EINTR )
         ;
      hasList_ = memory_.mapping && isReserved( 0, listSize );
   }

   ~Memory() { flock( file(), LOCK_UN ); }

   Memory( Memory const & ) = delete;

   int file() const { return memory_.file; }

   std::byte * at( U32 physical ) const { return memory_.mapping.data() + physical; }

   // Chips can't write where there is no room. Somebody may have cut it off, and this process have pages of its own there.
   bool isReserved( U32 physical, U32 size ) const {
      int const flags = MAP_SHARED | MAP_FIXED | MAP_NORESERVE;
      return Mem::allocate( file(), physical, size ) == 0
         && mmap( at( physical ), size, PROT_READ | PROT_WRITE, flags, file(), physical ) != MAP_FAILED;
   }

   std::span<Chunk> chunks() const { return hasList_ ? chunksOf( memory_.mapping ) : std::span<Chunk>(); }

   Chunk * find( std::string_view name ) const {
      for( Chunk & chunk : chunks() )
         if( chunk.isSound() && chunk.name == name )
            return &chunk;
      return nullptr;
   }

   // Whoever scribbled over the list takes no more with him than that.
   void forgetGarbled() const {
      for( U32 i = 0; i != chunks().size(); ++i )
         if( Chunk & chunk = chunks()[ i ]; chunk.size && chunk.check != chunk.sum() ) {
            VEK_TRACE( trace, 0, "Garbled, and forgotten: DMA memory chunk ", i );
            chunk.size = 0;
         }
   }

   // The lowest address where so much is free; 0 if there is none.
   U32 gap( U32 size ) const {
      U64 address = firstAddress;
      for( bool moved = true; moved; ) {
         moved = false;
         for( Chunk const & chunk : chunks() ) {
            U64 const end = U64{ chunk.physical } + chunk.size;
            if( chunk.size && address < end && chunk.physical < address + size ) {
               address = ( end + alignment - 1 ) / alignment * alignment;
               moved = true;
            }
         }
      }
      return address + size <= fileSize ? static_cast<U32>( address ) : 0;
   }

 private:
   Opened const & memory_;
   bool hasList_;
};

std::map<void *, Plinx::Mapping> & mappedChunks() {
   static auto & mapped = *new std::map<void *, Plinx::Mapping>; // some are unmapped after everything else
   return mapped;
}

} // namespace

U32 dmamem_alloc_func( char const * name, U32 size, char const * owner, int ) {
   Memory const memory;
   memory.forgetGarbled();
   if( Chunk const * const chunk = memory.find( name ) )
      return chunk->size == size && memory.isReserved( chunk->physical, size ) ? chunk->physical : 0;
   for( Chunk & chunk : memory.chunks() ) {
      if( chunk.size || !size || std::strlen( name ) >= sizeof chunk.name )
         continue;
      chunk = {};
      std::string_view( name ).copy( chunk.name, sizeof chunk.name - 1 );
      std::string_view( owner ).copy( chunk.owner, sizeof chunk.owner - 1 );
      U32 const physical = memory.gap( size );
      if( !physical )
         return 0;
      if( !memory.isReserved( physical, size ) )
         return 0;
      Mem::zero( memory.at( physical ), size ); // a forgotten one may have been there. It gives back the room
      if( !memory.isReserved( physical, size ) )
         return 0;
      Chunk made = chunk;
      made.physical = physical;
      made.size = size;
      chunk.check = made.sum();
      chunk.physical = physical;
      chunk.size = size;
      return physical;
   }
   return 0;
}

int dmamem_free( char const * name ) {
   Memory const memory;
   if( Chunk * const chunk = memory.find( name ) ) {
      Mem::zero( memory.at( chunk->physical ), chunk->size );
      chunk->size = 0;
   }
   return 0;
}

void * dmamem_map( char const * name, int, int, int ) {
   Memory const memory;
   Chunk const * const chunk = memory.find( name );
   if( !chunk )
      return nullptr;
   Plinx::Mapping mapping( memory.file(), chunk->size, PROT_READ | PROT_WRITE, chunk->physical );
   void * const data = mapping.data();
   if( data )
      mappedChunks()[ data ] = std::move( mapping );
   return data;
}

void dmamem_unmap( char const *, void * data, U32 ) { mappedChunks().erase( data ); }

void * dmamem_ptr( U32 physical ) {
   static std::pair<std::byte const *, Chunk const *> last; // a chip comes for each record that it writes
   Plinx::Mapping const & memory = Opened::its().mapping;
   auto const isIn = [ physical ]( Chunk const & chunk ) { return physical - chunk.physical < chunk.size; };

   if( last.first == memory.data() && last.second && isIn( *last.second ) )
      return memory.data() + physical;
   for( Chunk const & chunk : chunksOf( memory ) )
      if( isIn( chunk ) ) {
         last = { memory.data(), &chunk };
         return memory.data() + physical;
      }
   return nullptr;
}
