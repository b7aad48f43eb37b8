#pragma once
// The counts of one feature, by whatever it counts, as the command line and other agents read them. They are there
// between setupCounterMemory() and cleanupCounterMemory(); what comes at other times is dropped. A feature's publisher
// is one line, with a table that plinx/Catalogue.h lists for others:
//
//    CounterPublisher<Mpls::RouteKey> helper_{ Catalogue::mplsRoutes };

#include "flexcounters/CounterPair.h"
#include "flexcounters/Tables.h"
#include "nelto/IntfId.h"
#include "plinx/Catalogue.h"

namespace Uxo::FlexCounter {

struct PublishedCounters { // of any kind
   virtual ~PublishedCounters() = default;

   virtual void setupCounterMemory() = 0;
   virtual void cleanupCounterMemory() = 0; // empties it first
   virtual void clearAllCounters() = 0;
};

template<class Key, class Counts = FlexCounters::PacketsAndOctets> // with +=
class CounterPublisher final : public PublishedCounters {
 public:
   using Entry = FlexCounters::CounterEntry<Key, Counts>;

   template<class K, class R>
   explicit CounterPublisher( Catalogue::Pair<K, R> const & its, U32 size = 0 )
      : CounterPublisher( its.totals.file(), its.snapshots.file(), size ) {
      static_assert( Catalogue::isAlike<Key, K> && Catalogue::isAlike<Entry, R> );
   }

   // The files are path/current and path/snapshot.
   explicit CounterPublisher( Vek::String const & path, U32 size = 0 )
      : CounterPublisher( path + "/current", path + "/snapshot", size ) {}

   CounterPublisher( Vek::String const & current, Vek::String const & snapshot, U32 size )
      : current_( current ),
        snapshot_( snapshot ),
        size_( size ) {}

   void setupCounterMemory() override {
      if( !tables_ )
         tables_.emplace( current_, snapshot_, size_ );
   }

   void cleanupCounterMemory() override {
      if( tables_ )
         tables_->eraseAll();
      tables_.reset();
   }

   bool isMounted() const { return tables_.has_value(); }

   // Adds them; all must be new.
   void updateCounterEntry( Key const & key, Counts const & counts, Plinx::Hint const & hint = {} ) {
      if( tables_ )
         tables_->count(
            key, [ & ]( Entry & entry ) { entry.counts += counts; }, hint );
   }

   // False: it isn't there, and doesn't come by this.
   bool updateKnownEntry( Key const & key, Counts const & counts, Plinx::Hint const & hint = {} ) {
      return tables_
         && tables_->countKnown(
            key, [ & ]( Entry & entry ) { entry.counts += counts; }, hint );
   }

   Counts counter( Key const & key ) const { // since the last clear or not
      auto const entry = tables_ ? tables_->total( key ) : std::nullopt;
      return entry ? entry->counts : Counts();
   }

   bool counterEntryHas( Key const & key ) const { return tables_ && tables_->total( key ); }

   void deleteCounterEntry( Key const & key ) { // it begins again at 0
      if( tables_ )
         tables_->erase( key );
   }

   void clearCounterEntry( Key const & key ) {
      if( tables_ )
         tables_->clear( key );
   }

   void clearAllCounters() override {
      if( tables_ )
         tables_->clearAll();
   }

   template<class F>
   void forEachKey( F const & f ) { // f( key ) may delete it
      if( tables_ )
         for( Entry const & entry : *tables_ )
            f( entry.key );
   }

   template<class F>
   void forEach( F const & f ) const { // f( key, counts )
      if( tables_ )
         for( Entry const & entry : *tables_ )
            f( entry.key, entry.counts );
   }

   // For keys that name an interface: everything that it counts.
   void clearCountersOnIntf( Nelto::IntfId const & intfId ) {
      forEachKey( [ & ]( Key const & key ) {
         if( key.intfId == intfId )
            clearCounterEntry( key );
      } );
   }

 private:
   Vek::String const current_;
   Vek::String const snapshot_;
   U32 const size_;
   std::optional<CounterPair<Key, Entry>> tables_; // none: unmounted
};

} // namespace Uxo::FlexCounter
