#pragma once

#include "host/PairReader.h"

class VlanReader {
 public:
   explicit VlanReader( std::string const & root )
      : counters_( root, "bridging/vlan/counter/vlanCounter", "bridging/vlan/counterSnapshot/vlanCounterSnapshot" ) {}

   Shown read() {
      Shown vlans;
      counters_.for_each( [ & ]( std::uint16_t vlan, Record const & now, Record const & then ) {
         vlans[ std::to_string( vlan ) ] = { now.inPackets - then.inPackets, now.inBytes - then.inBytes,
            now.outPackets - then.outPackets, now.outBytes - then.outBytes };
      } );
      return vlans;
   }

 private:
   struct Record { // the chips count all packets of a VLAN as unicast ones
      std::uint16_t vlan;
      std::uint64_t inBytes, inPackets, inMulticast, inBroadcast, outBytes, outPackets, outMulticast, outBroadcast;

      bool operator==( Record const & ) const = default;
   };

   PairReader<std::uint16_t, Record> counters_;
};
