#pragma once
// The rates of a port. Each register that goes into them adds a part of its own, by the time since that register was read
// last: while it can't be read, its part stays as it is, and what it tells then is no flood. After five minutes of that,
// nobody knows any more, and the part is 0: a port that is down shows no traffic for good.

#include "interface/EthCounters.h"

namespace KoraCounters {

class LocalIntfCounterDir;

class PortRates {
 public:
   // What a former agent has published.
   explicit PortRates( Interface::IntfRates const & rates = {} );

   // After a poll that has read all registers for the first time: nobody knows in which time that came.
   void begin( Vek::Seconds now );

   // After any other poll.
   void update( Interface::IntfRates & rates, LocalIntfCounterDir const & port, Vek::Seconds now,
      Interface::LoadInterval global );

   // After a poll that has read nothing. True: there have been such polls for too long, and there are no rates any more.
   bool miss( Vek::Seconds now );

   // After a poll in which others have counted the frames, and made these rates of them.
   void takeOver( Interface::IntfRates const & rates, LocalIntfCounterDir const & port, Vek::Seconds now );

 private:
   void split( Interface::IntfRates const & rates );

   struct Part {
      F64 rate = 0;
      Vek::Seconds since = 0;
   };

   std::array<Part, 9> parts_{};
   Vek::Seconds missedSince_ = 0; // if that is later than any register was read
};

} // namespace KoraCounters
