#pragma once
// Decides which chips the agent may work with, and keeps the FAP information directory equal to that decision: a
// FAP is usable when a coprocessor serves it, its revision is known and it sits in a linecard slot. Pollers watch
// the directory and start or stop with its entries; a new card in a slot changes the entries of its FAPs.
//
// A chip whose generation isn't told, for now or not yet, is the one that it was. Only another generation is a reset.

#include "kora/SchanAccess.h"
#include "kora/Status.h"
#include "schan/Schan.h"
#include "uxo/FapInfo.h"

#include <optional>

namespace KoraCounters {

class ValidFapSm : public Vek::Entity {
 public:
   ValidFapSm( Vek::Ptr<Uxo::Counters::FapInfoDir> const & dir, Vek::Ptr<Hardware::Kora::Status const> const & status,
      Vek::Ptr<SchanAccel::ValidCop const> const & cops,
      Vek::Ptr<Hardware::Kora::CoprocessorAssociatedInfo const> const & chips );

 private:
   struct SlotFap {
      Uxo::Counters::FapInfo info;
      std::optional<U64> genId{}; // of the chip, as it was last told
   };

   void handleInitialized();
   void handleFapRevision( Hardware::Kora::FapId fap );
   void handlePortMapVersion();
   void handleValidCop( U32 cop );
   void doSetValidFap( Hardware::Kora::FapId fap );

   Vek::Ptr<Uxo::Counters::FapInfoDir> const fapInfoDir_;
   std::map<U32, SlotFap> slotFaps_; // that linecard slots have, or had
   std::map<Hardware::Kora::FapId, U32> validCopForFap_;
   Vek::Watch<Hardware::Kora::Status const> const koraStatus_;
   Vek::Watch<SchanAccel::ValidCop const> const validCop_;
   Vek::Watch<Hardware::Kora::CoprocessorAssociatedInfo const> const chips_;
};

} // namespace KoraCounters
