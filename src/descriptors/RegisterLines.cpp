#include "descriptors/RegisterLines.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <set>
#include <string_view>
#include <tuple>

namespace KoraCounters::RegisterLines {

namespace {

using Hardware::Kora::FapRevision;

struct Tag {
   U16 bit;
   FapRevision revision;
};

constexpr Tag tags[] = {
   // in the order in which a row lists them
   { A, FapRevision::fapRevArad() },
   { AP, FapRevision::fapRevAradPlus() },
   { J, FapRevision::fapRevJericho() },
   { JA0, FapRevision::fapRevJerichoA0() },
   { JA1, FapRevision::fapRevJerichoA1() },
   { JB0, FapRevision::fapRevJerichoB0() },
   { JP, FapRevision::fapRevJerichoPlus() },
   { QAX, FapRevision::fapRevQumranAx() },
   { J2, FapRevision::fapRevJericho2() },
   { J2B1, FapRevision::fapRevJericho2B1() },
   { J2C, FapRevision::fapRevJericho2c() },
   { Q2A, FapRevision::fapRevQumran2a() },
   { J2CP, FapRevision::fapRevJericho2cPlus() },
};

bool isDigit( char c ) { return c >= '0' && c <= '9'; }

bool isUpper( char c ) { return c >= 'A' && c <= 'Z'; }

bool isLower( char c ) { return c >= 'a' && c <= 'z'; }

// A text with a range of numbers in it, "PORT[0-15]", or without one.
struct Ranged {
   explicit Ranged( std::string_view text ) : before( text ) {
      size_t const dash = text.find( '-' );
      if( dash == text.npos || dash == 0 || !isDigit( text[dash - 1] ) )
         return;
      size_t begin = dash;
      while( begin > 0 && isDigit( text[begin - 1] ) )
         --begin;
      U32 last = 0;
      std::from_chars( text.data() + begin, text.data() + dash, first );
      size_t const end = std::from_chars( text.data() + dash + 1, text.data() + text.size(), last ).ptr - text.data();
      count = last - first + 1;
      before = text.substr( 0, begin );
      after = text.substr( end );
   }

   bool isRange() const { return count > 0; }

   Vek::String operator[]( U32 element ) const {
      Vek::String text( before );
      if( isRange() )
         text.append( std::to_string( first + element ) ).append( after );
      return text;
   }

   std::string_view before;
   std::string_view after;
   U32 first = 0;
   U32 count = 0;
};

// What # stands for in a register's texts.
struct Elements {
   explicit Elements( Reg const & reg )
      : chip( reg.chip.text ),
        labels( reg.more.elements ? reg.more.elements : "" ),
        words( reg.more.elements && !labels.isRange() ? reg.more.elements : "" ) {}

   U32 count() const {
      if( chip.isRange() )
         return chip.count;
      return labels.isRange() ? labels.count : 1 + std::count( words.begin(), words.end(), ' ' );
   }

   Vek::String label( U32 element ) const {
      if( words.empty() )
         return labels.isRange() ? labels[element] : std::to_string( chip.first + element );
      size_t begin = 0;
      for( ; element > 0 && begin < words.size(); --element )
         begin = std::min( words.find( ' ', begin ), words.size() - 1 ) + 1;
      return Vek::String( words.substr( begin, words.find( ' ', begin ) - begin ) );
   }

   Ranged chip;
   Ranged labels;
   std::string_view words;
};

struct Instance {
   explicit Instance( Vek::String const & instance )
      : name( instance ),
        type( name.substr( 0, name.find_last_not_of( "0123456789" ) + 1 ) ),
        number( name.substr( type.size() ) ) {}

   Vek::String name;   // "cdu0"
   Vek::String type;   // "cdu"
   Vek::String number; // "0"
};

Vek::String capitalised( Vek::String text ) {
   text[0] = std::toupper( text[0] );
   return text;
}

Vek::String upperCase( Vek::String text ) {
   std::transform( text.begin(), text.end(), text.begin(), []( char c ) { return std::toupper( c ); } );
   return text;
}

Vek::String filledIn( std::string_view text, Instance const & instance, Vek::String const & element ) {
   Vek::String result;
   for( char c : text ) {
      if( c == '#' )
         result += element;
      else if( c == '@' )
         result += capitalised( instance.type );
      else if( c == '$' )
         result += instance.number;
      else
         result += c;
   }
   return result;
}

// RX_PLL_0_CNT[1] gives RX_PLL0_CNT[1]: numbers belong to the word before them.
Vek::String numbersJoined( Vek::String const & chip ) {
   Vek::String result;
   for( size_t i = 0; i < chip.size(); ++i ) {
      size_t const end = chip[i] == '_' ? chip.find_first_not_of( "0123456789", i + 1 ) : i + 1;
      bool const isNumber =
         end != i + 1 && ( end == chip.npos || Vek::String( "_[(" ).find( chip[end] ) != chip.npos );
      if( !isNumber || i == 0 )
         result += chip[i];
   }
   return result;
}

// RX_PLL0_CNT[1] gives "Rx Pll0 Cnt[1]".
Vek::String inWords( Vek::String const & chip ) {
   Vek::String result = numbersJoined( chip );
   bool starts = true;
   for( char & c : result ) {
      if( !starts )
         c = std::tolower( c );
      starts = c == '_';
      if( starts )
         c = ' ';
   }
   return result;
}

Vek::String without( Vek::String text, char const * characters ) {
   std::erase_if(
      text, [&]( char c ) { return std::string_view( characters ).find( c ) != std::string_view::npos; } );
   return text;
}

// RX_S2D_CNT gives RxS2DCnt. A name that is one word already stays.
Vek::String fieldNameOf( Vek::String const & chip ) {
   if( std::any_of( chip.begin(), chip.end(), isLower ) )
      return chip;
   Vek::String result;
   char before = '_';
   for( char c : chip ) {
      if( c != '_' )
         result += before == '_' || isDigit( before ) ? c : std::tolower( c );
      before = c;
   }
   return result;
}

// "RxFifoP0NonTdmDrop" gives "Rx Fifo P0 Non-Tdm Drop".
Vek::String nameInWords( Vek::String const & name ) {
   Vek::String result;
   for( size_t i = 0; i < name.size(); ++i ) {
      char const before = i > 0 ? name[i - 1] : 0;
      bool const endsRun = isUpper( before ) && i + 1 < name.size() && isLower( name[i + 1] );
      if( isUpper( name[i] ) && ( isLower( before ) || isDigit( before ) || before == ']' || endsRun ) )
         result += ' ';
      result += name[i];
   }
   if( size_t const non = result.find( "Non Tdm" ); non != result.npos )
      result[non + 3] = '-';
   return result;
}

Vek::String displayOf( Style style, Vek::String const & name, Vek::String const & chip ) {
   if( style == Style::jericho )
      return nameInWords( name );
   Vek::String result = inWords( chip );
   if( style == Style::arad ) {
      for( char const * word : { " Counter", " Cnt", " Ctr" } ) {
         if( result.ends_with( word ) )
            return result.substr( 0, result.rfind( ' ' ) );
      }
   }
   return result;
}

std::vector<CounterFieldDescriptorStruct> fieldsOf(
   Reg const & reg, Instance const & instance, Vek::String const & chip, Vek::String const & element ) {
   std::vector<CounterFieldDescriptorStruct> result;
   for( Field const & field : reg.more.fields ) {
      Ranged const names( field.chip );
      U32 const step = field.more.step ? field.more.step : field.last - field.first + 1;
      for( U32 i = 0; i < std::max( 1u, names.count ); ++i ) {
         Vek::String name = names[i];
         if( name.starts_with( '*' ) )
            name.replace( 0, 1, numbersJoined( chip ) );
         result.push_back( { name, field.first + i * step, field.last + i * step,
            field.name ? filledIn( field.name, instance, element ) : fieldNameOf( name ), field.more.fetch,
            field.more.type } );
      }
   }
   return result;
}

// Where a row stands, and what it is made from.
struct Place {
   U32 instance;
   U32 address;
   U16 revisions;
   U16 element;
   Block const * block;
   Reg const * reg;
   At const * at;

   auto order() const { return std::tuple( instance, address, revisions & -revisions ); }
};

DescriptorStruct rowOf( Style style, Instance const & instance, Place const & place ) {
   Block const & block = *place.block;
   Reg const & reg = *place.reg;
   Elements const elements( reg );
   Vek::String const element = elements.label( place.element );
   Vek::String const chip = elements.chip[place.element];

   char const * const prefix = block.prefix ? block.prefix : style == Style::arad ? "" : "@$";
   Vek::String const name = reg.name ? filledIn( reg.name, instance, element ) : without( inWords( chip ), " []" );

   DescriptorStruct row{};
   row.name = filledIn( prefix, instance, element ) + name;
   row.fetchType = reg.kind & 3;
   row.blockName = instance.name;
   row.regAddr = place.address;
   row.width = place.at->bits ? place.at->bits : reg.bits;
   row.mask = place.at->mask ? place.at->mask : reg.more.mask;
   for( Tag const & tag : tags ) {
      if( place.revisions & tag.bit )
         row.fapRevs.push_back( tag.revision );
   }
   row.displayName =
      reg.more.display ? filledIn( reg.more.display, instance, element ) : displayOf( style, name, chip );
   if( !chip.empty() )
      row.vendorRegisterName = ( block.chipPrefix ? block.chipPrefix : upperCase( instance.type ) + "_" ) + chip;
   row.counterType = reg.kind >> 2;
   row.fields = fieldsOf( reg, instance, chip, element );
   row.instance = reg.more.numbered ? elements.chip.first + place.element : 0xFFFFFFFF;
   row.isExternal = reg.more.external;
   return row;
}

} // namespace

std::vector<DescriptorStruct> expand( Style style, Blocks const & blocks ) {
   std::vector<Instance> instances;
   std::vector<Place> places;
   auto const indexOf = [&]( Vek::String const & name ) -> U32 {
      auto const found =
         std::find_if( instances.begin(), instances.end(), [&]( Instance const & i ) { return i.name == name; } );
      U32 const index = found - instances.begin();
      if( found == instances.end() )
         instances.emplace_back( name );
      return index;
   };

   for( std::span<Block const> const & group : blocks ) {
      for( Block const & block : group ) {
         Ranged const names( block.instances );
         for( U32 n = 0; n < std::max( 1u, names.count ); ++n ) {
            U32 const instance = indexOf( names[n] );
            for( Reg const & reg : block.registers ) {
               U32 const elements = Elements( reg ).count();
               for( At const & at : reg.at ) {
                  U16 const revisions = at.revisions & block.revisions;
                  for( U16 i = 0; revisions && i < elements; ++i )
                     places.push_back(
                        { instance, at.address.value + i * reg.more.step, revisions, i, &block, &reg, &at } );
               }
            }
         }
      }
   }
   std::stable_sort(
      places.begin(), places.end(), []( Place const & a, Place const & b ) { return a.order() < b.order(); } );

   std::vector<DescriptorStruct> rows;
   rows.reserve( places.size() );
   for( Place const & place : places )
      rows.push_back( rowOf( style, instances[place.instance], place ) );
   return rows;
}

Unstated countUnstated( Blocks const & blocks ) {
   Unstated result;
   std::set<Reg const *> seen; // twin blocks share their lines
   for( std::span<Block const> const & group : blocks ) {
      for( Block const & block : group ) {
         for( Reg const & reg : block.registers ) {
            if( !seen.insert( &reg ).second )
               continue;
            result.chipNames += !reg.chip.known;
            result.addresses += std::count_if(
               std::begin( reg.at ), std::end( reg.at ), []( At const & at ) { return !at.address.known; } );
         }
      }
   }
   return result;
}

} // namespace KoraCounters::RegisterLines
