#pragma once
// One counter FIFO of a chip: the chip writes its records into a ring in host memory, and the agent takes them out.
// Nothing is lost or counted twice, whenever the card vanishes and whether or not it comes back, and wherever the
// agent is killed but for one moment:
//
//  - A record is overwritten as soon as it is counted. Whoever meets it again, because the chip never heard that it
//    was consumed, sees that and leaves it out.
//  - The read index is held against the chip's own pointers now and then, and whenever the records that the chip
//    announces don't look as if they began there. It is in every drain until the agent has gone once round the ring:
//    what lies there may be the unread records of a card that was pulled.
//  - The sums of a drain are handed over before the chip is told, so they don't depend on its answer.
//  - An agent killed between the first record of a drain and the end of its hand-over takes along what the features
//    haven't got by then: at most what one FIFO had announced. A source's own memory has it but for one record. To
//    overwrite the records only after the hand-over would count twice what the features had got already, and packets
//    that never were are worse than missing ones.
//
// The chip may write further records meanwhile; only those that it has announced are touched.

#include "engine/CounterSource.h"
#include "engine/CrpsEntryHandler.h"
#include "engine/IndexMap.h"
#include "engine/RecordLayout.h"
#include "fru/Fru.h"
#include "kora/ShmemAccessor.h"

#include <optional>

namespace KoraCounters {

// A counter engine that writes into the FIFO. Address a of its records stands for the counters
// a x numSubEntriesPerFifoEntry + shift and, where two share a record, the next one.
struct CrpsInfo {
   Hardware::Kora::Counters::CoreCrpsInfo coreAndCrps;
   Vek::Ptr<CounterSource> source;
   Hardware::Kora::CrpsCounters::CounterStorageType storageType = {}; // 0: its records are nobody's
   bool runsOn = false; // its records give the count so far, not what has been added
   U16 numSubEntriesPerFifoEntry = 0;
   U32 shift = 0;
   U32 sourceNumEntries = 0;
   Hardware::Kora::CounterEntry * shmemAddr = nullptr; // the source's memory of this core, where it has some
   CrpsSums * sums = nullptr;
};

class FifoEngine {
 public:
   static constexpr U32 hwsyncPollPeriod = 5;

   FifoEngine( Hardware::Kora::FapId fapId, Hardware::Kora::FapRevMajor major, U16 fifoId, U32 * ring );

   // All that write into it from now on. Of two entries for an engine the first one holds.
   void crpsInfoIs( std::vector<CrpsInfo> const & engines );

   bool active() const { return indexMap_.has_value(); } // while it has an engine

   U32 buffIndex() const { return active() ? ( *indexMap_ )->readIndex : 0; }

   // Throws ChipGone. What had been counted by then has been handed over. False: the chip has more, or may have.
   // If others wait, records of engines without a source stay: the chip isn't told, so the next drain meets them again.
   bool doProcessHostmemFifo(
      Fru::HamImpl & chip, Vek::Seconds slotGenTime, CrpsEntryHandler const & entryHandler, bool othersWait = false );

   struct Statistics {
      U64 totalEntriesRead = 0;
      U32 genIdChanged = 0;
      U32 invalidEntries = 0;
      U32 invalidEntriesWithValidBit = 0;
      U32 nearOverflowCounters = 0;
      U32 buffIndexAlign = 0;
      std::array<U32, 15> countersToReadLog = {}; // drains of 2^n records and more
   };

   Statistics const & statistics() const { return statistics_; }

 private:
   using Map = Hardware::CmicRegisterMap;
   using Reader = void ( FifoEngine::* )( U32 * record, U32 count );

   template<RecordLayout const & layout>
   void layoutIs();

   U32 read( Fru::HamImpl & chip, U32 ( Map::*place )( U32, U32 ) const ) const;
   std::optional<U32> recordsToRead( Fru::HamImpl & chip );
   std::optional<U32> doHwSyncIndex( Fru::HamImpl & chip );
   U32 * recordAt( U32 index ) const { return ring_ + index * words_; }
   bool isConsumed( Record record ) const { return record == consumed_ || !record; }
   bool beginAtReadIndex( U32 count ) const;
   void genIdTimeIs( Vek::Seconds slotGenTime );

   void consume( U32 count );
   void consumeKnown( U32 count ); // the rest stays
   void handOver( CrpsEntryHandler const & entryHandler );
   template<RecordLayout const & layout>
   void readRecords( U32 * record, U32 count );
   template<RecordLayout const & layout, U32 storage>
   void countAs( CrpsInfo const & engine, Record record );
   template<RecordLayout const & layout, U32 storage>
   void count( CrpsInfo const & engine, Record record, U32 index, U64 packets, U64 bytes );

   bool tellsNothing( Record record ) const;
   [[gnu::cold]] void handleInvalidEntry( CrpsInfo const & engine, Record record, U32 index, U64 packets, U64 bytes );
   [[gnu::cold]] void handleUnknownEngine( Record record, U32 const * place ) const;
   [[gnu::cold]] void traceRecord( U32 const * place ) const; // before it is read
   U64 crpsId( Record record ) const { return layout_->engine.width ? field( record, layout_->engine ) : fifoId_; }
   void fltraceCounter( char const * message, CrpsInfo const & engine, bool valid, bool eccError, U32 index,
      U64 packets, U64 bytes ) const;

   Hardware::Kora::FapId const fapId_;
   Hardware::Kora::FapRevision const revision_;
   U16 const fifoId_;
   Hardware::Kora::CrpsCounters const & crpsCounters_;
   U32 const cmic_;
   U32 const channel_;
   U32 const nearOverflowThreshold_;
   U32 const words_;                // of a record
   std::array<U32, 4> const magic_; // lies over consumed records
   Record const consumed_;
   U32 * const ring_;
   RecordLayout const * layout_ = nullptr;
   Reader reader_ = nullptr;
   std::vector<CrpsInfo> crpsInfo_; // by their number in the records
   std::optional<IndexMap> indexMap_;
   U32 hwsyncPollCount_ = 0;
   U32 ownRecords_ = 0; // since this card is there; the ring holds no others once they have filled it
   Statistics statistics_;
};

} // namespace KoraCounters
