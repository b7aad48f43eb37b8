#pragma once

#include "host/PairReader.h"

struct IntfKey {
   std::array<char, 32> intf;

   bool operator==( IntfKey const & ) const = default;
};

struct IpKey {
   std::array<char, 32> intf;
   std::uint32_t type; // 1 or 2

   bool operator==( IpKey const & ) const = default;
};

class IpReader { // of ports or of sub-interfaces: IP packets of both types, and MPLS where it is counted
 public:
   IpReader(
      std::string const & root, std::string const & ip, std::string const & mpls = "", bool ofSubIntfs = false )
      : ip_( root, ip + "/current", ip + "/snapshot" ),
        mpls_( root, mpls + "/current", mpls + "/snapshot" ),
        types_( mpls.empty() ? 1 : 3 ),
        ofSubIntfs_( ofSubIntfs ) {}

   Shown read() {
      Shown intfs;
      auto const add = [ & ]( auto const & key, std::uint32_t type, auto const & now, auto const & then ) {
         Numbers & its = intfs[ key.intf.data() ];
         its.resize( 2 * types_ );
         for( std::uint32_t unit : { 0, 1 } )
            its.at( 2 * type + unit ) += now.counts[ unit ] - then.counts[ unit ];
      };
      ip_.for_each(
         [ & ]( IpKey const & key, auto const & now, auto const & then ) { add( key, key.type - 1, now, then ); } );
      if( types_ == 3 )
         mpls_.for_each(
            [ & ]( IntfKey const & key, auto const & now, auto const & then ) { add( key, 2, now, then ); } );
      std::erase_if( intfs, [ this ]( auto const & its ) {
         auto const & [ intf, numbers ] = its;
         bool const isSubIntf = intf.find( '.' ) != intf.npos;
         return intf.empty() || isSubIntf != ofSubIntfs_ || numbers == Numbers( numbers.size() );
      } );
      return intfs;
   }

 private:
   template<class Key>
   struct Record {
      Key key;
      std::array<std::uint64_t, 2> counts;

      bool operator==( Record const & ) const = default;
   };

   PairReader<IpKey, Record<IpKey>> ip_;
   PairReader<IntfKey, Record<IntfKey>> mpls_;
   std::uint32_t const types_;
   bool const ofSubIntfs_;
};
