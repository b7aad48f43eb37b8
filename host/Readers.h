#pragma once
// What people see of each kind of counted things. It knows the folder of the shared tables and nothing else of the
// agent, so any process may use it.

#include "host/AcceleratorReader.h"
#include "host/AccessListReader.h"
#include "host/DropReader.h"
#include "host/FlowReader.h"
#include "host/IngressReader.h"
#include "host/IntfReader.h"
#include "host/IpReader.h"
#include "host/MarkReader.h"
#include "host/PortReader.h"
#include "host/PublishedReader.h"
#include "host/QueueReader.h"
#include "host/VlanReader.h"

#include <memory>

class Readers {
 public:
   explicit Readers( std::string const & root ) {
      add( "interface", PortReader( root ) );
      add( "ingress core", IngressReader( root ) );
      add( "VLAN", VlanReader( root ) );
      add( "traffic class", PublishedReader<ClassKey>( root, "counter/vlanTc" ) );
      add( "VLAN interface", IntfReader( root, "svi" ) );
      add( "sub-interface", IntfReader( root, "subintf" ) );
      add( "GRE tunnel", IntfReader( root, "tunnel/fastpath" ) );
      add( "access list", AccessListReader( root ) );
      add( "access table", AccessTableReader( root ) );
      add( "MPLS route", PublishedReader<LabelKey>( root, "counter/mplsLfib" ) );
      add( "multicast route", PublishedReader<RouteKey>( root, "counter/ipv4Mcast" ) );
      add( "tunnel", PublishedReader<TunnelKey>( root, "counter/tunnel" ) );
      add( "policy",
         PublishedReader<PolicyKey>(
            root, "srTePolicy/policyCounterTable/policyCounter", "srTePolicy/policyCounterTable/policySnapshot" ) );
      add( "decap group", PublishedReader<AddressKey>( root, "counter/decapGroup" ) );
      add( "VXLAN endpoint", PublishedReader<AddressKey, 6>( root, "counter/vtepDecap" ) );
      add( "IP in", IpReader( root, "counter/ip/IpIngress", "counter/mplsInterfaceIngress" ) );
      add( "IP in by VLAN", IpReader( root, "counter/ip/IpVsiIngress", "counter/mplsInterfaceIngress", true ) );
      add( "IP out", IpReader( root, "counter/ip/IpEgress" ) );
      add( "congestion marks", MarkReader( root ) );
      add( "sampled flow", FlowReader( root ) );
      add( "sampling accelerator", AcceleratorReader( root ) );
      add( "drop", DropReader( root ) );
      add( "queue", QueueReader( root ) );
   }

   Shown read( std::string const & kind ) {
      auto const it = kinds_.find( kind );
      return it == kinds_.end() ? Shown() : it->second();
   }

 private:
   template<class Reader>
   void add( std::string const & kind, Reader && reader ) {
      kinds_[ kind ] = [ its = std::make_shared<Reader>( std::move( reader ) ) ] { return its->read(); };
   }

   std::map<std::string, std::function<Shown()>> kinds_;
};
