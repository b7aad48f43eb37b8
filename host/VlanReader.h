/*
 * Gives each VLAN, named by its number, a row of four: packets and bytes in, then packets and
 * bytes out, each less its snapshot from the last clear.
 */
#pragma once

#include "host/Shown.h"

class VlanReader {
 public:
   explicit VlanReader( std::string const & root ) : counters_( root, Catalogue::vlans ) {}

   Shown read() {
      Shown vlans;
      counters_.for_each( [ & ]( std::uint16_t vlan, auto const & now, auto const & then ) {
         vlans[ std::to_string( vlan ) ] = { now.inPackets - then.inPackets, now.inBytes - then.inBytes,
            now.outPackets - then.outPackets, now.outBytes - then.outBytes };
      } );
      return vlans;
   }

 private:
   Catalogue::PairReader<std::uint16_t, Catalogue::Vlan> counters_;
};
