#pragma once
// What the show prints, for people: headings, plain lines, and comparisons of what must be with what the agent shows.
// One comparison that fails makes the whole show fail.

#include "vek/Value.h"

#include <cstdio>

class Report {
 public:
   void heading( Vek::String const & text ) const { std::printf( "\n%s\n", text.c_str() ); }

   void line( Vek::String const & name, Vek::String const & text ) const {
      std::printf( "   %-*s  %s\n", nameWidth, name.c_str(), text.c_str() );
   }

   void compare( Vek::String const & name, auto const & expected, auto const & shown ) {
      Vek::String const its = Vek::text( shown );
      if( Vek::String const right = Vek::text( expected ); its == right )
         line( name, its );
      else {
         line( name, its + "   WRONG, it should be " + right );
         right_ = false;
      }
   }

   bool right() const { return right_; }

 private:
   static constexpr int nameWidth = 66;

   bool right_ = true;
};
