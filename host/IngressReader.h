#pragma once
// Bytes that each core of the chips lets into its ingress queues, and those that it turns away there.

#include "host/PairReader.h"

class IngressReader {
 public:
   explicit IngressReader( std::string const & root )
      : cores_( root, "hardware/kora/fap/ingressBwCounters/ingressBwCounter" ) {}

   Shown read() {
      Shown bytes;
      cores_.for_each( [ & ]( Core const & its ) {
         bytes[ "core " + std::to_string( its.id ) ] = { its.enqueuedBytes, its.discardedBytes };
      } );
      return bytes;
   }

 private:
   struct Core {
      std::uint16_t id; // in the system
      std::uint64_t enqueuedBytes, discardedBytes;
   };

   Plinx::TableReader<std::uint16_t, Core> cores_;
};
