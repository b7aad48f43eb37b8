/*
 * Polls the debug registers in two halves: doEnqueueCmds queues one read per register and posts
 * them as one batch, and doProcessResults, once the ring is ready, folds the answers into the
 * counter arrays and publishes the sums. Both walk a revision's register list in the same order,
 * so an answer finds its register by position alone. Between the halves the state lives in Fap:
 * answers holds the ring's pointers until the batch is reclaimed, and scrubbed tells for each
 * register whether its next good answer counts. handleFapInfo may replace or drop a Fap in the
 * meantime.
 */
#include "debug/CounterFetchSm.h"

#include "flitlogger/Flitlogger.h"
#include "vek/Trace.h"

namespace KoraCounters {

using namespace Uxo::Counters;
using Flitlogger::defaultFlitloggerHandle;
using Hardware::Kora::FapRevision;
using SchanAccel::SchanLiteRing;
using SchanAccel::SchanLiteRingState;
using Vek::System;

namespace {

Vek::Trace trace( "CounterFetchSm" );

inline void updateShmemValue( ShmemManager & counts, CounterFetchType fetchType, U32 index, U64 value ) {
   switch( fetchType ) {
   case increment_:
      counts.doIncrement( index, value );
      return;
   case set_:
      counts.doSet( index, value );
      return;
   // Both watermarks share one call; the flag is true for the minimum.
   case maxWatermark_:
   case minWatermark_:
      counts.doWatermark( index, value, fetchType == minWatermark_ );
      return;
   // A field marked fetchAsRegister_ has already been given its register's type by
   // CounterPopulate, so what arrives here should be one of the four types above.
   default:
      VEK_FATAL( "no register is fetched like this: ", fetchType );
   }
}

} // namespace

CounterFetchSm::CounterFetchSm( Vek::Ptr<Config const> const & config, Vek::Ptr<CliConfig const> const & cliConfig,
   Vek::Ptr<Status> const & status, Vek::Ptr<FapDescriptorDir const> const & descriptorDir,
   Vek::Ptr<Hardware::Kora::Status const> const & koraStatus, Vek::Ptr<ShmemManagerDir> const & shmemManagerDir,
   Vek::Ptr<SchanAccel::SchanLiteRingManagerSm> const & liteRingManagerSm,
   Vek::Ptr<FapInfoDir const> const & fapInfoDir,
   Vek::Ptr<ExternalDebugCounterAccessor const> const & externalCounterAccessor,
   Vek::Ptr<SpecialDebugCounters const> const & specialDebugCounters )
   : RegisterPollSm( "CounterFetchSm", trace,
      SchanLiteRing::SchanLiteRingIs( "DebugCmdRingSm", liteRingManagerSm, liteRingManagerSm->validCop() ) ),
     status_( status ),
     descriptorDir_( descriptorDir ),
     koraStatus_( koraStatus ),
     shmemManagerDir_( shmemManagerDir ),
     externalCounterAccessor_( externalCounterAccessor ),
     specialDebugCounters_( specialDebugCounters ),
     config_( config, this,
        { { Config::enqueueRequestAttr, &CounterFetchSm::handleEnqueueRequest },
           { Config::processRequestAttr, &CounterFetchSm::handleProcessRequest } } ),
     cliConfig_( cliConfig, this, { { CliConfig::pollIntervalAttr, &CounterFetchSm::handlePeriodPoll } } ),
     fapInfoDir_( fapInfoDir, this, &CounterFetchSm::handleFapInfo ) {
   // In the constructor's body pollPeriod already resolves to this class and cliConfig_ is built;
   // during the base constructor neither would hold.
   handlePeriodPoll();
}

// ---- Chips ----

void CounterFetchSm::handleFapInfo( U32 fapId ) {
   VEK_TRACE( trace, 8, "CounterFetchSm::handleFapInfo fapId:", fapId );
   // A FAP that goes away keeps its entry, with its scrubbed flags, so that it can go on counting
   // if it returns unchanged.
   if( !fapInfoDir_.has( fapId ) )
      return;
   FapInfo const info = fapInfoDir_->fapInfo( fapId );
   Revision const * const revision = revisionOf( fapId );
   // Revisions can be compared by address because revisionOf hands out one cached object for each
   // revision.
   if( auto const known = faps_.find( fapId );
       known != faps_.end() && known->second.info == info && known->second.revision == revision )
      return;
   // Erasing also drops the answers still awaited. The new entry has none, so doProcessResults
   // passes it by until the next batch, and its empty scrubbed list makes it throw away its first
   // good answers again.
   faps_.erase( fapId );
   if( !revision )
      return;
   faps_.emplace( fapId, Fap{ info, revision } );
   for( SchanDebugDescriptor const & read : revision->reads.registers )
      VEK_TRACE( trace, 9, "handleFapInfo schan_header_init - fapId: ", fapId,
         " fapRevMajor: ", koraStatus_->fapRevision( fapId ).majorRev,
         " counterName: ", revision->reads.names[ read.index ], " index: ", read.index,
         " accType: ", SchanAccel::accessTypeOf( revision->reads.headerFormat, read.command[ 0 ] ),
         " dstBlock: ", SchanAccel::blockOf( revision->reads.headerFormat, read.command[ 0 ] ),
         " addr: ", read.command[ 1 ] );
}

// Builds the reads and sums of a revision once and then serves them from revisions_. A missing
// descriptor directory is not remembered, so the next call looks for it again.
CounterFetchSm::Revision const * CounterFetchSm::revisionOf( U32 fapId ) {
   FapRevision const revision = koraStatus_->fapRevision( fapId );
   if( auto const it = revisions_.find( revision ); it != revisions_.end() )
      return &it->second;
   auto const descDir = descDirForFapRevision( descriptorDir_, koraStatus_, fapId );
   if( !descDir )
      return nullptr;
   Revision its{ { revision, *descDir }, {} };
   for( SpecialCounter const & counter : specialCounters() )
      if( auto const names = counter.counterList( revision ) ) {
         // The names become slot numbers here, once, so that publishing needs no lookup by name.
         Sum sum{ counter, {} };
         for( Vek::String const & name : *names )
            sum.indexes.push_back( shmemIndexForCounter( descDir, name ) );
         its.sums.push_back( std::move( sum ) );
      }
   // A std::map never moves its elements, so the pointers kept in faps_ stay valid while further
   // revisions are added.
   return &revisions_.emplace( revision, std::move( its ) ).first->second;
}

// ---- A poll ----

void CounterFetchSm::handleEnqueueRequest() { doEnqueueCmds(); }

bool CounterFetchSm::doEnqueueCmds() {
   if( ring()->state() != SchanLiteRingState::idle )
      return false; // asked for while a batch is on its way
   // With no FAP at all the poll ends before the status counts it or the ring is touched.
   if( !fapInfoDir_->fapInfos() ) {
      FLIT( defaultFlitloggerHandle, "doEnqueueCmds", " no valid faps - skipped poll" );
      return false;
   }
   Flitlogger::BlockTimer const timer( defaultFlitloggerHandle, "doEnqueueCmds" );
   Vek::Seconds const now = System::currentTime();
   status_->timestampLastPollIs( now );
   status_->pollCountInc( 1 );
   for( auto const & [ fapId, info ] : fapInfoDir_->fapInfo() )
      status_->fapPollCountInc( fapId, 1 );
   VEK_TRACE( trace, 7, "CounterFetchSm::doEnqueueCmds enqueue start time:", now );
   ring()->prepare();
   for( auto & [ fapId, fap ] : faps_ ) {
      // A FAP that is away gets no reads. Its answers were cleared with the last processed batch,
      // so doProcessResults skips it and its counts stay.
      if( !fapInfoDir_.has( fapId ) )
         continue;
      RegisterReads const & reads = fap.revision->reads;
      SchanAccel::FapId const ringFapId = Hardware::Kora::FapId( fapId );
      fap.answers.clear();
      // Two command words go out, header and address. The answer has one word more than the
      // register's data, for its own header: 3 data words ask for 4. The pointers must be stored
      // in list order, as takeAnswers pairs them by position.
      for( SchanDebugDescriptor const & read : reads.registers )
         fap.answers.push_back(
            ring()->enqmsg( read.command.data(), 2, read.words + 1u, ringFapId, reads.headerFormat ) );
   }
   ring()->post();
   VEK_TRACE( trace, 7, "CounterFetchSm::doEnqueueCmds enqueue finish" );
   return true;
}

bool CounterFetchSm::doProcessResults() {
   if( !ring()->ready() ) {
      FLIT( defaultFlitloggerHandle, "doProcessResults", " - still processing cmds" );
      return false;
   }
   Flitlogger::BlockTimer const timer( defaultFlitloggerHandle, "doProcessResults" );
   Vek::Seconds const now = System::currentTime();
   VEK_TRACE( trace, 7, "CounterFetchSm::doProcessResults dequeue start time:", now );
   // Arrays of FAPs that are away are stamped as well. CounterSnapshotSm compares this time with
   // that of its last snapshot to see whether an array missed it.
   for( auto const & [ fapId, counts ] : shmemManagerDir_->manager() )
      counts->timestampIs( now );
   for( auto & [ fapId, fap ] : faps_ ) {
      if( fap.answers.empty() ) // it came while the batch was on its way
         continue;
      if( auto const & counts = shmemManagerDir_->manager( fapId ) ) {
         // Must come before takeAnswers, which fills scrubbed: this way external totals are left
         // out in the first poll of a new entry and taken from the second on.
         if( !fap.scrubbed.empty() )
            takeExternals( fapId, fap.revision->reads, *counts );
         takeAnswers( fapId, fap, *counts );
      }
      // The pointers came from the ring, so they are dropped before it reclaims the batch, even if
      // there was no array to take them.
      fap.answers.clear();
   }
   ring()->reclaim();
   doPublishCounts();
   status_->timestampLastFetchIs( System::currentTime() );
   status_->fetchCountInc( 1 );
   for( auto const & [ fapId, info ] : fapInfoDir_->fapInfo() )
      status_->fapPollCountInc( fapId, 1 );
   VEK_TRACE( trace, 7, "CounterFetchSm::doProcessResults dequeue finish" );
   return true;
}

void CounterFetchSm::takeAnswers( U32 fapId, Fap & fap, ShmemManager & counts ) const {
   RegisterReads const & reads = fap.revision->reads;
   // Gives a new entry a zero for each register, meaning that its first good answer is still to
   // come. Later calls change nothing, since an entry keeps its revision for life.
   fap.scrubbed.resize( reads.registers.size() );
   // Runs before the loop below sets any flags, so bits lost in an answer that is thrown away are
   // not reported.
   for( WideRead const & read : reads.wide )
      if( fap.scrubbed[ read.position ] )
         tellDroppedBits( reads, read, fap.answers[ read.position ] );
   // Works as a mask: all ones if somebody listens, else 0. So the one test of value & told below
   // is true just for a nonzero value that somebody wants to hear of.
   U64 const told = defaultFlitloggerHandle || trace.on( 2 ) ? ~0ull : 0; // of a value
   auto answer = fap.answers.begin();
   auto scrubbed = fap.scrubbed.begin();
   auto slot = reads.slots.begin();
   for( SchanDebugDescriptor const & read : reads.registers ) {
      U32 const * const header = *answer++;
      U8 & isScrubbed = *scrubbed++;
      // The slots of all registers lie in one flat list, read.slots for each. Every way out of
      // this round must leave slot at end, or all later registers would be folded into the wrong
      // counters.
      auto const end = slot + read.slots;
      // The null test must come first. A bad answer leaves isScrubbed as it was, so a register not
      // yet scrubbed still throws away its first good one.
      if( !header || ( *header & reads.headerMask ) != read.answer ) {
         tellBadAnswer( fapId, reads.names[ read.index ], !header );
         slot = end;
         continue;
      }
      if( !isScrubbed ) {
         isScrubbed = true;
         slot = end;
         continue;
      }
      for( ; slot != end; ++slot ) {
         U64 bits;
         // The word is counted from behind the header. The copy avoids a 64-bit load from an
         // address that may be aligned for 32 bits only. With bits 0xabcd, shift 4 and mask 0xff
         // the value is 0xbc.
         std::memcpy( &bits, header + 1 + slot->word, sizeof bits );
         U64 const value = bits >> slot->shift & slot->mask;
         updateShmemValue( counts, slot->fetchType, slot->index, value );
         if( value & told )
            tellValue( fapId, reads.names[ slot->index ], *slot, value );
      }
   }
}

void CounterFetchSm::tellValue( U32 fapId, Vek::String const & name, SlotRead const & slot, U64 value ) {
   VEK_TRACE( trace, 2, "doProcessResults fapId: ", fapId, " counterName: ", name, " index: ", slot.index,
      " fetchType: ", slot.fetchType, " value: ", value );
   FLIT( defaultFlitloggerHandle, "doProcessResults", " fapId:", fapId, " index:", slot.index, " value:", value );
}

void CounterFetchSm::tellBadAnswer( U32 fapId, Vek::String const & name, bool missing ) {
   VEK_TRACE( trace, 7, "CounterFetchSm::doProcessResults fapId:", fapId, " counter:", name,
      missing ? " - cmdRing error - null resp" : " - cmdRing error - invalid response" );
   FLIT( defaultFlitloggerHandle, "doProcessResults", "fapId:", fapId, " counter:", name,
      missing ? " - cmdRing error - null response" : " - cmdRing error - invalid response" );
}

void CounterFetchSm::tellDroppedBits( RegisterReads const & reads, WideRead const & read, U32 const * answer ) {
   if( !answer || SchanAccel::isError( reads.headerFormat, *answer ) )
      return;
   // Words 1 and 2 hold the 64 bits that are kept, word 3 those above. A width of 70 gives the
   // mask 0x3f, so the lowest 6 bits of word 3 are looked at.
   if( U64 const dropped = answer[ 3 ] & ( ( 1ull << ( read.width - 64 ) ) - 1 ) )
      VEK_TRACE( trace, 0,
         "Counter >64 bits overflowed in dropped bits: ", reads.names[ reads.registers[ read.position ].index ],
         ", width: ", read.width, ", value: ", U64{ answer[ 2 ] } << 32 | answer[ 1 ], ", dropped bits: ", dropped );
}

void CounterFetchSm::takeExternals( U32 fapId, RegisterReads const & reads, ShmemManager & counts ) const {
   // An external counter for which the accessor has no total keeps what its slot holds.
   for( ExternalRead const & read : reads.externals )
      if( auto const total = externalCounterAccessor_->counter( fapId, read.key ) )
         counts.doTotal( read.index, *total );
}

// Adds up the slots of each special counter and hands the sum to the callback of its sink. It goes
// by faps_, so FAPs that are away are visited too, but for them only the counters marked alsoAway_
// go out.
void CounterFetchSm::doPublishCounts() const {
   VEK_TRACE( trace, 8, "CounterFetchSm::doPublishCounts" );
   Vek::Seconds const now = System::currentTime();
   for( auto const & [ fapId, fap ] : faps_ ) {
      auto const & counts = shmemManagerDir_->manager( fapId );
      if( !counts )
         continue;
      bool const isAway = !fapInfoDir_.has( fapId );
      for( Sum const & its : fap.revision->sums ) {
         VEK_TRACE( trace, 5, "CounterFetchSm::doPublishCounts ", its.counter.name );
         if( isAway && ( its.counter.told != alsoAway_ || fap.scrubbed.empty() ) )
            continue; // nothing has been read since its card came
         U64 sum = 0;
         bool known = true;
         for( U32 const index : its.indexes ) {
            sum += counts->counter( its.counter.snapshot, index );
            // For a onceRead_ counter one slot without a value holds back the whole sum: slots of
            // 5, 7 and one never set publish nothing, not 12. Other counters go out regardless.
            known &= its.counter.told != onceRead_ || counts->hasValue( index );
         }
         if( !known )
            continue;
         if( auto const & callback = specialDebugCounters_->callback[ its.counter.sink ] )
            callback( its.counter.name, fapId, sum, now );
      }
   }
}

} // namespace KoraCounters
