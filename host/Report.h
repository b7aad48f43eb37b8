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

   void check( Vek::String const & what, bool right ) {
      right_ &= right;
      line( what + ( right ? "" : "   WRONG" ) );
   }

   // The packets of all VLANs in one line, and those VLANs that are wrong.
   void check( Vek::String const & event, Vlans const & sent, Vlans const & read ) {
      check(
         Vek::format( "%-43s%17s%17s", event, number( packets( sent ) ), number( packets( read ) ) ), sent == read );
      if( sent != read )
         table( sent, read, true );
   }

   void table( Vlans const & sent, Vlans const & read, bool wrongOnly = false ) {
      constexpr char const * columns = "%-10s%17s%17s%21s%21s";
      std::puts( "" );
      line( Vek::format( columns, "VLAN", "packets sent", "read", "bytes sent", "read" ) );
      Vlans all = sent;
      all.insert( read.begin(), read.end() );
      for( auto const & [ vlan, counts ] : all )
         for( Sim::Direction const direction : { Sim::in, Sim::out } ) {
            Sim::Counts const s = of( sent, vlan, direction );
            Sim::Counts const r = of( read, vlan, direction );
            if( wrongOnly && s == r )
               continue;
            check( Vek::format( columns, Vek::format( "%-6u%s", vlan, direction ? "out" : "in" ), number( s.packets ),
                      number( r.packets ), number( s.bytes ), number( r.bytes ) ),
               s == r );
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
   static Sim::Counts of( Vlans const & vlans, U32 vlan, Sim::Direction direction ) {
      auto const it = vlans.find( vlan );
      return it == vlans.end() ? Sim::Counts() : it->second[ direction ];
   }

   static U64 packets( Vlans const & vlans ) {
      U64 sum = 0;
      for( auto const & [ vlan, counts ] : vlans )
         sum += counts[ Sim::in ].packets + counts[ Sim::out ].packets;
      return sum;
   }

   bool right_ = true;
};
