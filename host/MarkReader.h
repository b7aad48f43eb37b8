#pragma once

#include "host/Shown.h"

class MarkReader { // marks of congestion, by interface and queue
 public:
   explicit MarkReader( std::string const & root ) : counters_( root, Catalogue::congestionMarks ) {}

   Shown read() {
      Shown ports;
      counters_.for_each( [ & ]( Catalogue::IntfClass const & key, auto const & now, auto const & then ) {
         Numbers & its = ports[ std::string( key.intf.view() ) ];
         its.resize( 2 );
         its.at( key.number == 5 ) += now.counts - then.counts; // the show marks packets in queues 3 and 5
      } );
      leaveOutZeros( ports );
      return ports;
   }

 private:
   Catalogue::PairReader<Catalogue::IntfClass, Catalogue::Entry<Catalogue::IntfClass, std::uint64_t>> counters_;
};
