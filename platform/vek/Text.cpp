/*
 * Builds texts from values and takes them apart again, without keeping state between calls.
 * Printing lets each piece stream itself into one string, while formatted() walks a printf-like
 * format and hands snprintf one directive at a time, with a type chosen here. Reading strips the
 * outer brackets with inner() and cuts the rest with split(); converting the parts is left to the
 * caller. Text that does not fit raises the ParseError that notA() words.
 */
#include "vek/Text.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <sstream>

namespace Vek {

void printReal( std::ostream & out, F64 value ) {
   // The shortest form of a double needs at most 24 characters, as in -2.2250738585072014e-308.
   char digits[ 32 ];
   auto const [ end, error ] = std::to_chars( digits, digits + sizeof digits, value );
   out.write( digits, end - digits );
}

String joinedPieces( std::initializer_list<Piece> pieces ) {
   std::ostringstream out;
   for( Piece const & piece : pieces )
      out << piece;
   return std::move( out ).str();
}

String hex( U64 number ) {
   // 64 bits are at most 16 hex digits; the end pointer gives the length, so no terminator is
   // needed.
   char digits[ 16 ];
   return String( digits, std::to_chars( digits, digits + sizeof digits, number, 16 ).ptr );
}

String formatted( String const & format, std::initializer_list<FormatArgument> arguments ) {
   String result;
   auto argument = arguments.begin();
   for( std::size_t at = 0; at < format.size(); ++at ) {
      if( format[ at ] != '%' ) {
         result += format[ at ];
         continue;
      }
      // For "%08llx", options is at the 0, length at the first l, and at moves on to the x, which
      // becomes kind.
      std::size_t const options = at + 1;
      std::size_t const length = std::min( format.find_first_not_of( "-+ #0123456789.", options ), format.size() );
      at = std::min( format.find_first_not_of( "hlzjt", length ), format.size() );
      char const kind = at < format.size() ? format[ at ] : '%';
      // "%%" and a format that ends inside a directive give "%" and use up no argument. Once the
      // arguments run out, directives are copied as they stand.
      if( kind == '%' || argument == arguments.end() ) {
         result += kind == '%' ? "%" : format.substr( options - 1, at - options + 2 );
         continue;
      }
      // The length modifiers are dropped, since append() gets the one that suits the type really
      // passed: "%08x" becomes "%08llx".
      String const directive = "%" + format.substr( options, length - options );
      auto const append = [ & ]( String const & conversion, auto value ) {
         String const whole = directive + conversion;
         // The first snprintf only measures. The second writes its terminating zero onto the
         // string's own, hence size() + 1.
         String field( static_cast<std::size_t>( std::snprintf( nullptr, 0, whole.c_str(), value ) ), ' ' );
         std::snprintf( field.data(), field.size() + 1, whole.c_str(), value );
         result += field;
      };
      // What is no number prints as text under any letter, so snprintf never reads an argument as
      // the wrong type. Other numbers lose their fraction: "%5d" with 3.9 becomes "%5.0Lf" and
      // prints "    3".
      if( kind == 's' || !argument->isNumber )
         append( "s", argument->text.c_str() );
      else if( kind == 'x' || kind == 'X' )
         append( String( "ll" ) + kind, static_cast<unsigned long long>( argument->number ) );
      else if( kind == 'f' || kind == 'g' || kind == 'e' )
         append( String( "L" ) + kind, argument->number );
      else
         append( ".0Lf", std::trunc( argument->number ) + 0 ); // no "-0"
      ++argument;
   }
   return result;
}

String enumeratorText( std::string_view declared, U32 number ) {
   // nextEnumerator() shortens this local view, which ends the loop. Where two names share a
   // number, the first declared wins.
   while( !declared.empty() )
      if( Enumerator const next = nextEnumerator( declared ); next.number == number )
         return String( next.name );
   return std::to_string( number );
}

U32 enumeratorFromText( std::string_view declared, String const & name ) {
   // Names match exactly and without their last underscore: for "enabled_ = 1", "enabled" gives 1
   // and "enabled_" throws.
   while( !declared.empty() )
      if( Enumerator const next = nextEnumerator( declared ); next.name == name )
         return next.number;
   throw notA( "name of its enumeration", name );
}

ParseError notA( std::string_view expected, String const & text ) {
   return ParseError( "\"" + text + "\" is no " + String( expected ) );
}

namespace {

// What stands between separators; brackets keep together what they hold.
std::vector<String> split( std::string_view text, std::string_view separator ) {
   std::vector<String> parts;
   int depth = 0;
   std::size_t begin = 0;
   for( std::size_t at = 0; at < text.size(); ++at ) {
      char const c = text[ at ];
      // A closing bracket counts before the test below, so in "[1, 2], 3" only the second comma is
      // at depth 0, giving "[1, 2]" and "3".
      depth += ( c == '(' || c == '[' || c == '{' ) - ( c == ')' || c == ']' || c == '}' );
      if( depth == 0 && text.substr( at ).starts_with( separator ) ) {
         parts.emplace_back( text.substr( begin, at - begin ) );
         begin = at + separator.size();
      }
   }
   // Empty text has no parts, so "[]" is a list of none, not of one empty element.
   if( !text.empty() )
      parts.emplace_back( text.substr( begin ) );
   return parts;
}

// The text between head and tail.
std::string_view inner( std::string_view head, String const & text, std::string_view tail, std::string_view type ) {
   if( text.size() < head.size() + tail.size() || !text.starts_with( head ) || !text.ends_with( tail ) )
      throw notA( type, text );
   // The view points into text and must not outlive it; split() copies the parts.
   return std::string_view( text ).substr( head.size(), text.size() - head.size() - tail.size() );
}

} // namespace

std::vector<String> listFromText( String const & text ) { return split( inner( "[", text, "]", "list" ), ", " ); }

std::vector<FieldText> fieldTexts( std::string_view type, std::string_view names, String const & text ) {
   // A single field prints without the record around it, so the whole text is its value.
   if( names.find( ',' ) == names.npos )
      return { { String( names ), text } };
   // The head takes the first name's opening quote and the separator those of the others, so "'a':
   // 1, 'b': 2" is cut into "a': 1" and "b': 2".
   String const head = "Value('" + String( type ) + "', ** {'";
   std::vector<FieldText> fields;
   for( String const & field : split( inner( head, text, "})", type ), ", '" ) ) {
      String const name( nextItem( names ) );
      String const label = name + "': ";
      // An empty name means more fields than names.
      if( name.empty() || !field.starts_with( label ) )
         throw notA( type, text );
      fields.push_back( { name, field.substr( label.size() ) } );
   }
   // Names left over mean that the text had too few fields.
   if( !names.empty() )
      throw notA( type, text );
   return fields;
}

} // namespace Vek
