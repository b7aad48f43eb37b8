/*
 * Checks value types built by macros: bounded numbers, named enums and structs that get
 * comparison, hashing, text and parsing from one list of fields. The sample types come first and
 * cover single, nested, templated and very wide structs, as well as fields that lack some
 * operations. The tests then turn values into text and back, feed in malformed text, and try the
 * limits of each kind. Formatting and type names, on which the text form rests, are checked at the
 * end.
 */
#include "vek/Value.h"

#include "vek/Entity.h"

#include <gtest/gtest.h>

#include <array>
#include <limits>
#include <map>
#include <unordered_map>

namespace TestValues {

// The numbers are the least, greatest and null value. Null may lie outside the range, as 2048 does
// here, and is still accepted; it is also the default.
VEK_ID( Fap, U16, 0, 2047, 2048, "Fap::value < Fap::min or > Fap::null not allowed" );
// Without a null value the default is the least one, here 1.
VEK_ID( Vlan, U16, 1, 4094, "Vlan::value < 1 or > 4094 not allowed" );
VEK_ID( Port, S16, 0, 127, -1, "Port::value < Port::min or > Port::max not allowed" );
VEK_ID( Tunnel, U64, 0, ~0ull, "" );
// A trailing underscore belongs to the C++ name only: majorFirst_ has the text "majorFirst".
VEK_ENUM( Major, majorUnknown_ = 0, majorFirst_ = 1, majorSecond = 12 );

struct Machine {
   VEK_MEMBER_ENUM( State, idle_ = 0, busy_ = 1 );
};

struct Key {
   Fap fap;
   U8 offset = 255;
   Major major = majorUnknown_;

   // The order of this list is the order of the fields in the text and in comparisons, and parsing
   // accepts no other.
   VEK_VALUE( Key, fap, offset, major );
};

// With a single field the text is that field's alone, such as 7, without the type name or braces.
struct Single {
   Fap fap;

   VEK_VALUE( Single, fap );
};

struct Record {
   Key key{};
   std::array<U32, 3> slots{};
   bool on = false;
   F64 rate = 0;
   Vek::String name{};
   Single single{};
   std::array<Key, 2> keys{};

   VEK_VALUE( Record, key, slots, on, rate, name, single, keys );
};

struct Opaque {}; // neither order, nor hash, nor text

struct Loose {
   Vek::Ptr<Vek::Entity> entity;
   std::map<int, Opaque> opaque;

   // Two values with the same entity are equal whatever opaque holds, since Opaque cannot be
   // compared.
   bool operator==( Loose const & other ) const { return entity == other.entity; }
};

struct Reference {
   Vek::Ptr<Vek::Entity> entity;
   U64 count = 0;

   VEK_VALUE( Reference, entity, count );
};

// Shows that VEK_VALUE asks its fields for order, hash and text only where these are used;
// equality alone is needed here.
struct HoldsLoose {
   Loose loose;
   U32 n = 0;

   VEK_VALUE( HoldsLoose, loose, n );
};

template<class K>
struct Entry {
   K key;
   U64 packets = 0;

   VEK_VALUE( Entry, key, packets );
};

struct Wide {
   U32 a = 0, b = 1, c = 2, d = 3, e = 4, f = 5, g = 6, h = 7, i = 8, j = 9, k = 10, l = 11, m = 12, n = 13, o = 14,
       p = 15, q = 16, r = 17, s = 18, t = 19, u = 20, v = 21, w = 22, x = 23, y = 24, z = 25;

   VEK_VALUE( Wide, a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t, u, v, w, x, y, z );
};

// Made before main(), with nothing to rely on.
Vek::String const early = Vek::text( Key{ .fap = 3, .major = majorFirst_ } );

TEST( Value, TextIsTheSystemsOwnForm ) {
   EXPECT_EQ( early, "Value('TestValues::Key', ** {'fap': 3, 'offset': 255, 'major': majorFirst})" );
   EXPECT_EQ( Vek::text( Single{ 7 } ), "7" );
   EXPECT_EQ( Vek::text( Entry<Single>{ { 7 }, 1 } ),
      "Value('TestValues::Entry<TestValues::Single>', ** {'key': 7, 'packets': 1})" );
   Vek::String const text = Vek::text( Record{ .slots = { 1, 2, 3 }, .on = true, .rate = 0.1, .name = "Ethernet1" } );
   EXPECT_NE(
      text.find( "'slots': [1, 2, 3], 'on': True, 'rate': 0.1, 'name': Ethernet1, 'single': 2048" ), text.npos )
      << text;

   auto const entity = Vek::make<Vek::Entity>();
   std::ostringstream address;
   // The address differs from run to run, so the expected text is taken from the pointer's own
   // output.
   address << entity;
   EXPECT_EQ( Vek::text( Reference{ entity, 2 } ),
      "Value('TestValues::Reference', ** {'entity': " + address.str() + ", 'count': 2})" );
}

TEST( Value, ReadsBackItsText ) {
   Record const record{ .key = { .fap = 12, .offset = 0, .major = majorSecond },
      .slots = { 1, 0xffffffff, 0 },
      .on = true,
      .rate = 1.0 / 3,
      .name = "Ethernet3/1.7",
      .single = { 2047 },
      .keys = { Key{ .fap = 1 }, Key{ .fap = 2 } } };
   EXPECT_EQ( Record::parse( Vek::text( record ) ), record );
   EXPECT_EQ( Record::parse( Vek::text( Record{} ) ), Record{} );
   EXPECT_EQ( Single::parse( "5" ), Single{ 5 } );
   // Only the first and last of the 26 fields differ from their defaults, so a list cut short at
   // either end would show.
   EXPECT_EQ( Wide::parse( Vek::text( Wide{ .a = 99, .z = 98 } ) ), ( Wide{ .a = 99, .z = 98 } ) );
   EXPECT_EQ(
      Vek::fromText<F64>( Vek::text( std::numeric_limits<F64>::infinity() ) ), std::numeric_limits<F64>::infinity() );
}

// A wrong shape, such as a missing, swapped or extra field or a trailing blank, is reported under
// the type's name. A bad value is reported under its field: 2049 is one past the null of Fap, 256
// does not fit a U8, and 2x leaves a character unread.
TEST( Value, RefusesOtherTextAndNamesTheField ) {
   struct {
      char const * text;
      char const * said;
   } const cases[] = {
      { "", "Key" },
      { "Value('TestValues::Key', ** {'fap': 1, 'offset': 2})", "Key" },
      { "Value('TestValues::Key', ** {'offset': 2, 'fap': 1, 'major': majorFirst})", "Key" },
      { "Value('TestValues::Key', ** {'fap': 1, 'offset': 2, 'major': majorFirst, 'more': 1})", "Key" },
      { "Value('TestValues::Key', ** {'fap': 1, 'offset': 2, 'major': majorFirst}) ", "Key" },
      { "Value('TestValues::Key', ** {'fap': 2049, 'offset': 2, 'major': majorFirst})", "fap: Fap::value" },
      { "Value('TestValues::Key', ** {'fap': 1, 'offset': 256, 'major': majorFirst})", "offset: " },
      { "Value('TestValues::Key', ** {'fap': 1, 'offset': 2x, 'major': majorFirst})", "offset: " },
      { "Value('TestValues::Key', ** {'fap': 1, 'offset': 2, 'major': majorFirst_})", "major: " },
   };
   for( auto const & [ text, said ] : cases )
      try {
         Key::parse( text );
         ADD_FAILURE() << text;
      } catch( Vek::ParseError const & error ) {
         EXPECT_NE( Vek::String( error.what() ).find( said ), Vek::String::npos ) << error.what();
      }
   EXPECT_THROW( Single::parse( "3000" ), Vek::ParseError );
   // The list must hold exactly as many elements as the array, in brackets and without a trailing
   // comma.
   for( char const * const list : { "[1, 2]", "[1, 2, 3, 4]", "[1, 2, ]", "1, 2, 3", "[]" } )
      EXPECT_THROW( ( Vek::fromText<std::array<U32, 3>>( list ) ), Vek::ParseError ) << list;
}

TEST( Value, ComparesFieldByField ) {
   EXPECT_EQ( ( Key{ .fap = 1 } ), ( Key{ .fap = 1 } ) );
   EXPECT_NE( ( Key{ .fap = 1 } ), ( Key{ .fap = 1, .offset = 1 } ) );
   // The first field that differs decides: 1 is less than 2, so the offsets 200 and 1 are not
   // looked at.
   EXPECT_LT( ( Key{ .fap = 1, .offset = 200 } ), ( Key{ .fap = 2, .offset = 1 } ) );
   EXPECT_LT( ( Key{ .fap = 1, .offset = 1 } ), ( Key{ .fap = 1, .offset = 2 } ) );
   EXPECT_TRUE( HoldsLoose{} == HoldsLoose{} ); // its fields have no order, hash or text
}

TEST( Value, HashesTellKeysApart ) {
   std::unordered_map<Key, U32> keys;
   std::map<U32, U32> hashes;
   for( U32 fap = 0; fap < 64; ++fap )
      for( U32 offset = 0; offset < 256; ++offset ) {
         Key const key{ .fap = fap, .offset = static_cast<U8>( offset ) };
         keys[ key ] = fap + offset;
         // Counts keys by hash, so the size of the map is the number of different hashes. Of 16384
         // keys, at most 9 may be lost to collisions.
         ++hashes[ key.hash() ];
      }
   EXPECT_EQ( keys.size(), 64u * 256 );
   EXPECT_EQ( ( keys[ { .fap = 5, .offset = 6 } ] ), 11u );
   EXPECT_GT( hashes.size(), 64u * 256 - 10 );
   EXPECT_NE( Key{}.hash( 1 ), Key{}.hash( 2 ) );
   // 0.0 and -0.0 compare equal but differ in their bits, so hashing the raw bits would break
   // lookups.
   EXPECT_EQ( Record{ .rate = 0.0 }.hash(), Record{ .rate = -0.0 }.hash() ); // equal values
}

TEST( Id, KeepsItsBounds ) {
   EXPECT_EQ( Fap(), 2048 );
   EXPECT_TRUE( Fap().isNull() );
   EXPECT_EQ( Fap::null(), Fap( 2048 ) );
   EXPECT_EQ( Vlan(), 1 );
   EXPECT_EQ( Port( -1 ), Port::null() );
   EXPECT_EQ( Tunnel( ~0ull ).value(), ~0ull );
   EXPECT_EQ( Fap( majorSecond ), 12 );
   constexpr Fap constant = 5;
   static_assert( constant == 5 && constant < Fap( 6 ) );

   EXPECT_THROW( Fap( 2049 ), Vek::RangeException );
   EXPECT_THROW( Fap( 0x10001 ), Vek::RangeException ); // 1 in 16 bits
   EXPECT_THROW( Fap( -1 ), Vek::RangeException );
   EXPECT_THROW( Port( -2 ), Vek::RangeException );
   // Cut to 16 signed bits this would be -1, the null of Port, so the check must come before the
   // conversion.
   EXPECT_THROW( Port( 0xffff ), Vek::RangeException );
   // As a U64, -1 would be the greatest allowed value; it is refused for its sign.
   EXPECT_THROW( Tunnel( -1 ), Vek::RangeException );
   try {
      Vlan const vlan = 0;
      ADD_FAILURE() << vlan;
   } catch( Vek::RangeException const & error ) {
      EXPECT_STREQ( error.what(), "Vlan::value < 1 or > 4094 not allowed" );
   }
}

TEST( Enum, NamesAndNumbers ) {
   EXPECT_EQ( stringValue( majorFirst_ ), "majorFirst" );
   EXPECT_EQ( stringValue( Major::majorSecond ), "majorSecond" );
   EXPECT_EQ( Vek::text( static_cast<Major>( 5 ) ), "5" ); // without a name
   EXPECT_EQ( Vek::text( Machine::busy_ ), "busy" );       // declared in a class
   EXPECT_EQ( Vek::fromText<Major>( "majorSecond" ), majorSecond );
   // A common beginning of several names is not a name.
   EXPECT_THROW( Vek::fromText<Major>( "major" ), Vek::ParseError );
}

TEST( Text, Formats ) {
   EXPECT_EQ( Vek::format( "%s-fap%02d-%s", "queue", Fap( 7 ), Vek::String( "current" ) ), "queue-fap07-current" );
   // Arguments are converted to suit the format: the integer 2 prints as 2.00, and a U8 as a
   // number.
   EXPECT_EQ( Vek::format( "%llu %u %d %f %.2f", ~0ull, U8( 200 ), -5, 1.5, 2 ),
      "18446744073709551615 200 -5 1.500000 2.00" );
   EXPECT_EQ( Vek::format( "%s %d %08x", majorFirst_, majorFirst_, 0xabcu ), "majorFirst 1 00000abc" );
   // Long arguments are not cut off.
   EXPECT_EQ( Vek::format( "100%% of %s", Vek::String( 2000, 'x' ) ), "100% of " + Vek::String( 2000, 'x' ) );
   // A conversion without an argument stays in the text as written, and so does a lone percent
   // sign at the end.
   EXPECT_EQ( Vek::format( "%s and %s, 5%", 1 ), "1 and %s, 5%" );
   EXPECT_EQ( Vek::hex( 0xAB00 ), "ab00" );
   EXPECT_EQ( Vek::hex( 0 ), "0" );
}

TEST( TypeName, IsQualified ) {
   EXPECT_EQ( Vek::typeName<Key>(), "TestValues::Key" );
   EXPECT_EQ( Vek::typeName<Vek::Entity>(), "Vek::Entity" );
   // Aliases are resolved, so U8 appears as unsigned char.
   EXPECT_EQ( Vek::typeName<Entry<U8>>(), "TestValues::Entry<unsigned char>" );
}

} // namespace TestValues
