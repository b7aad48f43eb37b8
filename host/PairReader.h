#pragma once
// Reads what has been counted since the last clear: a table of counts and its snapshot, which hold the same keys.
//
// The agent may publish and somebody may clear meanwhile. The counts are of one moment when the snapshot is the same
// before and after them.

#include "plinx/Reader.h"

#include <map>

using Numbers = std::vector<std::uint64_t>;   // one a column
using Shown = std::map<std::string, Numbers>; // by object

template<class Key, class Record> // a record begins with its key
class PairReader {
 public:
   PairReader( std::string const & root, std::string const & current, std::string const & snapshot )
      : current_( root, current ),
        snapshot_( root, snapshot ) {}

   template<class F>
   void for_each( F const & f ) { // f( key, current, snapshot )
      std::vector<Key> keys;
      current_.for_each( [ & ]( Record const & record ) { keys.push_back( keyOf( record ) ); } );
      for( Key const & key : keys )
         for( auto snapshot = snapshot_.lookup( key );; ) {
            auto const now = current_.lookup( key );
            if( snapshot != std::exchange( snapshot, snapshot_.lookup( key ) ) )
               continue;
            if( now && snapshot )
               f( key, *now, *snapshot );
            break; // it went meanwhile
         }
   }

 private:
   static Key keyOf( Record const & record ) {
      Key key;
      std::memcpy( static_cast<void *>( &key ), &record, sizeof( key ) );
      return key;
   }

   Plinx::TableReader<Key, Record> current_;
   Plinx::TableReader<Key, Record> snapshot_;
};
