#pragma once
// What the rules of access lists match. There is memory for each chip that the system can have, once somebody counts.

#include "host/Shown.h"

class AccessListReader { // rules on packets that come, and on those that go
 public:
   Shown read() {
      for( ;; ) {
         Catalogue::ArrayReader next( Catalogue::ruleCells( static_cast<unsigned>( chips_.size() ) ) );
         if( !next.size() )
            break;
         chips_.push_back( std::move( next ) );
      }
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

   std::vector<Catalogue::ArrayReader> chips_;
};

class AccessTableReader { // rules that have records instead, in a table for each chip and feature
 public:
   Shown read() {
      Shown rules;
      for( std::size_t feature = 0; feature != features.size(); ++feature )
         for( unsigned chip = 0;; ++chip ) {
            Catalogue::TableReader table( Catalogue::ruleTable( chip, features[ feature ] ) );
            if( !table.isThere() )
               break;
            table.for_each( [ & ]( auto const & its ) {
               Numbers & row = rules[ "rule " + std::to_string( its.key.address ) ];
               row.resize( 2 * features.size() );
               add( row, 2 * feature, { its.counts.packets, its.counts.bytes } );
            } );
         }
      return rules;
   }

 private:
   static constexpr std::array features{ "Acl19", "Acl20", "Acl50" }; // a column each
};
