#pragma once
// The one door through which the agent learns of cards, chips, ports and queues. Others tell these piece by piece, in any
// order, and now and then anew. Everybody behind the door lives on copies of what they tell that are settled, so that
// nobody needs a patience of his own:
//
//  - Only linecards come through: other cards have numbers of their own, and chips that count nothing.
//  - A piece that is missing, or a whole slot, stays as it was until its chip has left or another card is there. No slot
//    is taken back. One whose card is told before its family and its chips are waits for them.
//  - A chip that is told without its stepping is the one that it was. One whose cores nobody tells has as many as it may
//    have.
//  - What a chip is, all copies say alike. While others disagree on its family, a chip stays what it was, and a new one
//    isn't there yet. One that turns out to be another one leaves first, and comes again.
//  - Whose ports and queues they are changes only when both maps are valid again and one tells its number, or none within a
//    second: they may be as they were. Only what is new is there at once. When a map becomes invalid, or another card is
//    told, portMapValid goes down and up again: whoever reads what the former owners have counted does so then. Otherwise
//    it is down only until there has been a valid map.
//  - A map that was invalid is a new one, whatever its number: the port map's is always told then, while both are valid.
//  - A card or chip that is told after its ports has the port map's number told once more.
//
// tmMapValid is down while the maps change: who follows single ports waits for the number then.

#include "kora/SchanAccess.h"
#include "kora/Status.h"
#include "koratm/TmMapping.h"
#include "vek/Loop.h"

#include <memory>

namespace KoraCounters {

class SettledStatus : public Vek::Entity {
 public:
   using Chips = Hardware::Kora::CoprocessorAssociatedInfo;
   using Status = Hardware::Kora::Status;
   using TmMapping = KoraTm::TmMapping;

   SettledStatus( Vek::Ptr<Status const> const & status, Vek::Ptr<TmMapping const> const & tmMapping,
      Vek::Ptr<Chips const> const & chips );
   ~SettledStatus() override;

   Vek::Ptr<Status> const status = Vek::make<Status>();
   Vek::Ptr<TmMapping> const tmMapping = Vek::make<TmMapping>();
   Vek::Ptr<Chips> const chips = Vek::make<Chips>();

 private:
   using FapId = Hardware::Kora::FapId;

   class Map;
   template<class Its>
   class MapOf;

   void handleSlot( Vek::String const & name );
   void handleSlotPorts( Fru::SlotId const & slotId );
   void handleChip( FapId fap );
   void settleChip( FapId fap, bool stays );
   void handleMapValid();
   void handleMapVersion();
   void handleTimer();
   void tellPortsAgain();
   bool mapsAreTold() const { return toldStatus_->portMapValid() && toldTmMapping_->tmMapValid(); }

   bool mapsChange_ = true;                 // others are at work on them
   std::vector<std::unique_ptr<Map>> maps_; // whose ports and queues they are
   Vek::Watch<Status const> const toldStatus_;
   Vek::Watch<TmMapping const> const toldTmMapping_;
   Vek::Watch<Chips const> const toldChips_;
   Vek::Timer timer_; // when valid maps are taken without a new number
};

} // namespace KoraCounters
