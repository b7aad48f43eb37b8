#pragma once
// What each Ethernet port has received and sent, as the agent publishes it: one record an interface.

#include "host/PairReader.h"

#include <cmath>

class PortReader {
 public:
   struct Record { // a count whose top bit is set is missing
      Plinx::Text<32> intf;
      std::uint64_t outUnicast, outMulticast, outBroadcast, inUnicast, inMulticast, inBroadcast, unused, outBytes,
         inBytes, inDiscards, inErrors, queueDiscards, outErrors;
      double timestamp;
      double rateTime, inPacketRate, outPacketRate, inByteRate, outByteRate; // a second
      std::array<std::uint64_t, 35> ethernet;
      std::array<std::uint64_t, 16> pauses; // by kind and priority
   };

   explicit PortReader( std::string const & root )
      : counters_( root, "counters/ethIntf/KoraCounters/current/counter" ) {}

   std::optional<Record> read( std::string const & intf ) { return counters_.lookup( intf ); }

   Shown read() {
      Shown ports;
      counters_.for_each( [ & ]( Record const & its ) {
         ports[ std::string( its.intf.view() ) ] = { its.inUnicast + its.inMulticast + its.inBroadcast, its.inBytes,
            rounded( its.inPacketRate ), rounded( 8 * its.inByteRate ), its.inErrors, its.inDiscards,
            its.outUnicast + its.outMulticast + its.outBroadcast, its.outBytes, rounded( its.outPacketRate ),
            rounded( 8 * its.outByteRate ), its.outErrors, its.queueDiscards };
      } );
      return ports;
   }

 private:
   static std::uint64_t rounded( double rate ) { return static_cast<std::uint64_t>( std::llround( rate ) ); }

   Plinx::TableReader<Plinx::Text<32>, Record> counters_;
};
