#pragma once

#include "host/PairReader.h"

class IntfReader { // of one kind of interface
 public:
   IntfReader( std::string const & root, std::string const & kind )
      : counters_( root, "interface/counter/" + kind + "/current/counter",
         "interface/counter/" + kind + "/snapshot/counterSnapshot" ) {}

   Shown read() {
      Shown intfs;
      counters_.for_each( [ & ]( Plinx::Text<32> const & intf, Record const & now, Record const & then ) {
         Numbers & its = intfs[ std::string( intf.view() ) ];
         for( int const column : { inPackets, inBytes, outPackets, outBytes } )
            its.push_back( now.counter[ column ] - then.counter[ column ] );
      } );
      return intfs;
   }

 private:
   enum { outPackets = 0, inPackets = 3, outBytes = 7, inBytes = 8 };

   struct Record {
      Plinx::Text<32> intf;
      std::array<std::uint64_t, 13> counter;
      double timestamp;
      std::array<double, 5> rates;

      bool operator==( Record const & ) const = default;
   };

   PairReader<Plinx::Text<32>, Record> counters_;
};
