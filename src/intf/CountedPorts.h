#pragma once
// Who has counted last at each place of a chip where ports are. What the registers there hold is of that port, as it was
// then, and of nobody who comes after it. The next agent knows it, too.

#include "nelto/IntfId.h"
#include "plinx/Mount.h"

namespace KoraCounters {

struct PortPlace {
   U32 fapId;
   U32 nifPortId;

   VEK_VALUE( PortPlace, fapId, nifPortId );
};

struct CountedPort {
   PortPlace place{};
   Nelto::IntfId intfId{}; // at one place only. None: nobody knows who
   F64 cardGenIdTime = 0;
   U32 serdesId = 0;
   U32 nifIsQsgmii = 0;

   VEK_VALUE( CountedPort, place, intfId, cardGenIdTime, serdesId, nifIsQsgmii );
};

struct CountedPorts : Vek::Entity {
   PLINX_MAP( PortPlace, CountedPort, port );

   static Vek::Ptr<CountedPorts> mounted( Vek::Ptr<Keldo::EntityManager const> const & entities ) {
      auto const its = VekPlinx::mountTable<CountedPorts>(
         entities, "hardware/counter/ports/KoraCountersLastCounted", VekPlinx::writer, { "port", 128 } );
      return its ? its : Vek::make<CountedPorts>();
   }
};

} // namespace KoraCounters
