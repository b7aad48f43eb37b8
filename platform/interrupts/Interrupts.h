#pragma once
// Chip interrupts on their way to an agent: the chips' drivers write when each was last raised, and KoraHandlerSm
// tells the agent of those that it asked for.

#include "vek/Loop.h"
#include "vek/Value.h"

namespace Kora::Interrupts {

using KoraInterruptId = U32;

struct KoraInterruptData {
   Vek::String fapName;
   KoraInterruptId interruptId = 0;
   VEK_VALUE( KoraInterruptData, fapName, interruptId );
};

class KoraInterruptStatus : public Vek::Entity {
 public:
   VEK_COLL( KoraInterruptData, F64, interrupt ); // when it was last raised
};

class AgentInterruptData : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_COLL( KoraInterruptId, bool, interrupt );                  // true: the agent wants to hear of it
   VEK_COLL( KoraInterruptData, F64, interruptLastReportedTime ); // absent or 0: withdrawn
};

// Reports an interrupt at once, but a chip that keeps raising it only once in a quiet period; the last one of a
// period is reported at its end, so none goes unnoticed.
class KoraHandlerSm : public Vek::Entity {
 public:
   KoraHandlerSm( Vek::Ptr<KoraInterruptStatus const> const & status, Vek::Ptr<AgentInterruptData> const & data,
      Vek::Seconds quietPeriod );

 private:
   void handleInterrupt( KoraInterruptData const & key );
   void handleTimer();

   Vek::Ptr<AgentInterruptData> const data_;
   Vek::Seconds const quietPeriod_;
   std::map<KoraInterruptData, Vek::Seconds> quietUntil_;
   Vek::Watch<KoraInterruptStatus const> status_;
   Vek::Timer timer_; // due at once: what was raised before this machine began
};

} // namespace Kora::Interrupts
