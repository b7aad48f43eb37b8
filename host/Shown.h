/*
 * Gives keys their names and turns counts into rows of numbers, for the readers of single tables
 * to build on. A row comes from sinceClear(), can be put beside others by add(), and is dropped by
 * leaveOutZeros() if it is still all zeros once complete.
 */
#pragma once
// How published counts become what people are shown.

#include "host/Readers.h"
#include "plinx/Catalogue.h"

#include <arpa/inet.h>

inline std::string nameOf( Catalogue::Intf const & its ) { return std::string( its.view() ); }

inline std::string nameOf( std::uint16_t vlan ) { return std::to_string( vlan ); }

inline std::string nameOf( Catalogue::Address const & its ) {
   char text[ INET6_ADDRSTRLEN ];
   return inet_ntop( its.family == 1 ? AF_INET : AF_INET6, its.bytes.data(), text, sizeof text );
}

inline std::string nameOf( Catalogue::Policy const & its ) { return nameOf( its.endpoint ); }

inline std::string nameOf( Catalogue::Labels const & its ) { // outermost label
   return its.size ? "label " + std::to_string( its.label[ 0 ] ) : "no route";
}

// What has been counted since the last clear, of counts that are all numbers.
template<class Counts>
Numbers sinceClear( Counts const & total, Counts const & snapshot ) {
   // Counts must be trivially copyable and exactly a whole number of 8-byte units, or bit_cast
   // doesn't compile. Columns follow the order of its fields.
   constexpr std::size_t size = sizeof( Counts ) / sizeof( std::uint64_t );
   auto const now = std::bit_cast<std::array<std::uint64_t, size>>( total );
   auto const then = std::bit_cast<std::array<std::uint64_t, size>>( snapshot );
   Numbers numbers;
   // Unsigned subtraction holds when a counter wraps: 3 now and 2^64 - 2 then gives 5.
   for( std::size_t i = 0; i != size; ++i )
      numbers.push_back( now[ i ] - then[ i ] );
   return numbers;
}

inline void add( Numbers & row, std::size_t column, Numbers const & numbers ) { // as many columns as it takes
   // A row only grows: two numbers at column 4 of an empty row make six columns, the first four
   // zero.
   row.resize( std::max( row.size(), column + numbers.size() ) );
   for( std::size_t i = 0; i != numbers.size(); ++i )
      row[ column + i ] += numbers[ i ];
}

inline void leaveOutZeros( Shown & shown ) {
   // Numbers( n ) is a row of n zeros, so a row without columns goes too.
   std::erase_if( shown, []( auto const & its ) { return its.second == Numbers( its.second.size() ); } );
}
