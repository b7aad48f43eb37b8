#pragma once
// The tables of plinx/Storage.h. Beyond what that header says, users rely on this:
//  - A record changes as a whole for every reader. When its writer dies in mid-change, it stays as it was.
//  - Records are handed out as copies, so anything may change during a walk: it meets every record that is there
//    all the time.
//  - A damaged record counts as absent, with a trace; only safeLookup() raises Ilvon::Exception.

#include "plinx/Storage.h"
#include "vek/Value.h"

#include <iterator>

namespace Plinx {

template<class K, class R>
class Map : public Storage {
 public:
   // Grows beyond `capacity`, which is a hint. False: there is no such file for now, and the table is private until there
   // is room.
   bool writerIs( Vek::String const & path, U32 capacity ) {
      constexpr U32 most = 1 << 16; // beyond that it takes room once it holds so much
      reader_.reset();
      path_ = tablePath( Mem::root(), path );
      mapping_ = Mem::mapFile( path_, headerSize );
      table_ = {};
      try {
         table_ = Table<K, R>( mapping_, path_ );
      } catch( Ilvon::Exception const & exception ) {
         doCorruptionDetected( exception.msg() );
      }
      if( table_ && table_->type != type() )
         table_ = {};
      if( !table_ && mapping_ && header( mapping_ )->format )
         tell( "Starts afresh: ", path_ );
      used_ = table_ ? table_->used.load() : 0;
      if( !moveTo( std::max( std::min( capacity, most ), table_.capacity() ), 0 ) )
         tidy( 0 );
      return !Mem::isPrivate( mapping_ );
   }

   // Who asks for changes() keeps a copy of each key.
   void readerIs( Vek::String const & path, bool tellsChanges = true ) {
      *this = {};
      Mem::guard();
      reader_.emplace( Mem::root(), path );
      if( tellsChanges )
         changes(); // what is there already is none
   }

   R safeLookup( K const & key, bool & present ) const {
      R record;
      present = find( key, record );
      return present ? record : R();
   }

   std::optional<R> lookup( K const & key ) const {
      R record;
      return lookup( key, record ) ? std::optional( record ) : std::nullopt;
   }

   bool lookup( K const & key, R & record, Hint const & hint = {} ) const { // false: absent
      return guarded( [ & ] { return find( key, record, hint ); } );
   }

   void is( R const & record ) { // inserts or replaces
      U32 slot = slotOf( table_.keyOf( record ) );
      if( slot != table_.none ) {
         write( slot, record, [] {} );
         return;
      }
      if( free_.empty() && used_ == table_.capacity() && !moveTo( 2 * table_.capacity(), table_.present ) )
         return; // it costs this record
      if( free_.empty() )
         slot = used_++;
      else {
         slot = free_.back();
         free_.pop_back();
      }
      table_->used = used_;
      write( slot, record, [ this, slot ] { link( slot ); } );
   }

   std::optional<R> del( K const & key ) {
      U32 const slot = slotOf( key );
      if( slot == table_.none )
         return std::nullopt;
      R const removed = *table_.record( slot );
      begin( slot );
      bool const wasLinked = unlink( slot );
      end( slot, 0 );
      if( wasLinked )
         free_.push_back( slot );
      else
         tidy( table_.present );
      return removed;
   }

   // The record itself, null when absent, to be changed in place: others read it as it was until commit(). Holds until
   // a record is added. One at a time: of several, a writer that dies loses all but the last.
   R * entry( K const & key, Hint const & hint = {} ) {
      U32 const slot = slotOf( key, hint );
      if( slot == table_.none )
         return nullptr;
      begin( slot );
      return table_.record( slot );
   }

   // Until the record is changed or removed, whoever looks for it waits, for a moment at most. If its writer dies first,
   // it has gone.
   void hold( K const & key ) {
      if( entry( key ) )
         table_->saved = 0;
   }

   // Like entry() without commit(), and quicker, for a table that nobody else reads as long as its writer lives. The next
   // one finds each field as it was before or after a change.
   R * ownEntry( K const & key, Hint const & hint = {} ) {
      U32 const slot = slotOf( key, hint );
      return slot == table_.none ? nullptr : table_.record( slot );
   }

   void commit( R const * record ) {
      U64 const slot = static_cast<U64>( record - table_.record( 0 ) );
      VEK_ASSERT( slot < used_ );
      end( static_cast<U32>( slot ), table_.present );
   }

   U32 size() const {
      if( reader_ )
         return guarded( [ this ] { return reader_->size(); } );
      return table_ ? table_->count.load() : 0;
   }

   // Another one when it has begun afresh, since its file was damaged or removed. 0: there was none yet.
   U64 birth() const { return reader_ ? reader_->birth() : table_ ? table_->birth : 0; }

   // Of a table opened for reading: the keys added, changed or removed since then or since the last call, each at
   // least once.
   std::vector<K> changes() {
      return guarded( [ this ] { return reader_ ? reader_->changes() : std::vector<K>(); } );
   }

   class Iterator {
    public:
      explicit Iterator( Map const * map ) : map_( map ) { load(); }

      R const & operator*() const { return record_; }

      R const * operator->() const { return &record_; }

      Iterator & operator++() {
         ++slot_;
         load();
         return *this;
      }

      bool operator==( std::default_sentinel_t ) const { return !more_; }

    private:
      void load() { more_ = map_->next( slot_, record_ ); }

      Map const * map_;
      U32 slot_ = 0;
      R record_;
      bool more_;
   };

   Iterator begin() const { return Iterator( this ); }

   std::default_sentinel_t end() const { return {}; }

   bool complete() const { return complete_; } // false: damage ended the last walk early

 private:
   static TableHeader * header( Mapping const & mapping ) {
      return reinterpret_cast<TableHeader *>( mapping.data() );
   }

   // By names: of the types and of their fields.
   static constexpr U64 type() { return named<R>( named<K>( 0 ) ); }

   template<class T>
   static constexpr U64 named( U64 hash ) {
      for( char const letter : Vek::typeName<T>() )
         hash = Vek::mixed( hash, static_cast<U64>( letter ) );
      if constexpr( requires { T::vekFieldNames; } )
         for( char const letter : std::string_view( T::vekFieldNames ) )
            hash = Vek::mixed( hash, static_cast<U64>( letter ) );
      return hash;
   }

   // Others may leave anything behind what counts of an address or a stack of labels, which then equals no other.
   template<class T>
   static void trim( T & value ) {
      if constexpr( requires { value.trim(); } )
         value.trim();
      else if constexpr( requires { T::vekFieldNames; } )
         value.vekFields( []( auto &... fields ) { ( trim( fields ), ... ); } );
   }

   template<class F>
   auto guarded( F read ) const -> decltype( read() ) {
      try {
         return read();
      } catch( Ilvon::Exception const & exception ) {
         doCorruptionDetected( exception.msg() );
         return {};
      }
   }

   bool next( U32 & slot, R & record ) const {
      bool more = false;
      complete_ = !reader_ || guarded( [ & ] {
         more = reader_->next( slot, record );
         if( more )
            trim( record );
         return true;
      } );
      if( reader_ )
         return more;
      for( ; slot < used_; ++slot )
         if( table_.state( slot ) & table_.present ) {
            record = *table_.record( slot );
            return true;
         }
      return false;
   }

   bool find( K const & key, R & record, Hint const & hint = {} ) const {
      if( reader_ ) {
         bool const isThere = reader_->lookup( key, record, hint );
         if( isThere )
            trim( record );
         return isThere;
      }
      U32 const slot = placeOf( key, hint );
      if( slot == table_.broken )
         throw Ilvon::CorruptionDetectedException( "Broken index in " + path_ );
      if( slot == table_.none )
         return false;
      record = *table_.record( slot );
      return true;
   }

   U32 placeOf( K const & key, Hint const & hint ) const { // in our own table; `none` or `broken`
      if( hint.slot < table_.capacity() && table_.state( hint.slot ) & table_.present
         && table_.keyOf( *table_.record( hint.slot ) ) == key ) [[likely]]
         return hint.slot;
      return hint.slot = search( key );
   }

   // The rare ways stand apart, so that the usual one is short enough to be inlined for each record that counts.
   [[gnu::noinline]] U32 search( K const & key ) const { return table_ ? table_.find( key ) : table_.none; }

   // Where the key is, for a change.
   U32 slotOf( K const & key, Hint const & hint = {} ) {
      VEK_ASSERT( !reader_, "not open for writing" );
      U32 const slot = placeOf( key, hint );
      return slot != table_.broken ? slot : slotOnceTidy( key );
   }

   [[gnu::noinline]] U32 slotOnceTidy( K const & key ) {
      doCorruptionDetected( "Broken index in " + path_ );
      tidy( table_.present );
      return table_.find( key );
   }

   // Moves to new memory, every record to its old slot. False: there is no room for it beside the old one.
   bool moveTo( U32 capacity, U32 halfWritten ) {
      capacity = std::bit_ceil( std::max( capacity, table_.leastCapacity ) );
      Mapping mapping;
      if( !path_.empty() )
         mapping = Mem::mapNewFile( path_ + ".new", table_.bytes( capacity ) );
      if( !path_.empty() && !mapping && !table_ )
         mapping = Mem::mapNewFile( path_ + ".new", table_.bytes( capacity = table_.leastCapacity ) );
      bool const isPrivate = !mapping;
      if( isPrivate ) {
         if( !path_.empty() )
            tell( table_ ? "No room to move: " : "No room, kept private: ", path_ );
         if( table_ && !Mem::isPrivate( mapping_ ) )
            return false;
         mapping = Mapping( -1, table_.bytes( capacity ), PROT_READ | PROT_WRITE );
         if( !mapping )
            throw std::bad_alloc();
      }
      TableHeader & to = *header( mapping );
      to.format = to.expected;
      to.keySize = sizeof( K );
      to.recordSize = sizeof( R );
      to.capacity = capacity;
      to.type = type();
      to.birth = table_ ? table_->birth : newBirth();
      Table<K, R> const from = std::exchange( table_, Table<K, R>( mapping, path_ ) );
      if( from ) {
         to.changes = from->changes.load();
         to.saved = from->saved.load();
         for( U32 slot = 0; slot < used_; ++slot )
            table_.state( slot ) = from.state( slot ).load();
         std::memcpy( static_cast<void *>( table_.record( 0 ) ), from.record( 0 ), used_ * sizeof( R ) );
         std::memcpy( static_cast<void *>( table_.savedRecord() ), from.savedRecord(), sizeof( R ) );
      }
      tidy( halfWritten );
      if( !isPrivate )
         Mem::replace( path_ );
      else if( !path_.empty() )
         Mem::replaceLater( path_, mapping );
      mapping_ = std::move( mapping );
      return true;
   }

   // Makes the index anew. Records in the middle of a change stay as they are if `halfWritten` is `present`, else as
   // they were before it.
   void tidy( U32 halfWritten ) {
      table_->links = table_->links | table_.changing | table_.incomplete;
      std::atomic_thread_fence( std::memory_order_release );
      table_->count = 0;
      table_->used = used_;
      for( U32 chain = 0; chain < table_.capacity(); ++chain )
         table_.chain( chain ).store( 0, std::memory_order_relaxed );
      free_.clear();
      for( U32 slot = 0; slot < used_; ++slot ) {
         U32 state = table_.state( slot );
         if( state & table_.changing ) {
            bool const undone = !halfWritten && state & table_.present && table_->saved == slot + 1;
            if( undone )
               std::memcpy( static_cast<void *>( table_.record( slot ) ), table_.savedRecord(), sizeof( R ) );
            state = settled( state, undone ? table_.present : halfWritten );
            table_.state( slot ).store( state, std::memory_order_release );
         }
         // A key that stands twice would be counted in one of them and shown from the other.
         if( state & table_.present && table_.find( table_.keyOf( *table_.record( slot ) ) ) != table_.none ) {
            state = settled( state, 0 );
            table_.state( slot ).store( state, std::memory_order_release );
         }
         if( state & table_.present )
            putFirst( slot );
         else
            free_.push_back( slot );
      }
      count( table_->changes );
      table_->links = settled( table_->links, 0 );
   }

   static U32 settled( U32 state, U32 presence ) {
      return ( state & ~( Table<K, R>::step - 1 ) ) + Table<K, R>::step + presence;
   }

   static void count( std::atomic<U32> & number, U32 by = 1 ) { // cheaper than += : nobody else writes
      number.store( number.load( std::memory_order_relaxed ) + by, std::memory_order_release );
   }

   void begin( U32 slot ) {
      std::atomic<U32> & state = table_.state( slot );
      U32 const before = state.load( std::memory_order_relaxed );
      if( ( before & ( table_.present | table_.changing ) ) == table_.present ) {
         table_->saved.store( 0, std::memory_order_relaxed );
         std::atomic_thread_fence( std::memory_order_release );
         std::memcpy( static_cast<void *>( table_.savedRecord() ), table_.record( slot ), sizeof( R ) );
         table_->saved.store( slot + 1, std::memory_order_release );
      }
      state.store( before | table_.changing, std::memory_order_release );
      std::atomic_thread_fence( std::memory_order_release );
      Vek::written();
   }

   void end( U32 slot, U32 presence ) {
      std::atomic<U32> & state = table_.state( slot );
      state.store( settled( state.load( std::memory_order_relaxed ), presence ), std::memory_order_release );
      count( table_->changes );
      Vek::written();
   }

   template<class F>
   void write( U32 slot, R const & record, F const & link ) {
      begin( slot );
      std::memmove( static_cast<void *>( table_.record( slot ) ), &record, sizeof( R ) );
      link();
      end( slot, table_.present );
   }

   void putFirst( U32 slot ) { // in its chain
      std::atomic<U32> & head = table_.head( table_.keyOf( *table_.record( slot ) ) );
      table_.next( slot ).store( head, std::memory_order_relaxed );
      head.store( slot + 1, std::memory_order_release );
      count( table_->count );
   }

   void beginLinks() {
      table_->links.store( table_->links | table_.changing, std::memory_order_relaxed );
      std::atomic_thread_fence( std::memory_order_release );
   }

   void endLinks() {
      table_->links.store( settled( table_->links, 0 ), std::memory_order_release );
      Vek::written();
   }

   void link( U32 slot ) {
      beginLinks();
      putFirst( slot );
      endLinks();
   }

   bool unlink( U32 slot ) { // false: the index is broken
      std::atomic<U32> * link = &table_.head( table_.keyOf( *table_.record( slot ) ) );
      for( U32 steps = 0; *link != slot + 1; link = &table_.next( *link - 1 ) )
         if( !*link || *link > table_.capacity() || ++steps > table_.capacity() )
            return false;
      beginLinks();
      link->store( table_.next( slot ), std::memory_order_release );
      count( table_->count, ~0U );
      endLinks();
      return true;
   }

   mutable std::optional<TableReader<K, R>> reader_;
   Table<K, R> table_;
   U32 used_ = 0; // slots; what the header says is for readers
   std::vector<U32> free_;
   mutable bool complete_ = true;
};

} // namespace Plinx
