#pragma once

#include "host/PairReader.h"

class AccessListReader { // rules on packets that come, and on those that go
 public:
   explicit AccessListReader( std::string const & root ) {
      for( char const tens : { '0', '1' } )
         for( char ones = '0'; ones <= '9'; ++ones )
            chips_.emplace_back( root, std::string( "aclCounters/fap" ) + tens + ones + "/aclCounter" );
   }

   Shown read() {
      Shown rules;
      for( auto & chip : chips_ )
         for( std::uint32_t cell = 0; cell < chip.size(); ++cell )
            if( std::uint64_t const count = chip[ cell ] ) {
               std::uint32_t const address = cell % cellsPerCore / 2;
               Numbers & its = rules[ "rule " + std::to_string( address / 2 ) ];
               its.resize( 4 );
               its[ address % 2 * 2 + cell % 2 ] += count;
            }
      return rules;
   }

 private:
   static constexpr std::uint32_t cellsPerCore = 2 * 8192;

   std::vector<Plinx::ArrayReader<std::uint64_t>> chips_;
};

class AccessTableReader { // rules that have records instead, in a table for each chip and feature
 public:
   explicit AccessTableReader( std::string const & root ) {
      for( char const tens : { '0', '1' } )
         for( char ones = '0'; ones <= '9'; ++ones )
            for( char const * const feature : features )
               tables_.emplace_back(
                  root, std::string( "aclCounters/fap" ) + tens + ones + feature + "/aclCounterEntry" );
   }

   Shown read() {
      Shown rules;
      for( std::size_t table = 0; table != tables_.size(); ++table )
         tables_[ table ].for_each( [ & ]( Record const & record ) {
            Numbers & its = rules[ "rule " + std::to_string( record.key.rule ) ];
            std::size_t const feature = table % features.size();
            its.resize( 2 * features.size() );
            its[ 2 * feature ] += record.packets;
            its[ 2 * feature + 1 ] += record.bytes;
         } );
      return rules;
   }

 private:
   static constexpr std::array features{ "-Acl19", "-Acl20", "-Acl50" }; // a column each

   struct Key {
      std::uint16_t core;
      std::uint32_t rule;
   };

   struct Record {
      Key key;
      std::uint64_t packets, bytes;
   };

   std::vector<Plinx::TableReader<Key, Record>> tables_;
};
