/*
 * Turns each port's record into a row of twelve numbers, six for what came in and then the same
 * six for what went out, and looks up a single record by interface name.
 */
#pragma once
// What each Ethernet port has received and sent, as the agent publishes it: one record an interface.

#include "host/Shown.h"

#include <cmath>

class PortReader {
 public:
   using Record = Catalogue::Port;

   explicit PortReader( std::string const & root ) : counters_( root, Catalogue::ports.path ) {}

   std::optional<Record> read( std::string const & intf ) { return counters_.lookup( intf ); }

   Shown read() {
      Shown ports;
      counters_.for_each( [ & ]( Record const & its ) {
         // A byte rate becomes bits before it is rounded: 0.4 bytes a second gives 3.2 and so 3,
         // where rounding first would give 0.
         ports[ std::string( its.intf.view() ) ] = { its.inUnicast + its.inMulticast + its.inBroadcast, its.inBytes,
            rounded( its.inPacketRate ), rounded( 8 * its.inByteRate ), its.inErrors, its.inDiscards,
            its.outUnicast + its.outMulticast + its.outBroadcast, its.outBytes, rounded( its.outPacketRate ),
            rounded( 8 * its.outByteRate ), its.outErrors, its.queueDiscards };
      } );
      return ports;
   }

 private:
   static std::uint64_t rounded( double rate ) { return static_cast<std::uint64_t>( std::llround( rate ) ); }

   Plinx::TableReader<Catalogue::Intf, Record> counters_;
};
