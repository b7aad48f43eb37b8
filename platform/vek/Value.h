#pragma once
// Plain data, with all that its users need of it from one line each:
//
//    struct EntryIndex {
//       U32 counterAddr = 0;
//       U16 localCoreId = 4;
//       VEK_VALUE( EntryIndex, counterAddr, localCoreId ); // every field, in their order
//    };
//    VEK_ID( VlanId, U16, 1, 4094, "VlanId::value < 1 or > 4094 not allowed" );
//    VEK_ENUM( State, unknown_ = 0, enabled_ = 1 );
//
// What users rely on:
//  - A VEK_VALUE stays an aggregate. It has ==, and as far as its fields allow <=>, hash(), std::hash, << and
//    parse( text ).
//  - Text is "Value('Ns::EntryIndex', ** {'counterAddr': 1, 'localCoreId': 4})"; a single field prints alone.
//    Numbers are decimal, U8 too, arrays "[1, 2]", truth values True or False, references addresses.
//  - parse() takes what << writes, else it raises ParseError with the field's name. Text fields read back unless
//    they hold ", '" or odd brackets.
//  - All of it may be used during static initialisation.

#include "vek/Exceptions.h"
#include "vek/Types.h"

#include <charconv>
#include <compare>
#include <concepts>
#include <functional>
#include <initializer_list>
#include <ostream>
#include <sstream>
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

template<class... Pieces>
String joined( Pieces const &... pieces ) {
   std::ostringstream out;
   ( print( out, pieces ), ... );
   return std::move( out ).str();
}

template<class T>
String text( T const & value ) {
   return joined( value );
}

String hex( U64 number ); // lower case, no leading zeros, no 0x

String lowerCase( String text, std::size_t n ); // its first n characters; the rest stays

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

String enumeratorText( std::string_view declared, U32 number ); // the number itself where it has no name
U32 enumeratorFromText( std::string_view declared, String const & name );
U32 enumeratorFromNumber( std::string_view declared, U32 number );

template<class T>
T fromNumber( U32 number ) {
   return static_cast<T>( enumeratorFromNumber( vekEnumerators( T() ), number ) );
}

// Declares `enum T : U32` in a namespace or a class, with stringValue(), <<, Vek::fromText<T>( name ) and
// Vek::fromNumber<T>( number ); the last two raise ParseError for what is no enumerator. The struct around it
// makes argument-dependent look-up find the functions in either place.
#define VEK_ENUM( T, ... )                                                                                           \
   struct T##Enum {                                                                                                  \
      enum T : U32 { __VA_ARGS__ };                                                                                  \
      static_assert( Vek::areEnumerators( #__VA_ARGS__ ) );                                                          \
      friend constexpr std::string_view vekEnumerators( T ) { return #__VA_ARGS__; }                                 \
      friend Vek::String stringValue( T value ) { return Vek::enumeratorText( vekEnumerators( value ), value ); }    \
      friend std::ostream & operator<<( std::ostream & out, T value ) { return out << stringValue( value ); }        \
   };                                                                                                                \
   using T = T##Enum::T;                                                                                             \
   using enum T##Enum::T

// ---- Parsing ----

ParseError notA( std::string_view expected, String const & text );

std::vector<String> listFromText( String const & text ); // the elements' texts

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

// ---- Records and ids ----

// What VEK_VALUE and VEK_ID declare.
template<class T>
concept Value = std::same_as<typename T::VekValue, T>;

struct FieldText {
   String name;
   String text;
};

// Raises ParseError unless the text has exactly these fields.
std::vector<FieldText> fieldTexts( std::string_view type, std::string_view names, String const & text );

template<class T>
void readField( T & value, FieldText const & field ) {
   try {
      value = fromText<T>( field.text );
   } catch( std::runtime_error const & error ) { // a number out of its range, too
      throw ParseError( field.name + ": " + error.what() );
   }
}

template<Value T>
T parseValue( String const & text ) {
   std::vector<FieldText> const texts = fieldTexts( typeName<T>(), T::vekFieldNames, text );
   auto next = texts.begin();
   T value{};
   value.vekFields( [ & ]( auto &... fields ) { ( readField( fields, *next++ ), ... ); } );
   return value;
}

template<Value T>
void printValue( std::ostream & out, T const & value ) {
   value.vekFields( [ & ]( auto const &... fields ) {
      if constexpr( sizeof...( fields ) == 1 )
         ( print( out, fields ), ... );
      else {
         std::string_view names = T::vekFieldNames;
         char const * separator = "'";
         out << "Value('" << typeName<T>() << "', ** {";
         ( ( out << std::exchange( separator, ", '" ) << nextItem( names ) << "': ", print( out, fields ) ), ... );
         out << "})";
      }
   } );
}

inline U64 mixed( U64 state, U64 number ) {
   state = ( state ^ number ) * 0x9e3779b97f4a7c15;
   return state ^ state >> 32;
}

template<class T>
U64 mixedField( U64 state, T const & field ) {
   if constexpr( std::integral<T> || std::is_enum_v<T> )
      return mixed( state, static_cast<U64>( field ) );
   else if constexpr( std::is_default_constructible_v<std::hash<T>> )
      return mixed( state, std::hash<T>()( field ) );
   else {
      for( auto const & element : field )
         state = mixedField( state, element );
      return state;
   }
}

template<Value T>
U32 hashValue( T const & value, U32 seed ) {
   U64 state = seed;
   value.vekFields( [ & ]( auto const &... fields ) { ( ( state = mixedField( state, fields ) ), ... ); } );
   return static_cast<U32>( state );
}

// The templates among its members wait until somebody needs them, so a field without hash or text does no harm.
#define VEK_VALUE( T, ... )                                                                                          \
   using VekValue = T;                                                                                               \
   static constexpr char const * vekFieldNames = #__VA_ARGS__;                                                       \
   void vekFields( auto && visit ) { visit( __VA_ARGS__ ); }                                                         \
   void vekFields( auto && visit ) const { visit( __VA_ARGS__ ); }                                                   \
   bool operator==( T const & ) const = default;                                                                     \
   auto operator<=>( T const & ) const = default;                                                                    \
   template<class Self = T>                                                                                          \
   U32 hash( U32 seed = 0 ) const {                                                                                  \
      return Vek::hashValue<Self>( *this, seed );                                                                    \
   }                                                                                                                 \
   template<class Self = T>                                                                                          \
   static Self parse( Vek::String const & text ) {                                                                   \
      return Vek::parseValue<Self>( text );                                                                          \
   }                                                                                                                 \
   friend std::ostream & operator<<( std::ostream & out, std::same_as<T> auto const & value ) {                      \
      Vek::printValue( out, value );                                                                                 \
      return out;                                                                                                    \
   }                                                                                                                 \
   static_assert( true )

template<class T>
concept PlainNumber = !Value<T> && requires( T number ) {
   { +number } -> std::integral; // enumerators too, and ids of other families
};

// A bounded number. It converts from and to plain numbers, and so compares like them; ids do not turn into each
// other. Outside its bounds it raises RangeException. A new one is null where there is a null, else the minimum.
// An id with more members derives as VEK_ID does.
template<class T, class Rep>
class BoundedId {
 public:
   using VekValue = T;

   struct Bounds {
      constexpr Bounds( Rep least, Rep most, char const * complaint )
         : min( least ),
           max( most ),
           first( least ),
           text( complaint ) {}

      constexpr Bounds( Rep least, Rep most, Rep none, char const * complaint )
         : min( least ),
           max( most ),
           first( none ),
           hasNull( true ),
           text( complaint ) {}

      Rep min;
      Rep max;
      Rep first;
      bool hasNull = false;
      char const * text;
   };

   constexpr BoundedId() : value_( T::bounds.first ) {}

   template<PlainNumber Number>
   constexpr BoundedId( Number number ) : value_( static_cast<Rep>( number ) ) {
      constexpr Bounds const & bounds = T::bounds;
      bool const allowed = ( value_ >= bounds.min && value_ <= bounds.max ) || value_ == bounds.first;
      if( !allowed || !std::cmp_equal( value_, +number ) )
         throw RangeException( bounds.text );
   }

   constexpr operator Rep() const { return value_; }

   constexpr Rep value() const { return value_; }

   static constexpr T null() requires( T::bounds.hasNull ) { return T(); }

   constexpr bool isNull() const requires( T::bounds.hasNull ) { return value_ == T::bounds.first; }

   U32 hash( U32 seed = 0 ) const { return static_cast<U32>( mixed( seed, static_cast<U64>( value_ ) ) ); }

   static T parse( String const & text ) { return fromText<Rep>( text ); }

   friend std::ostream & operator<<( std::ostream & out, BoundedId const & id ) { return out << +id.value_; }

 private:
   Rep value_;
};

#define VEK_ID( T, Rep, ... )                                                                                        \
   struct T : Vek::BoundedId<T, Rep> {                                                                               \
      using BoundedId::BoundedId;                                                                                    \
      static constexpr Bounds bounds{ __VA_ARGS__ };                                                                 \
   }

} // namespace Vek

template<Vek::Value T>
struct std::hash<T> {
   std::size_t operator()( T const & value ) const { return value.hash(); }
};

VEK_ID( U8OrNull, U16, 0, 255, 256, "U8OrNull::value < U8OrNull::min or > U8OrNull::null not allowed" );
