#pragma once
// A chip whose counter FIFOs are drained: which of its counter engines count for which source, and where their
// records arrive.

#include "engine/FifoEngine.h"
#include "queue/CounterEngineAccessor.h"

#include <deque>

namespace KoraCounters {

class CounterProcessorFapInfo {
 public:
   // Its rings lie in the slot's memory, as engine/LinecardDma.h says.
   CounterProcessorFapInfo(
      FapId fapId, U32 localFapId, Hardware::Kora::FapRevMajor major, U32 linecardDmaPa, std::byte * linecardDmaVa );

   CounterProcessorFapInfo( CounterProcessorFapInfo const & ) = delete;

   // The engines of a source; nothing for a source of another family.
   void doSetupCounterSource( Vek::Ptr<CounterSource> const & source, CounterEngineAccessor const & accessor );
   void doCleanupCounterSource( CounterSource const & source );

   std::deque<FifoEngine> & fifoEngine() { return fifoEngine_; }
   std::deque<FifoEngine> const & fifoEngine() const { return fifoEngine_; }

   bool measureOneDma = false; // set and shown by the debug commands
   bool measureAllDma = false;
   U32 pollsAhead = 0; // that have left its records to a publication to come

 private:
   bool counts( CounterSource const & source, char const * operation ) const;
   template<class Visit>
   void forEachEngine( CounterSource const & source, Visit const & visit );

   FapId const fapId_;
   Hardware::Kora::FapType const fapType_;
   Hardware::Kora::CrpsCounters const & crpsCounters_;
   std::deque<FifoEngine> fifoEngine_; // by FIFO id
};

} // namespace KoraCounters
