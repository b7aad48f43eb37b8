#pragma once
// What features publish by one object or another: its key, and how many numbers are counted of it.

#include "host/PairReader.h"

#include <arpa/inet.h>

struct AddressKey {
   std::uint8_t family; // 1: IPv4
   std::array<std::uint8_t, 16> bytes;

   bool operator==( AddressKey const & ) const = default;

   std::string name() const {
      char text[ INET6_ADDRSTRLEN ];
      return inet_ntop( family == 1 ? AF_INET : AF_INET6, bytes.data(), text, sizeof text );
   }
};

struct LabelKey {
   std::uint32_t labels;
   std::array<std::uint32_t, 12> label; // outermost first

   bool operator==( LabelKey const & ) const = default;

   std::string name() const { return labels ? "label " + std::to_string( label[ 0 ] ) : "no route"; }
};

struct IndexKey {
   std::uint64_t index;

   bool operator==( IndexKey const & ) const = default;
};

struct RouteKey : IndexKey {
   std::string name() const { return "route " + std::to_string( index ); }
};

struct TunnelKey : IndexKey {
   std::string name() const { return "tunnel " + std::to_string( index ); }
};

template<class Key, std::size_t numbers = 2>
class PublishedReader {
 public:
   PublishedReader( std::string const & root, std::string const & path )
      : counters_( root, path + "/current", path + "/snapshot" ) {}

   Shown read() { // what has counted something
      Shown objects;
      counters_.for_each( [ & ]( Key const & key, Record const & now, Record const & then ) {
         Numbers its( numbers );
         for( std::size_t at = 0; at != numbers; ++at )
            its[ at ] = now.counts[ at ] - then.counts[ at ];
         if( its != Numbers( numbers ) )
            objects[ key.name() ] = its;
      } );
      return objects;
   }

 private:
   struct Record {
      Key key;
      std::array<std::uint64_t, numbers> counts;

      bool operator==( Record const & ) const = default;
   };

   PairReader<Key, Record> counters_;
};
