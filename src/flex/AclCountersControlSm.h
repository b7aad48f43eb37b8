#pragma once
// Counts what the rules of access lists match, by FAP, core and rule, in memory that the agents of those rules read.
//  - All features whose rules number their cells share one memory a FAP. It is there while one of them is enabled.
//  - The others have a table each and FAP.
//  - What is taken down is what was set up, whatever chips have come and gone meanwhile. Memory that a new kind of chip
//    needs is set up with its first count.

#include "feature/FlexCounterControlSm.h"
#include "kora/AclCounters.h"

namespace KoraCounters {

class AclCountersControlSm : public FlexCounterControlSm {
 public:
   static std::vector<FeatureId> const features;

   AclCountersControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   using AclCountersDirectMem = Hardware::Kora::AclCountersDirectMem;
   using AclCountersIndirectMem = Hardware::Kora::AclCountersIndirectMem;

   struct Feature { // what its counts need to find their cells
      U32 countersPerEntry;
      U32 countersPerCore;
      bool countsOctets;
      bool isDirect = false;                                           // has its part in the shared memory
      std::map<FapId, Vek::Ptr<AclCountersIndirectMem>> indirect = {}; // a table of its own
   };

   void setupCounterMemory() override {} // each feature has its own
   void cleanupCounterMemory() override {}
   void doEnableOrDisableFeature( FeatureId feature ) override;

   void setupMemory( FeatureId id );
   void cleanupMemory( FeatureId id );
   void setupDirectTcamMappedMem( Feature & feature );
   void cleanupDirectTcamMappedMem( Feature & feature );
   void setupIndirectTcamMappedMem( FeatureId id, Feature & feature );
   void cleanupIndirectTcamMappedMem( FeatureId id, Feature & feature );
   void updateDirectTcamMappedCounters( FeatureId id, Feature const & feature, FapId fap, LocalCoreId core,
      U32 counterHwAddr, U64 packets, U64 octets ) const;
   void updateIndirectTcamMappedCounters( FeatureId id, Feature const & feature, FapId fap, LocalCoreId core,
      U32 counterHwAddr, U64 packets, U64 octets ) const;

   Vek::Ptr<Keldo::EntityManager> const & entities() const { return commonSmInfo()->entityManager(); }

   template<class F>
   void forEachFap( F const & f ) const { // of the system, present or not
      for( U32 fap = 0; fap != commonSmInfo()->koraStatus()->maxFapsInSystem(); ++fap )
         f( FapId( fap ) );
   }

   std::unordered_map<FeatureId, Feature> features_;
   std::vector<Vek::Ptr<AclCountersDirectMem>> direct_; // by FAP
};

} // namespace KoraCounters
