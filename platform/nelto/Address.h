#pragma once
// Addresses and label stacks, as they stand in shared-memory keys.

#include "vek/Value.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace Nelto {

struct IpAddr { // IPv4
   U32 value = 0;

   auto operator<=>( IpAddr const & other ) const = default;

   U32 hash( U32 = 0 ) const { return value; } // tunnel ids are made from it

   static IpAddr parse( Vek::String const & text );
};

struct IpGenAddr {
   static constexpr U32 ipv4 = 1, ipv6 = 2; // other families: no address

   U32 af = 0;                 // keys that go on with a number have no gap
   std::array<U8, 16> bytes{}; // IPv4 in the first four

   auto operator<=>( IpGenAddr const & other ) const = default;

   [[gnu::always_inline]] bool operator==( IpGenAddr const & other ) const { // for each record that counts
      return af == other.af && !std::memcmp( bytes.data(), other.bytes.data(), 16 );
   }

   U32 hash( U32 seed = 0 ) const;

   bool isBroadcast() const { return af == ipv4 && v4Addr().value == 0xffffffff; } // stands for all tunnel ends

   IpAddr v4Addr() const; // of an IPv6 address: its last 32 bits

   void trim() { // to the bytes that count
      if( af == ipv4 )
         std::fill( bytes.begin() + 4, bytes.end(), 0 );
   }

   static IpGenAddr parse( Vek::String const & text );
};

std::ostream & operator<<( std::ostream & out, IpAddr const & address );
std::ostream & operator<<( std::ostream & out, IpGenAddr const & address );

struct BoundedMplsLabelStack {
   U32 labels = 0;              // no gap: any process finds a record by its bytes
   std::array<U32, 12> label{}; // outermost first

   void trim() { // to the labels that count
#pragma GCC unroll 12
      for( U32 i = 0; i != label.size(); ++i )
         if( label[ i ] && i >= labels ) // hardly ever; to write there would hold up who reads the whole stack next
            label[ i ] = 0;
   }

   VEK_VALUE( BoundedMplsLabelStack, labels, label );
};

} // namespace Nelto

template<>
struct std::hash<Nelto::IpAddr> {
   std::size_t operator()( Nelto::IpAddr const & address ) const { return address.hash(); }
};

template<>
struct std::hash<Nelto::IpGenAddr> {
   std::size_t operator()( Nelto::IpGenAddr const & address ) const { return address.hash(); }
};
