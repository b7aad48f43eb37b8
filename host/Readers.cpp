/*
 * Maps the name of a kind to a function that reads its table and builds the rows. all() joins a
 * table reader with a small function for one record, counted() wraps such a read to drop rows of
 * zeros, and reader() takes a class with a read() of its own. The constructor creates the readers
 * once and keeps them inside these functions; read() then builds its rows anew at each call.
 */
#include "host/Readers.h"

#include "host/AccessListReader.h"
#include "host/DropReader.h"
#include "host/QueueReader.h"

#include <cmath>
#include <memory>

namespace {

using Read = std::function<Shown()>;

// std::function copies what it holds, so the reader sits behind a shared pointer and the copies
// use the same one. The pack in the loop takes a lone record as well as a key with its counts and
// snapshot.
template<class Reader, class F>
Read all( Reader reader, F const & f ) { // f( shown, what the reader tells )
   return [ f, reader = std::make_shared<Reader>( std::move( reader ) ) ] {
      Shown shown;
      reader->for_each( [ & ]( auto const &... its ) { f( shown, its... ); } );
      return shown;
   };
}

Read counted( Read const & read ) { // only what has counted something
   return [ read ] {
      Shown shown = read();
      leaveOutZeros( shown );
      return shown;
   };
}

template<class Reader>
Read reader() {
   return [ its = std::make_shared<Reader>() ] { return its->read(); };
}

void addIp( Shown & shown, Catalogue::IntfPackets const & key, auto const & now, auto const & then ) {
   // Type 1 starts at column 0, type 2 at 2 and type 3 at 4. Type 0 has no column, so it is left
   // out, as is a blank interface.
   if( key.type && key.intf != Catalogue::Intf() )
      add( shown[ nameOf( key.intf ) ], 2 * ( key.type - 1 ), sinceClear( now.counts, then.counts ) );
}

// Of ports, or else of what routes: sub-interfaces and VLAN interfaces.
Read ipAndMpls( Catalogue::EntryPair<Catalogue::IntfPackets> const & table, bool ofPorts ) {
   auto const add = [ = ]( Shown & shown, Catalogue::IntfPackets const & key, auto const & now, auto const & then ) {
      std::string_view const name = key.intf.view();
      // Ethernet1 is a port; Ethernet1.100 has a dot and Vlan10 another start, so they are not. A
      // key is skipped when it belongs to the other group.
      if( ofPorts != ( name.starts_with( "Ethernet" ) && name.find( '.' ) == name.npos ) )
         return;
      addIp( shown, key, now, then );
      // find() adds no row for a key that addIp() left out. A row that exists gets six columns
      // even if only type 1 has counted.
      if( auto const its = shown.find( nameOf( key.intf ) ); its != shown.end() )
         its->second.resize( 6 );
   };
   Read const ip = all( Catalogue::PairReader( table ), add );
   Read const mpls = all( Catalogue::PairReader( Catalogue::mplsIn ),
      [ = ]( Shown & shown, Catalogue::Intf const & intf, auto const & now, auto const & then ) {
         // This table has no packet type in its key, so its counts go in as type 3, from column 4
         // on, behind the same filter.
         add( shown, { intf, 3 }, now, then );
      } );
   // Zeros are dropped after both tables are added up, so an interface that has seen nothing but
   // MPLS keeps its row.
   return counted( [ = ] {
      Shown shown = ip();
      for( auto const & [ intf, numbers ] : mpls() )
         ::add( shown[ intf ], 0, numbers );
      return shown;
   } );
}

} // namespace

Readers::Readers() {
   using namespace Catalogue;

   auto const port = []( Shown & shown, Port const & its ) {
      auto const rounded = []( double rate ) { return static_cast<std::uint64_t>( std::llround( rate ) ); };
      shown[ nameOf( its.intf ) ] = { its.inUnicast + its.inMulticast + its.inBroadcast, its.inBytes,
         rounded( its.inPacketRate ), rounded( 8 * its.inByteRate ), its.inErrors, its.inDiscards,
         its.outUnicast + its.outMulticast + its.outBroadcast, its.outBytes, rounded( its.outPacketRate ),
         rounded( 8 * its.outByteRate ), its.outErrors, its.queueDiscards };
   };
   auto const core = []( Shown & shown, Core const & its ) {
      shown[ "core " + std::to_string( its.id ) ] = { its.enqueuedBytes, its.discardedBytes };
   };
   auto const accelerator = []( Shown & shown, Accelerator const & its ) {
      if( its.accelerator == allAccelerators )
         shown[ "all chips" ] = { its.samples };
   };
   auto const flow = []( Shown & shown, auto const & flow, auto const & its, auto const & ) { // nobody clears it
      shown[ nameOf( flow.source ) ] = { its.counts.packets, its.counts.bytes };
   };
   auto const inAndOut = []( Shown & shown, auto const & key, auto const & now, auto const & then ) {
      shown[ nameOf( key ) ] = { now.inPackets - then.inPackets, now.inBytes - then.inBytes,
         now.outPackets - then.outPackets, now.outBytes - then.outBytes };
   };
   auto const object = []( Shown & shown, auto const & key, auto const & now, auto const & then ) {
      shown[ nameOf( key ) ] = sinceClear( now.counts, then.counts );
   };
   auto const route = []( Shown & shown, std::uint64_t route, auto const & now, auto const & then ) {
      shown[ "route " + std::to_string( route ) ] = sinceClear( now.counts, then.counts );
   };
   auto const tunnel = []( Shown & shown, std::uint64_t tunnel, auto const & now, auto const & then ) {
      if( tunnel < 1000 ) // the others carry policies, and are shown by policy
         shown[ "tunnel " + std::to_string( tunnel ) ] = sinceClear( now.counts, then.counts );
   };
   auto const ip = []( Shown & shown, IntfPackets const & key, auto const & now, auto const & then ) {
      addIp( shown, key, now, then );
   };
   auto const ofClass = []( std::size_t classes, auto placeOf ) {
      return [ = ]( Shown & shown, IntfClass const & key, auto const & now, auto const & then ) {
         Numbers const counted = sinceClear( now.counts, then.counts );
         Numbers & its = shown[ nameOf( key.intf ) ];
         its.resize( classes * counted.size() );
         // With 8 classes and two counts each, class 3 fills columns 6 and 7 of 16. Since add()
         // sums, classes that share a place are added together.
         add( its, placeOf( key.number ) * counted.size(), counted );
      };
   };
   auto const itself = []( std::size_t number ) { return number; };
   // Queue 5 goes to place 1 and any other to place 0, which stays within the two classes given
   // below.
   auto const marked = []( std::size_t queue ) { return std::size_t{ queue == 5 }; }; // the show marks in 3 and 5

   // Kinds without counted(), such as interfaces and VLANs, keep their rows of zeros, so an idle
   // object can still be seen.
   kinds_ = {
      { "interface", all( TableReader( ports ), port ) },
      { "ingress core", all( TableReader( cores ), core ) },
      { "VLAN", all( PairReader( vlans ), inAndOut ) },
      { "VLAN interface", all( PairReader( vlanIntfs ), inAndOut ) },
      { "sub-interface", all( PairReader( subIntfs ), inAndOut ) },
      { "GRE tunnel", all( PairReader( greTunnels ), inAndOut ) },
      { "sampled flow", all( PairReader( sampledFlows ), flow ) },
      { "sampling accelerator", counted( all( TableReader( accelerators ), accelerator ) ) },
      { "traffic class", counted( all( PairReader( trafficClasses ), ofClass( 8, itself ) ) ) },
      { "congestion marks", counted( all( PairReader( congestionMarks ), ofClass( 2, marked ) ) ) },
      { "MPLS route", counted( all( PairReader( mplsRoutes ), object ) ) },
      { "multicast route", counted( all( PairReader( multicastRoutes ), route ) ) },
      { "tunnel", counted( all( PairReader( tunnels ), tunnel ) ) },
      { "policy", counted( all( PairReader( policies ), object ) ) },
      { "decap group", counted( all( PairReader( decapGroups ), object ) ) },
      { "VXLAN endpoint", counted( all( PairReader( vteps ), object ) ) },
      { "IP in", ipAndMpls( ipIn, true ) },
      { "IP in by VLAN", ipAndMpls( ipRoutedIn, false ) },
      { "IP out", counted( all( PairReader( ipOut ), ip ) ) },
      { "access list", reader<AccessListReader>() },
      { "access table", reader<AccessTableReader>() },
      { "drop", reader<DropReader>() },
      { "queue", reader<::QueueReader>() },
   };
}

Shown Readers::read( std::string const & kind ) {
   // An unknown kind gives no rows. With [] the map would gain an empty function, whose call
   // throws.
   auto const it = kinds_.find( kind );
   return it == kinds_.end() ? Shown() : it->second();
}
