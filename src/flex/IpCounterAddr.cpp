/*
 * Decodes counter addresses by pure arithmetic, without state. Newer chips keep three neighbouring
 * counters an object, older ones pack object and type into bit fields. Revisions or addresses
 * outside a layout give nullopt, but a decoded object may still need a range check by the caller.
 */
#include "flex/IpCounterAddr.h"

#include "kora/CrpsCounters.h"

namespace Hardware::Kora {

using namespace FlexCounters;

namespace {

constexpr IpCounterType newerTypes[] = { ip1_, ip2_, mpls_ };
constexpr IpCounterType olderTypes[] = { ip1_, mpls_, ip2_ };

constexpr U32 vsiAddresses = 0x3000;

bool isNewer( FapRevMajor major ) { return major >= majorJericho2_ && major <= majorQumran2a_; }

IpCounted three( U32 address ) { return { address / 3, newerTypes[ address % 3 ] }; } // counters an object

} // namespace

std::optional<IpCounted> IpCountersCrpsIndex::counted( FapRevMajor major, U32 address, LocalCoreId core ) {
   if( isNewer( major ) )
      return address < 3 ? IpCounted{ nullFapPortId, three( address ).type }
                         : IpCounted{ address / 3 - 1, three( address ).type };
   if( major < majorArad_ || major > majorQumranAx_ )
      return std::nullopt;
   // Bits 5 to 10 and the core make the port: on core 1, address 0x18a0 is port 5 + 64 = 69, and
   // ip2_ by bit 12. On core 0 bit 11 differs from the core, so it is port 5 and mpls_.
   U32 const port = ( address >> 5 & 0x3f ) | ( core & 1u ) << 6;
   if( ( address >> 11 & 1 ) != core )
      return IpCounted{ port, mpls_ };
   return IpCounted{ port, address >> 12 & 1 ? ip2_ : ip1_ };
}

std::optional<IpCounted> VsiCountersCrpsIndex::counted( FapRevMajor major, U32 address ) {
   if( address >= vsiAddresses )
      return std::nullopt;
   if( isNewer( major ) )
      return three( address );
   if( major < majorJericho_ || major > majorQumranAx_ )
      return std::nullopt;
   // The limit above keeps the type index below 3: 0x1005 is VSI 5, mpls_.
   return IpCounted{ address & 0xfff, olderTypes[ address >> 12 ] };
}

std::optional<IpCounted> EgressVsiCountersCrpsIndex::counted( FapRevMajor major, U32 address ) {
   if( !isNewer( major ) || address >= CrpsCounters::crpsCountersFactory( major )->numEgressVsiCounters() )
      return std::nullopt;
   return three( address );
}

} // namespace Hardware::Kora
