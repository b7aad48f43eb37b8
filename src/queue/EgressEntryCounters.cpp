// CounterEngineAccessor's counters that stand beside the queues in the memory of their source, a few entries for a whole
// FAP or one for each of its ports.

#include "base/AgentTrace.h"
#include "flexcounters/FlexCounters.h"
#include "kora/CrpsIndex.h"
#include "queue/CounterEngineAccessor.h"
#include "queue/QueueIndex.h"

namespace KoraCounters {

using Hardware::Kora::FapId;
using Hardware::Kora::FapRevMajor;
using Hardware::Kora::FapType;
using Hardware::Kora::LocalCoreId;
using Hardware::Kora::majorAradPlus_;
using Hardware::Kora::Counters::CrpsSource;
using Ozy::MaybeU63;

namespace {

// All 64 bits are set, which is more than a count of 63 bits can hold, so it can't be taken for a
// real one.
constexpr MaybeU63 absent = ~0ull;

// While nobody tells what a chip is, nobody knows where its entries stand: none are counted.
FapType typeOf( CounterEngineAccessor const & its, FapId fap ) {
   auto const & status = its.koraStatus();
   return status->fapRevision( fap ).isFapRevUnknown() ? Hardware::Kora::fapTypeUnknown_
                                                       : fapTypeFromFapIdForCounters( status, fap );
}

// Entries that are there while a feature is counted at a source.
struct Entries {
   // The defaults describe the entries for drops beside the egress queues. The constants below
   // name just what differs from that.
   CrpsSource source = egressQueueSource;
   FlexCounters::FeatureId feature = FlexCounters::EgressAclDrop_;
   // Passed on with reads and writes alike, so that a value written is read back from the same
   // starting point.
   bool sinceClear = false;

   // Both reading and writing ask this first. `who` is the calling method's name and serves the
   // trace alone.
   bool counted( char const * who, CounterEngineAccessor const & its, FapId fap ) const {
      FapType const type = typeOf( its, fap );
      bool const is = its.counterEngineConfigured( source, type, feature );
      if( !is )
         VEK_TRACE( agentTrace, 8, who, " Source ", source, " is not configured on ", type );
      return is;
   }

   // Gives the sum over the cores of the FAP. Memory that isn't there and a feature that isn't
   // counted both give `absent`, so a caller can't tell them apart except by the trace.
   MaybeU63 read( char const * who, CounterEngineAccessor const & its, FapId fap, U32 entry ) const {
      auto const & memory = its.shmemAccessor( source );
      if( !memory || !counted( who, its, fap ) )
         return absent;
      return memory->readCounter( fap, LocalCoreId::all(), entry, sinceClear );
   }

   // Writes to the core that was passed, while read adds up the cores. The memory is set up on
   // demand, but not before the feature is known to be counted at the source.
   void write( char const * who, CounterEngineAccessor & its, FapId fap, LocalCoreId core, U32 entry,
      MaybeU63 const & count ) const {
      if( counted( who, its, fap ) )
         its.setupShmemAccessor( source )->writeCounter( fap, core, entry, { count.value() }, sinceClear );
   }
};

constexpr Entries special;
constexpr Entries mlagAcl{ .sinceClear = true };
// These stand in the traffic manager's memory and are there while egress queues are counted,
// whether or not egress ACL drops are.
constexpr Entries tmMtu{ .source = egressTmSource, .feature = FlexCounters::EgressQueue_ };

// Older chips have two entries for each kind of drop.
U32 ttl1Entry( FapRevMajor major ) {
   // The comparison adds 1 for older majors and 0 for newer ones, which picks the second entry of
   // the two: with a base of 100, 101 on an older chip and 100 on a newer one.
   return CrpsCounters::egressEntryRangeBase( CrpsCounters::mcastRoutedTtl1_, major ) + ( major <= majorAradPlus_ );
}

// Newer chips have neither of the two.
bool hasTtl1AndMlag( char const * who, CounterEngineAccessor const & its, FapId fap ) {
   FapType const type = typeOf( its, fap );
   // An unknown type is neither of these, so a chip that hasn't told its revision is turned away
   // here too.
   bool const has = type == Hardware::Kora::fapTypeArad_ || type == Hardware::Kora::fapTypeJericho_;
   if( !has )
      VEK_TRACE( agentTrace, 8, who, " Not supported on fapType: ", type );
   return has;
}

U32 mlagEntry( U32 fapPort, FapRevMajor major ) {
   // The port gives the index of an ACL entry, and this class turns that into an offset within the
   // MLAG range. Range and offset both depend on the major, so the two have to be given the same
   // one.
   Hardware::Kora::EgressAclMlagCrpsIndex index( major );
   index.acePtrIndexIs( CrpsCounters::egressMlagEntryIndex( fapPort, major ) );
   return CrpsCounters::egressEntryRangeBase( CrpsCounters::mlagAcl_, major ) + index;
}

// Entries in pairs: packets that went on, and those that were too large. The total is their sum, or has its own entry.
struct MtuEntries {
   // Points to one of the constants above, so nobody has to free it.
   Entries const * pairs = nullptr; // null: there are none
   U32 first = 0;
   // Entries and not pairs: 16 are 8 pairs.
   U32 count = 0;
   // Empty where the total has to be added up.
   std::optional<U32> total;
};

MtuEntries mtuEntries( char const * who, CounterEngineAccessor const & its, FapId fap ) {
   FapRevMajor const major = fapRevMajorFromFapIdForCounters( its.koraStatus(), fap );
   FapType const type = typeOf( its, fap );
   // On one type the pairs begin here, on another just the total stands here.
   U32 const base = CrpsCounters::egressEntryRangeBase( CrpsCounters::mtu_, major );
   switch( type ) {
   case Hardware::Kora::fapTypeArad_:
      // The pairs are beside the egress queues, and no entry holds the total.
      return { &special, base, CrpsCounters::EgressMtuCounters::numEntries( major ), {} };
   case Hardware::Kora::fapTypeJericho_:
      // The pairs are entries 3200 to 3215 of the traffic manager's memory, while the total is in
      // that of the egress queues. A reader has to go to both sources.
      return { &tmMtu, 3200, 16, base };
   case Hardware::Kora::fapTypeJericho2_:
      VEK_TRACE( agentTrace, 8, who, " Not supported on Jericho2" );
      VEK_TRACE( agentTrace, 8, who, " totalCounter not supported on ", type );
      return {};
   default:
      VEK_TRACE( agentTrace, 8, who, " Unhandled fapType ", type );
      return {};
   }
}

} // namespace

MaybeU63 CounterEngineAccessor::egressAclDropCounter( FapId fapId ) const {
   VEK_TRACE( agentTrace, 1, "egressAclDropCounter called with fapId ", fapId );
   FapRevMajor const major = fapRevMajorFromFapIdForCounters( koraStatus_, fapId );
   U32 const first = CrpsCounters::egressEntryRangeBase( CrpsCounters::aclDrop_, major );
   // On newer majors this one entry is the whole count. Up to majorAradPlus_ the drops are split
   // over two neighbours, and the second is added below.
   MaybeU63 count = special.read( "egressAclDropCounter", *this, fapId, first );
   if( major <= majorAradPlus_ )
      count += special.read( "egressAclDropCounter", *this, fapId, first + 1 );
   VEK_TRACE( agentTrace, 3, "egressAclDropCounter fapId: ", fapId, " egress Acl drop counter ", count );
   return count;
}

MaybeU63 CounterEngineAccessor::egressMcastRoutedTtl1DropCounter( FapId fapId ) const {
   char const * const who = "egressMcastRoutedTtl1DropCounter";
   VEK_TRACE( agentTrace, 1, who, " called with fapId ", fapId );
   // Asked before the chip's type, so that `absent` means not counted at present, and the other
   // result means a chip without such an entry. The read below would ask too, but too late to keep
   // the two apart.
   if( !special.counted( who, *this, fapId ) )
      return absent;
   return hasTtl1AndMlag( who, *this, fapId )
      ? special.read( who, *this, fapId, ttl1Entry( fapRevMajorFromFapIdForCounters( koraStatus_, fapId ) ) )
      : MaybeU63();
}

// Does nothing, beyond a trace, on a chip without the entry or where it isn't counted. The entry
// is found in the same way as in the getter, and both have to stay alike.
void CounterEngineAccessor::egressMcastRoutedTtl1DropCounterIs(
   FapId fapId, LocalCoreId coreId, MaybeU63 const & value ) {
   char const * const who = "egressMcastRoutedTtl1DropCounterIs";
   if( hasTtl1AndMlag( who, *this, fapId ) )
      special.write(
         who, *this, fapId, coreId, ttl1Entry( fapRevMajorFromFapIdForCounters( koraStatus_, fapId ) ), value );
}

EgressAclCounter CounterEngineAccessor::egressAclCounter( EgressCounterKey const & key ) const {
   char const * const who = "egressAclCounter";
   VEK_TRACE( agentTrace, 1, who, " called with ", key.intfId );
   // Just the place of the port is wanted, so the traffic class of 0 has no meaning here. An
   // interface without such a place has no count.
   auto const port = getEgressIndex( koraStatus_, tmMapping_, key.intfId, 0, egressPortOnly_ );
   if( !port || !hasTtl1AndMlag( who, *this, port->fapId ) )
      return { absent };
   FapRevMajor const major = fapRevMajorFromFapIdForCounters( koraStatus_, port->fapId );
   U32 const entry = mlagEntry( port->fapPortId, major );
   VEK_TRACE( agentTrace, 3, who, " fapId: ", port->fapId, " fapType: ", koraStatus_->fapType( port->fapId ),
      " acePtrIndex: ", CrpsCounters::egressMlagEntryIndex( port->fapPortId, major ),
      " Mlag counter offset in shmem buffer:", entry );
   return { mlagAcl.read( who, *this, port->fapId, entry ) };
}

void CounterEngineAccessor::egressAclCounterIs( EgressCounterKey const & key, EgressAclCounter const & value ) {
   char const * const who = "egressAclCounterIs";
   auto const port = getEgressIndex( koraStatus_, tmMapping_, key.intfId, 0, egressPortOnly_ );
   if( port && hasTtl1AndMlag( who, *this, port->fapId ) )
      mlagAcl.write( who, *this, port->fapId, port->coreId,
         mlagEntry( port->fapPortId, fapRevMajorFromFapIdForCounters( koraStatus_, port->fapId ) ),
         value.mlagCounter );
}

EgressMtuCounter CounterEngineAccessor::egressMtuCounter( FapId fapId ) const {
   char const * const who = "egressMtuCounter";
   VEK_TRACE( agentTrace, 1, who, " called with fapId ", fapId );
   MtuEntries const its = mtuEntries( who, *this, fapId );
   // No pairs means that the three counts are unknown, which is different from counts of 0.
   if( !its.pairs )
      return { absent, absent, absent };
   EgressMtuCounter counter;
   // Even steps from the first entry: packets that went on at `entry`, those too large at the
   // next. From 3200 with 16 entries the last pair is 3214 and 3215.
   for( U32 entry = its.first; entry < its.first + its.count; entry += 2 ) {
      MaybeU63 const enqueued = its.pairs->read( who, *this, fapId, entry );
      MaybeU63 const dropped = its.pairs->read( who, *this, fapId, entry + 1 );
      VEK_TRACE( agentTrace, 3, who, " fapId: ", fapId, " index: ", entry, " mtuCounter enqueue: ", enqueued,
         " drop: ", dropped );
      counter.enqueueCounter += enqueued;
      counter.dropCounter += dropped;
   }
   // A total with its own entry is read through `special`, even if the pairs came from the traffic
   // manager. Otherwise 90 sent on and 10 dropped make 100.
   counter.totalCounter =
      its.total ? special.read( who, *this, fapId, *its.total ) : counter.enqueueCounter + counter.dropCounter;
   VEK_TRACE( agentTrace, 3, who, " fapId: ", fapId,
      its.total ? " mtuCounter totalEntryAddr: " : " mtuCounter entryAddr: ", its.total.value_or( its.first ),
      " total counter: ", counter.totalCounter );
   return counter;
}

void CounterEngineAccessor::egressMtuCounterIs( FapId fapId, LocalCoreId coreId, EgressMtuCounter const & value ) {
   char const * const who = "egressMtuCounterIs";
   MtuEntries const its = mtuEntries( who, *this, fapId );
   if( !its.pairs )
      return;
   // The first pair takes the whole value. A read adds up the pairs, so it gives the same value as
   // long as the others hold 0.
   its.pairs->write( who, *this, fapId, coreId, its.first, value.enqueueCounter );
   its.pairs->write( who, *this, fapId, coreId, its.first + 1, value.dropCounter );
   // Where the total is a sum there is nothing to write, and value.totalCounter is ignored.
   if( its.total )
      special.write( who, *this, fapId, coreId, *its.total, value.totalCounter );
}

} // namespace KoraCounters
