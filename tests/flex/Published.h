#pragma once
// What another process shows of published counts: those since the last clear.

#include "flexcounters/Tables.h"

#include <array>
#include <bit>

// A record begins with its key, and then come the counts.
template<class Key, class Record, class Counts>
class Published {
 public:
   Published( Vek::String const & totals, Vek::String const & snapshots )
      : totals_( Mem::root(), totals ),
        snapshots_( Mem::root(), snapshots ) {}

   std::optional<Counts> operator()( Key const & key ) { // none: not published
      for( auto snapshot = snapshots_.lookup( key );; ) {
         auto const total = totals_.lookup( key );
         if( snapshot != std::exchange( snapshot, snapshots_.lookup( key ) ) )
            continue;
         if( !total || !snapshot )
            return std::nullopt;
         Fields shown = fieldsOf( *total );
         Fields const cleared = fieldsOf( *snapshot );
         for( std::size_t i = 0; i != shown.size(); ++i )
            shown[ i ] -= cleared[ i ];
         return std::bit_cast<Counts>( shown );
      }
   }

   U32 size() { return totals_.size(); }

 private:
   using Fields = std::array<U64, sizeof( Counts ) / sizeof( U64 )>;

   static Fields fieldsOf( Record const & record ) { // they follow the key
      Fields fields;
      std::memcpy( &fields, reinterpret_cast<char const *>( &record ) + offset, sizeof fields );
      return fields;
   }

   static constexpr std::size_t offset = ( sizeof( Key ) + 7 ) / 8 * 8;

   Plinx::TableReader<Key, Record> totals_;
   Plinx::TableReader<Key, Record> snapshots_;
};

template<class Key>
struct PublishedCounts : Published<Key, FlexCounters::CounterEntry<Key>, FlexCounters::PacketsAndOctets> {
   explicit PublishedCounts( Vek::String const & path )
      : Published<Key, FlexCounters::CounterEntry<Key>, FlexCounters::PacketsAndOctets>(
         path + "/current", path + "/snapshot" ) {}
};
