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

   // What the chip counts by. One that was taken for a chip of another family may still have sources of that: these are
   // read and count for nobody. While a source still waits for an engine that another one holds, the latter comes first.
   void counterSourcesAre(
      std::vector<Vek::Ptr<CounterSource>> const & sources, CounterEngineAccessor const & accessor );

   std::vector<Vek::Ptr<CounterSource>> const & counterSources() const { return counterSources_; }

   // By then even full rings have told each counter once, with some to spare for those that need many records.
   U32 pollsOfARound() const;

   std::deque<FifoEngine> & fifoEngine() { return fifoEngine_; }
   std::deque<FifoEngine> const & fifoEngine() const { return fifoEngine_; }

   bool measureOneDma = false; // set and shown by the debug commands
   bool measureAllDma = false;

 private:
   using Engines = std::vector<std::vector<CrpsInfo>>; // by FIFO id

   void doSetupCounterSource(
      Vek::Ptr<CounterSource> const & source, CounterEngineAccessor const & accessor, Engines & engines ) const;

   FapId const fapId_;
   Hardware::Kora::FapType const fapType_;
   Hardware::Kora::CrpsCounters const & crpsCounters_;
   std::deque<FifoEngine> fifoEngine_; // by FIFO id
   std::vector<Vek::Ptr<CounterSource>> counterSources_;
};

} // namespace KoraCounters
