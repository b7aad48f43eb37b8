/*
 * Looks up the total and the snapshot of a key together, subtracts them field by field and returns
 * the difference in the counts type the caller chose. A record is read as raw 64-bit fields behind
 * its key, so one reader serves records of different layouts. PublishedCounts settles types and
 * paths for tables with packets and octets.
 */
#pragma once
// What another process shows of published counts: those since the last clear.

#include "flexcounters/Tables.h"
#include "plinx/Catalogue.h"

#include <array>
#include <bit>

// A record begins with its key, and then come the counts.
template<class Key, class Record, class Counts>
class Published {
 public:
   Published( Vek::String const & totals, Vek::String const & snapshots )
      : reader_( Catalogue::Pair<Key, Record>{ totals, snapshots } ),
        totals_( Mem::root(), totals ) {}

   std::optional<Counts> operator()( Key const & key ) { // none: not published
      auto const its = reader_.lookup( key );
      if( !its )
         return std::nullopt;
      Fields shown = fieldsOf( its->first );
      Fields const cleared = fieldsOf( its->second );
      for( std::size_t i = 0; i != shown.size(); ++i )
         shown[ i ] -= cleared[ i ];
      return std::bit_cast<Counts>( shown );
   }

   // Counts the totals only, so an entry that shows zeros since a clear is still included.
   U32 size() { return totals_.size(); }

 private:
   using Fields = std::array<U64, sizeof( Counts ) / sizeof( U64 )>;

   static Fields fieldsOf( Record const & record ) { // they follow the key
      Fields fields;
      std::memcpy( &fields, reinterpret_cast<char const *>( &record ) + offset, sizeof fields );
      return fields;
   }

   // Rounds the key's size up to the next multiple of 8, where 64-bit fields can begin: 5 gives 8,
   // 8 stays 8, 12 gives 16.
   static constexpr std::size_t offset = ( sizeof( Key ) + 7 ) / 8 * 8;

   Catalogue::PairReader<Key, Record> reader_;
   Plinx::TableReader<Key, Record> totals_;
};

template<class Key>
struct PublishedCounts : Published<Key, FlexCounters::CounterEntry<Key>, FlexCounters::PacketsAndOctets> {
   explicit PublishedCounts( Vek::String const & path )
      : Published<Key, FlexCounters::CounterEntry<Key>, FlexCounters::PacketsAndOctets>(
         path + "/current", path + "/snapshot" ) {}
};
