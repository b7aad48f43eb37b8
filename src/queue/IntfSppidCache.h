#pragma once
// Which interface sits on which port, and since when, as one port map has it. Each port map has a cache of its own.
//
// Generation times tell whether an interface is still the one whose counters exist: they grow with each card that comes
// to its slot, or with each mapping of a port that is on no card.

#include "kora/Status.h"
#include "koracounters/VoqCounters.h"
#include "koratm/TmMapping.h"

namespace KoraCounters {

class IntfSppidCache : public Vek::Entity {
 public:
   // Both must be valid.
   IntfSppidCache( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
      Vek::Ptr<KoraTm::TmMapping const> const & tmMapping );

   VEK_HASH( Nelto::IntfId, Hardware::Kora::SystemPhyPortId, systemPhyPortId );
   VEK_HASH( Hardware::Kora::SystemPhyPortId, Nelto::IntfId, intfId );
   VEK_HASH( Nelto::IntfId, F64, genIdTime );
};

// Whether the interface has queues on its way in, or on its way out. Each FAP has those of fabric multicast and those
// that drop all, whatever the port map says.
bool isIngressIntfValid( Nelto::IntfId const & intfId, Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
   Vek::Ptr<IntfSppidCache const> const & cache );
bool isEgressIntfValid( Nelto::IntfId const & intfId, Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
   Vek::Ptr<IntfSppidCache const> const & cache );

// Whether it has come since its counters were made. Local ports never go.
bool isIngressIntfChanged( Nelto::IntfId const & intfId, Vek::Ptr<VoqCounters::Status const> const & handled,
   Vek::Ptr<IntfSppidCache const> const & cache );
bool isEgressIntfChanged( Nelto::IntfId const & intfId, Vek::Ptr<VoqCounters::Status const> const & handled,
   Vek::Ptr<IntfSppidCache const> const & cache );

} // namespace KoraCounters
