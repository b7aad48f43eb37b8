#pragma once
// What the VLANs have counted, as any process reads it: with the reader of the shared tables alone.
//
// The agent may publish and somebody may clear meanwhile. The counts are of one moment when the snapshot of the last
// clear is the same before and after them.

#include "plinx/Reader.h"

#include <map>

class VlanReader {
 public:
   struct Counts { // since the last clear
      std::uint64_t inPackets, inBytes, outPackets, outBytes;
   };

   explicit VlanReader( std::string const & root )
      : counters_( root, "bridging/vlan/counter/vlanCounter" ),
        snapshots_( root, "bridging/vlan/counterSnapshot/vlanCounterSnapshot" ) {}

   std::map<unsigned, Counts> read() {
      std::map<unsigned, Counts> vlans;
      counters_.for_each( [ & ]( Record const & record ) {
         if( std::optional<Counts> const counts = read( record.vlan ) )
            vlans[ record.vlan ] = *counts;
      } );
      return vlans;
   }

 private:
   struct Record { // the chips count all packets of a VLAN as unicast ones
      std::uint16_t vlan;
      std::uint64_t inBytes, inPackets, inMulticast, inBroadcast, outBytes, outPackets, outMulticast, outBroadcast;

      bool operator==( Record const & ) const = default;
   };

   std::optional<Counts> read( std::uint16_t vlan ) { // none: it went meanwhile
      for( auto snapshot = snapshots_.lookup( vlan );; ) {
         auto const now = counters_.lookup( vlan );
         if( snapshot != std::exchange( snapshot, snapshots_.lookup( vlan ) ) )
            continue;
         if( !now || !snapshot )
            return std::nullopt;
         return Counts{ now->inPackets - snapshot->inPackets, now->inBytes - snapshot->inBytes,
            now->outPackets - snapshot->outPackets, now->outBytes - snapshot->outBytes };
      }
   }

   Plinx::TableReader<std::uint16_t, Record> counters_;
   Plinx::TableReader<std::uint16_t, Record> snapshots_;
};
