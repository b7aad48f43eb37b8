#pragma once
// Reads the shared tables and arrays from any process while their owner writes them. This header stands alone, and needs
// C++20. plinx/Catalogue.h lists what the counters agent publishes.
//
//    Plinx::TableReader<Key, Record> things( Plinx::root(), "some/things" );
//    if( std::optional<Record> const thing = things.lookup( key ) )
//       …
//    things.for_each( []( Record const & thing ) { … } );
//
// How it works:
//  - All files lie below one folder, which `root()` finds: that of the environment variable SHARED_MEM_ROOT, else one in
//    the machine's memory file system, or below /tmp where that is small.
//  - A table is a file of records in numbered slots with a hash index over them. A record's first member is its
//    key. A record stays in its slot until it is removed.
//  - There is one writer and no lock. A slot's state is odd while its record changes, so a reader copies the
//    record and takes the copy only if the state was even and the same before and after. `links` does the same
//    for the index, and vouches for the answer "absent".
//  - Before a record changes, it is saved behind the last one. Until the change is complete, readers get that: they
//    wait for no writer, dead or alive, and the next one undoes what a dead one has left.
//  - A table that grows moves to a new file under the old name, with every record in its old slot. The old file
//    is complete when it is marked as replaced; from then on readers look at the name again. They also look now and
//    then whether somebody has made, removed or cut off the file. What was removed is read on until there is another.
//  - An array is a file of numbers, each read by itself. It grows in place and its file never shrinks.
//  - What is damaged raises Ilvon::Exception. A file that is cut off under a reader's eyes raises a bus error first;
//    the agent and its hosts survive that by plinx/Mem.h.

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cerrno>
#include <chrono>
#include <compare>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <fcntl.h>
#include <ftw.h>
#include <functional>
#include <optional>
#include <ostream>
#include <sched.h>
#include <set>
#include <string>
#include <string_view>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/uio.h>
#include <time.h>
#include <type_traits>
#include <unistd.h>
#include <utility>
#include <vector>

namespace Ilvon {

class Exception : public std::exception { // a table in shared memory is damaged
 public:
   explicit Exception( std::string message ) : message_( std::move( message ) ) {}

   std::string const & msg() const { return message_; }

   char const * what() const noexcept override { return message_.c_str(); }

 private:
   std::string message_;
};

class CorruptionDetectedException : public Exception {
   using Exception::Exception;
};

} // namespace Ilvon

namespace Plinx {

using U32 = std::uint32_t;
using U64 = std::uint64_t;

// The folder of all tables and arrays, for who writes them and who reads them.
inline std::string root() {
   if( char const * const folder = std::getenv( "SHARED_MEM_ROOT" ); folder && *folder )
      return folder;
   // Containers often come with a memory file system that is too small for the counters. Its size is the same for
   // every process, unlike the space left on it; one without a limit tells 0.
   constexpr U64 enough = 1ULL << 30;
   struct statvfs memory;
   bool const fits = statvfs( "/dev/shm", &memory ) == 0
      && ( !memory.f_blocks || memory.f_blocks * memory.f_frsize >= enough );
   return fits ? "/dev/shm/kora" : "/tmp/kora";
}

inline bool hasTables( std::string const & root ) { // false: nobody writes there, or not as this user
   auto const isTable = []( char const * path, struct stat const *, int, FTW * ) {
      return int{ std::string_view( path ).ends_with( ".table" ) };
   };
   return nftw( root.c_str(), isTable, 16, 0 ) == 1;
}

// A text of fixed size for keys and records, filled up with zeros. What does not fit is cut.
template<std::size_t size>
class Text {
 public:
   Text() = default;

   template<std::convertible_to<std::string_view> T>
   constexpr Text( T const & text ) {
      std::string_view( text ).copy( text_.data(), size - 1 );
   }

   // Others may have written anything.
   std::string_view view() const { return { text_.data(), strnlen( text_.data(), size ) }; }

   auto operator<=>( Text const & ) const = default;

   friend std::ostream & operator<<( std::ostream & out, Text const & text ) { return out << text.view(); }

 private:
   std::array<char, size> text_{};
};

// A key with gaps between its members, whose type doesn't know the writer's hash: it is found by looking at all records.
template<class K>
constexpr bool isHashed =
   std::has_unique_object_representations_v<K> || std::is_default_constructible_v<std::hash<K>>;

// The same in every process: over the key's bytes where they say it all, else as the key's type has it.
template<class K>
U32 hashOf( K const & key ) {
   constexpr U64 factor = 0x9e3779b97f4a7c15;
   U64 hash = 0;
   if constexpr( std::has_unique_object_representations_v<K> ) {
      constexpr std::size_t rest = sizeof( K ) % sizeof( U64 ), whole = sizeof( K ) - rest;
      auto const * const bytes = reinterpret_cast<char const *>( &key );
      U64 power = factor; // the words are multiplied side by side
      for( std::size_t at = 0; at < whole; at += sizeof( U64 ) ) {
         U64 word;
         std::memcpy( &word, bytes + at, sizeof word );
         hash += ( word ^ word >> 32 ) * power;
         power *= factor;
      }
      if constexpr( rest != 0 ) {
         U64 word = 0;
         std::memcpy( &word, bytes + whole, rest );
         hash += word * power;
      }
      hash = ( hash ^ hash >> 32 ) * factor;
   } else {
      hash = std::hash<K>()( key ) * factor;
   }
   return static_cast<U32>( hash ^ hash >> 32 );
}

// Memory from mmap, given back at the end. Empty where mapping failed.
class Mapping {
 public:
   Mapping() = default;

   Mapping( int file, std::size_t size, int protection, off_t offset = 0 ) { // file -1: private memory
      int const flags = ( file < 0 ? MAP_PRIVATE | MAP_ANONYMOUS : MAP_SHARED ) | MAP_NORESERVE;
      void * const data = mmap( nullptr, size, protection, flags, file, offset );
      if( data == MAP_FAILED )
         return;
      data_ = static_cast<std::byte *>( data );
      size_ = size;
      if( file >= 0 && listener )
         listener( *this, protection );
   }

   explicit Mapping( std::string const & path ) { // the whole file, to read
      struct stat status;
      *this = Mapping( path, status );
   }

   Mapping( std::string const & path, struct stat & status ) { // all zeros if it can't be opened
      status = {};
      int const file = opener( path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC ); // others may have laid a pipe there
      if( file < 0 )
         return;
      if( fstat( file, &status ) == 0 && status.st_size > 0 )
         *this = Mapping( file, static_cast<std::size_t>( status.st_size ), PROT_READ );
      closer( file );
      if( data_ && !canRead( 0 ) )
         *this = {};
   }

   Mapping( Mapping && other ) noexcept
      : data_( std::exchange( other.data_, nullptr ) ),
        size_( std::exchange( other.size_, 0 ) ) {}

   Mapping & operator=( Mapping && other ) noexcept {
      std::swap( data_, other.data_ );
      std::swap( size_, other.size_ );
      return *this;
   }

   ~Mapping() {
      if( data_ && listener )
         listener( *this, PROT_NONE );
      if( data_ )
         munmap( data_, size_ );
   }

   // Hears of each file that is mapped, with its protection, and of all memory before it is given back: PROT_NONE. That is
   // for whoever outlives bus errors, like plinx/Mem.h.
   [[gnu::visibility( "default" )]] static inline void ( *listener )( Mapping const &, int protection ) = nullptr;

   // Open a file to be mapped, and close it. Whoever keeps descriptors for when all others are used up has his own.
   [[gnu::visibility( "default" )]] static inline int ( *opener )( char const * path, int flags ) =
      []( char const * path, int flags ) { return open( path, flags ); };
   [[gnu::visibility( "default" )]] static inline void ( *closer )( int file ) = []( int file ) { close( file ); };

   explicit operator bool() const { return data_; }

   std::byte * data() const { return data_; }

   std::size_t size() const { return size_; }

   // False: nobody has written that page yet, and the memory file system has no room for it. Whoever looks at it all the
   // same dies of a bus error.
   bool canRead( std::size_t offset ) const {
      constexpr int populateRead = 22; // older kernels refuse it, and older headers have no name for it
      std::size_t const page = offset & ~( pageSize() - 1 );
      return madvise( data_ + page, 1, populateRead ) == 0 || errno != EFAULT;
   }

   static std::size_t pageSize() {
      static auto const size = static_cast<std::size_t>( sysconf( _SC_PAGESIZE ) );
      return size;
   }

 private:
   std::byte * data_ = nullptr;
   std::size_t size_ = 0;
};

// What every file begins with, whatever its format. A file of zeros is a place kept for a writer to come.
struct FileHeader {
   U64 format;
   std::atomic<U32> replaced; // another file has, or is about to have, this one's name
   U32 recordSize;
};

constexpr std::size_t headerSize = 64; // data begins here

struct TableHeader : FileHeader {
   static constexpr U64 expected = 0x33504d584e494c50; // "PLINXMP3"

   U32 keySize;
   U32 capacity;          // slots, and chains of the index; a power of two
   U64 type;              // of the record, for writers
   U64 birth;             // tells a table that began afresh from one that moved
   std::atomic<U32> used; // every slot from here on was always free
   std::atomic<U32> count;
   std::atomic<U32> links;   // of the index: a state like that of a slot
   std::atomic<U32> changes; // of records, ever
   std::atomic<U32> saved;   // the slot, plus 1, whose record was saved; 0: none
};

static_assert( sizeof( TableHeader ) <= headerSize && std::atomic<U32>::is_always_lock_free );

struct ArrayHeader : FileHeader {
   static constexpr U64 expected = 0x3152414e494c5058; // "XPLINAR1"

   std::atomic<U32> size;
   std::atomic<U32> emptied; // how many times pages were given back, for former readers; `replaced` is set meanwhile
};

template<class T>
std::optional<U32> arraySize( Mapping const & mapping ) { // none: the file holds something else
   auto const * const header = reinterpret_cast<ArrayHeader const *>( mapping.data() );
   if( mapping.size() < headerSize || header->format != header->expected || header->recordSize != sizeof( T ) )
      return std::nullopt;
   return std::min<U64>( header->size, ( mapping.size() - headerSize ) / sizeof( T ) );
}

// Where everything lies in a table's file.
template<class K, class R>
class Table {
   static_assert(
      std::is_trivially_copyable_v<R> && std::is_standard_layout_v<R>, "A record is plain data, its key first" );
   static_assert( sizeof( K ) <= sizeof( R ) && alignof( R ) <= headerSize );

 public:
   // A slot's state: a count of its changes above these two bits. The index is `incomplete` while it is made anew; else
   // each of its changes is one store, which readers see or don't.
   static constexpr U32 changing = 1, present = 2, incomplete = 2, step = 4;

   static constexpr U32 none = ~0U, broken = none - 1;

   static constexpr U32 leastCapacity = 16; // keeps the records aligned

   static std::size_t bytes( std::size_t capacity ) {
      return headerSize + capacity * ( 3 * sizeof( U32 ) + sizeof( R ) ) + sizeof( R );
   }

   Table() = default;

   // No table when the file holds something else.
   Table( Mapping const & mapping, std::string const & path ) {
      auto * const header = reinterpret_cast<TableHeader *>( mapping.data() );
      if( mapping.size() < headerSize || header->format != TableHeader::expected || header->keySize != sizeof( K )
         || header->recordSize != sizeof( R ) )
         return;
      if( !std::has_single_bit( header->capacity ) || header->capacity < leastCapacity
         || bytes( header->capacity ) > mapping.size() || header->used > header->capacity
         || header->count > header->capacity )
         throw Ilvon::CorruptionDetectedException( "Impossible sizes in " + path );
      header_ = header;
      capacity_ = header->capacity;
   }

   explicit operator bool() const { return header_; }

   TableHeader * operator->() const { return header_; }

   U32 capacity() const { return capacity_; }

   std::atomic<U32> & state( U32 slot ) const { return numbers()[ slot ]; }

   // Chains hold slot numbers plus 1, and end in 0.
   std::atomic<U32> & next( U32 slot ) const { return numbers()[ capacity_ + slot ]; }

   std::atomic<U32> & chain( U32 number ) const { return numbers()[ 2 * capacity_ + number ]; }

   std::atomic<U32> & head( K const & key ) const { return chain( hashOf( key ) & ( capacity_ - 1 ) ); }

   R * record( U32 slot ) const { return reinterpret_cast<R *>( numbers() + 3 * capacity_ ) + slot; }

   R * savedRecord() const { return record( capacity_ ); }

   static K const & keyOf( R const & record ) { return reinterpret_cast<K const &>( record ); }

   // The key's slot, `none`, or `broken` for an index that leads nowhere.
   U32 find( K const & key ) const requires( !isHashed<K> ) {
      for( U32 slot = 0; slot != std::min( capacity_, header_->used.load( std::memory_order_acquire ) ); ++slot )
         if( state( slot ).load( std::memory_order_acquire ) & ( present | changing ) && isAt( slot, key ) )
            return slot;
      return none;
   }

   U32 find( K const & key ) const {
      U32 link = head( key ).load( std::memory_order_acquire );
      for( U32 steps = 0; link; ++steps ) {
         if( link > capacity_ || steps == capacity_ )
            return broken;
         if( isAt( link - 1, key ) )
            return link - 1;
         link = next( link - 1 ).load( std::memory_order_acquire );
      }
      return none;
   }

 private:
   bool isAt( U32 slot, K const & key ) const {
      K candidate;
      std::memcpy( static_cast<void *>( &candidate ), record( slot ), sizeof candidate );
      return candidate == key;
   }

   std::atomic<U32> * numbers() const {
      return reinterpret_cast<std::atomic<U32> *>( reinterpret_cast<std::byte *>( header_ ) + headerSize );
   }

   TableHeader * header_ = nullptr;
   U32 capacity_ = 0; // as checked
};

inline std::string tablePath( std::string const & root, std::string const & path ) {
   return root + '/' + path + ".table";
}

inline std::string arrayPath( std::string const & root, std::string const & path ) {
   return root + '/' + path + ".array";
}

// Where a key was found, kept by who comes for the same one again and again: the table needn't search then, and sets the
// hint right when it was wrong.
struct Hint {
   mutable U32 slot = ~0U;
};

// The time in hundredths of a second. Agents have their platform's, which simulations drive by hand.
[[gnu::visibility( "default" )]] inline long ( *hundredths )() = [] {
   timespec now;
   clock_gettime( CLOCK_MONOTONIC_COARSE, &now );
   return now.tv_sec * 100 + now.tv_nsec / 10'000'000;
};

// Stands for all files that aren't there. Who makes one says here that it is replaced: his own readers see it at once.
[[gnu::visibility( "default" )]] inline ArrayHeader missing{};

// Somebody else's file, by its name.
class FollowedFile {
 public:
   explicit FollowedFile( std::string path ) : path_( std::move( path ) ) {}

   std::string const & path() const { return path_; }

   Mapping const & mapping() const { return mapping_; }

   FileHeader const * header() const { return mapping_ ? headerOf( mapping_ ) : &missing; }

   // Whether what is open is still the file of that name, or there is still none. Asked before every read. A writer that
   // replaces a file says so in there. That one was made, removed and begun anew, or cut off, nobody says: it is looked up
   // once in a hundredth of a second, or `surely`. So is one that isn't sound.
   bool isCurrent( bool surely = false ) {
      if( long const now = hundredths(); now != looked_ || surely ) [[unlikely]]
         look( now );
      return isCurrent_ && header()->replaced.load( std::memory_order_acquire ) == replaced_;
   }

   long looked() const { return looked_; } // when

   bool isSound() const { return isSound_; }

   void soundIs( bool sound ) { isSound_ = sound; }

   // False: it was cut off, or can't be opened now. No mapping: there is none yet.
   bool openAgain() {
      auto const begin = std::chrono::steady_clock::now();
      ino_t const formerFile = file_;
      U32 const formerReplaced = replaced_;
      for( ;; sched_yield() ) {
         struct stat status;
         errno = 0;
         Mapping mapping( path_, status );
         bool const isNone = errno == ENOENT || errno == ENOTDIR, isOpen = status.st_ino;
         if( !isNone && !isOpen )
            stat( path_.c_str(), &status );
         auto const size = static_cast<std::size_t>( status.st_size );
         if( size < headerSize )
            mapping = {};
         bool const isSame = status.st_ino == file_, isCutOff = isSame && size < size_;
         if( mapping_ && !isCutOff && ( !mapping || ( !isSame && !headerOf( mapping )->format ) ) ) {
            replaced_ = header()->replaced; // it was removed, and at most its place is kept, or the next one can't be
            return isCurrent_ = true;       // opened or mapped yet: it is read on
         }
         isCurrent_ = false;
         if( !isNone && ( !isOpen || isCutOff ) ) {
            mapping_ = {};
            return false;
         }
         mapping_ = std::move( mapping );
         file_ = status.st_ino;
         size_ = size;
         isCurrent_ = mapping_ || isNone;
         replaced_ = header()->replaced.load( std::memory_order_acquire );
         if( !mapping_ || !replaced_ || std::chrono::steady_clock::now() - begin > moment )
            return true; // or its writer has died before the next file got the name
         if( file_ == formerFile && replaced_ == formerReplaced )
            return true; // and has been waited for
      }
   }

   // A change takes well under a microsecond, so one that lasts this long was left by a dead writer.
   static constexpr std::chrono::milliseconds moment{ 20 };

 private:
   static FileHeader const * headerOf( Mapping const & mapping ) {
      return reinterpret_cast<FileHeader const *>( mapping.data() );
   }

   [[gnu::noinline]] void look( long now ) {
      looked_ = now;
      struct stat status;
      if( !isSound_
         || ( stat( path_.c_str(), &status ) == 0
            && ( status.st_ino != file_ || static_cast<std::size_t>( status.st_size ) < size_ ) ) )
         isCurrent_ = false;
   }

   std::string path_;
   Mapping mapping_;
   ino_t file_ = 0; // and its size, as they were
   std::size_t size_ = 0;
   U32 replaced_ = 0;
   bool isCurrent_ = false;
   bool isSound_ = true;
   long looked_ = -1;
};

// What there is under a table's name.
enum class Found {
   nothing, // nobody has written there yet
   another, // something else, or records of another size
   table,   // which may be empty
};

// One table as others see it.
template<class K, class R>
class TableReader {
 public:
   TableReader( std::string const & root, std::string const & path ) : file_( tablePath( root, path ) ) {}

   Found found() {
      look();
      return table_ ? Found::table : file_.mapping() && file_.header()->format ? Found::another : Found::nothing;
   }

   std::optional<R> lookup( K const & key ) {
      R record;
      return lookup( key, record ) ? std::optional( record ) : std::nullopt;
   }

   bool lookup( K const & key, R & record, Hint const & hint = {} ) { // false: absent, and `record` may hold anything
      if( hint.slot < table_.capacity() && file_.isCurrent() ) {
         U32 const state = table_.state( hint.slot ).load( std::memory_order_acquire );
         if( ( state & ( table_.present | table_.changing ) ) == table_.present && copy( hint.slot, state, record )
            && table_.keyOf( record ) == key )
            return true;
      }
      return search( key, record, hint );
   }

   // Gets the first record at or after `slot` and sets `slot` to its place. A walk that goes on with the slot after
   // it meets every record that is there all the time, whatever else changes. One that goes and comes back meanwhile
   // may be met twice.
   bool next( U32 & slot, R & record ) {
      do {
         look();
         for( ; slot < used(); ++slot )
            if( read( slot, record ) )
               return true;
      } while( file_.mapping() && !file_.isCurrent() );
      if( file_.mapping() && !file_.isCurrent( true ) ) // an end by damage is none
         openAgain();
      return false;
   }

   template<class F>
   void for_each( F function ) { // each key once
      std::set<K, InSomeOrder> met;
      R record;
      for( U32 slot = 0; next( slot, record ); ++slot )
         if( met.insert( table_.keyOf( record ) ).second )
            function( record );
   }

   U32 size() {
      look();
      return table_ ? table_->count.load( std::memory_order_relaxed ) : 0;
   }

   // The keys added, changed or removed since the last call, each at least once. The first call gives all. A key that
   // came and went in between is told, too, unless another one took its slot. While a change is under way, the call
   // gives none: if its writer has died over it, nobody could tell a key that has gone from one that is hidden.
   std::vector<K> changes() {
      look();
      std::vector<K> keys;
      U64 const birth = table_ ? table_->birth : 0;
      U32 const changes = table_ ? table_->changes.load( std::memory_order_acquire ) : 0;
      if( ( birth == birth_ && changes == changes_ ) || changing() )
         return keys;
      if( birth != birth_ ) {
         for( Seen const & seen : seen_ )
            if( seen.state & table_.present )
               keys.push_back( seen.key );
         seen_.clear();
      }
      seen_.resize( used() );
      for( U32 slot = 0; slot < seen_.size(); ++slot ) {
         Seen now{ table_.state( slot ).load( std::memory_order_acquire ), K() };
         Seen & seen = seen_[ slot ];
         // The end of a change that has just begun will show in `changes` again.
         if( now.state == seen.state || now.state & table_.changing || !copy( slot, now.state, now.key ) )
            continue;
         bool const present = now.state & table_.present;
         if( seen.state & table_.present && !( present && seen.key == now.key ) )
            keys.push_back( seen.key );
         if( present || ( birth == birth_ && !( seen.state & table_.present ) ) ) // there, or it came and went
            keys.push_back( now.key );
         seen = now;
      }
      birth_ = birth;
      changes_ = changes;
      return keys;
   }

   // Of the table that was read last: another one when it has begun afresh since then. 0: there was none yet.
   U64 birth() const { return table_ ? table_->birth : 0; }

 private:
   struct InSomeOrder { // of the keys' own, or else by their bytes
      bool operator()( K const & one, K const & other ) const {
         if constexpr( requires { one < other; } )
            return one < other;
         else
            return std::memcmp( &one, &other, sizeof one ) < 0;
      }
   };

   struct Seen {
      U32 state = 0;
      K key;
   };

   // The rare ways stand apart, so that a look-up by a right hint is short enough to be inlined.
   [[gnu::noinline]] bool search( K const & key, R & record, Hint const & hint ) {
      look();
      for( U32 before = ~0U; table_; ) {
         U32 const links = table_->links.load( std::memory_order_acquire );
         U32 const slot = hint.slot = table_.find( key );
         if( slot < table_.capacity() && read( slot, record ) && table_.keyOf( record ) == key )
            return true;
         std::atomic_thread_fence( std::memory_order_acquire );
         if( table_->links.load( std::memory_order_relaxed ) != links || !file_.isCurrent() )
            look();
         else if( links & table_.incomplete )
            await( 0, links );
         else if( slot == table_.none || ( slot < table_.capacity() && isComing( slot ) ) )
            return false;
         else if( slot == table_.broken || std::exchange( before, links ) == links ) // else it has come just now
            throw Ilvon::CorruptionDetectedException( "Broken index in " + file_.path() );
      }
      return false;
   }

   void look() {
      if( !file_.isCurrent() )
         openAgain();
      if( !file_.isSound() )
         throw Ilvon::CorruptionDetectedException( "Damaged: " + file_.path() );
   }

   [[gnu::noinline]] void openAgain() {
      table_ = {};
      stuck_.clear();
      file_.soundIs( false );
      if( !file_.openAgain() )
         throw Ilvon::CorruptionDetectedException( "Cut off, or out of reach: " + file_.path() );
      table_ = Table<K, R>( file_.mapping(), file_.path() );
      file_.soundIs( true );
   }

   U32 used() const {
      return table_ ? std::min( table_.capacity(), table_->used.load( std::memory_order_acquire ) ) : 0;
   }

   bool changing() const { // the index, or any record
      bool any = table_ && table_->links.load( std::memory_order_acquire ) & table_.changing;
      for( U32 slot = 0; slot < used() && !any; ++slot )
         any = table_.state( slot ).load( std::memory_order_acquire ) & table_.changing;
      return any;
   }

   bool isComing( U32 slot ) const {
      return ( table_.state( slot ).load( std::memory_order_relaxed ) & ( table_.present | table_.changing ) )
         == table_.changing;
   }

   // Copies a record as it was at one moment. False: the slot was free then.
   bool read( U32 slot, R & record ) {
      while( slot < table_.capacity() ) {
         U32 const state = table_.state( slot ).load( std::memory_order_acquire );
         if( !( state & table_.present ) )
            return false;
         if( !( state & table_.changing ) ) {
            if( copy( slot, state, record ) ) [[likely]]
               return true;
         } else if( copySaved( slot, state, record ) )
            return true;
         else
            await( slot + 1, state );
      }
      return false;
   }

   // The record, or its key alone. False: the slot has left that state meanwhile.
   template<class T>
   bool copy( U32 slot, U32 state, T & to ) const {
      std::memcpy( static_cast<void *>( &to ), table_.record( slot ), sizeof to );
      std::atomic_thread_fence( std::memory_order_acquire );
      return table_.state( slot ).load( std::memory_order_relaxed ) == state;
   }

   bool copySaved( U32 slot, U32 state, R & to ) const { // as it was before the change that is under way
      if( table_->saved.load( std::memory_order_acquire ) != slot + 1 )
         return false;
      std::memcpy( static_cast<void *>( &to ), table_.savedRecord(), sizeof to );
      std::atomic_thread_fence( std::memory_order_acquire );
      return table_->saved.load( std::memory_order_relaxed ) == slot + 1
         && table_.state( slot ).load( std::memory_order_relaxed ) == state;
   }

   // 0: the index; else a slot, plus 1.
   U32 stateOf( U32 place ) const { return place ? table_.state( place - 1 ) : table_->links; }

   // Until a place has left a state, or the table its file. If a dead writer has left it, others, too, are in a state
   // that doesn't end: all are waited for once.
   void await( U32 place, U32 state ) {
      if( place >= stuck_.size() || stuck_[ place ] != state ) {
         auto const begin = std::chrono::steady_clock::now();
         for( ; std::chrono::steady_clock::now() - begin < file_.moment; sched_yield() )
            if( !file_.isCurrent() )
               return look();
            else if( stateOf( place ) != state )
               return;
         stuck_.resize( table_.capacity() + 1 );
         for( U32 other = 0; other != stuck_.size(); ++other )
            stuck_[ other ] = stateOf( other );
      }
      throw Ilvon::CorruptionDetectedException( "Half-written record in " + file_.path() );
   }

   FollowedFile file_;
   Table<K, R> table_;
   std::vector<U32> stuck_; // states that didn't end, by place

   U64 birth_ = 0;
   U32 changes_ = 0;
   std::vector<Seen> seen_;
};

// One array as others see it. Reads 0 beyond the end, and while there is none.
template<class T>
class ArrayReader {
 public:
   ArrayReader( std::string const & root, std::string const & path ) : file_( arrayPath( root, path ) ) {}

   T operator[]( U32 index ) { return !has( index ) ? T() : hasRoom() ? data()[ index ] : copy( index ); }

   U32 size() {
      has( ~0U );
      return size_;
   }

 private:
   ArrayHeader const * header() const { return static_cast<ArrayHeader const *>( file_.header() ); }

   T const * data() const { return reinterpret_cast<T const *>( file_.mapping().data() + headerSize ); }

   bool has( U32 index ) {
      if( !file_.isCurrent() || ( index >= size_ && header()->size != size_ ) ) [[unlikely]]
         size_ = file_.openAgain() ? arraySize<T>( file_.mapping() ).value_or( 0 ) : 0;
      return index < size_;
   }

   // Pages that nobody has written yet, or that were given back, take room once they are read. While there is little left,
   // it may be gone at any moment.
   bool hasRoom() {
      if( file_.looked() != asked_ ) [[unlikely]] {
         constexpr U64 enough = 1ULL << 28; // until the next look
         struct statvfs memory;
         asked_ = file_.looked();
         hasRoom_ = statvfs( file_.path().c_str(), &memory ) == 0
            && ( !memory.f_blocks || memory.f_bavail * memory.f_frsize >= enough );
      }
      return hasRoom_;
   }

   // By the kernel, which outlives a page without room, and takes a hundred times as long.
   [[gnu::noinline]] T copy( U32 index ) const {
      T number;
      iovec const from{ const_cast<T *>( data() + index ), sizeof number }, to{ &number, sizeof number };
      if( process_vm_readv( getpid(), &to, 1, &from, 1, 0 ) >= 0 )
         return number;
      bool const isForbidden = errno != EFAULT;
      return isForbidden && file_.mapping().canRead( headerSize + index * sizeof( T ) ) ? data()[ index ] : T();
   }

   FollowedFile file_;
   long asked_ = -1; // when
   bool hasRoom_ = false;
   U32 size_ = 0;
};

} // namespace Plinx
