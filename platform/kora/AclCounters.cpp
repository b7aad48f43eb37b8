/*
 * Tells from a feature's inTable where its access-list counts are kept, and mounts and unmounts
 * that memory for writing. Direct features share one array for each FAP, while indirect ones have
 * a table for each FAP and feature.
 */
#include "kora/AclCounters.h"

#include "kora/CrpsFeatures.h"

namespace Hardware::Kora {

namespace {

auto tableOf( FapId fap, FlexCounters::FeatureId feature ) {
   return Catalogue::ruleTable( fap, stringValue( feature ).c_str() );
}

} // namespace

Vek::Ptr<Counters::FeatureIdList> AclCountersUtil::aclCountersFeatureIdList() {
   auto const features = Vek::make<Counters::FeatureIdList>();
   // The comparison relies on the order of the enumerators: aclTable and whatever has a higher
   // value belongs here.
   for( CrpsFeature const & feature : crpsFeatures )
      if( feature.inTable >= CrpsFeature::aclTable )
         features->featureIdIs( feature.id );
   return features;
}

// False for a feature outside the access-list tables, whatever its flex counter setting.
bool AclCountersUtil::isSwitchedOff( FeatureId feature ) {
   return crpsFeature( feature ).inTable >= CrpsFeature::aclTable
      && !CrpsCounters::isFlexCounterTableFeature( feature );
}

bool AclCountersUtil::isDirectTcamMappedFeature( FeatureId feature, FapRevMajor ) {
   return crpsFeature( feature ).inTable == CrpsFeature::aclTable;
}

bool AclCountersUtil::isIndirectTcamMappedFeature( FeatureId feature, FapRevMajor ) {
   return crpsFeature( feature ).inTable == CrpsFeature::indirectAclTable;
}

Vek::Ptr<AclCountersDirectMem> AclCountersUtil::mountDirectTcamMappedMem(
   Entities const & entities, Vek::Ptr<Status const> const & status, FapId fap ) {
   // The features share the cells, so the largest need counts and not the sum. If two features
   // need 100 and 400 counters a core, a FAP with at most 2 cores gets 800 cells.
   U32 cells = 0;
   for( FeatureId const feature : aclCountersFeatureIdList()->featureId() )
      cells = std::max( cells, CrpsCounters::maxCountersPerCoreForFeature( status, feature ) );
   auto const memory = mountTable<AclCountersDirectMem>( entities, Catalogue::ruleCells( fap ), VekPlinx::writer );
   memory->aclCounter().resize( cells * status->maxNumCoresPerFap() );
   return memory;
}

Vek::Ptr<AclCountersIndirectMem> AclCountersUtil::mountIndirectTcamMappedMem(
   Entities const & entities, FapId fap, FeatureId feature ) {
   return mountTable<AclCountersIndirectMem>( entities, tableOf( fap, feature ), VekPlinx::writer );
}

void AclCountersUtil::unmountDirectTcamMappedMem(
   Entities const & entities, FapId fap, Vek::Ptr<AclCountersDirectMem> const & memory ) {
   // The array is emptied while it is still mounted; after that, the table is unmounted by its
   // path alone.
   memory->aclCounter().resize( 0 );
   VekPlinx::unmountTable( entities, Catalogue::ruleCells( fap ) );
}

// The path is built anew from fap and feature, so both must be those that the memory was mounted
// with.
void AclCountersUtil::unmountIndirectTcamMappedMem(
   Entities const & entities, FapId fap, FeatureId feature, Vek::Ptr<AclCountersIndirectMem> const & memory ) {
   memory->aclCounterEntryDelAll();
   VekPlinx::unmountTable( entities, tableOf( fap, feature ) );
}

} // namespace Hardware::Kora
