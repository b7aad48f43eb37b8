#pragma once
// Programming of the counter engines. A helper writes the entries that one step of one source needs into the chip's
// tables, through the register shadow: from there they reach the chip, now or when hardware is no longer bypassed.
//
//  - program( true ) writes them, program( false ) clears them, also where they were never written.
//  - Each call raises the helper's version once: on a later pass, when the chip has confirmed them all. What it refuses
//    or misses is written again until then.
//  - A chip that has left is answered for, but nothing is written: its registers went with it.

#include "kora/Allocation.h"
#include "kora/SchanAccess.h"
#include "koracounters/SmAllocationInfo.h"
#include "vek/Dir.h"
#include "vek/Loop.h"

namespace KoraCounters {

// The tables, one of each on every core. An entry of 0 does nothing.
struct CrpsTables {
   using CrpsSource = Hardware::Kora::Counters::CrpsSource;

   using Counting = Hardware::ErppCounterTypeTable;   // entry 0: whether the core counts at all
   using Features = Hardware::IppcMapStatisticObject; // by source and feature: whether the source counts it, and how
   using Engines = Hardware::CrpsTypeMapMem;          // by engine: its source, and the first address that it counts
   using Enabled = Hardware::CrpsExpansionMapMem;     // by engine

   static U32 number( CrpsSource const & source ) { return source.sourceType << 5 | source.instance; }

   static U32 featureEntry( CrpsSource const & source, FlexCounters::FeatureId feature ) {
      return static_cast<U32>( feature ) << 8 | number( source );
   }

   static U32 engine( CrpsSource const & source, U32 firstAddress ) { return firstAddress << 8 | number( source ); }

   static CrpsSource sourceOf( U32 engine ) { return { engine >> 5 & 7, static_cast<U16>( engine & 31 ) }; }

   static U32 firstAddressOf( U32 engine ) { return engine >> 8; }
};

class CrpsProgramHelperBase : public Vek::Entity {
 public:
   virtual void program( bool enable ) = 0;

   VEK_ATTR( U32, version );
};

class CrpsProgramHelperFactory : public Vek::Entity {
 public:
   using FapId = Hardware::Kora::FapId;
   using Allocation = Hardware::Kora::CrpsSourceAllocationInfoPtr;
   using Helper = Vek::Ptr<CrpsProgramHelperBase>;

   virtual Helper hardwareInitHelper( FapId fap ) = 0;
   virtual Helper featureHelper( FapId fap, FlexCounters::FeatureId feature, Allocation const & allocation ) = 0;
   virtual Helper counterEngineConfigHelper( FapId fap, Allocation const & allocation ) = 0;
   virtual Helper counterEngineEnableHelper( FapId fap, Allocation const & allocation ) = 0;

   VEK_ATTR( bool, answersAtOnce ); // inside each call, for who wants to see that too
};

Vek::Ptr<CrpsProgramHelperFactory> crpsProgramHelperFactoryImplFactory(
   Vek::Ptr<Hardware::Kora::Status const> const & status,
   Vek::Ptr<Hardware::Kora::KoraCmdletRequiredStatus const> const & required,
   Vek::Ptr<Hardware::Kora::SchanAccelShadow::ShadowConfig> const & shadowConfig,
   Vek::Ptr<Hardware::Kora::SchanAccelShadow::ShadowStatus const> const & shadowStatus,
   Vek::Ptr<Vek::Dir const> const & groupFeatureConfigDir, Vek::Ptr<GroupFeatureStatus> const & groupFeatureStatus );

} // namespace KoraCounters
