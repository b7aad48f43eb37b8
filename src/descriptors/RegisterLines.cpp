/*
 * Turns the compact register lines of a block into full DescriptorStruct rows. expand() walks the
 * blocks and gives every instance its place; addRows() multiplies a block's lines by their
 * addresses and elements, taking ranges apart with spelledOut() and deriving names and displays
 * from the chip's name through the small string helpers. Rows go into a sorted multimap, so the
 * order of the result comes from its keys and not from the order of the input. Working state lives
 * in locals that are passed down, so nothing is kept between calls.
 */
#include "descriptors/RegisterLines.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <string_view>
#include <tuple>

namespace KoraCounters::RegisterLines {

namespace {

using Hardware::Kora::FapRevision;

// revisionsOf() walks this table, so a bit without an entry here would silently drop out of a
// row's revisions. A stands before AP here, while rows at one address sort by bit value, where AP
// is the lowest.
constexpr struct {
   U16 bit;
   FapRevision revision;
} tags[] = {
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

constexpr std::string_view digits = "0123456789";

bool isDigit( char c ) { return c >= '0' && c <= '9'; }

bool isUpper( char c ) { return c >= 'A' && c <= 'Z'; }

bool isLower( char c ) { return c >= 'a' && c <= 'z'; }

char upper( char c ) { return isLower( c ) ? c - 'a' + 'A' : c; }

char lower( char c ) { return isUpper( c ) ? c - 'A' + 'a' : c; }

// "4-7" of "MLF[4-7]", nothing of "MLF".
std::string_view rangeIn( std::string_view text ) {
   size_t const dash = text.find( '-' );
   if( dash == text.npos )
      return {};
   // If digits begin the text, find_last_not_of gives npos and adding 1 wraps to 0, so "0-15"
   // comes back whole. In "MLF[4-7]" the bracket at 3 makes begin 4, and three characters are
   // taken.
   size_t const begin = text.find_last_not_of( digits, dash - 1 ) + 1;
   return text.substr( begin, text.find_first_not_of( digits, dash + 1 ) - begin );
}

// What a text of words stands for, each of which may hold a range: "P0 P[2-3]" gives P0, P[2] and P[3].
std::vector<Vek::String> spelledOut( std::string_view text ) {
   std::vector<Vek::String> result;
   // The bound includes text.size(), so an empty text still gives one empty string. addRows()
   // needs that: a register without a range has one nameless element and so gets its one row.
   for( size_t begin = 0; begin <= text.size(); ) {
      std::string_view const word = text.substr( begin, text.find( ' ', begin ) - begin );
      std::string_view const range = rangeIn( word );
      if( range.empty() ) {
         result.emplace_back( word );
      } else {
         U32 first = 0;
         U32 last = 0;
         // from_chars stops at the dash and returns its place, so the second number begins one
         // character on. Both ends count: cdu0-3 gives four names.
         char const * const dash = std::from_chars( range.begin(), range.end(), first ).ptr;
         std::from_chars( dash + 1, range.end(), last );
         for( U32 i = first; i <= last; ++i )
            result.emplace_back( word.begin(), range.begin() )
               .append( std::to_string( i ) )
               .append( range.end(), word.end() );
      }
      begin += word.size() + 1;
   }
   return result;
}

// RX_PLL_0_CNT[1] gives RX_PLL0_CNT[1]: numbers belong to the word before them.
Vek::String numbersJoined( std::string_view chip ) {
   Vek::String result;
   for( size_t i = 0; i < chip.size(); ++i ) {
      // An underscore goes if digits follow it and no capital comes right after them. The one in
      // PLL_0_CNT goes, while the one in RX_10G stays, because there the digits begin a word of
      // their own. If no digit follows, end is i + 1 and the underscore stays too.
      size_t const end = chip[ i ] == '_' ? std::min( chip.find_first_not_of( digits, i + 1 ), chip.size() ) : i + 1;
      bool const isNumber = end > i + 1 && ( end == chip.size() || !isUpper( chip[ end ] ) );
      if( !isNumber )
         result += chip[ i ];
   }
   return result;
}

// RX_PLL_0_CNT[1] gives "Rx Pll0 Cnt[1]".
Vek::String inWords( std::string_view chip ) {
   Vek::String result = numbersJoined( chip );
   char before = ' ';
   for( char & c : result ) {
      if( c == '_' )
         c = ' ';
      else if( before != ' ' )
         c = lower( c );
      // Holds the character as rewritten, so the blank made from an underscore keeps the next
      // letter from being lowered.
      before = c;
   }
   return result;
}

// "Rx Pll0 Cnt[1]" gives RxPll0Cnt1.
Vek::String inOneWord( Vek::String words ) {
   std::erase_if( words, []( char c ) { return c == ' ' || c == '[' || c == ']'; } );
   return words;
}

// "RxFifoP0NonTdmDrop" gives "Rx Fifo P0 Non-Tdm Drop".
Vek::String nameInWords( std::string_view name ) {
   Vek::String result;
   for( size_t i = 0; i < name.size(); ++i ) {
      char const before = i > 0 ? name[ i - 1 ] : 0;
      // The last capital of a run belongs to the next word if a small letter follows: RxTDMDrop
      // gives "Rx TDM Drop".
      bool const endsRun = isUpper( before ) && i + 1 < name.size() && isLower( name[ i + 1 ] );
      if( isUpper( name[ i ] ) && ( isLower( before ) || isDigit( before ) || before == ']' || endsRun ) )
         result += ' ';
      result += name[ i ];
   }
   if( size_t const non = result.find( "Non Tdm" ); non != result.npos )
      result[ non + 3 ] = '-';
   return result;
}

Vek::String withoutCounter( Vek::String const & words ) {
   // The blank is part of the match, so a display that is nothing but "Cnt" stays. At most one
   // word is taken off.
   for( std::string_view const word : { " Counter", " Cnt", " Ctr" } )
      if( words.ends_with( word ) )
         return words.substr( 0, words.size() - word.size() );
   return words;
}

// RX_S2D_CNT gives RxS2DCnt. A name that is one word already stays.
Vek::String fieldNameOf( Vek::String const & chip ) {
   if( std::any_of( chip.begin(), chip.end(), isLower ) )
      return chip;
   Vek::String result;
   char before = '_';
   for( char c : chip ) {
      // A letter after a digit keeps its capital, hence the D of S2D, which inWords() would lower.
      if( c != '_' )
         result += before == '_' || isDigit( before ) ? c : lower( c );
      before = c;
   }
   return result;
}

std::vector<CounterFieldDescriptorStruct> fieldsOf(
   Reg const & reg, Vek::String const & chip, auto const & filledIn ) {
   std::vector<CounterFieldDescriptorStruct> result;
   for( Field const & field : reg.more.fields ) {
      // Moves each repeat of a field: bits 0 to 7 over [0-3] give 0-7, 8-15, 16-23 and 24-31; a
      // step of 16 makes them start at 0, 16, 32 and 48.
      U32 shift = 0;
      for( Vek::String name : spelledOut( field.chip ) ) {
         // Has to come before fieldNameOf(), which derives the field's name from the text put in
         // here.
         if( name.starts_with( '*' ) )
            name.replace( 0, 1, numbersJoined( chip ) );
         result.push_back( { name, field.first + shift, field.last + shift,
            field.name ? filledIn( field.name ) : fieldNameOf( name ), field.more.fetch, field.more.type } );
         shift += field.more.step ? field.more.step : field.last - field.first + 1;
      }
   }
   return result;
}

std::vector<FapRevision> revisionsOf( U16 bits ) {
   std::vector<FapRevision> result;
   for( auto const & tag : tags )
      if( bits & tag.bit )
         result.push_back( tag.revision );
   return result;
}

// Rows by place of their block, address and first revision.
using Rows = std::multimap<std::tuple<size_t, U32, U16>, DescriptorStruct>;

void addRows( Rows & rows, size_t place, Style style, Block const & block, Vek::String const & blockName ) {
   // cdu0 splits into cdu and 0. Without digits at its end the number is empty, and $ leaves
   // nothing in the names.
   Vek::String const type = blockName.substr( 0, blockName.find_last_not_of( digits ) + 1 );
   Vek::String const number = blockName.substr( type.size() );
   Vek::String typeCapitals = type;
   std::transform( type.begin(), type.end(), typeCapitals.begin(), upper );
   char const * const prefix = block.prefix ? block.prefix : style == Style::arad ? "" : "@$";
   Vek::String const chipPrefix = block.chipPrefix ? block.chipPrefix : typeCapitals + '_';

   for( Reg const & reg : block.registers ) {
      std::vector<Vek::String> const chips = spelledOut( reg.chip.text );
      std::vector<Vek::String> const elements =
         spelledOut( reg.more.elements ? reg.more.elements : rangeIn( reg.chip.text ) );
      for( At const & at : reg.at ) {
         // Unused places of a Reg have no revisions, so this is 0 for them just as for revisions
         // outside the block, and the loop makes no row.
         U16 const revisions = at.revisions & block.revisions;
         for( size_t i = 0; revisions && i < std::max( chips.size(), elements.size() ); ++i ) {
            // The shorter list repeats its last entry: one chip name with the elements "P0 P1"
            // gives two rows of that name.
            Vek::String const & chip = chips[ std::min( i, chips.size() - 1 ) ];
            Vek::String const & element = elements[ std::min( i, elements.size() - 1 ) ];
            auto const filledIn = [ & ]( std::string_view text ) {
               Vek::String result;
               for( char c : text ) {
                  if( c == '#' )
                     result += element;
                  else if( c == '@' )
                     result.append( typeCapitals, 0, 1 ).append( type, 1 );
                  else if( c == '$' )
                     result += number;
                  else
                     result += c;
               }
               return result;
            };
            Vek::String const words = inWords( chip );
            Vek::String const name = reg.name ? filledIn( reg.name ) : inOneWord( words );

            DescriptorStruct row{};
            row.name = filledIn( prefix ) + name;
            // Kind packs two values: dropPeak, 6, gives fetch type 2 here and counter type 1
            // below.
            row.fetchType = reg.kind & 3;
            row.blockName = blockName;
            // With a step of 1, element 3 of an array at 0x3a8 lies at 0x3ab.
            row.regAddr = at.address.value + i * reg.more.step;
            row.width = at.bits ? at.bits : reg.bits;
            row.mask = at.mask ? at.mask : reg.more.mask;
            row.fapRevs = revisionsOf( revisions );
            row.displayName = block.displayPrefix
               + ( reg.more.display            ? filledIn( reg.more.display )
                     : style == Style::arad    ? withoutCounter( words )
                     : style == Style::jericho ? nameInWords( name )
                                               : words );
            row.vendorRegisterName = chip.empty() ? "" : chipPrefix + chip;
            row.counterType = reg.kind >> 2;
            row.fields = fieldsOf( reg, chip, filledIn );
            row.instance = reg.more.numbered ? i : 0xFFFFFFFF;
            row.isExternal = reg.more.external;
            row.isUnstated = !at.address.known;
            // revisions & -revisions leaves the lowest bit: J2 | J2C, 0x500, sorts as 0x100. Rows
            // with equal keys keep the order in which they were added.
            rows.emplace( std::tuple( place, row.regAddr, revisions & -revisions ), std::move( row ) );
         }
      }
   }
}

} // namespace

std::vector<DescriptorStruct> expand( Style style, Blocks const & blocks ) {
   std::map<Vek::String, size_t> places;
   Rows rows;
   for( std::span<Block const> const & group : blocks )
      for( Block const & block : group )
         for( Vek::String const & name : spelledOut( block.instances ) )
            addRows( rows, places.try_emplace( name, places.size() ).first->second, style, block, name );

   std::vector<DescriptorStruct> list;
   list.reserve( rows.size() );
   for( auto & [ place, row ] : rows )
      list.push_back( std::move( row ) );
   return list;
}

} // namespace KoraCounters::RegisterLines
