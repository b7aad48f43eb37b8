#pragma once
// What the show prints, for people: what happens, with the packets sent beside those read, and a table of the VLANs.
// One count that is wrong makes the whole show fail.

#include "sim/Vlans.h"

#include <cstdio>

class Report {
 public:
   using Vlans = std::map<U32, Sim::VlanCounts>;

   void heading( Vek::String const & text ) const { std::printf( "\n%s\n\n", text.c_str() ); }

   void line( Vek::String const & text ) const { std::printf( "   %s\n", text.c_str() ); }

   // One line for all VLANs while all is well.
   void check( Vek::String const & event, Vlans const & sent, Vlans const & read ) {
      bool const right = sent == read;
      right_ &= right;
      std::printf( "   %-*s%*s%*s%s\n", eventWidth, event.c_str(), numberWidth, packets( sent ).c_str(), numberWidth,
         packets( read ).c_str(), right ? "" : "   WRONG" );
      if( !right )
         table( sent, read );
   }

   void check( Vek::String const & what, bool right ) {
      right_ &= right;
      line( what + ( right ? "" : "   WRONG" ) );
   }

   void table( Vlans const & sent, Vlans const & read ) const {
      std::printf( "\n   VLAN      %*s%*s%*s%*s\n", numberWidth, "packets sent", numberWidth, "packets read", numberWidth,
         "bytes sent", numberWidth, "bytes read" );
      Vlans all = sent;
      all.insert( read.begin(), read.end() );
      for( auto const & [ vlan, counts ] : all )
         for( Sim::Direction const direction : { Sim::in, Sim::out } ) {
            auto const its = [ & ]( Vlans const & vlans ) {
               auto const it = vlans.find( vlan );
               return it == vlans.end() ? Sim::Counts() : it->second[ direction ];
            };
            Vek::String const name = direction == Sim::in ? std::to_string( vlan ) : "";
            std::printf( "   %-6s%-4s%*s%*s%*s%*s%s\n", name.c_str(), direction == Sim::in ? "in" : "out", numberWidth,
               number( its( sent ).packets ).c_str(), numberWidth, number( its( read ).packets ).c_str(), numberWidth,
               number( its( sent ).bytes ).c_str(), numberWidth, number( its( read ).bytes ).c_str(),
               its( sent ) == its( read ) ? "" : "   WRONG" );
         }
   }

   bool right() const { return right_; }

   static Vek::String number( U64 value ) { // 1234567 as 1,234,567
      Vek::String digits = std::to_string( value );
      for( std::size_t i = digits.size(); i > 3; )
         digits.insert( i -= 3, "," );
      return digits;
   }

 private:
   static constexpr int eventWidth = 58;
   static constexpr int numberWidth = 17;

   static Vek::String packets( Vlans const & vlans ) {
      U64 sum = 0;
      for( auto const & [ vlan, counts ] : vlans )
         sum += counts[ Sim::in ].packets + counts[ Sim::out ].packets;
      return number( sum );
   }

   bool right_ = true;
};
