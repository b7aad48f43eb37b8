#pragma once
// What the chips' addresses of IP counters stand for, by major revision: a port or a VSI, and the kind of packets. Where
// a chip has no such layout, or an address lies outside it, there is none.

#include "flexcounters/FeatureId.h"
#include "kora/CrpsCounters.h"

#include <optional>

namespace Hardware::Kora {

using FlexCounters::IpCounterType;

struct IpCounted {
   U32 object; // the FAP port or VSI, which need not exist
   IpCounterType type;

   bool operator==( IpCounted const & ) const = default;
};

class IpCounterAddr { // what the layouts share; all in here, since every record passes through it
 protected:
   static bool isNewer( FapRevMajor major ) { return major >= majorJericho2_ && major < numMajors; }

   static IpCounted three( U32 address ) { // counters an object
      constexpr IpCounterType types[] = { FlexCounters::ip1_, FlexCounters::ip2_, FlexCounters::mpls_ };
      return { address / 3, types[ address % 3 ] };
   }
};

struct IpCountersCrpsIndex : IpCounterAddr { // ports, on packets that come
   static constexpr U32 nullFapPortId = 256;

   static std::optional<IpCounted> counted( FapRevMajor major, U32 address, LocalCoreId core ) {
      if( isNewer( major ) )
         return IpCounted{ address < 3 ? nullFapPortId : address / 3 - 1, three( address ).type };
      if( major < majorArad_ || major > majorQumranAx_ )
         return std::nullopt;
      U32 const port = ( address >> 5 & 0x3f ) | ( core & 1u ) << 6;
      if( ( address >> 11 & 1 ) != core )
         return IpCounted{ port, FlexCounters::mpls_ };
      return IpCounted{ port, address >> 12 & 1 ? FlexCounters::ip2_ : FlexCounters::ip1_ };
   }
};

struct VsiCountersCrpsIndex : IpCounterAddr { // VSIs, on packets that come
   static std::optional<IpCounted> counted( FapRevMajor major, U32 address ) {
      constexpr IpCounterType olderTypes[] = { FlexCounters::ip1_, FlexCounters::mpls_, FlexCounters::ip2_ };
      if( address >= 0x3000 )
         return std::nullopt;
      if( isNewer( major ) )
         return three( address );
      if( major < majorJericho_ || major > majorQumranAx_ )
         return std::nullopt;
      return IpCounted{ address & 0xfff, olderTypes[ address >> 12 ] };
   }
};

struct EgressVsiCountersCrpsIndex : IpCounterAddr { // VSIs, on packets that go
   static std::optional<IpCounted> counted( FapRevMajor major, U32 address ) {
      if( !isNewer( major ) || address >= CrpsCounters::crpsCountersFactory( major )->numEgressVsiCounters() )
         return std::nullopt;
      return three( address );
   }
};

} // namespace Hardware::Kora
