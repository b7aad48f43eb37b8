#pragma once

#include "host/PublishedReader.h"

class FlowReader { // what the chips sampled, by where it came from. Nobody clears it
 public:
   explicit FlowReader( std::string const & root ) : counters_( root, Catalogue::sampledFlows.totals ) {}

   Shown read() {
      Shown flows;
      counters_.for_each( [ & ]( Record const & its ) {
         flows[ nameOf( its.key.source ) ] = { its.counts.packets, its.counts.bytes };
      } );
      return flows;
   }

 private:
   using Record = Catalogue::Entry<Catalogue::Flow, Catalogue::FlowCounts>;

   Plinx::TableReader<Catalogue::Flow, Record> counters_;
};
