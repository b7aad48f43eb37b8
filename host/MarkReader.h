#pragma once

#include "host/PairReader.h"

class MarkReader { // marks of congestion, by interface and queue
 public:
   explicit MarkReader( std::string const & root )
      : counters_( root, "counter/ecn/current", "counter/ecn/snapshot" ) {}

   Shown read() {
      Shown ports;
      counters_.for_each( [ & ]( Key const & key, Record const & now, Record const & then ) {
         Numbers & its = ports[ std::string( key.intf.view() ) ];
         its.resize( 2 );
         its.at( key.queue == 5 ) += now.packets - then.packets;
      } );
      std::erase_if( ports, []( auto const & its ) { return its.second == Numbers( 2 ); } );
      return ports;
   }

 private:
   struct Key {
      Plinx::Text<32> intf;
      std::uint8_t queue; // the show marks packets in queues 3 and 5

      bool operator==( Key const & ) const = default;
   };

   struct Record {
      Key key;
      std::uint64_t packets;

      bool operator==( Record const & ) const = default;
   };

   PairReader<Key, Record> counters_;
};
