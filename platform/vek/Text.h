#pragma once
// Values as texts: how everything prints, and how it reads back.
//
//    Vek::text( value )                                  one value
//    Vek::joined( "FAP ", fap, " fifo ", fifo )          several, with nothing between them
//    Vek::format( "%s has %u ports", name, ports )       in the manner of printf, but the arguments bring their types
//    VEK_ENUM( State, unknown_ = 0, enabled_ = 1 );      an enumeration that knows its names
//    Vek::fromText<State>( "enabled" )
//
// What users rely on:
//  - Numbers are decimal, U8 too, arrays "[1, 2]", truth values True or False, references addresses, enumerators their
//    names without the last underscore.
//  - fromText() takes what text() gives, else it raises ParseError.
//  - All of it may be used during static initialisation.

#include "vek/Exceptions.h"
#include "vek/Types.h"

#include <charconv>
#include <concepts>
#include <initializer_list>
#include <ostream>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace Vek {

namespace Signature { // on its own, since g++ leaves out the namespace around it
template<class T>
constexpr char const * of() {
   return __PRETTY_FUNCTION__; // "… [with T = Hardware::Kora::FapRevision]"
}
} // namespace Signature

// The qualified name of a type, as in the source.
template<class T>
constexpr std::string_view typeName() {
   std::string_view const signature = Signature::of<T>();
   std::size_t const begin = signature.find( "T = " ) + 4;
   return signature.substr( begin, signature.size() - begin - 1 );
}

// Takes the first item off the text of a macro's arguments, "a, b = 1".
constexpr std::string_view nextItem( std::string_view & items ) {
   std::string_view const item = items.substr( 0, items.find( ',' ) );
   items.remove_prefix( item.size() );
   while( items.starts_with( ',' ) || items.starts_with( ' ' ) )
      items.remove_prefix( 1 );
   return item;
}

// ---- Text ----

void printReal( std::ostream & out, F64 value ); // as short as reads back the same

template<class T>
void print( std::ostream & out, T const & value ) {
   if constexpr( std::same_as<T, bool> )
      out << ( value ? "True" : "False" );
   else if constexpr( std::floating_point<T> )
      printReal( out, value );
   else if constexpr( std::integral<T> && !std::same_as<T, char> )
      out << +value;
   else if constexpr( std::is_enum_v<T> && requires { stringValue( value ); } )
      out << stringValue( value );
   else if constexpr( std::is_enum_v<T> )
      out << +static_cast<std::underlying_type_t<T>>( value );
   else if constexpr( requires { out << value; } )
      out << value;
   else {
      char const * separator = "";
      out << '[';
      for( auto const & element : value ) {
         out << std::exchange( separator, ", " );
         print( out, element );
      }
      out << ']';
   }
}

// One piece of a text, whatever its type, for the length of a call. So what puts texts together is compiled once, and not
// for every row of types.
class Piece {
 public:
   template<class T>
   Piece( T const & value )
      : value_( &value ),
        print_( []( std::ostream & out, void const * its ) { print( out, *static_cast<T const *>( its ) ); } ) {}

   template<std::size_t size>
   Piece( char const ( &text )[ size ] )
      : value_( text ),
        print_( []( std::ostream & out, void const * its ) { out << static_cast<char const *>( its ); } ) {}

   friend std::ostream & operator<<( std::ostream & out, Piece const & its ) {
      its.print_( out, its.value_ );
      return out;
   }

 private:
   void const * value_;
   void ( *print_ )( std::ostream &, void const * );
};

String joinedPieces( std::initializer_list<Piece> pieces );

template<class... Pieces>
String joined( Pieces const &... pieces ) {
   return joinedPieces( { pieces... } );
}

template<class T>
String text( T const & value ) {
   return joined( value );
}

String hex( U64 number ); // lower case, no leading zeros, no 0x

// One argument of format(), whatever its type.
struct FormatArgument {
   template<class T>
   FormatArgument( T const & value ) : text( Vek::text( value ) ) {
      if constexpr( std::convertible_to<T const &, long double> ) { // ids and enumerators too
         number = value;
         isNumber = true;
      }
   }

   String text;
   long double number = 0; // holds every 64-bit number exactly
   bool isNumber = false;
};

String formatted( String const & format, std::initializer_list<FormatArgument> arguments );

// In the manner of printf, but the arguments bring their types: %s takes any value, %d, %u and %llu any number.
template<class... Arguments>
String format( String const & format, Arguments const &... arguments ) {
   return formatted( format, { FormatArgument( arguments )... } );
}

// ---- Enumerations ----

struct Enumerator {
   std::string_view name; // without its last underscore
   U32 number;
};

constexpr Enumerator nextEnumerator( std::string_view & declared ) {
   std::string_view const item = nextItem( declared );
   std::size_t const equals = item.find( '=' );
   std::string_view name = item.substr( 0, equals );
   while( name.ends_with( ' ' ) )
      name.remove_suffix( 1 );
   if( name.ends_with( '_' ) )
      name.remove_suffix( 1 );
   U32 number = 0;
   for( char const digit : item.substr( equals + 1 ) )
      if( digit >= '0' && digit <= '9' )
         number = number * 10 + static_cast<U32>( digit - '0' );
      else if( digit != ' ' )
         throw ParseError( "enumerators take decimal numbers" );
   return { name, number };
}

constexpr bool areEnumerators( std::string_view declared ) { // does not compile for anything else
   while( !declared.empty() )
      nextEnumerator( declared );
   return true;
}

template<class T>
constexpr U32 numEnumerators = [] {
   std::string_view declared = vekEnumerators( T() );
   U32 count = 0;
   for( ; !declared.empty(); ++count )
      nextEnumerator( declared );
   return count;
}();

String enumeratorText( std::string_view declared, U32 number ); // the number itself where it has no name
U32 enumeratorFromText( std::string_view declared, String const & name );

// Declares `enum T : U32` in a namespace, with stringValue(), << and Vek::fromText<T>( name ), which raises ParseError for
// what is no enumerator. VEK_MEMBER_ENUM does so in a class.
#define VEK_ENUM( T, ... ) VEK_ENUM_BY( inline, T, __VA_ARGS__ )
#define VEK_MEMBER_ENUM( T, ... ) VEK_ENUM_BY( friend, T, __VA_ARGS__ )

#define VEK_ENUM_BY( kind, T, ... )                                                                                  \
   enum T : U32 { __VA_ARGS__ };                                                                                     \
   static_assert( Vek::areEnumerators( #__VA_ARGS__ ) );                                                             \
   kind constexpr std::string_view vekEnumerators( T ) { return #__VA_ARGS__; }                                      \
   kind Vek::String stringValue( T value ) { return Vek::enumeratorText( vekEnumerators( value ), value ); }         \
   kind std::ostream & operator<<( std::ostream & out, T value ) { return out << stringValue( value ); }             \
   static_assert( true )

// ---- Parsing ----

ParseError notA( std::string_view expected, String const & text );

std::vector<String> listFromText( String const & text ); // the elements' texts

struct FieldText {
   String name;
   String text;
};

// Of a record, "Value('Type', ** {'a': 1, 'b': 2})". Raises ParseError unless the text has exactly these fields.
std::vector<FieldText> fieldTexts( std::string_view type, std::string_view names, String const & text );

template<class T>
T fromText( String const & text ) {
   if constexpr( std::same_as<T, String> )
      return text;
   else if constexpr( std::same_as<T, bool> ) {
      if( text != "True" && text != "False" )
         throw notA( "truth value", text );
      return text == "True";
   } else if constexpr( std::is_arithmetic_v<T> ) {
      T number{};
      char const * const end = text.data() + text.size();
      auto const [ stop, error ] = std::from_chars( text.data(), end, number );
      if( stop != end || error != std::errc() )
         throw notA( "number of its type", text );
      return number;
   } else if constexpr( requires { vekEnumerators( T() ); } )
      return static_cast<T>( enumeratorFromText( vekEnumerators( T() ), text ) );
   else if constexpr( std::is_enum_v<T> )
      return static_cast<T>( fromText<std::underlying_type_t<T>>( text ) );
   else if constexpr( requires { T::parse( text ); } )
      return T::parse( text );
   else {
      T list{};
      std::vector<String> const texts = listFromText( text );
      if( texts.size() != std::size( list ) )
         throw notA( "list of its length", text );
      auto next = texts.begin();
      for( auto & element : list )
         element = fromText<std::remove_reference_t<decltype( element )>>( *next++ );
      return list;
   }
}

} // namespace Vek
