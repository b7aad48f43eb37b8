#pragma once
// Base of the state machines that turn the chips' counts into a feature's counters. The counter engine calls
// updateCounters() with one summed counter at a time, for every feature under which the machine stands in the
// FlexCounterSmDir. Counter memory exists while any of the machine's features has counter engines.
//
// A feature tells its ids in `features` and what it needs of others in mounts(); agent/CreateFeatureSms.cpp makes it.
// There are two kinds.
// A published one adds each count to a table that others read; flex/MplsLfibCounterControlSm shows all of it:
//    CounterPublisher<Key> helper_{ Catalogue::things };               // the tables, by any key
//    KeyMap<Table> const keyMap_;                                      // what an address stands for, if others tell
//    constructor:      isPublished( helper_ ); handleInitialized( features );
//    updateCounters(): auto const & its = hints( fap, counterHwAddr ); // which spare the tables a search
//                      if( auto const key = keyMap_.object( ..., its.object ) )
//                         helper_.updateCounterEntry( *key, { ... }, its.counts );
// The base mounts, empties and unmounts the tables, and clears them when "all" is asked for. Who can clear a single
// interface overrides clearCounters(). Where objects go again, feature/KeyMapFollower.h takes their counts away.
//
// A polled one adds up in a CountTable, out of which a polling machine publishes every few seconds, with rates;
// flex/SviCounterControlSm shows all of it:
//    class NameCounterControlSm : public PolledFeatureSm<Poller>
//    constructor:      handleInitialized( features );
//    updateCounters(): table_.counterInc( key, { ... }, hints( fap, counterHwAddr ).counts );
//    pollerFactory():  the machine, with the tables' paths and a function that tells an object's counts
//
// Who counts by interface asks feature/KnownIntfs.h which there are, and publishes by feature/PublishedIntfsSm.h.
//
// What the base takes care of:
//  - handleInitialized() comes last in a constructor, since a feature that already counts is enabled in there.
//  - An address comes from a chip, a key map from another agent. What stands for nothing is traced and dropped; should
//    anything throw after all, it costs that one count.
//  - Counter memory that can't be set up is traced, and tried again with the next feature that is enabled.
//  - Clears move the snapshots, never what has been counted. That only grows.
//  - When the agent ends, readers keep the last counts, and the next agent goes on with them. What it missed, or what the
//    last one died over, it does first: a feature that isn't counted any more leaves nothing behind.

#include "feature/FlexCounterCommonSmInfo.h"
#include "features/Bridging.h"
#include "flexcounters/CounterPublisher.h"
#include "kora/CounterEngineUtils.h"

namespace KoraCounters {

using FlexCounters::FeatureId;
using Hardware::Kora::FapId;
using Hardware::Kora::LocalCoreId;
using Uxo::FlexCounter::CounterPublisher;

class FlexCounterControlSm : public Vek::Entity {
 public:
   FlexCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Trace const & trace = baseTrace );

   // One counter of a poll: what the chip counted at that address since the poll before.
   virtual void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) = 0;

   // Those of one source and core have all been told. For who sums them up first.
   virtual void countersDone() {}

 protected:
   using Features = U64; // a bit for each

   // Follows from now on which of them are counted. `others` belong to machines that are made later, and hear of them later.
   void handleInitialized( std::vector<FeatureId> const & features, std::vector<FeatureId> const & others = {} );

   // By default the memory is what isPublished().
   virtual void setupCounterMemory();
   virtual void cleanupCounterMemory();

   // A feature of this machine got counter engines, or lost them. Overridden by who tells others which counters there
   // are, or needs its memory by another rule.
   virtual void doEnableOrDisableFeature( FeatureId feature );

   // The command line clears "all", or what is counted on one interface. By default "all" clears what isPublished().
   virtual void clearCounters( Vek::String const & intfName );

   void isPublished( Uxo::FlexCounter::PublishedCounters & counters ) { published_.push_back( &counters ); }

   // Any machine's, as published; while that changes, as before. Features that come or go together do so at once, before
   // the machine is told of one after the other.
   bool isEnabled( FeatureId feature ) const { return enabledFeatures_ >> feature & 1; }

   // Whether it has come in the change that the machine is told of.
   bool isNew( FeatureId feature ) const { return isEnabled( feature ) && changedFeatures_ >> feature & 1; }

   Features enabledFeatures() const { return enabledFeatures_ & followedFeatures_; } // of this machine

   bool counterMemoryInitialized() const { return counterMemoryInitialized_; }

   void counterMemoryInitializedIs( bool wanted ); // sets it up or cleans it up, unless that is done

   // Several features count L3 sub-interfaces. Each tells so, and the last one takes it back.
   bool anySubIntfL3CounterFeatureEnabled() const;
   void updateSubIntfL3CountersEnabled( Vek::Ptr<Bridging::HwEnabled> const & hwEnabled ) const;

   // Where the tables held what a counter needed last time.
   struct Hints {
      Plinx::Hint object; // in a key map
      Plinx::Hint counts;
   };

   Hints const & hints( FapId fap, U32 counterHwAddr ) const {
      if( fap >= hints_.size() || !hints_[ fap ] ) [[unlikely]]
         makeHints( fap );
      return reinterpret_cast<Hints const *>( hints_[ fap ].data() )[ counterHwAddr % numHints ];
   }

   // Where the chips count other bytes than people expect: some more or less for each packet.
   U64 correctedOctets( FeatureId feature, FapId fap, U64 packets, U64 octets ) const;

   Vek::Ptr<FlexCounterCommonSmInfo> const & commonSmInfo() const { return commonSmInfo_; }

   template<class T>
   Vek::Ptr<T> entity( Vek::String const & path ) const { // that is mounted for features
      return commonSmInfo_->entityManager()->mounted<T>( path );
   }

   Vek::Trace const & featureTrace() const { return trace_; }

   void traceCounts( U32 level, FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets,
      U64 octets ) const { // as they come
      VEK_TRACE( trace_, level, "updateCounters featureId: ", feature, " fapId: ", fap, " coreId: ", core,
         " counterHwAddr: ", counterHwAddr, " packetCount: ", packets, " octetCount: ", octets );
   }

 private:
   static Vek::Trace baseTrace;

   void handleFeatures();
   void tell( Features changed );
   Features publishedFeatures() const;
   void handleClearCountersRequest();
   void makeHints( FapId fap ) const;

   Vek::Trace const & trace_;
   Vek::Ptr<FlexCounterCommonSmInfo> const commonSmInfo_;
   std::vector<Uxo::FlexCounter::PublishedCounters *> published_;
   bool counterMemoryInitialized_ = false;
   std::vector<FeatureId> features_; // that this machine follows
   Features followedFeatures_ = 0;   // the same
   Features ownFeatures_ = 0;        // those of them that are no other machine's
   Features enabledFeatures_ = 0;    // of all
   Features changedFeatures_ = 0;
   Plinx::Array<Features> toldFeatures_;       // one word for all: those that their machines haven't finished with
   static constexpr U32 numHints = 1 << 16;    // a chip; more addresses share them
   mutable std::vector<Plinx::Mapping> hints_; // by chip. They take memory only where it counts
   Vek::Watch<Hardware::Kora::CounterEngineStatus const> const counterEngineStatus_;
   Vek::Watch<ClearCountersRequest const> const clearCountersRequest_;
};

class FlexCounterSmDir : public Vek::Entity { // holds the feature machines
 public:
   VEK_HASH( FeatureId, Vek::Ptr<FlexCounterControlSm>, flexCounterSmTable );
};

} // namespace KoraCounters
