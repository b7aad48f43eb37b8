#pragma once
// Bytes that each core of the chips lets into its ingress queues, and those that it turns away there.

#include "host/Shown.h"

class IngressReader {
 public:
   explicit IngressReader( std::string const & root ) : cores_( root, Catalogue::cores.path ) {}

   Shown read() {
      Shown bytes;
      cores_.for_each( [ & ]( Catalogue::Core const & its ) {
         bytes[ "core " + std::to_string( its.id ) ] = { its.enqueuedBytes, its.discardedBytes };
      } );
      return bytes;
   }

 private:
   Plinx::TableReader<std::uint16_t, Catalogue::Core> cores_;
};
