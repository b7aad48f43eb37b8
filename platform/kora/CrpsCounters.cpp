/*
 * Answers questions about the counter engines from constant tables, most of them with one column
 * for each major revision. crpsCountersFactory() hands out one shared object a major, whose
 * methods read their column or, through the family, the rows of crpsFeatures. The static methods
 * take the major as an argument or ask for the largest answer among the system's majors. The
 * unknown major has a column of zeros, so that most questions about it yield 0 and need no check
 * by the caller. Sizes of source memory are the exception to all this: they are the same on each
 * major.
 */
#include "kora/CrpsCounters.h"

#include "flexcounters/FlexCounters.h"
#include "hardware/Registers.h"
#include "kora/CrpsFeatures.h"
#include "plinx/Catalogue.h"
#include "vek/Env.h"
#include "vek/Trace.h"

namespace Hardware::Kora {
namespace {

using Counters::CrpsId;
using Counters::CrpsSource;

// Keeps 0 entries from wrapping to 0xffffffff. A result of 0 therefore means either one entry or
// none.
U32 lastOf( U32 entries ) { return entries ? entries - 1 : 0; }

// One kind of egress entry, with a column for each major. Where entries is 0 the major has no such
// range, and the base says nothing.
struct EgressRange {
   CrpsCounters::EgressEntryType type;
   PerMajor<> base;
   PerMajor<> entries;
};

// clang-format off
//                                     none   Arad  Arad+  Jericho  Jer.+  QumAx     Jer2  Jer2c Jer2c+  Qum2a
constexpr PerMajor mostCores        = {   0,     1,     1,       2,     2,     1,       2,     2,     2,     2 };
// To be read with enginesRepeat: Jericho's 32 ids cover the whole chip, while Jericho2's 16 ids
// occur on each of its 2 cores, which makes 32 engines as well.
constexpr PerMajor engines          = {   0,    16,    16,      32,    32,    32,      16,    16,    16,    16 };
constexpr PerMajor entriesOfEngine  = {   0, 32768, 32768,   16384, 16384,  4096,   32768, 32768, 32768, 32768 };
constexpr PerMajor enginesRepeat    = {   0,     1,     1,       0,     0,     0,       1,     1,     1,     1 };
// Must agree with fifoIdForCrps(): Arad has one FIFO for each of its 16 engines, the others have
// one for each core, as in mostCores.
constexpr PerMajor fifos            = {   0,    16,    16,       2,     2,     1,       2,     2,     2,     2 };
constexpr PerMajor runningBits      = {   0,     0,     0,       0,     0,     0,      34,    34,    34,    34 };
constexpr PerMajor egressVsis       = {   0,     0,     0,       0,     0,     0,   12288, 12288, 12288, 12288 };
constexpr PerMajor encapOffset      = {   0,  8192,  8192,    8192,  8192,  8192,       0,     0,     0,     0 };
// On Arad this takes in the special ranges behind the queues: the last one, mcastRoutedTtl1_,
// begins at 32850 and has 2 entries, so it ends at 32851. A change to those ranges must be carried
// over to here.
constexpr PerMajor lastQueueEntry   = {   0, 32851, 32851,   32767, 32767, 32767,   32767, 32767, 32767, 32767 };
constexpr PerMajor tmEntries        = {   0,     0,     0,   16384, 16384, 16384,    8192, 16384, 16384,  8192 };

// Kinds of entries in the egress queue source: where each begins, and how many there are.
constexpr EgressRange egressRanges[] = {
   { CrpsCounters::mlagAcl_,         {   0, 32768, 32768,       0,     0,     0,    4096,  4096,  4096,  4096 },
                                     {   0,    64,    64,      88,    88,    88,     112,   112,   112,   112 } },
   { CrpsCounters::mtu_,             {   0, 32832, 32832,      88,    88,    88,       0,     0,     0,     0 },
                                     {   0,    16,    16,       1,     1,     1,       0,     0,     0,     0 } },
   { CrpsCounters::aclDrop_,         {   0, 32848, 32848,      89,    89,    89,    4208,  4208,  4208,  4208 },
                                     {   0,     2,     2,       1,     1,     1,       1,     1,     1,     1 } },
   { CrpsCounters::mcastRoutedTtl1_, {   0, 32850, 32850,      90,    90,    90,    4209,  4209,  4209,  4209 },
                                     {   0,     2,     2,       1,     1,     1,       1,     1,     1,     1 } },
   { CrpsCounters::ecn_,             {   0,     0,     0,     128,   128,     0,       0,     0,     0,     0 },
                                     {   0,     0,     0,   16384, 16384,     0,    4096,  4096,  4096,  4096 } },
};
// clang-format on

// On every family a record whose words begin like this is invalid.
constexpr U32 magicWords[] = { 0xfeedface, 0x0badcafe, 0xdeadbeef, 0xc0ffee00 };

// Kinds without a row, such as queues_ and moreQueues_, get a range with base 0 and no entries.
// Both results are static, so the reference stays valid.
EgressRange const & egressRange( CrpsCounters::EgressEntryType type ) {
   static constexpr EgressRange none{}; // the queues' own: from 0 on
   auto const * const its = std::find_if( std::begin( egressRanges ), std::end( egressRanges ),
      [ & ]( EgressRange const & range ) { return range.type == type; } );
   return its == std::end( egressRanges ) ? none : *its;
}

// Two words for each counter of the largest feature, whatever the chips: cards may change under a source.
constexpr auto wordsOfSource = [] {
   // Indexed by source type and instance. Features on the same source are not added up; the
   // largest decides. This runs at compile time, so a row of crpsFeatures with an instance of 32
   // or more stops the build.
   std::array<std::array<U32, 32>, Counters::sample_ + 1> words{};
   for( CrpsFeature const & feature : crpsFeatures )
      for( CrpsSource const & source : feature.sources )
         for( U32 const size : feature.size )
            if( source.sourceType != Counters::notAllocated_ )
               words[ source.sourceType ][ source.instance ] =
                  std::max( words[ source.sourceType ][ source.instance ], 2 * size );
   return words;
}();

// Asks the object of each major in the system and keeps the highest answer, or 0 if there are no
// majors. The answer has to be a U32, since std::max takes two values of one type.
template<class Answer>
U32 largest( Vek::Ptr<Status const> const & status, Answer const & answer ) {
   U32 most = 0;
   for( auto const & [ major, type ] : status->supportedFapRevMajor() )
      most = std::max( most, answer( *CrpsCounters::crpsCountersFactory( major ) ) );
   return most;
}

// The position in the array is the major itself, which crpsCountersFactory() relies on when it
// indexes.
[[gnu::noinline]] std::array<Vek::Ptr<CrpsCounters const>, numMajors> ofAllMajors() {
   std::array<Vek::Ptr<CrpsCounters const>, numMajors> made;
   for( U32 i = 0; i < made.size(); ++i )
      made[ i ] = Vek::make<CrpsCounters>( static_cast<FapRevMajor>( i ) );
   return made;
}

} // namespace

CrpsCounters::CrpsCounters( FapRevMajor major )
   : major_( major ),
     family_( major == majorUnknown_ ? fapTypeUnknown_ : fapRevToFapType( FapRevision{ major } ) ) {}

// The objects are made together on the first call, and later calls only index. A major beyond the
// table gets the object of the unknown one.
Vek::Ptr<CrpsCounters const> const & CrpsCounters::crpsCountersFactory( FapRevMajor major ) {
   static auto const all = ofAllMajors();
   return all[ major < all.size() ? major : majorUnknown_ ];
}

U8 CrpsCounters::maxNumCores() const { return at( mostCores, major_ ); }

U8 CrpsCounters::numCrps() const { return at( engines, major_ ); }

// Core and id are checked separately. Where ids run over the whole chip, this doesn't tell whether
// the engine belongs to that core.
bool CrpsCounters::hasCrps( Counters::CoreCrpsInfo const & engine ) const {
   return engine.localCoreId < maxNumCores() && engine.crpsId < numCrps();
}

U32 CrpsCounters::crpsEntries() const { return at( entriesOfEngine, major_ ); }

bool CrpsCounters::sameCrpsIdOnAllCores() const { return at( enginesRepeat, major_ ); }

bool CrpsCounters::isReservedCrps( CrpsId ) const { return false; }

Vek::String CrpsCounters::slotFifoDmaName( Vek::String const & slotName ) { return "CounterFifos-" + slotName; }

U32 CrpsCounters::hostmemEntryWidthWords() const {
   return major_ ? CrpsPrefetchHead::width( FapRevision{ major_ }.chipType(), 0 ) : 0;
}

// The rings of one chip lie next to each other, followed by those of the next chip. With 2 FIFOs a
// chip, FIFO 1 of chip 1 is ring 3 and starts at 3 x 16384 x 4 = 196608 bytes times the record's
// width in words. All chips in the chunk are taken to have this major's FIFO count and width.
U32 CrpsCounters::hostmemOffset( U32 localFap, U16 fifo ) const {
   return ( localFap * numFifos() + fifo ) * hostmemEntries() * 4 * hostmemEntryWidthWords();
}

U16 CrpsCounters::numFifos() const { return at( fifos, major_ ); }

// Engine 5 on core 0 reports through FIFO 5 on Arad, but through FIFO 0 on the other families.
U16 CrpsCounters::fifoIdForCrps( LocalCoreId core, CrpsId crps ) const {
   return family_ == fapTypeArad_ ? crps.value() : core.value(); // one an engine, or one a core
}

U32 CrpsCounters::magicWord( U32 index ) const { return magicWords[ index ]; }

U32 CrpsCounters::nearOverflowThreshold() const { // three quarters of the record's packet field
   static constexpr U32 packetBits[] = { 0, 26, 28, 30 };
   // With Arad's 26 bits this is 3 << 24 = 50331648, out of 67108864. The unknown family must be
   // sorted out first, because its 0 bits would make the shift count wrap.
   return family_ == fapTypeUnknown_ ? 0 : 3u << ( packetBits[ family_ ] - 2 );
}

U32 CrpsCounters::cmicId() const { return 0; }

U32 CrpsCounters::fifoChannel( U16 fifo ) const { return fifo; }

Vek::Ptr<CmicRegisterMap const> CrpsCounters::cmicRegisterMap() const {
   static Vek::Ptr<CmicRegisterMap const> const maps[] = { Vek::make<CmicRegisterMap>( false ),
      Vek::make<CmicRegisterMap>( true ) };
   // The comparison serves as the index: the second map is for Jericho2, the first for all else.
   return maps[ family_ == fapTypeJericho2_ ];
}

CrpsCounters::PrefetchHead CrpsCounters::prefetchHead( U32 fifo ) const {
   return { static_cast<U8>( fifo ), 0, 0, 0 };
}

U32 CrpsCounters::fifoDmaTimeout() const { return 1000; }

U32 CrpsCounters::auxiliaryConfig() const { return 0; }

U32 CrpsCounters::numCounters( CrpsSource const & source ) const {
   // A source from outside the table has no memory, and neither has one that no feature is counted
   // on: both give 0.
   bool const known = source.sourceType < wordsOfSource.size() && source.instance < wordsOfSource[ 0 ].size();
   return known ? wordsOfSource[ source.sourceType ][ source.instance ] : 0;
}

U32 CrpsCounters::countersMemSizePerCore( CrpsSource const & source ) const { return 8 * numCounters( source ); }

// Room for two cores even on chips with one, so that the size holds for any major. A largest
// feature of 16384 counters gives 32768 words, 262144 bytes a core and 524288 in all.
U32 CrpsCounters::countersMemSize( CrpsSource const & source ) const { return 2 * countersMemSizePerCore( source ); }

U32 CrpsCounters::maxCountersMemSizePerCore( Vek::Ptr<Status const> const & status, CrpsSource const & source ) {
   return largest( status, [ & ]( CrpsCounters const & its ) { return its.countersMemSizePerCore( source ); } );
}

U32 CrpsCounters::maxCountersMemSize( Vek::Ptr<Status const> const & status, CrpsSource const & source ) {
   return largest( status, [ & ]( CrpsCounters const & its ) { return its.countersMemSize( source ); } );
}

CrpsCounters::CounterStorageType CrpsCounters::storageTypeForFeature(
   FeatureId feature, FeatureAttributes const & ) const {
   return memoryStorageTypeForFeature( feature );
}

U16 CrpsCounters::subEntriesPerFifoEntry( CounterStorageType type ) const {
   return family_ == fapTypeJericho_ && type == packets_ ? 2 : 1;
}

// Kept equal to what one record address covers, so that allocated counters and the addresses in
// records advance in step.
U16 CrpsCounters::entriesPerCounter( CounterStorageType type ) const { return subEntriesPerFifoEntry( type ); }

U32 CrpsCounters::narrowEntryBitLength() const { return at( runningBits, major_ ); }

U32 CrpsCounters::featureSize( FeatureId feature ) const {
   // The size columns begin with the first known family, hence the - 1, and hence the early answer
   // for the unknown one.
   return family_ == fapTypeUnknown_ ? 0 : crpsFeature( feature, family_ ).size[ family_ - 1 ];
}

S32 CrpsCounters::packetByteCorrection( FeatureId feature ) const {
   return family_ == fapTypeUnknown_ ? 0 : crpsFeature( feature ).packetBytes;
}

bool CrpsCounters::useFifoDmaToSupe( FeatureId ) { return true; }

bool CrpsCounters::isFlexCounterTableFeature( FeatureId feature ) {
   // Both toggles are read once, on the first call for whichever feature, and then hold until the
   // process ends. Indirect ACL counters have tables only if plain ACL counters do.
   static bool const acl = getToggleState( "KoraAclCountersPlinx", "KoraLib.json", true );
   static bool const indirectAcl = acl && getToggleState( "KoraIndirectAclCountersPlinx", "KoraLib.json", true );
   CrpsFeature::Table const its = crpsFeature( feature ).inTable;
   return its == CrpsFeature::table || ( its == CrpsFeature::aclTable && acl )
      || ( its == CrpsFeature::indirectAclTable && indirectAcl );
}

bool CrpsCounters::isSharedCrpsMemRangeFeature( FeatureId feature ) { return crpsFeature( feature ).sharesSource; }

CrpsCounters::CounterStorageType CrpsCounters::memoryStorageTypeForFeature( FeatureId feature ) {
   return crpsFeature( feature ).storage;
}

U32 CrpsCounters::countersPerEntryForFeature( FeatureId feature ) {
   return CrpsSourceInfo{ {}, memoryStorageTypeForFeature( feature ) }.countersPerEntry();
}

// Counts 64-bit words, not addresses: a feature of 16384 addresses that keeps packets and bytes
// needs 32768.
U32 CrpsCounters::maxCountersPerCoreForFeature( Vek::Ptr<Status const> const & status, FeatureId feature ) {
   return countersPerEntryForFeature( feature )
      * largest( status, [ & ]( CrpsCounters const & its ) { return its.featureSize( feature ); } );
}

CrpsSource CrpsCounters::egressQueueSource() const {
   return crpsFeature( FlexCounters::EgressQueue_, family_ ).sources[ 0 ];
}

CrpsCounters::EgressEntryType CrpsCounters::egressEntryFinder( U32 address, FapRevMajor major ) {
   for( EgressRange const & range : egressRanges )
      if( address - at( range.base, major ) < at( range.entries, major ) )
         return range.type;
   return queues_;
}

// A base of 0 may be a real start, as for mlagAcl_ on Jericho, or belong to a kind that the major
// lacks, such as mtu_ on Jericho2.
U32 CrpsCounters::egressEntryRangeBase( EgressEntryType type, FapRevMajor major ) {
   return at( egressRange( type ).base, major );
}

// Unlike the lookups around it, this stops the process on an unknown major. The sizes match the
// lengths of the aclDrop_ and mcastRoutedTtl1_ ranges.
U32 CrpsCounters::egressEntryGroupSize( FapRevMajor major ) {
   if( major == majorUnknown_ || major >= numMajors )
      VEK_FATAL( "Unsupported fapRevMajor" );
   return major <= majorAradPlus_ ? 2 : 1;
}

U32 CrpsCounters::maxGSysports( FapRevMajor major ) {
   static constexpr U32 ports[] = { 0, Constants::maxGSysportsPerArad, Constants::maxGSysportsPerJericho,
      Constants::maxGSysportsPerJericho2 };
   return ports[ crpsCountersFactory( major )->family_ ];
}

// Port numbers leave 64 places for each core, while the entries are packed by the real number of
// ports: port 70 is port 6 of core 1 and comes 6 after that core's first entry. The remainder
// keeps the index below maxGSysports(), so the major must be a known one.
U32 CrpsCounters::egressMlagEntryIndex( U32 fapPort, FapRevMajor major ) {
   U32 const core = fapPort / 64, port = fapPort % 64;
   return ( core * maxNifPortsPerCore( major ) + port ) % maxGSysports( major );
}

U32 CrpsCounters::numEgressVsiCounters() const { return at( egressVsis, major_ ); }

U32 CrpsCounters::egressEncapIndexOffset() const { return at( encapOffset, major_ ); }

U32 CrpsCounters::EgressQueueCountersBase::entriesPerPort( FapRevMajor ) { return 128; }

U32 CrpsCounters::EgressQueueAllCounters::maxEntry( FapRevMajor major ) { return at( lastQueueEntry, major ); }

U32 CrpsCounters::EgressTmQueueCounters::maxEntry( FapRevMajor major ) { return lastOf( numEntries( major ) ); }

U32 CrpsCounters::EgressTmQueueCounters::numEntries( FapRevMajor major ) { return at( tmEntries, major ); }

U32 CrpsCounters::EgressAclMlagCounters::maxEntry( FapRevMajor major ) { return lastOf( numEntries( major ) ); }

U32 CrpsCounters::EgressAclMlagCounters::numEntries( FapRevMajor major ) {
   return at( egressRange( mlagAcl_ ).entries, major );
}

U32 CrpsCounters::EgressMtuCounters::numEntries( FapRevMajor major ) {
   return at( egressRange( mtu_ ).entries, major );
}

U32 CrpsCounters::EgressMcastRoutedTtl1Counters::maxEntry( FapRevMajor major ) {
   return lastOf( at( egressRange( mcastRoutedTtl1_ ).entries, major ) );
}

U16 CrpsCounters::IngressQueueCounters::numQueues() {
   static Vek::Ptr<SystemLimits const> const limits = SystemLimits::instance();
   return limits->totalVoqs();
}

// Each queue has two entries: 100 queues use 0 to 199. The product is computed as an int, so it
// isn't cut to the 16 bits of numQueues().
U32 CrpsCounters::IngressQueueCounters::maxEntry() { return 2 * numQueues() - 1; }

U32 CrpsCounters::IngressMaxQueueSizeCounters::maxEntry() { return IngressQueueCounters::numQueues() - 1; }

Vek::String CrpsCounters::counterTableName( CountersTableType type, FapId fap, FeatureId feature ) {
   // Without this check any value other than current_ would silently name the snapshot table.
   if( type != current_ && type != snapshot_ )
      VEK_FATAL( "counterTableName", " invalid counters table type ", type );
   return Catalogue::queueCounts( type == current_ ? "current" : "snapshot", fap, stringValue( feature ).c_str() )
      .folder();
}

} // namespace Hardware::Kora
