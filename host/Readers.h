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
#include "host/PortReader.h"
#include "host/PublishedReader.h"
#include "host/QueueReader.h"
#include "host/VlanReader.h"

#include <memory>

class Readers {
 public:
   explicit Readers( std::string const & root ) {
      using Index = std::uint64_t;
      auto const route = []( Index const & its ) { return "route " + std::to_string( its ); };
      auto const tunnel = []( Index const & its ) { // those that carry policies are shown by policy
         return its < 1000 ? "tunnel " + std::to_string( its ) : "";
      };
      auto const itself = []( std::size_t number ) { return number; };
      auto const marked = []( std::size_t queue ) { return std::size_t{ queue == 5 }; }; // the show marks in 3 and 5
      add( "interface", PortReader( root ) );
      add( "ingress core", IngressReader( root ) );
      add( "VLAN", VlanReader( root ) );
      add( "traffic class", ClassReader( root, Catalogue::trafficClasses, 8, itself ) );
      add( "VLAN interface", IntfReader( root, Catalogue::vlanIntfs ) );
      add( "sub-interface", IntfReader( root, Catalogue::subIntfs ) );
      add( "GRE tunnel", IntfReader( root, Catalogue::greTunnels ) );
      add( "access list", AccessListReader( root ) );
      add( "access table", AccessTableReader( root ) );
      add( "MPLS route", PublishedReader( root, Catalogue::mplsRoutes ) );
      add( "multicast route", PublishedReader( root, Catalogue::multicastRoutes, route ) );
      add( "tunnel", PublishedReader( root, Catalogue::tunnels, tunnel ) );
      add( "policy", PublishedReader( root, Catalogue::policies ) );
      add( "decap group", PublishedReader( root, Catalogue::decapGroups ) );
      add( "VXLAN endpoint", PublishedReader( root, Catalogue::vteps ) );
      add( "IP in", IpReader( root, Catalogue::ipIn, IpReader::ports ) );
      add( "IP in by VLAN", IpReader( root, Catalogue::ipRoutedIn, IpReader::routed ) );
      add( "IP out", IpReader( root, Catalogue::ipOut, IpReader::all ) );
      add( "congestion marks", ClassReader( root, Catalogue::congestionMarks, 2, marked ) );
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
