// The chips' numbers have to agree with one another, with what a record can carry and with how the agent goes about
// them. What fails here would lose or mix up counts without a sound.

#include "flexcounters/FlexCounters.h"
#include "kora/CrpsCounters.h"
#include "kora/CrpsIndex.h"

#include <gtest/gtest.h>

#include <set>

using namespace Hardware::Kora;
using namespace FlexCounters;
using Counters::CrpsSource;

namespace {

// What the layout of a record allows.
struct Record {
   FapRevMajor major;
   U32 addressBits;
   U32 engines;
   U32 cores;
   U32 bits;
   U32 packetBits;
};

// Many tests loop over this table, so a major without a row here is left out of their checks.
constexpr Record records[] = {
   { majorArad_, 15, 16, 1, 79, 26 },
   { majorAradPlus_, 15, 16, 1, 79, 26 },
   { majorJericho_, 14, 32, 4, 85, 28 },
   { majorJerichoPlus_, 14, 32, 4, 85, 28 },
   { majorQumranAx_, 12, 32, 4, 85, 28 },
   { majorJericho2_, 15, 64, 2, 96, 30 },
   { majorJericho2c_, 15, 64, 2, 96, 30 },
   { majorJericho2cPlus_, 15, 64, 2, 96, 30 },
   { majorQumran2a_, 15, 64, 2, 96, 30 },
};

// The pointer from the factory is gone when this returns, so callers depend on the geometry object
// living on without it.
CrpsCounters const & geometry( FapRevMajor major ) { return *CrpsCounters::crpsCountersFactory( major ); }

// Takes the keys and ignores the value beside them, so a feature is listed even if that value is
// false.
std::vector<FeatureId> allFeatures() {
   std::vector<FeatureId> features;
   for( auto const & [ feature, supported ] : CrpsCounters::crpsAllocationInfoFactory()->isSupportedCrpsFeature() )
      features.push_back( feature );
   return features;
}

// Gives both features both marks, so a conflict that remains can't be blamed on a missing mark.
// The same source stands on both sides, as the question is about two features on one source.
bool canShare( CrpsCounters const & chip, CrpsSource const & source, FeatureId a, FeatureId b ) {
   return !chip.isConflictingCrpsFeature( source, source, a, { .pbrShareable = 1, .tapAggShareable = 1 }, b,
      { .pbrShareable = 1, .tapAggShareable = 1 } );
}

} // namespace

TEST( CrpsCounters, EnginesFitTheRecords ) {
   for( Record const & record : records ) {
      SCOPED_TRACE( stringValue( record.major ) );
      CrpsCounters const & chip = geometry( record.major );
      EXPECT_LE( chip.crpsEntries(), 1u << record.addressBits );
      EXPECT_LE( chip.numCrps(), std::min<U32>( record.engines, Counters::CrpsId::invalid ) );
      EXPECT_LE( numCoresForFapRevMajor( record.major ), chip.maxNumCores() );
      EXPECT_LE( chip.maxNumCores(), record.cores );
      // Where each core has engine numbers of its own, the engines have to divide evenly among the
      // cores. With shared numbers the divisor is 1 and the check always holds.
      EXPECT_EQ( chip.numCrps() % ( chip.sameCrpsIdOnAllCores() ? 1 : chip.maxNumCores() ), 0 );
      EXPECT_GE( 32 * chip.hostmemEntryWidthWords(), record.bits );
      EXPECT_GT( chip.nearOverflowThreshold(), 0 );
      // The threshold has to be a value the packet field can reach; 26 bits hold at most 67108863.
      EXPECT_LT( chip.nearOverflowThreshold(), 1u << record.packetBits );
      for( U32 core = 0; core < chip.maxNumCores(); ++core )
         for( U32 crps = 0; crps < chip.numCrps(); ++crps )
            EXPECT_LT( chip.fifoIdForCrps( core, crps ), chip.numFifos() );

      // The overwritten record must not pass for one: its valid bit is clear, or its two type bits are no type.
      U32 const last = chip.magicWord( 2 );
      EXPECT_TRUE(
         fapRevToFapType( { record.major } ) == fapTypeJericho2_ ? last >> 30 : !( chip.magicWord( 0 ) & 1 ) );
   }
}

// A family is allocated by the geometry of its lowest major, so majors that may meet in one system agree.
TEST( CrpsCounters, FamiliesAgree ) {
   // majorQumranAx_ stands in none of the lists: its records have 12 address bits where those of
   // majorJericho_ have 14.
   for( std::vector<FapRevMajor> const & majors :
      { std::vector{ majorArad_, majorAradPlus_ }, { majorJericho_, majorJerichoPlus_ },
         { majorJericho2_, majorJericho2c_, majorJericho2cPlus_, majorQumran2a_ } } )
      for( FapRevMajor const major : majors ) {
         SCOPED_TRACE( stringValue( major ) );
         CrpsCounters const &first = geometry( majors[ 0 ] ), &chip = geometry( major );
         EXPECT_EQ( chip.maxNumCores(), first.maxNumCores() );
         EXPECT_EQ( chip.numCrps(), first.numCrps() );
         EXPECT_EQ( chip.crpsEntries(), first.crpsEntries() );
         EXPECT_EQ( chip.sameCrpsIdOnAllCores(), first.sameCrpsIdOnAllCores() );
         EXPECT_EQ( chip.numFifos(), first.numFifos() );
      }
}

TEST( CrpsCounters, RingsOfASlotNeverOverlap ) {
   for( Record const & record : records ) {
      CrpsCounters const & chip = geometry( record.major );
      U64 const ring = U64( CrpsCounters::hostmemEntries() ) * 4 * chip.hostmemEntryWidthWords();
      // Each ring must start exactly where the last one ended, first through the fifos of a fap
      // and then on to the next fap. With rings of R bytes and F fifos, fap 1 starts at F * R. The
      // total has to stay below 4 GiB, which keeps each offset within 32 bits.
      U64 end = 0;
      for( U32 fap = 0; fap < 128; ++fap )
         for( U16 fifo = 0; fifo < chip.numFifos(); ++fifo, end += ring )
            ASSERT_EQ( chip.hostmemOffset( fap, fifo ), end ) << stringValue( record.major );
      EXPECT_LT( end, U64( 1 ) << 32 );
   }
}

// An unknown major gets an object of zeros instead of a null pointer, so loops over its engines or
// fifos simply don't run. A number such as 77 leads to the very same object.
TEST( CrpsCounters, AnUnknownMajorHasAnEmptyGeometry ) {
   CrpsCounters const & none = geometry( majorUnknown_ );
   EXPECT_EQ( none.numCrps(), 0 );
   EXPECT_EQ( none.numFifos(), 0 );
   EXPECT_EQ( none.packetByteCorrection( EgressQueue_ ), 0 );
   EXPECT_EQ( none.featureSize( IngressVoq_ ), 0 );
   EXPECT_EQ( CrpsCounters::crpsCountersFactory( static_cast<FapRevMajor>( 77 ) ).get(), &none );
}

TEST( CrpsCounters, OnlySourcesOfFeaturesAreValid ) {
   EXPECT_EQ( validateSource( { 4, 17 } ), ( CrpsSource{ 4, 17 } ) );
   EXPECT_DEATH( validateSource( {} ), "notAllocated0" );
   EXPECT_DEATH( validateSource( { 7, 40 } ), "source" );
}

// Counts of addresses beyond a feature's size are lost.
TEST( CrpsCounters, FeaturesHaveRoomForTheirAddresses ) {
   struct {
      FeatureId feature;
      // Indexed by the family's number less one, so families count from 1. A 0 asks for nothing on
      // that family, as with IpEgress_ on the first two.
      U32 addresses[ 3 ]; // on each family
   } const cases[] = {
      { IpIngress_, { 1 << 13, 1 << 13, 3 * 257 } },
      { IpIngress30_, { 1 << 13, 1 << 13, 3 * 257 } },
      { SubIntfL3Ingress_, { 4096, 4096, 4096 } },
      { VlanEgress_, { 4096, 4096, 4096 } },
      { SviIngress_, { 2 * 4096, 2 * 4096, 2 * 4096 } }, // bridged and routed
      { VlanTcIngress_, { 8 * 4096, 8 * 4096, 8 * 4096 } },
      { IngressVoq_, { 2 * 32768, 2 * 32768, 2 * 32768 } }, // enqueued and dropped
      { MaxQueueSize_, { 32768, 32768, 32768 } },
      { VtepDecap_, { 1 << 15, 1 << 15, 3 * 8192 } },
      { IpVsiIngress_, { 0, 3 * 4096, 3 * 4096 } },
      { IpEgress_, { 0, 0, 3 * 4096 } },
   };
   for( Record const & record : records ) {
      CrpsCounters const & chip = geometry( record.major );
      for( auto const & [ feature, addresses ] : cases )
         EXPECT_GE( chip.featureSize( feature ), addresses[ fapRevToFapType( { record.major } ) - 1 ] ) << feature;
      for( FeatureId const feature : allFeatures() )
         for( CrpsSource const & source : chip.crpsSourceListForFeature( feature )->crpsSource() ) {
            // An entry takes 16 bytes, two 64 bit counters, so 4096 addresses need 65536 bytes per
            // core. This has to hold for each source the feature may be placed on.
            EXPECT_LE( 16 * chip.featureSize( feature ), chip.countersMemSizePerCore( source ) ) << feature;
            EXPECT_LE( chip.maxNumCores() * chip.countersMemSizePerCore( source ), chip.countersMemSize( source ) );
         }
   }
}

TEST( CrpsCounters, EgressRangesLieSideBySide ) {
   using C = CrpsCounters;
   for( Record const & record : records ) {
      FapRevMajor const major = record.major;
      SCOPED_TRACE( stringValue( major ) );
      // This and the comparison with majorJericho2_ below depend on the order of the enumerators.
      bool const arad = major <= majorAradPlus_, ecn = major != majorQumranAx_ && !arad;
      struct {
         C::EgressEntryType type;
         // A count, hence the + 1 where only the highest entry is known. A range of 0 entries,
         // such as ecn_ on majorQumranAx_, is passed over without asking for its base.
         U32 entries;
      } const ranges[] = {
         { C::mlagAcl_, C::EgressAclMlagCounters::numEntries( major ) },
         { C::mtu_, C::EgressMtuCounters::numEntries( major ) },
         { C::aclDrop_, arad ? 2u : 1u },
         { C::mcastRoutedTtl1_, C::EgressMcastRoutedTtl1Counters::maxEntry( major ) + 1 },
         { C::ecn_,
            !ecn                        ? 0u
               : major < majorJericho2_ ? 128 * C::EgressQueueCountersBase::entriesPerPort( major )
                                        : 4096u },
      };
      // Collects the addresses of all the ranges; an address that is already in the set means that
      // two of them overlap. Gaps are allowed.
      std::set<U32> used;
      for( auto const & [ type, entries ] : ranges )
         for( U32 i = 0; i < entries; ++i ) {
            U32 const address = C::egressEntryRangeBase( type, major ) + i;
            ASSERT_TRUE( used.insert( address ).second ) << address;
            ASSERT_EQ( C::egressEntryFinder( address, major ), type ) << address;
         }
      EXPECT_EQ( C::egressEntryFinder( *used.rbegin() + 1, major ), C::queues_ );
      EXPECT_GE(
         std::max( geometry( major ).featureSize( EgressAclDrop_ ), geometry( major ).featureSize( EgressEcn_ ) ),
         *used.rbegin() + 1 );

      // Where the queues are counted in the same source, they come first.
      if( geometry( major ).egressQueueSource() == CrpsSource{ 2, 0 } ) {
         // The queues have the first 32768 addresses to themselves, and maxEntry has to name
         // exactly the last address of the ranges.
         EXPECT_GE( *used.begin(), 1u << 15 );
         EXPECT_EQ( C::EgressQueueAllCounters::maxEntry( major ), *used.rbegin() );
      }
      EXPECT_EQ( geometry( major ).egressQueueSource().sourceType == Counters::egressTm_, useEgqTm( major ) );
   }
}

TEST( CrpsCounters, EachPortHasItsOwnMlagEntry ) {
   for( FapRevMajor const major : { majorArad_, majorAradPlus_, majorJericho_, majorJerichoPlus_, majorQumranAx_ } ) {
      std::set<U32> entries;
      // Ports are numbered 64 to a core, so port 5 of core 1 is 69. The inner loop stops at 64
      // ports because port 64 of core 0 would get the number of port 0 of core 1.
      for( U32 core = 0; core < numCoresForFapRevMajor( major ); ++core )
         for( U32 port = 0; port < std::min( 64u, maxNifPortsPerCore( major ) ); ++port ) {
            EgressAclMlagCrpsIndex index( major );
            index.acePtrIndexIs( CrpsCounters::egressMlagEntryIndex( 64 * core + port, major ) );
            EXPECT_TRUE( entries.insert( index ).second ) << stringValue( major ) << " " << core << " " << port;
         }
   }
}

TEST( CrpsPolicy, FeaturesOfASourceGoTogether ) {
   for( Record const & record : records ) {
      CrpsCounters const & chip = geometry( record.major );
      for( FeatureId const a : allFeatures() )
         for( FeatureId const b : allFeatures() )
            for( CrpsSource const & source : chip.crpsSourceListForFeature( a )->crpsSource() ) {
               // The loops take each pair in both orders, so what is checked below only for a is
               // checked for b when the roles change.
               bool const shares = canShare( chip, source, a, b );
               EXPECT_EQ( shares, canShare( chip, source, b, a ) ) << a << " " << b;
               if( !shares )
                  continue;
               EXPECT_EQ( chip.storageTypeForFeature( a, {} ), chip.storageTypeForFeature( b, {} ) ) << a << " " << b;
               EXPECT_FALSE( chip.isGloballyConflictingFeature( a, b ) ) << a << " " << b;
               EXPECT_TRUE( a == b || CrpsCounters::isSharedCrpsMemRangeFeature( a ) ) << a << " " << b;
            }
   }
}

// Only one of the features that count a packet into the common VLAN or IP table may do so, unless they share the source.
TEST( CrpsPolicy, NothingCountsAPacketTwice ) {
   CrpsCounters const & chip = geometry( majorJericho2_ );
   // For each pair exactly one of two things has to hold: the features exclude each other
   // everywhere, or they can share the first source of a. IpVsiIngress_ is in two lists because it
   // counts into both the VLAN and the IP table. A feature paired with itself has to come out as
   // one or the other too.
   for( std::vector<FeatureId> const & writers :
      { std::vector{ VlanIngress_, VlanTcIngress_, SviIngress_, SubIntfL3Ingress_, IpVsiIngress_ },
         { VlanEgress_, SviEgress_, SubIntfL3Egress_ }, { IpVsiIngress_, IpIngress_, IpIngress30_ } } )
      for( FeatureId const a : writers )
         for( FeatureId const b : writers )
            EXPECT_NE( chip.isGloballyConflictingFeature( a, b ),
               canShare( chip, chip.crpsSourceListForFeature( a )->crpsSource().at( 0 ), a, b ) )
               << a << " " << b;
   EXPECT_FALSE( chip.isGloballyConflictingFeature( VlanIngress_, VlanEgress_ ) );
}

TEST( CrpsPolicy, PbrAndTapAggShareOnlyWhenMarked ) {
   CrpsCounters const & chip = geometry( majorJericho_ );
   CrpsSource const source{ 4, 1 };
   // Only a can carry a mark here; b has none. The cases show that one marked partner is enough
   // for sharing with AclIngress_, while a marked PbrIngress_ still conflicts with TapAggIngress_.
   auto const conflict = [ & ]( FeatureId a, Counters::FeatureAttributes const & its, FeatureId b ) {
      return chip.isConflictingCrpsFeature( source, source, a, its, b, {} );
   };
   EXPECT_TRUE( conflict( PbrIngress_, {}, AclIngress_ ) );
   EXPECT_FALSE( conflict( PbrIngress_, { .pbrShareable = 1 }, AclIngress_ ) );
   EXPECT_TRUE( conflict( PbrIngress_, { .pbrShareable = 1 }, TapAggIngress_ ) );
   EXPECT_FALSE( conflict( TapAggIngress_, { .tapAggShareable = 1 }, AclIngress_ ) );
   EXPECT_FALSE( conflict( PbrIngress_, {}, PbrIngress_ ) );
}

// The sort by priority isn't stable, and features that go have to make room before others come.
TEST( CrpsPolicy, PrioritiesAreDistinctAndInOrder ) {
   auto const policy = CrpsCounters::crpsAllocationInfoFactory();
   // Sets drop duplicates, so a size below the number of features gives away two equal priorities.
   std::set<U32> released, alwaysOn, others;
   std::set<Vek::String> names;
   for( FeatureId const feature : allFeatures() ) {
      released.insert( policy->startupPriority( feature, false ) );
      ( policy->isStaticCrpsFeatureHas( feature ) ? alwaysOn : others )
         .insert( policy->startupPriority( feature, true ) );
      names.insert( stringValue( feature ) );
   }
   EXPECT_EQ( released.size(), allFeatures().size() );
   EXPECT_EQ( alwaysOn.size() + others.size(), allFeatures().size() );
   // With the next line this orders three groups: priorities asked for with false, then the static
   // features, then the others. The lowest of one group has to lie above the highest of the next.
   EXPECT_GT( *released.begin(), *alwaysOn.rbegin() );
   EXPECT_GT( *alwaysOn.begin(), *others.rbegin() );
   EXPECT_EQ( names.size(), allFeatures().size() ); // they name shared memory
}

TEST( CrpsIndex, PlacesFieldsByMajor ) {
   struct {
      FapRevMajor major;
      // The offset is given with its lowest bit, the admission result, still 0. On majorQumranAx_
      // 1023 << 4 | 1 << 3 | 3 << 1 makes 16382. On majorJericho2_ the queue pair starts at bit 3
      // and the destination class is bit 12, which makes 4140. On majorQumran2a_ 600 loses its 512
      // and leaves 88.
      U32 qPair, tcLsb, destinationClass, offset;
   } const cases[] = {
      { majorJerichoPlus_, 100, 0, 0, 1600 }, { majorQumranAx_, 1023, 3, 1, 16382 },
      { majorJericho2_, 5, 2, 1, 5 << 3 | 2 << 1 | 1 << 12 }, { majorJericho2c_, 5, 2, 0, 44 },
      { majorQumran2a_, 600, 0, 0, 88 << 3 }, // nine bits
   };
   for( auto const & expected : cases ) {
      EgressTmCrpsIndex index( expected.major );
      index.qPairIs( expected.qPair );
      index.tcLsbIs( expected.tcLsb );
      index.destinationClassIs( expected.destinationClass );
      EXPECT_EQ( index, expected.offset ) << stringValue( expected.major );
      EXPECT_EQ( index.tcLsb(), expected.tcLsb );
      EXPECT_EQ( index.destinationClass(), expected.destinationClass );
      index.admissionResultIs( CrpsCounters::dropped );
      EXPECT_EQ( index, expected.offset | 1 );
   }
   EgressQueueCrpsIndex queue( majorArad_ );
   queue.fapPortIs( 259 );
   queue.tcIs( 5 );
   // 259 is 256 + 3 and only the 3 stays, so 3 << 7 plus 5 << 4 makes 464.
   EXPECT_EQ( queue, 464 );
   EXPECT_EQ( queue.fapPort(), 3 );
}

TEST( CrpsIndex, RefusesWhatLiesBeyondItsRange ) {
   EXPECT_EQ( EgressTmCrpsIndex( majorJericho2_, 8191 ), 8191 );
   EXPECT_THROW( EgressTmCrpsIndex( majorJericho2_, 8192 ), Vek::RangeException );
   EXPECT_DEATH( EgressTmCrpsIndex( majorArad_, 0 ), "Unexpected fapRevMajor" );
   // The limits follow the number of queues at run time. IngressVoqCrpsIndex has two entries for
   // each queue, so 1999 is the last; IngressMaxQueueSizeCrpsIndex has one, so 1000 is already too
   // far.
   SystemLimits::instance()->totalVoqsIs( 1000 );
   EXPECT_EQ( IngressVoqCrpsIndex( 1999 ), 1999 );
   EXPECT_THROW( IngressVoqCrpsIndex( 2000 ), Vek::RangeException );
   try {
      IngressMaxQueueSizeCrpsIndex( 1000 );
      // Reached only if the constructor lets 1000 through. The exception is caught by hand because
      // its message is compared as well.
      ADD_FAILURE();
   } catch( Vek::RangeException const & error ) {
      EXPECT_STREQ( error.what(),
         "IngressMaxQueueSizeCrpsIndex::offset < 0 or > "
         "CrpsCounters::IngressMaxQueueSizeCounters::maxEntry not allowed" );
   }
   EXPECT_DEATH( EgressAclMlagCrpsIndex( majorJericho_ ).acePtrIndexIs( 88 ), "acePtrIndex" );
}
