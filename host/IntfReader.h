/*
 * Shows packets and bytes of each interface, in and out, since the last clear, from a table of
 * counts and its snapshot.
 */
#pragma once

#include "host/Shown.h"

class IntfReader { // of one kind of interface
 public:
   IntfReader( std::string const & root, Catalogue::Pair<Catalogue::Intf, Catalogue::IntfCounts> const & kind )
      : counters_( root, kind ) {}

   Shown read() {
      Shown intfs;
      counters_.for_each( [ & ]( Catalogue::Intf const & intf, auto const & now, auto const & then ) {
         // 150 packets now and 100 in the snapshot show as 50.
         intfs[ std::string( intf.view() ) ] = { now.inPackets - then.inPackets, now.inBytes - then.inBytes,
            now.outPackets - then.outPackets, now.outBytes - then.outBytes };
      } );
      return intfs;
   }

 private:
   Catalogue::PairReader<Catalogue::Intf, Catalogue::IntfCounts> counters_;
};
