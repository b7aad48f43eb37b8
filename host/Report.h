#pragma once
// What the show prints, for people: what happens, with the packets sent beside those read, and a table for each kind of
// counted things. One count that is wrong makes the whole show fail.

#include "host/PairReader.h"
#include "vek/Text.h"

#include <cstdio>

class Report {
 public:
   void heading( Vek::String const & text ) const { std::printf( "\n%s\n\n", text.c_str() ); }

   void line( Vek::String const & text ) const { std::printf( "   %s\n", text.c_str() ); }

   void check( Vek::String const & what, bool right ) {
      right_ &= right;
      line( what + ( right ? "" : "   WRONG" ) );
   }

   struct Kind {
      Vek::String name;
      std::vector<Vek::String> columns; // "packets in", "bytes in", "packets out" …
      Shown sent;
      Shown read;
   };

   // The packets of all kinds in one line, and what is wrong.
   void check( Vek::String const & event, std::vector<Kind> const & kinds ) {
      U64 sent = 0, read = 0;
      bool right = true;
      for( Kind const & kind : kinds ) {
         sent += packets( kind, kind.sent );
         read += packets( kind, kind.read );
         right &= kind.sent == kind.read;
      }
      check( Vek::format( "%-43s%17s%17s", event, number( sent ), number( read ) ), right );
      for( Kind const & kind : kinds ) {
         for( auto const & [ object, numbers ] : kind.read )
            compared_ += numbers.size();
         if( kind.sent != kind.read )
            table( kind, true );
      }
   }

   // A line for each object and direction.
   void table( Kind const & kind, bool wrongOnly = false ) {
      std::map<Vek::String, std::vector<std::size_t>> directions;
      Vek::String head = Vek::format( "%-22s", kind.name );
      for( std::size_t column = 0; column != kind.columns.size(); ++column ) {
         auto const [ unit, direction ] = split( kind.columns[ column ] );
         if( direction == split( kind.columns[ 0 ] ).second )
            head += Vek::format( "%21s%21s", unit + " sent", "read" );
         directions[ direction ].push_back( column );
      }
      std::puts( "" );
      line( head );
      Shown all = kind.sent;
      all.insert( kind.read.begin(), kind.read.end() );
      for( auto const & [ object, numbers ] : all )
         for( auto const & [ direction, columns ] : directions ) {
            Vek::String text = Vek::format( "%-18s%-4s", object, direction );
            bool right = true;
            for( std::size_t const column : columns ) {
               auto const sent = of( kind.sent, object, column );
               auto const read = of( kind.read, object, column );
               right &= sent == read;
               text += Vek::format( "%21s%21s", shown( sent ), shown( read ) );
            }
            if( !right || !wrongOnly )
               check( text, right );
         }
   }

   bool right() const { return right_; }
   U64 compared() const { return compared_; } // counts

   static Vek::String number( U64 value ) { // 1234567 as 1,234,567
      Vek::String digits = std::to_string( value );
      for( std::size_t i = digits.size(); i > 3; )
         digits.insert( i -= 3, "," );
      return digits;
   }

 private:
   static std::pair<Vek::String, Vek::String> split( Vek::String const & column ) {
      std::size_t const space = column.find( ' ' );
      return { column.substr( 0, space ), space == column.npos ? "" : column.substr( space + 1 ) };
   }

   static std::optional<U64> of( Shown const & shown, Vek::String const & object, std::size_t column ) {
      auto const it = shown.find( object );
      return it == shown.end() || column >= it->second.size() ? std::nullopt : std::optional( it->second[ column ] );
   }

   static Vek::String shown( std::optional<U64> const & value ) { return value ? number( *value ) : "-"; }

   static U64 packets( Kind const & kind, Shown const & shown ) {
      U64 sum = 0;
      for( auto const & [ object, numbers ] : shown )
         for( std::size_t column = 0; column != numbers.size(); ++column )
            if( split( kind.columns[ column ] ).first == "packets" )
               sum += numbers[ column ];
      return sum;
   }

   bool right_ = true;
   U64 compared_ = 0;
};
