// The agent's state at a glance, one row an attribute. Included several times: whoever includes it defines the rows
// that matter to him (CounterAgent.h declares the attributes, CounterAgent.cpp requests the mounts, fetches them and
// takes all down).
//
//    MOUNT( attribute, type, mode, path )   held in the attribute once the mounts are complete; never null
//    VIEW( type, mode, path )               in the agent's view of the database, held by nobody or by features
//    LOCAL( attribute, type, name, path )   an entity that the agent adds to its own view
//    TABLE( attribute, type, size, its )    a shared table that the agent writes, by its name in plinx/Catalogue.h
//    SHARED( attribute, type )              made elsewhere, handed to several machines
//    MADE( attribute, type )                made and owned by the agent; taken down in this order
//
// Mounts are requested in the order of their rows. A path that begins with a slash lies below the cell's own path.
//
// koraStatus(), tmMapping() and coprocessorAssociatedInfo() don't give what is mounted there, but the settled copies of it
// (SettledStatus.h).

#ifndef MOUNT
#define MOUNT( attribute, type, mode, path )
#endif
#ifndef VIEW
// Empty defaults like this one make the rows that an includer hasn't defined vanish; without them
// the preprocessor would leave the rows standing as broken code. VIEW and MOUNT rows are mixed, so
// whoever requests the mounts must define both for the same inclusion, or the order of the rows is
// lost. VIEW has no attribute to declare, and its types stand without const although their modes
// begin with r; in MOUNT rows such modes go with a const type, and the writing ones with a plain
// type.
#define VIEW( type, mode, path )
#endif
#ifndef LOCAL
// Rows end without a semicolon, so each definition has to bring whatever its expansion needs, be
// it a declaration or a statement. The name comes before the path here, and in both rows it is the
// type's name without its namespace. Since a path is given too, an includer that creates the
// entity and one that only declares the attribute can work from the same row, each leaving the
// arguments it doesn't need unused.
#define LOCAL( attribute, type, name, path )
#endif
#ifndef TABLE
// The size is pasted as an expression, not as a value worked out here. For allEthIntfCounters it
// reads koraStatus()->intfTableSize(), so a definition that uses the size must expand where
// koraStatus() can be called and already has its status; one that only declares the attribute can
// ignore it. The last argument is a bare word such as ports, which means nothing by itself: the
// definition has to put it into a context where that name is known. The other rows have fixed
// sizes, 128 or 192.
#define TABLE( attribute, type, size, its )
#endif
#ifndef SHARED
// The rows give no path and no size, so nothing here tells how the object comes about; the code
// that makes it has to set the attribute before a machine is handed it. Some types are written
// without a namespace, such as FlexCounterSmDir, so the rows must expand where those names can be
// found. As with the other kinds, the type is a macro argument and can't hold a comma outside
// parentheses, which a template with two arguments would bring.
#define SHARED( attribute, type )
#endif
#ifndef MADE
// The place of a row decides when its object goes: settledStatus is first and
// specialStatusPopulateSm last, so a new row needs a place that suits whatever still uses the
// object. The type ::Agent::FlushEntityLogSm starts from the global namespace because inside
// KoraCounters a plain Agent means the agent's own class. All six macros are undefined at the end
// of the table, and there is no include guard, so each inclusion starts afresh and has to be
// preceded by its own definitions.
#define MADE( attribute, type )
#endif

// clang-format off
MOUNT( sliceConfig,                  Hardware::Kora::SliceConfig const,                   "r",  "hardware/kora/system/config/slice" )
VIEW(                                Vek::Dir,                                            "ri", "hardware/kora/fap/config/fru/fap" )
VIEW(                                Vek::Dir,                                            "ri", "hardware/kora/fe/config/fru/fe" )
MOUNT( koraStatus,                   Hardware::Kora::Status const,                        "r",  "hardware/kora/system/status/kora" )
MOUNT( koraCliConfig,                Hardware::Kora::CliConfig const,                     "r",  "hardware/kora/system/config/cli" )
MOUNT( koraCliReqConfig,             Hardware::Kora::CliReqConfig const,                  "r",  "hardware/kora/system/config/clireq" )
MOUNT( clearEgressMlagCountersRequest, Hardware::Kora::ClearEgressMlagCountersRequest const, "r", "hardware/kora/counter/clear/request/egress/mlag" )
VIEW(                                Hardware::Kora::FruConfig,                           "r",  "hardware/kora/system/config/fru" )
MOUNT( tmMapping,                    KoraTm::TmMapping const,                             "r",  "hardware/kora/tm/mapping" )
MOUNT( koraLagStatus,                Hardware::KoraLag::Status const,                     "r",  "hardware/kora/lag/koraLagStatus" )
MOUNT( mirrorRateLimitStatus,        Hardware::Kora::MirrorRateLimitStatus const,         "r",  "hardware/kora/mirror/rateLimit/status" )
MOUNT( debugConfig,                  Uxo::Counters::Config,                               "w",  "hardware/kora/counter/debug/config" )
MOUNT( snapshotCliConfig,            Uxo::Counters::CliConfigSnapshot const,              "r",  "hardware/kora/counter/debug/cli/snapshot" )
MOUNT( debugCliConfig,               Uxo::Counters::CliConfig const,                      "r",  "hardware/kora/counter/debug/cli/config" )
MOUNT( debugStatus,                  Uxo::Counters::Status,                               "w",  "hardware/kora/counter/debug/status" )
MOUNT( debugDescriptor,              KoraCounters::FapDescriptorDir,                      "w",  "hardware/kora/counter/debug/descriptor" )
MOUNT( ecnCounterStatus,             KoraCounters::VoqCounters::Status,                   "w",  "hardware/kora/counter/ecn/status" )
MOUNT( intfConfig,                   Uxo::Counters::CliConfig const,                      "r",  "counter/global/intfconfig" )
MOUNT( intfStatus,                   Hardware::Kora::Counters::Status,                    "w",  "hardware/kora/counter/intf/status" )
MOUNT( clearCountersStatus,          KoraCounters::ClearCountersStatus,                   "w",  "hardware/kora/counter/clear/status" )
MOUNT( voqConfig,                    KoraCounters::VoqCounters::Config const,             "r",  "hardware/kora/counter/voq/config" )
MOUNT( voqStatus,                    KoraCounters::VoqCounters::Status,                   "w",  "hardware/kora/counter/voq/status" )
MOUNT( trafficClassMapping,          KoraCounters::TrafficClassMapping,                   "w",  "hardware/kora/counter/trafficClassMapping" )
MOUNT( groupFeatureConfigDir,        Vek::Dir const,                                      "ri", "hardware/kora/counter/groupFeature/config" )
MOUNT( groupFeatureStatus,           KoraCounters::GroupFeatureStatus,                    "w",  "hardware/kora/counter/groupFeature/status" )
MOUNT( coprocessorStatusAttrLog,     SchanAccel::CoprocessorStatusAttrLog const,          "r",  "/hardware/schanAccel/lindel/coprocessor/chipaccel" )
MOUNT( coprocessorAssociatedInfo,    Hardware::Kora::CoprocessorAssociatedInfo const,     "r",  "hardware/kora/system/status/coprocessorInfo" )
VIEW(                                Vek::Dir,                                            "ri", "/hardware/kora/fap/status" )
VIEW(                                Hardware::PciDeviceStatusDir,                        "r",  "/hardware/pciDeviceStatusDir" )
MOUNT( counterEngineStatusDirKoraCounters, Vek::Dir,                                      "wi", "hardware/kora/crps/KoraCounters" )
MOUNT( counterEngineStatusDirKoraFap, Vek::Dir const,                                     "ri", "hardware/kora/crps/KoraFap" )
MOUNT( counterEngineStatus,          Hardware::Kora::CounterEngineStatus,                 "w",  "hardware/kora/system/counter/status" )
MOUNT( counterEngineHwConfig,        Hardware::Kora::CounterHwConfig,                     "w",  "hardware/kora/system/counter/config" )
MOUNT( fcFeatureConfigAgentRequestBaseDir, Vek::Dir const,                                "ri", "flexCounter/featureConfigDir" )
MOUNT( fcFeatureConfigKoraCountersRequestDir, Uxo::FlexCounter::FeatureConfigDir,         "w",  "flexCounter/featureConfigDir/koraCounters" )
MOUNT( fcFeatureStatusDir,           Vek::Dir,                                            "wi", "flexCounter/featureStatusDir" )
MOUNT( flexCounterAgentConfigDir,    Vek::Dir,                                            "wi", "flexCounter/agent/configDir" )
MOUNT( flexCounterAgentStatusDir,    Uxo::FlexCounterAgent::StatusDir,                    "w",  "/flexCounter/agent/statusDir" )
MOUNT( counterEnginePollStatus,      Hardware::Kora::CounterEnginePollStatus,             "w",  "hardware/kora/system/counter/pollStatus" )
MOUNT( fapInterruptStatus,           Kora::Interrupts::KoraInterruptStatus const,         "r",  "hardware/kora/interrupt/fap" )
VIEW(                                Vek::Dir,                                            "ri", "hardware/kora/sliceInterrupt" )
MOUNT( intfHwCapability,             Interface::Hardware::Capability const,               "r",  "interface/hardware/capability" )
MOUNT( ethLagIntfConfigDir,          Interface::EthLagIntfConfigDir const,                "r",  "interface/config/eth/lag" )
MOUNT( lagConfig,                    Lag::Config const,                                   "r",  "lag/config" )
VIEW(                                Vek::Dir,                                            "ri", "lag/input/config" )
MOUNT( ethIntfCounterWriterStatus,   Interface::EthIntfCounterWriterStatus,               "wc", "interface/ethIntfCounter/writerStatus/KoraCounters" )
MOUNT( queueCounterWriterConfig,     Interface::QueueCounter::WriterConfig,               "wc", "/interface/queueCounter/writerConfigDir/KoraCounters" )
MOUNT( ethIntfStatusDir,             Interface::EthIntfStatusDir const,                   "r",  "interface/status/eth/intf" )
MOUNT( vlanIntfStatusDir,            Interface::VlanIntfStatusDir const,                  "r",  "interface/status/eth/vlan" )
MOUNT( globalIntfConfig,             Interface::GlobalIntfConfig const,                   "r",  "interface/config/global" )
VIEW(                                Interface::SubIntfConfigDir,                         "r",  "interface/config/subintf" )
VIEW(                                Interface::SubIntfStatusDir,                         "r",  "interface/status/subintf" )
MOUNT( qosStatus,                    Qos::Status const,                                   "r",  "qos/status" )
MOUNT( qosHwStatus,                  Qos::HwStatus const,                                 "r",  "qos/hardware/status/global" )
MOUNT( qosHwCounter,                 Qos::HwCounter,                                      "w",  "qos/hardware/counter" )
MOUNT( qosSliceHwStatusDir,          Vek::Dir const,                                      "ri", "/qos/hardware/status/slice" )
MOUNT( internalDropCliConfig,        Uxo::Counters::InternalDrop::CliConfig const,        "r",  "hardware/counter/internalDrop/config/cli" )
MOUNT( internalDropSharedConfig,     Uxo::Counters::InternalDrop::SharedConfig const,     "r",  "hardware/counter/internalDrop/config/shared" )
MOUNT( flowTrendSharedConfig,        Uxo::Counters::FlowTrendMonitor::SharedConfig const, "r",  "hardware/counter/flowTrendMonitor/config/shared" )
MOUNT( macsecStatus,                 Macsec::Status const,                                "r",  "macsec/status" )
MOUNT( bridgingConfig,               Bridging::Config const,                              "r",  "bridging/config" )
MOUNT( hwCapabilities,               Bridging::HwCapabilities const,                      "r",  "bridging/hwcapabilities" )
VIEW(                                Bridging::VlanCountersCliReq,                        "r",  "bridging/vlan/clireq" )
MOUNT( capacityConfig,               UxoCapacity::TableThreshold const,                   "r",  "hardware/capacity/config" )
MOUNT( capacityStatus,               Vek::Dir const,                                      "ri", "hardware/capacity/status" )
MOUNT( bridgingHwEnabled,            Bridging::HwEnabled,                                 "w",  "bridging/hwenabled" )
MOUNT( uxoHwConfig,                  Uxo::HwConfig const,                                 "r",  "hardware/uxo/config" )
VIEW(                                Uxo::HwCliConfig,                                    "r",  "hardware/uxo/cliconfig" )
MOUNT( lemCounter,                   Hardware::Kora::L3Counters::LemCounter,               "w",  "hardware/kora/l3/counter/lem" )
MOUNT( aclDropConfig,                Interface::AclDropConfig,                            "wc", "interface/aclDropCounter/aclDropConfigDir/KoraCounters" )
MOUNT( pfcConfig,                    Pfc::Config const,                                   "r",  "dcb/pfc/config" )
MOUNT( pfcWatchdogConfig,            Hardware::Kora::PfcWatchdogConfig,                   "w",  "hardware/kora/pfcWatchdog/config" )

LOCAL( intfConfigDir, Interface::AllEthPhyIntfConfigDir, "AllEthPhyIntfConfigDir", "interface/config/eth/phy/all" )
LOCAL( intfStatusDir, Interface::AllEthPhyIntfStatusDir, "AllEthPhyIntfStatusDir", "interface/status/eth/phy/all" )

TABLE( allEthIntfCounters,           Interface::AllEthIntfCounterPlinx,                   koraStatus()->intfTableSize(), ports )
TABLE( allIntfQueueCounters,         Interface::QueueCounter::AllIntfQueueCounters,       koraStatus()->intfTableSize(), transmitQueues )
TABLE( intfAclDropCountersDir,       Plinx::Interface::AllDropCounterDir,                 128, denied )
TABLE( internalDropStatus,           Uxo::Counters::InternalDrop::Status,                 128, drops )
TABLE( flowTrendStatus,              Uxo::Counters::FlowTrendMonitor::Status,             128, trends )
TABLE( ipsecEngineDebugCounter,      KoraLibCounters::IpsecEngineDebugCounter,            128, ipsec )
TABLE( ireEventorCounterTable,       KoraCounters::IreEventorCounterTable,                128, samples )
TABLE( fapIngressBwCounters,         Hardware::Kora::FapIngressBwCounter,                 192, cores )

SHARED( fapInfoDir,                  Uxo::Counters::FapInfoDir )
SHARED( intfDiscardCounters,         IntfDiscardCountersAccessor )
SHARED( intfQueueCounters,           IntfQueueCountersAccessor )
SHARED( validCop,                    SchanAccel::ValidCop )
SHARED( crpsInterruptData,           Kora::Interrupts::AgentInterruptData )
SHARED( fcFeatureConfigDir,          Uxo::FlexCounter::FeatureConfigDir const )
SHARED( flexCounterTableDir,         Uxo::FlexCounter::CounterTableDir )
SHARED( flexCounterSmDir,            FlexCounterSmDir )
SHARED( flexCounterCommonSmInfo,     FlexCounterCommonSmInfo )

MADE( settledStatus,                 SettledStatus )
MADE( intfCounterRegDir,             Hardware::Kora::IntfCounterRegDir )
MADE( fifoDmaConfig,                 FifoDmaConfig )
MADE( fifoDmaStatus,                 FifoDmaStatus )
MADE( defaultResolvedFeatureConfigDir, FeatureConfigDir )
MADE( specialCounterFeaturesResolvedFeatureConfigDir, FeatureConfigDir )
MADE( shadowConfig,                  Hardware::Kora::SchanAccelShadow::ShadowConfig )
MADE( shadowStatus,                  Hardware::Kora::SchanAccelShadow::ShadowStatus )
MADE( specialDebugCounters,          SpecialDebugCounters )
MADE( externalDebugCounterAccessor,  ExternalDebugCounterAccessor )
MADE( clearCountersRequest,          ClearCountersRequest )
MADE( groupSizeInfo,                 GroupSizeInfo )
MADE( coprocessorStatus,             SchanAccel::CoprocessorStatus )
MADE( coprocessorStatusAdapterSm,    SchanAccel::CoprocessorStatusAttrLogAdapterSm )
MADE( uxoL3IntfData,                 Uxo::UxoL3IntfData )
MADE( cmdRing,                       SchanAccel::SchanAccelCmdRing )
MADE( attachedCoprocessor,           SchanAccel::CoprocessorStatus )
MADE( readyCopStatus,                SchanAccel::CoprocessorStatus )
MADE( koraCmdletRequiredStatus,      Hardware::Kora::KoraCmdletRequiredStatus )
MADE( crpsCmdRingConfig,             SchanAccel::CmdRingConfig )
MADE( crpsCmdRingStatus,             SchanAccel::CmdRingStatus )
MADE( intfCmdRingConfig,             SchanAccel::CmdRingConfig )
MADE( intfCmdRingStatus,             SchanAccel::CmdRingStatus )
MADE( validFapSm,                    ValidFapSm )
MADE( externalDebugCounterSm,        ExternalDebugCounterSm )
MADE( copReadinessSm,                Hardware::Kora::CoprocessorReadinessSm )
MADE( cmdRingSm,                     SchanAccel::CmdRingSm )
MADE( liteRingManagerSm,             SchanAccel::SchanLiteRingManagerSm )
MADE( flushEntityLogSm,              ::Agent::FlushEntityLogSm )
MADE( trafficClassMappingSm,         TrafficClassMappingSm )
MADE( clearCountersSm,               ClearCountersSm )
MADE( counterPopulateHelper,         CounterPopulateHelper )
MADE( internalDropSm,                Uxo::Counters::InternalDrop::InternalDropSm )
MADE( flowTrendMonitorSm,            Uxo::Counters::FlowTrendMonitor::FlowTrendMonitorSm )
MADE( counterDebugSm,                CounterDebugSm )
MADE( intfDiscardCountersSm,         IntfDiscardCountersSm )
MADE( intfQueueCountersSm,           IntfQueueCountersSm )
MADE( counterEngineSm,               CounterEngineSm )
MADE( fcFeatureConfigAggregatorSm,   Uxo::FlexCounter::FeatureConfigAggregatorSm )
MADE( featureDefaultResolutionSm,    FeatureDefaultResolutionSm )
MADE( specialCounterFeaturesResolutionSm, SpecialCounterFeaturesResolutionSm )
MADE( crpsAllocationSm,              CrpsAllocationSm )
MADE( crpsStatusAggregationSm,       CrpsStatusAggregationSm )
MADE( schanAccelShadowSm,            Hardware::Kora::SchanAccelShadow::SchanAccelShadowSm )
MADE( crpsProgramSm,                 CrpsProgramSm )
MADE( interruptHandlerSm,            Kora::Interrupts::KoraHandlerSm )
MADE( crpsInterruptSm,               CrpsInterruptSm )
MADE( counterQueueSm,                CounterQueueSm )
MADE( counterInterfaceSm,            CounterInterfaceSm )
MADE( intfAclDropCountersHelper,     IntfAclDropCountersHelper )
MADE( intfAclDropCountersSm,         IntfAclDropCountersSm )
MADE( flexCounterAgentSm,            FlexCounterAgentSm )
MADE( tableCapacitySm,               UxoCapacity::CapacitySm )
MADE( fifoDmaSm,                     FifoDmaSm )
MADE( internalDropPopulateSm,        InternalDropPopulateSm )
MADE( specialStatusPopulateSm,       SpecialStatusPopulateSm )
// clang-format on

#undef MOUNT
#undef VIEW
#undef LOCAL
#undef TABLE
#undef SHARED
#undef MADE
