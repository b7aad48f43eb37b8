/*
 * Turns addresses into text and back with the C library, and hashes them. IpGenAddr holds its
 * bytes in network order and IpAddr a number in host order, so the ways between them go through
 * ntohl and htonl.
 */
#include "nelto/Address.h"

#include "vek/Exceptions.h"

#include <arpa/inet.h>
#include <cstring>
#include <string_view>

namespace Nelto {

namespace {

Vek::String textOf( int family, void const * bytes ) {
   char text[ INET6_ADDRSTRLEN ];
   return inet_ntop( family, bytes, text, sizeof text );
}

} // namespace

// Takes in the bytes behind an IPv4 address too, so leftovers there change the hash; trim() clears
// them.
U32 IpGenAddr::hash( U32 seed ) const {
   std::string_view const all( reinterpret_cast<char const *>( this ), sizeof *this );
   return static_cast<U32>( std::hash<std::string_view>()( all ) ) ^ seed;
}

IpAddr IpGenAddr::v4Addr() const {
   U32 word;
   std::memcpy( &word, &bytes[ af == ipv6 ? 12 : 0 ], sizeof word );
   return { ntohl( word ) };
}

IpAddr IpAddr::parse( Vek::String const & text ) {
   IpGenAddr const address = IpGenAddr::parse( text );
   // Empty text is refused here too, as it comes back with family 0.
   if( address.af != IpGenAddr::ipv4 )
      throw Vek::ParseError( text );
   return address.v4Addr();
}

IpGenAddr IpGenAddr::parse( Vek::String const & text ) {
   IpGenAddr address;
   if( inet_pton( AF_INET, text.c_str(), address.bytes.data() ) == 1 )
      address.af = ipv4;
   else if( inet_pton( AF_INET6, text.c_str(), address.bytes.data() ) == 1 )
      address.af = ipv6;
   else if( !text.empty() )
      throw Vek::ParseError( text );
   return address;
}

std::ostream & operator<<( std::ostream & out, IpAddr const & address ) {
   U32 const word = htonl( address.value );
   return out << textOf( AF_INET, &word );
}

std::ostream & operator<<( std::ostream & out, IpGenAddr const & address ) {
   // Family 0 prints as nothing, and parse() turns empty text back into it.
   if( address.af != IpGenAddr::ipv4 && address.af != IpGenAddr::ipv6 )
      return out;
   return out << textOf( address.af == IpGenAddr::ipv4 ? AF_INET : AF_INET6, address.bytes.data() );
}

} // namespace Nelto
