#pragma once

#include "host/PublishedReader.h"

class FlowReader { // what the chips sampled, by where it came from. Nobody clears it
 public:
   explicit FlowReader( std::string const & root ) : counters_( root, "counter/sampledFlowTracking/current" ) {}

   Shown read() {
      Shown flows;
      counters_.for_each( [ & ]( Record const & its ) {
         flows[ its.flow.source.name() ] = { its.packets, its.bytes };
      } );
      return flows;
   }

 private:
   struct Flow {
      AddressKey source, destination;
      std::uint16_t sourcePort, destinationPort;
      std::uint8_t protocol;

      bool operator==( Flow const & ) const = default;
   };

   struct Record {
      Flow flow;
      std::uint64_t packets, bytes;
      Plinx::Text<32> intf; // where it was seen last, and when
      double time;
   };

   Plinx::TableReader<Flow, Record> counters_;
};
