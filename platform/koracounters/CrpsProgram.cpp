/*
 * Turns each step of setting up counter engines into register writes in the shadow, and reports
 * when the chip has taken them. The factory fills a helper with entries; program() writes these to
 * ShadowConfig and a timer pass then starts to look through them in order. A helper waits in
 * Confirmations for one register at a time, the first still listed as unwritten. Each confirmation
 * moves it on to the next such one, and when none is left its version rises.
 */
#include "koracounters/CrpsProgram.h"

#include "kora/CrpsCounters.h"
#include "vek/Trace.h"

namespace KoraCounters {

using Hardware::Kora::CrpsChunkInfo;
using Hardware::Kora::FapId;
using Hardware::Kora::KoraCmdletRequiredStatus;
using Hardware::Kora::LocalCoreId;
using Hardware::Kora::SchanAccelShadow::RegId;
using Hardware::Kora::SchanAccelShadow::ShadowConfig;
using Hardware::Kora::SchanAccelShadow::ShadowStatus;

namespace {

class ShadowHelper;

// Tells each helper when the chip has the register that it waits for. A full switch writes thousands at a time, so nobody
// is to hear of all.
class Confirmations : public Vek::Entity {
 public:
   explicit Confirmations( Vek::Ptr<ShadowStatus const> const & status )
      : status_( status, this, { { ShadowStatus::unwrittenRegAttr, &Confirmations::handleUnwrittenReg } } ) {}

   bool isDue( RegId const & reg ) const { return status_->unwrittenRegHas( reg ); }

   void waitingIs( RegId const & reg, ShadowHelper * helper ) { waiting_.emplace( reg, helper ); }
   void waitingDel( RegId const & reg, ShadowHelper * helper ) { waiting_.erase( { reg, helper } ); }

 private:
   void handleUnwrittenReg( RegId const & reg );

   // Ordered by register first, so all helpers that wait for the same one lie together and
   // lower_bound() finds the first of them.
   std::set<std::pair<RegId, ShadowHelper *>> waiting_;
   Vek::Watch<ShadowStatus const> const status_;
};

class ShadowHelper : public CrpsProgramHelperBase {
 public:
   ShadowHelper( FapId fap, Vek::Ptr<KoraCmdletRequiredStatus const> const & required,
      Vek::Ptr<ShadowConfig> const & shadow, Vek::Ptr<Confirmations> const & confirmations,
      Vek::Ptr<CrpsProgramHelperFactory const> const & factory )
      : fap_( fap ),
        required_( required ),
        shadow_( shadow ),
        confirmations_( confirmations ),
        factory_( factory ),
        timer_( Vek::activityManager().clock(), this, &ShadowHelper::handleTimer ) {
      timer_.timeMinIs( Vek::never );
   }

   // Takes the helper out of waiting_, which holds a bare pointer to it.
   ~ShadowHelper() override { nextIs( entries_.size() ); }

   template<class Table>
   void entryIs( LocalCoreId core, U32 index, U32 word ) {
      Table const table;
      RegId reg{ .fapId = fap_, .isTable = table.isTable() };
      VEK_ASSERT( table.getSchanAddress( core, index, 0, reg.address, reg.accessType, reg.dstBlock ) );
      entries_.push_back( { core, reg, word } );
   }

   void program( bool enable ) override {
      // Ends a wait left from an earlier call, so that a confirmation can't answer for this one
      // before handleTimer() has looked at all entries anew.
      nextIs( entries_.size() );
      // The number of cores is read at each call, not when the entry was made. With numCores 1 an
      // entry for core 1 is passed over, with 0 nothing is written; the answer comes all the same.
      for( Entry const & entry : entries_ )
         if( entry.core < required_->fapInfo( fap_ ).numCores )
            shadow_->regIs( entry.reg, { enable ? entry.word : 0 } );
      if( factory_->answersAtOnce() )
         versionInc( 1 );
      else
         timer_.timeMinIs( Vek::System::currentTime() );
   }

   void handleConfirmed() { // the register that was waited for
      U64 next = next_;
      // Entries may be confirmed in any order. With A, B and C due, B's confirmation wakes nobody
      // while the helper waits for A; once A is confirmed, B is skipped and the wait goes on at C.
      while( next != entries_.size() && !confirmations_->isDue( entries_[ next ].reg ) )
         ++next;
      // Must come before versionInc(): whoever watches the version may call program() again, and
      // by then the old wait has to be over.
      nextIs( next );
      if( next == entries_.size() )
         versionInc( 1 );
   }

 private:
   struct Entry {
      LocalCoreId core;
      RegId reg;
      U32 word;
   };

   void handleTimer() { // the chip may have confirmed none yet
      // Starts from the first entry. A helper without entries is done at once and still raises its
      // version.
      next_ = 0;
      handleConfirmed();
   }

   void nextIs( U64 next ) {
      // The pair may not be there: next_ is 0 before the first program(), and handleTimer() sets
      // it without waiting. Erasing a missing pair does nothing.
      if( next_ != entries_.size() )
         confirmations_->waitingDel( entries_[ next_ ].reg, this );
      next_ = next;
      if( next_ != entries_.size() )
         confirmations_->waitingIs( entries_[ next_ ].reg, this );
   }

   FapId const fap_;
   Vek::Ptr<KoraCmdletRequiredStatus const> const required_;
   Vek::Ptr<ShadowConfig> const shadow_;
   Vek::Ptr<Confirmations> const confirmations_;
   Vek::Ptr<CrpsProgramHelperFactory const> const factory_;
   std::vector<Entry> entries_;
   U64 next_ = 0; // that the chip hasn't confirmed, while an answer is due; else there is none
   Vek::Timer timer_;
};

void Confirmations::handleUnwrittenReg( RegId const & reg ) {
   // A register that has just become unwritten is due, so the loop doesn't run. Otherwise each
   // helper that waits for it is told; the search starts afresh each time because
   // handleConfirmed() changes waiting_, and may lead to a write that makes the register due
   // again.
   while( !isDue( reg ) ) {
      auto const its = waiting_.lower_bound( { reg, nullptr } );
      if( its == waiting_.end() || its->first != reg )
         return;
      // Keeps the helper alive during the call, even if a watcher of its version drops the last
      // other reference.
      Vek::Ptr<ShadowHelper> const helper( its->second );
      helper->handleConfirmed();
   }
}

class ShadowHelperFactory : public CrpsProgramHelperFactory {
 public:
   ShadowHelperFactory( Vek::Ptr<KoraCmdletRequiredStatus const> const & required,
      Vek::Ptr<ShadowConfig> const & shadow, Vek::Ptr<ShadowStatus const> const & status )
      : required_( required ),
        shadow_( shadow ),
        confirmations_( Vek::make<Confirmations>( status ) ) {}

   Helper hardwareInitHelper( FapId fap ) override {
      auto const helper = make( fap );
      // The cores are counted as the helper is made; a FAP with none gets a helper without
      // entries.
      for( U16 core = 0; core != required_->fapInfo( fap ).numCores; ++core )
         helper->entryIs<CrpsTables::Counting>( core, 0, 1 );
      return helper;
   }

   Helper featureHelper( FapId fap, FlexCounters::FeatureId feature, Allocation const & allocation ) override {
      auto const helper = make( fap );
      // Feature 3 with source type 2, instance 4 gives 3 << 8 | 2 << 5 | 4 = 836.
      U32 const index = CrpsTables::featureEntry( allocation->srcAndFapType().crpsSource, feature );
      auto const & how = allocation->featureAttr( feature );
      // The entry is one for each core, not for each engine, so the cores come from chunk 0, which
      // must exist. The lowest bit keeps the word from being 0: groupSize 2 and countMode 1 give
      // 0x20003.
      for( auto const & [ core, engine ] : allocation->chunkInfo( 0 )->coreCrpsInfo() )
         helper->entryIs<CrpsTables::Features>( core, index, how.groupSize << 16 | how.countMode << 1 | 1 );
      return helper;
   }

   Helper counterEngineConfigHelper( FapId fap, Allocation const & allocation ) override {
      auto const helper = make( fap );
      U32 firstAddress = 0;
      for( auto const & [ index, chunk ] : allocation->chunkInfo() ) {
         for( auto const & [ core, engine ] : chunk->coreCrpsInfo() )
            if( has( fap, engine ) )
               helper->entryIs<CrpsTables::Engines>( core, engine.crpsId.value(),
                  CrpsTables::engine( allocation->srcAndFapType().crpsSource, firstAddress ) );
         // Grows also where has() left engines out, so later chunks keep their addresses: with
         // chunks of 1024 they start at 0, 1024, 2048.
         firstAddress += chunk->size();
      }
      return helper;
   }

   // Applies the same has() test as counterEngineConfigHelper(), so for the same revision both
   // cover the same engines. Which of the two is programmed first is up to the caller.
   Helper counterEngineEnableHelper( FapId fap, Allocation const & allocation ) override {
      auto const helper = make( fap );
      for( auto const & [ index, chunk ] : allocation->chunkInfo() )
         for( auto const & [ core, engine ] : chunk->coreCrpsInfo() )
            if( has( fap, engine ) )
               helper->entryIs<CrpsTables::Enabled>( core, engine.crpsId.value(), 1 );
      return helper;
   }

 private:
   // A chip that was taken for another one is to forget what it was told then, and it would refuse some of that for ever.
   bool has( FapId fap, Hardware::Kora::Counters::CoreCrpsInfo const & engine ) const {
      auto const major = required_->fapInfo( fap ).fapRevision.majorRev;
      return Hardware::Kora::CrpsCounters::crpsCountersFactory( major )->hasCrps( engine );
   }

   // The helper gets this factory to read answersAtOnce at each program(), so a change also
   // reaches helpers made before.
   Vek::Ptr<ShadowHelper> make( FapId fap ) {
      return Vek::make<ShadowHelper>( fap, required_, shadow_, confirmations_, this );
   }

   Vek::Ptr<KoraCmdletRequiredStatus const> const required_;
   Vek::Ptr<ShadowConfig> const shadow_;
   Vek::Ptr<Confirmations> const confirmations_;
};

} // namespace

Vek::Ptr<CrpsProgramHelperFactory> crpsProgramHelperFactoryImplFactory(
   Vek::Ptr<Hardware::Kora::Status const> const &, Vek::Ptr<KoraCmdletRequiredStatus const> const & required,
   Vek::Ptr<ShadowConfig> const & shadowConfig, Vek::Ptr<ShadowStatus const> const & shadowStatus,
   Vek::Ptr<Vek::Dir const> const &, Vek::Ptr<GroupFeatureStatus> const & ) {
   return Vek::make<ShadowHelperFactory>( required, shadowConfig, shadowStatus );
}

} // namespace KoraCounters
