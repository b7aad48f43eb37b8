#pragma once
// Which counter engines count what: the allocation as requested (CounterHwConfig), as each chip has applied it
// (CounterEngineFapStatus) and as the agent works by it (CounterEngineStatus). All three share the same records.
// A record is filled before it is published and never changed afterwards: another allocation is another record.

#include "flexcounters/FeatureId.h"
#include "hardware/Revision.h"
#include "kora/Ids.h"
#include "vek/Loop.h"
#include "vek/Value.h"

namespace Hardware::Kora {
namespace Counters {

using FlexCounters::FeatureId;

// Records of sample_ replace a count, those of the other types add to it.
VEK_ENUM( CrpsSourceType, notAllocated_ = 0, ingressVoq_ = 1, egressQueue_ = 2, egressTm_ = 3, ingressFlex_ = 4,
   egressFlex_ = 5, sample_ = 6 );
Vek::String stringValue( CrpsSourceType type );

// A point of the pipeline where packets are counted; its text is "ingressFlex7". The default is no source: never
// set up, drained or cleaned up.
struct CrpsSource {
   U32 sourceType = notAllocated_;
   U16 instance = 0;

   static constexpr CrpsSource notAllocatedSource() { return {}; }

   Vek::String pretty() const { return Vek::text( *this ); }

   static CrpsSource parse( Vek::String const & text );
   friend std::ostream & operator<<( std::ostream & out, CrpsSource const & source );

   VEK_VALUE( CrpsSource, sourceType, instance );
};

struct CoreCrpsInfo { // one engine on one core
   LocalCoreId localCoreId;
   CrpsId crpsId;

   VEK_VALUE( CoreCrpsInfo, localCoreId, crpsId );
};

struct FeatureAttributes {
   U32 countMode = 0;
   U32 groupSize = 1;
   U8 mirrorRateLimit = 0;
   U8 pbrShareable = 0;
   U8 tapAggShareable = 0;

   Vek::String pretty() const { return Vek::text( *this ); }

   VEK_VALUE( FeatureAttributes, countMode, groupSize, mirrorRateLimit, pbrShareable, tapAggShareable );
};

class FeatureIdList : public Vek::Entity {
   VEK_SET( FeatureId, featureId );
};

} // namespace Counters

struct SourceAndFapType {
   Counters::CrpsSource crpsSource;
   FapType fapType = fapTypeUnknown_;

   Vek::String pretty() const { return Vek::text( *this ); }

   VEK_VALUE( SourceAndFapType, crpsSource, fapType );
};

// A block of engines: one on each core, which count the same addresses.
class CrpsChunkInfo : public Vek::Entity {
 public:
   CrpsChunkInfo( U8 index, U32 size ) : index_( index ), size_( size ) {}

   VEK_ATTR( U8, index );
   VEK_ATTR( U32, size ); // counters in the block
   VEK_KEYED( LocalCoreId, Counters::CoreCrpsInfo, localCoreId, coreCrpsInfo );

   bool isEqual( CrpsChunkInfo const & other ) const {
      return size_ == other.size_ && coreCrpsInfo_.all() == other.coreCrpsInfo_.all();
   }
};

class CrpsSourceAllocationInfo : public Vek::Entity {
 public:
   explicit CrpsSourceAllocationInfo( SourceAndFapType const & key ) : srcAndFapType_( key ) {}

   SourceAndFapType const & srcAndFapType() const { return srcAndFapType_; }

   // The feature that the source's counts are dispatched to. Egress ACL drops have no machine of their own, so
   // they leave that to whoever shares their source.
   FlexCounters::FeatureId primaryFeatureId() const;

   bool isEqual( Vek::Ptr<CrpsSourceAllocationInfo const> const & other ) const; // by contents

   VEK_SET( FlexCounters::FeatureId, featureId );
   VEK_COLL( FlexCounters::FeatureId, Counters::FeatureAttributes, featureAttr );      // common to all, as programmed
   VEK_COLL( FlexCounters::FeatureId, Counters::FeatureAttributes, inputFeatureAttr ); // as each asked for
   VEK_ATTR( U32, numEntries );                                                        // counters needed
   VEK_MADE( U8, CrpsChunkInfo, chunkInfo );

 private:
   SourceAndFapType const srcAndFapType_;
};

using CrpsSourceAllocationInfoPtr = Vek::Ptr<CrpsSourceAllocationInfo const>;

class CounterHwConfig : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_MADE( SourceAndFapType, CrpsSourceAllocationInfo, sourceAllocationInfo ); // owns records being filled
   VEK_KEYED( SourceAndFapType, CrpsSourceAllocationInfoPtr, srcAndFapType, sourceAllocationInfoPtr ); // published
   VEK_COLL( SourceAndFapType, U32, version );          // stays when its source goes
   VEK_SET( FlexCounters::FeatureId, disabledFeature ); // requested, but without engines
};

class CounterEngineStatus : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_KEYED( SourceAndFapType, CrpsSourceAllocationInfoPtr, srcAndFapType, sourceAllocationInfo );
   VEK_ATTR( bool, featuresValid, true ); // false while the allocations change: some may be missing
   VEK_ATTR( U32, version );              // rises when a publication is complete
};

class CrpsDrainStatus : public Vek::Entity {
   VEK_ATTR( U32, minPollsForDrain ); // length of a window
   VEK_ATTR( U32, nextDrainPollCount );
   VEK_ATTR( U32, version ); // rises once a window
};

// How far the polls have come with a chip. At first, and whenever all is well: the last one has read whatever the chip had
// counted before.
struct ChipPolls {
   static constexpr U32 longestWait = 5;               // polls, of others for a chip that can't be read
   static constexpr U32 longestLead = 2 * longestWait; // of a chip for a publication: others may be absent first

   U32 missed = 0;                        // polls in a row that couldn't read it
   U32 ahead = 0;                         // that found it counting what isn't published yet
   U32 behind = 0;                        // that left records there: as many more it may take until all is read
   Vek::Seconds unreadSince = Vek::never; // the last poll that had read it, if later ones haven't

   VEK_VALUE( ChipPolls, missed, ahead, behind, unreadSince );

   bool isUnread() const { return unreadSince != Vek::never; }
   bool waitsForPublication() const { return ahead && ahead <= longestLead; }
   bool isUntouched() const { return missed || waitsForPublication(); } // by the last poll
   bool isAbsent() const { return missed > longestWait; }               // nobody waits for it any more
};

class CounterEnginePollStatus : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_ATTR( U32, pollCount );              // rises at the end of each poll
   VEK_COLL( FapId, ChipPolls, chipPolls ); // none: all is well
   VEK_MADE( SourceAndFapType, CrpsDrainStatus, crpsDrainStatus );

   // For rates: a chip that polls have missed tells at once what it has counted for long.
   VEK_ATTR( Vek::Seconds, pollTime );  // when the last poll began
   VEK_ATTR( Vek::Seconds, toldSince ); // while such a chip is read after all: since when it has been unread; else 0
};

class CounterEngineFapStatus : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_ATTR( U64, genId );       // of the chip that this describes
   VEK_ATTR( bool, outOfReach ); // nobody waits for it: it can't be programmed now, or not be read
   VEK_KEYED( SourceAndFapType, CrpsSourceAllocationInfoPtr, srcAndFapType, startedSourceAllocationInfo );
   VEK_KEYED( SourceAndFapType, CrpsSourceAllocationInfoPtr, srcAndFapType, sourceAllocationInfo );
   VEK_COLL( SourceAndFapType, U32, version ); // applied on the chip
};

class CounterEngineStatusDir : public Vek::Entity { // one a slot, named after it
 public:
   using Entity::Entity;

   VEK_MADE( Vek::String, CounterEngineFapStatus, counterEngineStatus ); // by FAP name
};

} // namespace Hardware::Kora
