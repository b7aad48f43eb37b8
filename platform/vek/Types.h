#pragma once
// Numbers and texts as the whole system names them.

#include <cstdint>
#include <string>

using U8 = std::uint8_t;
using U16 = std::uint16_t;
using U32 = std::uint32_t;
using U64 = std::uint64_t;
using S16 = std::int16_t;
using S32 = std::int32_t;
using F64 = double;

namespace Vek {
using String = std::string;
using Seconds = F64; // infinities and NaN are ordinary values
} // namespace Vek
