#pragma once
// Which interface sits on which port, and since when, as the last valid maps had it. Where another one has changed a few
// ports, only these are looked at again.
//
// Generation times tell whether an interface is still the one whose counters exist: they grow with each card that comes
// to its slot, or with each mapping of a port that is on no card.

#include "kora/Status.h"
#include "koracounters/VoqCounters.h"
#include "koratm/TmMapping.h"

#include <optional>
#include <set>
#include <unordered_set>

namespace KoraCounters {

class IntfSppidCache : public Vek::Entity {
 public:
   using Ports = std::unordered_set<Hardware::Kora::SystemPhyPortId>;

   // Both maps must be valid, here and below.
   IntfSppidCache( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
      Vek::Ptr<KoraTm::TmMapping const> const & tmMapping );

   // Takes over the ports as they are now, and tells whose they were and are. None: two ports are one interface's, and only
   // a new cache can tell its own.
   std::optional<std::set<Nelto::IntfId>> portsAre( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
      Vek::Ptr<KoraTm::TmMapping const> const & tmMapping, Ports const & ports );

   // Ports on the lanes of one connector share its queue pairs. They are those of the one that is active, or has more.
   bool hasQPairs( KoraTm::PortTmMap const & port ) const;

   // Adds those that share them with these, as they were or as they are mapped now.
   void addSharing( Vek::Ptr<KoraTm::TmMapping const> const & tmMapping, Ports & ports ) const;

   VEK_HASH( Hardware::Kora::SystemPhyPortId, KoraTm::PortTmMap, portTmMap );
   VEK_HASH( Nelto::IntfId, Hardware::Kora::SystemPhyPortId, systemPhyPortId );
   VEK_HASH( Hardware::Kora::SystemPhyPortId, Nelto::IntfId, intfId );
   VEK_HASH( Nelto::IntfId, F64, genIdTime );

 private:
   void portIs( Hardware::Kora::SystemPhyPortId port, KoraTm::PortTmMap const & portTmMap,
      Nelto::IntfId const & intfId, std::optional<F64> genIdTime );

   Ports portsSharing( KoraTm::PortTmMap const & its ) const; // and itself

   using Core = std::pair<Hardware::Kora::FapId, Hardware::Kora::LocalCoreId>;

   bool isShared_ = false;         // some interface has two ports
   std::map<Core, Ports> portsOf_; // that may have queue pairs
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
