// The one order in which the agent makes its helpers and state machines. A machine may act as soon as it exists, so
// each comes after what it reads; who clears counters comes last, when everybody who keeps some is there. The
// order also decides who hears of a change first: CounterEngineSm reads a pulled card's last drops before
// IntfAclDropCountersSm takes them.

#include "agent/CounterAgent.h"
#include "base/AgentTrace.h"
#include "flitlogger/Flitlogger.h"
#include "vek/Env.h"

namespace KoraCounters {

// Builds from the chips upwards: first the rings that carry commands, then the machines that
// program and drain the counter engine, then the counter features, and at the end the machines
// that turn counts into the tables. It reads mounts, settled status and the DMA size as
// attributes, so doMountsComplete calls it last.
void Agent::doCreateSms() {
   VEK_TRACE( agentTrace, 8, "Agent::doCreateSms" );
   // First, because the error helper of the command rings already writes to the default fast-trace
   // handle.
   startFastTrace();
   fapInfoDirIs( Vek::make<Uxo::Counters::FapInfoDir>() );
   // Both accessors are made long before the machines that look after them, since createFeatureSms
   // hands them to QueueCountersControlSm.
   intfDiscardCountersIs( Vek::make<IntfDiscardCountersAccessor>() );
   intfQueueCountersIs( Vek::make<IntfQueueCountersAccessor>( allIntfQueueCounters(), queueCounterWriterConfig() ) );
   // validFapSm and the lite ring manager share this one object, so it precedes both.
   validCopIs( SchanAccel::validCopFactory() );
   validFapSmIs( fapInfoDir(), koraStatus(), validCop(), coprocessorAssociatedInfo() );
   createLiteRingManager();
   createCommandRings();
   flushEntityLogSmIs( flushEntityLogConfig(), static_cast<CAgent *>( this ) );
   readyCopStatusIs( "readyCopStatus" );
   koraCmdletRequiredStatusIs();
   copReadinessSmIs( coprocessorStatus(), coprocessorAssociatedInfo(), readyCopStatus(), koraCmdletRequiredStatus() );

   // These two are held in locals because several machines must get the same objects: the shadow,
   // program and interrupt machines share downloadRequest, and the shadow, FIFO and program
   // machines share bypassHardware.
   auto const downloadRequest = Hardware::Kora::SchanAccelShadow::downloadRequestFactory();
   auto const bypassHardware = Hardware::Kora::bypassHardwareFactory();
   shadowConfigIs();
   shadowStatusIs();
   schanAccelShadowSmIs( shadowConfig(), shadowStatus(), U64{ 4096 }, crpsCmdRingConfig(), crpsCmdRingStatus(),
      koraCmdletRequiredStatus(), downloadRequest, bypassHardware );

   // fifoDmaSm and crpsProgramSm meet in this config and status, so both exist before either
   // machine.
   fifoDmaConfigIs();
   fifoDmaStatusIs();
   fifoDmaSmIs( koraStatus(), sliceConfig(), fifoDmaConfig(), fifoDmaStatus(), bypassHardware );
   crpsProgramSmIs( koraCmdletRequiredStatus(), koraStatus(), counterEngineHwConfig(),
      counterEngineStatusDirKoraCounters(), counterEnginePollStatus(), fifoDmaConfig(), fifoDmaStatus(),
      shadowStatus(), downloadRequest, bypassHardware, flushEntityLogConfig(),
      crpsProgramHelperFactoryImplFactory( koraStatus(), koraCmdletRequiredStatus(), shadowConfig(), shadowStatus(),
         groupFeatureConfigDir(), groupFeatureStatus() ) );
   // Shared by the interrupt handler and crpsInterruptSm, which are made next.
   crpsInterruptDataIs( CrpsInterruptSm::agentInterruptDataFactory() );
   interruptHandlerSmIs( fapInterruptStatus(), crpsInterruptData(), crpsInterruptQuietPeriod );
   crpsInterruptSmIs( koraCmdletRequiredStatus(), crpsInterruptData(), downloadRequest );

   trafficClassMappingSmIs( trafficClassMapping(), qosStatus(), qosHwStatus() );
   // Kept as an attribute for later users: createDebugCounters and counterQueueSm take
   // internalDropSm, and counterInterfaceSm takes flowTrendMonitorSm from the next line.
   internalDropSmIs( internalDropStatus() );
   flowTrendMonitorSmIs( flowTrendStatus() );
   createDebugCounters();

   uxoL3IntfDataIs( "uxoL3IntfData" );
   // The table has to be set before the machine that is given it, and before createFeatureSms,
   // which builds KnownIntfs on it.
   uxoL3IntfData()->uxoL3IntfTableIs( Vek::make<UxoL3Intf::Table>( "uxoL3IntfTable" ) );
   uxoL3IntfData()->uxoL3IntfSmIs( bridgingConfig(), vlanIntfStatusDir(), uxoL3IntfData()->uxoL3IntfTable() );
   flexCounterTableDirIs( Vek::make<Uxo::FlexCounter::CounterTableDir>( "flexCounterTableDir" ) );
   flexCounterAgentSmIs( flexCounterAgentConfigDir(), flexCounterAgentStatusDir(),
      Vek::Ptr<Uxo::Counters::FapInfoDir const>(), flexCounterTableDir(), entityManager() );
   // A static call, as the aggregation machine itself is made only further down. It precedes
   // createFeatureSms because each feature machine is handed counterEngineStatus there.
   CrpsStatusAggregationSm::finishPublication( *counterEngineHwConfig(), *counterEngineStatus() );
   createFeatureSms();
   // flexCounterSmDir is created and filled by createFeatureSms, so the handler cannot be made any
   // earlier.
   auto const entryHandler = Vek::make<CrpsEntryHandler>( counterEngineStatus(), flexCounterSmDir() );
   auto const accessor = Vek::make<CounterEngineAccessor>(
      koraStatus(), tmMapping(), trafficClassMapping(), counterEngineStatus(), entityManager(), true );

   // Makes the resolved feature directory that crpsAllocationSm takes on the next line, and sets
   // fcFeatureConfigDir on the way.
   resolveFeatures();
   crpsAllocationSmIs( specialCounterFeaturesResolvedFeatureConfigDir(), koraStatus(), counterEngineHwConfig() );
   crpsStatusAggregationSmIs( fcFeatureStatusDir(), koraStatus(), counterEngineHwConfig(),
      counterEngineStatusDirKoraCounters(), counterEngineStatusDirKoraFap(), counterEngineStatus(),
      Hardware::Kora::CrpsCounters::crpsAllocationInfoFactory() );
   // The same accessor seen as const. The discard, queue and ACL drop users get this view, while
   // counterEngineSm and counterQueueSm get the one that may change it.
   Vek::Ptr<CounterEngineAccessor const> const counters = accessor;
   intfDiscardCountersSmIs( intfStatusDir(), intfDiscardCounters(), counters );
   intfQueueCountersSmIs(
      intfStatusDir(), intfQueueCounters(), counters, intfConfigDir(), globalIntfConfig(), entityManager() );
   counterEngineSmIs( koraStatus(), sliceConfig(), voqConfig(), voqStatus(), counterEngineStatus(),
      counterEnginePollStatus(), accessor, entryHandler,
      Vek::Ptr<Vek::Dir const>( counterEngineStatusDirKoraCounters() ) );
   counterQueueSmIs( koraStatus(), tmMapping(), clearCountersRequest(), clearEgressMlagCountersRequest(), voqStatus(),
      accessor, debugCliConfig(), internalDropSm() );
   // The names keep so many similar pointers from being swapped unnoticed. C++ wants them in the
   // order in which the struct declares its members, so a new input goes in at its declared place.
   counterInterfaceSmIs( CounterInterfaceInputs{
      .config = intfConfig(),
      .status = intfStatus(),
      .intfConfigDir = intfConfigDir(),
      .intfStatusDir = intfStatusDir(),
      .allEthIntfCounters = allEthIntfCounters(),
      .ethIntfCounterWriterStatus = ethIntfCounterWriterStatus(),
      .globalIntfConfig = globalIntfConfig(),
      .koraStatus = koraStatus(),
      .tmMapping = tmMapping(),
      .intfCmdRingConfig = intfCmdRingConfig(),
      .intfCmdRingStatus = intfCmdRingStatus(),
      .liteRingManagerSm = liteRingManagerSm(),
      .fapInfoDir = fapInfoDir(),
      .trafficClassMapping = trafficClassMapping(),
      .hwCapabilities = hwCapabilities(),
      .uxoHwConfig = uxoHwConfig(),
      .intfDiscardCounters = intfDiscardCounters(),
      .flowTrendMonitorSm = flowTrendMonitorSm(),
      .pfcConfig = pfcConfig(),
      .pfcWatchdogConfig = pfcWatchdogConfig(),
      .entityManager = entityManager(),
      .macsecStatus = macsecStatus(),
      .intfCounterRegDir = intfCounterRegDir(),
   } );

   tableCapacitySmIs( capacityConfig(), capacityStatus() );
   intfAclDropCountersHelperIs( "platformHelper", counters );
   intfAclDropCountersSmIs( intfStatusDir(), intfAclDropCountersDir(), intfAclDropCountersHelper(), aclDropConfig(),
      counterEnginePollStatus() );
   clearCountersSmIs( koraCliReqConfig(), clearCountersRequest(), clearCountersStatus() );
}

// Two machines are given specialDebugCounters to populate, one for internal drops and one for the
// other chip counters, before counterDebugSm takes it together with the external accessor.
// internalDropSm must exist by now.
void Agent::createDebugCounters() {
   externalDebugCounterAccessorIs();
   externalDebugCounterSmIs( fapInfoDir(), externalDebugCounterAccessor(), entityManager() );
   specialDebugCountersIs();
   internalDropPopulateSmIs( internalDropSm(), specialDebugCounters() );
   specialStatusPopulateSmIs( fapInfoDir(), debugStatus(), koraStatus(), specialDebugCounters(), lemCounter(),
      qosHwCounter(), ipsecEngineDebugCounter(), ireEventorCounterTable(), fapIngressBwCounters() );
   counterDebugSmIs( debugConfig(), debugCliConfig(), snapshotCliConfig(), debugStatus(), debugDescriptor(),
      koraStatus(), liteRingManagerSm(), fapInfoDir(), externalDebugCounterAccessor(), specialDebugCounters() );
}

// From what all agents and the command line ask for to the features that are to be counted.
void Agent::resolveFeatures() {
   // A chain in which each stage reads what the one before gives out: the aggregator's directory
   // feeds the default resolution, whose result feeds the special one, whose result goes to
   // crpsAllocationSm.
   fcFeatureConfigAggregatorSmIs( fcFeatureConfigAgentRequestBaseDir() );
   // Not a directory of its own but the aggregator's output, so the aggregator has to be made
   // first.
   fcFeatureConfigDirIs( fcFeatureConfigAggregatorSm()->featureConfigDir() );
   for( auto const & [ feature, alwaysOn ] :
      Hardware::Kora::CrpsCounters::crpsAllocationInfoFactory()->isStaticCrpsFeature() )
      fcFeatureConfigKoraCountersRequestDir()->featureIs( feature, Uxo::FlexCounter::enabled_ );
   // Each result directory is made just before the machine that takes it as its last argument.
   defaultResolvedFeatureConfigDirIs();
   featureDefaultResolutionSmIs( fcFeatureConfigDir(), defaultResolvedFeatureConfigDir() );
   specialCounterFeaturesResolvedFeatureConfigDirIs();
   specialCounterFeaturesResolutionSmIs( defaultResolvedFeatureConfigDir(), koraCliConfig(), koraStatus(),
      groupSizeInfo(), mirrorRateLimitStatus(), specialCounterFeaturesResolvedFeatureConfigDir() );
}

void Agent::startFastTrace() {
   // When switched off, nothing is initialized and no file name is formed.
   if( Env::flitloggerDisabled() )
      return;
   // Without a directory from the environment the name carries a %d: an agent called "X" gives
   // "X-%d.fl", and "X.fl" if a directory is set.
   Vek::String const file = name() + ( Env::flitloggerDir() ? "" : "-%d" ) + ".fl";
   VEK_TRACE( agentTrace, 8, "Agent::doCreateSms flPrefix: ", file );
   Flitlogger::SizeSpec sizes;
   sizes.fill( 32 );
   Flitlogger::initialize( file, sizes, nullptr, 0, 24, Flitlogger::MultiThreading( 0 ), true, 512 );
}

} // namespace KoraCounters
