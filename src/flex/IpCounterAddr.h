#pragma once
// What the chips' addresses of IP counters stand for, by major revision: a port or a VSI, and the kind of packets. Where
// a chip has no such layout, or an address lies outside it, there is none.

#include "flexcounters/FlexCounters.h"
#include "kora/Ids.h"
#include "kora/Revision.h"

#include <optional>

namespace Hardware::Kora {

using FlexCounters::IpCounterType;

struct IpCounted {
   U32 object; // the FAP port or VSI, which need not exist
   IpCounterType type;

   bool operator==( IpCounted const & ) const = default;
};

struct IpCountersCrpsIndex { // ports, on packets that come
   static constexpr U32 nullFapPortId = 256;

   static std::optional<IpCounted> counted( FapRevMajor major, U32 address, LocalCoreId core );
};

struct VsiCountersCrpsIndex { // VSIs, on packets that come
   static std::optional<IpCounted> counted( FapRevMajor major, U32 address );
};

struct EgressVsiCountersCrpsIndex { // VSIs, on packets that go
   static std::optional<IpCounted> counted( FapRevMajor major, U32 address );
};

} // namespace Hardware::Kora
