#pragma once
// What the show prints, for people: what happens, and a table for each kind of counted things, with what each
// should be beside what another process reads. One count that is wrong makes the whole show fail.

#include "host/Readers.h"
#include "vek/Text.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

class Report {
 public:
   void heading( Vek::String const & text ) const { std::printf( "\n%s\n", text.c_str() ); }

   void line( Vek::String const & text ) const { std::printf( "   %s\n", text.c_str() ); }

   void check( Vek::String const & what, bool right ) {
      right_ &= right;
      line( what + ( right ? "" : "   WRONG" ) );
   }

   struct Kind {
      Vek::String name;
      std::vector<Vek::String> columns; // "packets in", "bytes in", "packets out" …
      Shown due;                        // what it should be
      Shown read;
   };

   // One line for all kinds: the packets that have crossed the switch by now, how many counts were read, and what is wrong.
   void check( Vek::String const & event, U64 sent, std::vector<Kind> const & kinds ) {
      U64 counts = 0;
      bool right = true;
      for( Kind const & kind : kinds ) {
         right &= kind.due == kind.read;
         for( auto const & [ object, numbers ] : kind.read )
            counts += numbers.size();
      }
      compared_ += counts;
      check( Vek::format( "%-56s%13s%8s", event, number( sent ), number( counts ) ), right );
      for( Kind const & kind : kinds )
         if( kind.due != kind.read )
            table( kind );
   }

   // A line for each object and direction: the first few, and all of objects that are wrong. What it should be stands
   // beside the first count, and beside each that is wrong.
   void table( Kind const & kind ) {
      constexpr U32 few = 8;
      std::vector<Vek::String> units, directions;
      for( Vek::String const & column : kind.columns ) {
         auto const [ unit, direction ] = split( column );
         addOnce( units, unit );
         addOnce( directions, direction );
      }
      std::vector<std::vector<Vek::String>> lines{ { kind.name, "", "should be" } };
      lines[ 0 ].insert( lines[ 0 ].end(), units.begin(), units.end() );

      std::vector<Vek::String> objects;
      for( Shown const * const shown : { &kind.due, &kind.read } )
         for( auto const & [ object, numbers ] : *shown )
            addOnce( objects, object );
      std::sort( objects.begin(), objects.end(), []( auto const & a, auto const & b ) { // Ethernet1/2, Ethernet1/10
         return strverscmp( a.c_str(), b.c_str() ) < 0;
      } );
      U32 more = 0;
      for( Vek::String const & object : objects ) {
         bool const right = text( kind.due, object ) == text( kind.read, object );
         if( right && lines.size() > few ) {
            ++more;
            continue;
         }
         for( Vek::String const & direction : directions ) {
            lines.push_back( { direction == directions[ 0 ] ? object : "", direction, "" } );
            for( Vek::String const & unit : units ) {
               auto const its = std::find( kind.columns.begin(), kind.columns.end(), joined( unit, direction ) );
               bool const there = its != kind.columns.end();
               auto const column = static_cast<std::size_t>( its - kind.columns.begin() );
               Vek::String const due = there ? text( kind.due, object, column ) : "";
               Vek::String const read = there ? text( kind.read, object, column ) : "";
               if( unit == units[ 0 ] )
                  lines.back()[ 2 ] = due;
               lines.back().push_back( read == due ? read : read + ", WRONG: " + due );
            }
         }
      }
      right_ &= kind.due == kind.read;
      print( lines );
      if( more )
         line( Vek::format( "and %u more", more ) );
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

   static Vek::String joined( Vek::String const & unit, Vek::String const & direction ) {
      return direction.empty() ? unit : unit + " " + direction;
   }

   static void addOnce( std::vector<Vek::String> & names, Vek::String const & name ) {
      if( std::find( names.begin(), names.end(), name ) == names.end() )
         names.push_back( name );
   }

   static Vek::String text( Shown const & shown, Vek::String const & object, std::size_t column ) {
      auto const it = shown.find( object );
      return it == shown.end() || column >= it->second.size() ? "-" : number( it->second[ column ] );
   }

   static Vek::String text( Shown const & shown, Vek::String const & object ) { // all columns
      Vek::String all;
      for( std::size_t column = 0; shown.contains( object ) && column != shown.at( object ).size(); ++column )
         all += text( shown, object, column ) + ' ';
      return all;
   }

   void print( std::vector<std::vector<Vek::String>> const & lines ) const { // each column as wide as it must be
      std::vector<std::size_t> widths;
      for( auto const & cells : lines )
         for( std::size_t i = 0; i != cells.size(); ++i ) {
            widths.resize( std::max( widths.size(), i + 1 ) );
            widths[ i ] = std::max( widths[ i ], cells[ i ].size() );
         }
      std::puts( "" );
      for( auto const & cells : lines ) {
         Vek::String text;
         for( std::size_t i = 0; i != cells.size(); ++i ) {
            Vek::String const gap( widths[ i ] - cells[ i ].size(), ' ' );
            text += i < 2 ? cells[ i ] + gap + "  " : gap + cells[ i ] + "  "; // names, then numbers
         }
         text.erase( text.find_last_not_of( ' ' ) + 1 );
         line( text );
      }
   }

   bool right_ = true;
   U64 compared_ = 0;
};
