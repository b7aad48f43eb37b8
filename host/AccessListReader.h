#pragma once
// What the rules of access lists match. There is memory for each chip that the system can have, once somebody counts.

#include "host/Shown.h"

#include <filesystem>

class AccessListReader { // rules on packets that come, and on those that go
 public:
   explicit AccessListReader( std::string const & root ) : root_( root ) {}

   Shown read() {
      for( unsigned chip;
           std::filesystem::exists( Plinx::arrayPath( root_, Catalogue::ruleCells( chip = chips_.size() ) ) ); )
         chips_.emplace_back( root_, Catalogue::ruleCells( chip ) );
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

   std::string const root_;
   std::vector<Plinx::ArrayReader<std::uint64_t>> chips_;
};

class AccessTableReader { // rules that have records instead, in a table for each chip and feature
 public:
   explicit AccessTableReader( std::string const & root ) : root_( root ) {}

   Shown read() {
      Shown rules;
      for( std::size_t feature = 0; feature != features.size(); ++feature ) {
         auto & chips = chips_[ feature ];
         auto const path = [ & ] { return Catalogue::ruleTable( chips.size(), features[ feature ] ); };
         while( std::filesystem::exists( Plinx::tablePath( root_, path() ) ) )
            chips.emplace_back( root_, path() );
         for( auto & chip : chips )
            chip.for_each( [ & ]( Record const & its ) {
               Numbers & row = rules[ "rule " + std::to_string( its.key.address ) ];
               row.resize( 2 * features.size() );
               add( row, 2 * feature, { its.counts.packets, its.counts.bytes } );
            } );
      }
      return rules;
   }

 private:
   static constexpr std::array features{ "Acl19", "Acl20", "Acl50" }; // a column each

   using Record = Catalogue::Entry<Catalogue::Rule>;

   std::string const root_;
   std::array<std::vector<Plinx::TableReader<Catalogue::Rule, Record>>, features.size()> chips_;
};
