/*
 * Shows IP packets since the last clear for ports, for routed interfaces or for both. MPLS joins
 * the same rows through the same function, except when all interfaces are wanted.
 */
#pragma once

#include "host/Shown.h"

class IpReader { // IP packets of both types, and MPLS
 public:
   enum Intfs { ports, routed, all }; // `routed`: sub-interfaces and VLAN interfaces

   IpReader( std::string const & root, Catalogue::EntryPair<Catalogue::IntfPackets> const & ip, Intfs intfs )
      : ip_( root, ip ),
        mplsIn_( root, Catalogue::mplsIn ),
        intfs_( intfs ) {}

   Shown read() {
      Shown intfs;
      auto const count = [ & ](
                            Catalogue::Intf const & intf, std::uint32_t type, auto const & now, auto const & then ) {
         // Ethernet3/1 is a port; Ethernet3/1.100 and Vlan100 are not.
         bool const isPort =
            intf.view().starts_with( "Ethernet" ) && intf.view().find( '.' ) == std::string_view::npos;
         // Type 0 is left out, since 2 * ( type - 1 ) would wrap around. Types 1, 2 and 3 begin at
         // columns 0, 2 and 4.
         if( type && !intf.view().empty() && ( intfs_ == all || isPort == ( intfs_ == ports ) ) )
            add( intfs[ std::string( intf.view() ) ], 2 * ( type - 1 ), sinceClear( now.counts, then.counts ) );
      };
      ip_.for_each(
         [ & ]( auto const & key, auto const & now, auto const & then ) { count( key.intf, key.type, now, then ); } );
      if( intfs_ != all ) {
         mplsIn_.for_each(
            [ & ]( auto const & intf, auto const & now, auto const & then ) { count( intf, 3, now, then ); } );
         // Rows without MPLS would otherwise end before the last columns.
         for( auto & [ intf, numbers ] : intfs )
            numbers.resize( 6 );
      }
      leaveOutZeros( intfs );
      return intfs;
   }

 private:
   Catalogue::PairReader<Catalogue::IntfPackets, Catalogue::Entry<Catalogue::IntfPackets>> ip_;
   Catalogue::PairReader<Catalogue::Intf, Catalogue::Entry<Catalogue::Intf>> mplsIn_;
   Intfs const intfs_;
};
