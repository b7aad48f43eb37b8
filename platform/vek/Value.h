#pragma once
// Plain data, with all that its users need of it from one line each:
//
//    struct EntryIndex {
//       U32 counterAddr = 0;
//       U16 localCoreId = 4;
//       VEK_VALUE( EntryIndex, counterAddr, localCoreId ); // every field, in their order
//    };
//    VEK_ID( VlanId, U16, 1, 4094, "VlanId::value < 1 or > 4094 not allowed" );
//
// What users rely on:
//  - A VEK_VALUE stays an aggregate. It has ==, and as far as its fields allow <=>, hash(), std::hash, << and
//    parse( text ).
//  - Text is "Value('Ns::EntryIndex', ** {'counterAddr': 1, 'localCoreId': 4})"; a single field prints alone.
//  - parse() takes what << writes, else it raises ParseError with the field's name. Text fields read back unless
//    they hold ", '" or odd brackets.
//  - All of it may be used during static initialisation.

#include "vek/Text.h"

#include <compare>
#include <functional>

namespace Vek {

// What VEK_VALUE and VEK_ID declare.
template<class T>
concept Value = std::same_as<typename T::VekValue, T>;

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

// Numbers in a row hash to numbers in a row, so that hash maps of ports, chips and counters know no collisions.
inline U64 hashOn( U64 state, U64 number ) { return state * 0x9e3779b97f4a7c15 + number; }

template<class T>
U64 hashField( U64 state, T const & field ) {
   if constexpr( std::integral<T> || std::is_enum_v<T> )
      return hashOn( state, static_cast<U64>( field ) );
   else if constexpr( std::is_default_constructible_v<std::hash<T>> )
      return hashOn( state, std::hash<T>()( field ) );
   else {
      for( auto const & element : field )
         state = hashField( state, element );
      return state;
   }
}

template<Value T>
U32 hashValue( T const & value, U32 seed ) {
   U64 state = seed;
   value.vekFields( [ & ]( auto const &... fields ) { ( ( state = hashField( state, fields ) ), ... ); } );
   return static_cast<U32>( state ^ state >> 32 );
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

   template<class Self = T>
   static constexpr Self null() requires( Self::bounds.hasNull ) {
      return Self();
   }

   template<class Self = T>
   constexpr bool isNull() const requires( Self::bounds.hasNull ) {
      return value_ == Self::bounds.first;
   }

   U32 hash( U32 seed = 0 ) const { return static_cast<U32>( hashOn( seed, static_cast<U64>( value_ ) ) ); }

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
