#pragma once
// What features publish by one object or another: its key, and how many numbers are counted of it.

#include "host/PairReader.h"

#include <arpa/inet.h>

struct AddressKey {
   std::uint32_t family; // 1: IPv4
   std::array<std::uint8_t, 16> bytes;

   bool operator==( AddressKey const & ) const = default;

   std::string name() const {
      char text[ INET6_ADDRSTRLEN ];
      return inet_ntop( family == 1 ? AF_INET : AF_INET6, bytes.data(), text, sizeof text );
   }
};

struct PolicyKey {
   AddressKey endpoint;
   std::uint32_t color;

   bool operator==( PolicyKey const & ) const = default;

   std::string name() const { return endpoint.name(); }
};

struct ClassKey { // what an interface counts by traffic class
   static constexpr std::size_t columns = 8;

   std::array<char, 32> intf;
   std::uint8_t trafficClass;

   bool operator==( ClassKey const & ) const = default;

   std::string name() const { return intf.data(); }
   std::size_t column() const { return trafficClass; }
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

struct TunnelKey : IndexKey { // those that carry policies are shown by policy
   std::string name() const { return index < 1000 ? "tunnel " + std::to_string( index ) : ""; }
};

template<class Key, std::size_t numbers = 2>
class PublishedReader {
 public:
   PublishedReader( std::string const & root, std::string const & path )
      : PublishedReader( root, path + "/current", path + "/snapshot" ) {}

   PublishedReader( std::string const & root, std::string const & current, std::string const & snapshot )
      : counters_( root, current, snapshot ) {}

   Shown read() { // what has counted something
      Shown objects;
      counters_.for_each( [ & ]( Key const & key, Record const & now, Record const & then ) {
         Numbers & its = objects[ key.name() ];
         std::size_t at = 0;
         if constexpr( requires { Key::columns; } ) {
            its.resize( Key::columns * numbers );
            at = key.column() * numbers;
         } else
            its.resize( numbers );
         for( std::size_t i = 0; i != numbers; ++i )
            its.at( at + i ) = now.counts[ i ] - then.counts[ i ];
      } );
      std::erase_if( objects,
         []( auto const & its ) { return its.first.empty() || its.second == Numbers( its.second.size() ); } );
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
