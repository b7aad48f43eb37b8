#pragma once
// The sFlow accelerator: which interfaces it samples and what it has counted.

#include "kora/Presence.h"
#include "plinx/Table.h"

#include <array>

namespace Hardware::SflowAccel {

struct AccelId : Vek::BoundedId<AccelId, U16> {
   using BoundedId::BoundedId;
   static constexpr Bounds bounds{ 0, 0xfffe, 0xffff,
      "AccelId::value < AccelId::min or > AccelId::null not allowed" };

   static AccelId totalAccelId() { return 0xfffe; } // all accelerators together
};

struct Config : Vek::Entity {
   VEK_ATTR( U32, sampleMultiplier );
};

struct FpgaCounter {
   AccelId accelId;
   U32 w1 = 0;
   U32 clearGeneration = 0; // of the request that last reset it
   std::array<U64, 9> counter{};

   FpgaCounter & operator+=( FpgaCounter const & counted ) {
      for( std::size_t i = 0; i != counter.size(); ++i )
         counter[ i ] += counted.counter[ i ];
      return *this;
   }

   FpgaCounter operator+( FpgaCounter const & counted ) const { return FpgaCounter( *this ) += counted; }

   VEK_VALUE( FpgaCounter, accelId, w1, clearGeneration, counter );
};

struct Counters : Vek::Entity {
   PLINX_MAP( AccelId, FpgaCounter, fpgaCounter );
};

struct SflowAccelCounterKey {
   U32 counterIdx = 0;
   Kora::LocalCoreId core = 0;
   Kora::FapId fap = 0;

   VEK_VALUE( SflowAccelCounterKey, counterIdx, core, fap );
};

struct SflowAccelCounterEntry {
   SflowAccelCounterKey key;
   U64 lastReadCount = 0;
   U64 genId = 0;        // of the chip that counted it
   Nelto::IntfId intfId; // whose samples it counts; empty: nobody's for now

   VEK_VALUE( SflowAccelCounterEntry, key, lastReadCount, genId, intfId );
};

struct SflowAccelCounterTable : Vek::Entity { // what the hardware showed when last read
   PLINX_MAP( SflowAccelCounterKey, SflowAccelCounterEntry, entry );
};

} // namespace Hardware::SflowAccel

namespace Hardware::Kora {

struct SflowAccelPPMapping : Vek::Entity {
   VEK_COLL( Nelto::IntfId, U32, counterIdx );
   VEK_COLL( Nelto::IntfId, FapId, portChannelFapId ); // the FAP that counts a port-channel

   // The core that counts a FAP's samples; null for a FAP that is not there.
   static LocalCoreId eoamActiveCore( Vek::Ptr<Status const> const & status, FapId fapId ) {
      return hasLeft( *status, fapId ) ? LocalCoreId::null() : LocalCoreId( 0 );
   }
};

} // namespace Hardware::Kora
