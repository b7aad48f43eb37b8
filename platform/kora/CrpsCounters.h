#pragma once
// The geometry of the counter engines: how many there are, how their records reach the host, how a source's
// counters lie in memory, and which features can share what. One constant object for each major revision.
//
// A source's memory has one block for each core: core c's starts at byte c x countersMemSizePerCore() and holds
// numCounters() 64-bit words. Entry e of a block is the slot of 16 bytes { packets, bytes } at 16 x e.

#include "kora/Allocation.h"
#include "kora/Status.h"

namespace Hardware {
class CmicRegisterMap;
}

namespace Hardware::Kora {

class CrpsCounters : public Vek::Entity {
 public:
   using FeatureId = FlexCounters::FeatureId;
   using FeatureAttributes = Counters::FeatureAttributes;
   using CrpsSource = Counters::CrpsSource;

   enum AdmissionResult : U32 { enqueued = 0, dropped = 1 };
   enum DestinationClass : U32 { unicast_ = 0, multicast_ = 1 };
   VEK_MEMBER_ENUM( CounterStorageType, single_ = 1, packets_ = 2, packetsAndBytes_ = 3, maximum_ = 4 );
   enum CountersTableType : U32 { current_ = 0, snapshot_ = 1 };
   enum EgressEntryType : U32 {
      queues_ = 0,
      mlagAcl_ = 1,
      mtu_ = 2,
      aclDrop_ = 4,
      mcastRoutedTtl1_ = 5,
      ecn_ = 9,
      moreQueues_ = 10, // handled as queues_; no major has a range for them
   };

   class CrpsSourceList;
   class CrpsAllocationInfo;
   struct CrpsSourceInfo;
   struct FapAndCrpsSource;

   explicit CrpsCounters( FapRevMajor major );

   // Cheap enough to be asked for each record. An unknown major has no engines, no FIFOs and no corrections.
   static Vek::Ptr<CrpsCounters const> const & crpsCountersFactory( FapRevMajor major );

   // Engines. They are handed out in blocks of one engine a core that count the same addresses: the same id on
   // every core, or ids that follow one another.
   U8 maxNumCores() const;
   U8 numCrps() const; // ids run below it
   bool hasCrps( Counters::CoreCrpsInfo const & engine ) const;
   U32 crpsEntries() const;           // counters of one engine
   bool sameCrpsIdOnAllCores() const; // false: an id names one engine of the whole chip
   bool isReservedCrps( Counters::CrpsId crps ) const;

   // FIFOs, which the chip empties into rings in the slot's DMA chunk.
   static constexpr U32 hostmemEntries() { return 16384; }

   static Vek::String slotFifoDmaName( Vek::String const & slotName );
   U32 hostmemEntryWidthWords() const;
   U32 hostmemOffset( U32 localFap, U16 fifo ) const; // in bytes
   U16 numFifos() const;
   U16 fifoIdForCrps( LocalCoreId core, Counters::CrpsId crps ) const;
   U32 magicWord( U32 index ) const;  // 0 to 3: written over consumed records; no record looks like it
   U32 nearOverflowThreshold() const; // packets in one record

   // Registers of the DMA channel that serves a FIFO.
   struct PrefetchHead { // as CrpsPrefetchHead takes it
      U8 selector;
      U16 instance;
      U32 index;
      U16 arrayIndex;
   };

   U32 cmicId() const;
   U32 fifoChannel( U16 fifo ) const;
   Vek::Ptr<CmicRegisterMap const> cmicRegisterMap() const;
   PrefetchHead prefetchHead( U32 fifo ) const;
   U32 fifoDmaTimeout() const;
   U32 auxiliaryConfig() const;

   // Memory of a source, the same on all majors.
   U32 numCounters( CrpsSource const & source ) const;
   U32 countersMemSizePerCore( CrpsSource const & source ) const;
   U32 countersMemSize( CrpsSource const & source ) const;
   static U32 maxCountersMemSizePerCore( Vek::Ptr<Status const> const & status, CrpsSource const & source );
   static U32 maxCountersMemSize( Vek::Ptr<Status const> const & status, CrpsSource const & source );
   CounterStorageType storageTypeForFeature( FeatureId feature, FeatureAttributes const & attributes ) const;
   U16 subEntriesPerFifoEntry( CounterStorageType type ) const; // memory entries for each address of a record
   U16 entriesPerCounter( CounterStorageType type ) const;      // memory entries for each allocated counter
   U32 narrowEntryBitLength() const;                            // running counts wrap at this width

   // Features.
   U32 featureSize( FeatureId feature ) const;          // counters it needs; 0 where it can't be counted
   S32 packetByteCorrection( FeatureId feature ) const; // to be added to its bytes for each packet
   static bool useFifoDmaToSupe( FeatureId feature );
   static bool isFlexCounterTableFeature( FeatureId feature ); // has a table of its own, not the source's memory
   static bool isSharedCrpsMemRangeFeature( FeatureId feature );
   static CounterStorageType memoryStorageTypeForFeature( FeatureId feature );
   static U32 countersPerEntryForFeature( FeatureId feature ); // cells for each address
   static U32 maxCountersPerCoreForFeature( Vek::Ptr<Status const> const & status, FeatureId feature );

   // Egress entries. Several kinds share the egress queue source, each in a range of its own.
   CrpsSource egressQueueSource() const; // where the queues themselves are counted
   static EgressEntryType egressEntryFinder( U32 address, FapRevMajor major );
   static U32 egressEntryRangeBase( EgressEntryType type, FapRevMajor major );
   static U32 egressEntryGroupSize( FapRevMajor major );
   static U32 maxGSysports( FapRevMajor major ); // ports of a chip that have MLAG entries
   static U32 egressMlagEntryIndex( U32 fapPort, FapRevMajor major );
   U32 numEgressVsiCounters() const;
   U32 egressEncapIndexOffset() const; // from a counter's address to the encapsulation's index

   struct EgressQueueCountersBase {
      static U32 entriesPerPort( FapRevMajor major );
   };

   struct EgressQueueAllCounters {
      static U32 maxEntry( FapRevMajor major );
   };

   struct EgressTmQueueCounters {
      static U32 maxEntry( FapRevMajor major );
      static U32 numEntries( FapRevMajor major );
   };

   struct EgressAclMlagCounters {
      static U32 maxEntry( FapRevMajor major );
      static U32 numEntries( FapRevMajor major );
   };

   struct EgressMtuCounters {
      static U32 numEntries( FapRevMajor major );
   };

   struct EgressMcastRoutedTtl1Counters {
      static U32 maxEntry( FapRevMajor major );
   };

   struct IngressQueueCounters {
      static U16 numQueues();
      static U32 maxEntry();
   };

   struct IngressMaxQueueSizeCounters {
      static U32 maxEntry();
   };

   static constexpr U32 trafficClasses() { return 8; }

   static Vek::String counterTableName( CountersTableType type, FapId fap, FeatureId feature );

   // Placing features on sources.
   Vek::Ptr<CrpsSourceList const> crpsSourceListForFeature( FeatureId feature ) const;
   bool isGloballyConflictingFeature( FeatureId enabled, FeatureId added ) const; // can't be on one family
   bool isConflictingCrpsFeature( CrpsSource const & enabledSource, CrpsSource const & addedSource, FeatureId enabled,
      FeatureAttributes const & enabledAttributes, FeatureId added,
      FeatureAttributes const & addedAttributes ) const; // can't share the source
   FeatureAttributes supersetAttributeForFeature( FeatureId feature, FeatureAttributes const & own,
      FeatureAttributes const & soFar ) const; // serves both
   static Vek::Ptr<CrpsAllocationInfo const> const & crpsAllocationInfoFactory();

 private:
   FapRevMajor const major_;
   FapType const family_;
};

class CrpsCounters::CrpsSourceList : public Vek::Entity {
 public:
   explicit CrpsSourceList( std::vector<CrpsSource> sources ) : sources_( std::move( sources ) ) {}

   // In order of preference. A copy, so that it outlives the list in "for( … : listFor( feature )->crpsSource() )".
   std::vector<CrpsSource> crpsSource() const { return sources_; }

 private:
   std::vector<CrpsSource> const sources_;
};

class CrpsCounters::CrpsAllocationInfo : public Vek::Entity {
 public:
   CrpsAllocationInfo();

   // Higher comes first, so that what is no longer wanted makes room. No two features are equal.
   U32 startupPriority( FeatureId feature, bool requested ) const;

   VEK_COLL( FeatureId, bool, isSupportedCrpsFeature );
   VEK_COLL( FeatureId, bool, isStaticCrpsFeature );  // always on
   VEK_COLL( FeatureId, bool, isDefaultCrpsFeature ); // on unless configured otherwise
   VEK_COLL( FeatureId, bool, isDynamicCrpsFeature ); // come and go with the configuration
};

struct CrpsCounters::CrpsSourceInfo {
   CrpsSource crpsSource;
   CounterStorageType counterStorageType = packetsAndBytes_;

   U32 countersPerEntry() const { return counterStorageType == packetsAndBytes_ ? 2 : 1; } // 64-bit words

   VEK_VALUE( CrpsSourceInfo, crpsSource, counterStorageType );
};

struct CrpsCounters::FapAndCrpsSource {
   FapId fapId;
   CrpsSource crpsSource;

   VEK_VALUE( FapAndCrpsSource, fapId, crpsSource );
};

// Hands a source through that some feature can be counted on; any other is an assertion.
Counters::CrpsSource const & validateSource( Counters::CrpsSource const & source );

} // namespace Hardware::Kora
