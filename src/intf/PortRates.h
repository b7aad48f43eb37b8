#pragma once
// The rates of a port. Each register that goes into them adds a part of its own, by the time since that register was read
// last: while it can't be read, its part stays as it is, and what it tells then is no flood.

#include "interface/EthCounters.h"

namespace KoraCounters {

class LocalIntfCounterDir;

class PortRates {
 public:
   // After a poll. What others have made of the rates since the last update is taken over.
   void update( Interface::IntfRates & rates, LocalIntfCounterDir const & port, Vek::Seconds now,
      Interface::LoadInterval global );

 private:
   struct Part {
      F64 rate = 0;
      Vek::Seconds since = 0;
   };

   std::array<Part, 9> parts_{};
   Vek::Seconds updateTime_ = 0;
};

} // namespace KoraCounters
