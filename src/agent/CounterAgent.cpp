/*
 * Takes the agent from its mount requests to its teardown, mostly by including AgentTable.h again
 * and again with other macros, so that one row serves each stage. doInit asks for the mounts and
 * closes the group; doMountsComplete fetches them into attributes, fills in what is derived from
 * them and ends with doCreateSms. The steps in between read attributes that earlier steps set, so
 * their order matters. Both stages must form the same path for a row, which is why both go through
 * mountPath.
 */
#include "agent/CounterAgent.h"

#include "base/AgentTrace.h"

namespace KoraCounters {

using Vek::type;

// Drops the made objects in the order of their rows. This body runs before members are destroyed,
// so cmdRingMemory_ still maps the ring while the machines go.
Agent::~Agent() {
#define MADE( attribute, type ) attribute##Del();
#include "agent/AgentTable.h"
}

// Only a leading slash brings in the cell: if cellPath() is "c", then "/x" becomes "c/x", while
// "x" stays as it is.
Vek::String Agent::mountPath( Vek::String const & path ) const {
   return path.starts_with( '/' ) ? cellPath() + path : path;
}

void Agent::doInit() {
   VEK_TRACE( agentTrace, 0, "Creating agent ", agentKeldoName() );
   VEK_TRACE( agentTrace, 8, "Agent::doInit" );
   auto const mounts = entityManager()->getMountGroup( this );
// A row may name a const type for its attribute, but the mount asks for the plain one. VIEW rows
// are mounted without becoming attributes: fetchMounts defines no VIEW.
#define VIEW( Type, mode, path ) mounts->doMount( { mountPath( path ), type<std::remove_const_t<Type>>(), mode } );
#define MOUNT( attribute, Type, mode, path ) VIEW( Type, mode, path )
#include "agent/AgentTable.h"
   // These join the same group, so they have to be asked for before doClose.
   doFlexCounterFeatureMounts( mounts );

#define LOCAL( attribute, Type, name, path ) createLocalEntity( name, type<Type>(), path );
#include "agent/AgentTable.h"
   localEntitiesCreatedIs( true );
   mounts->doClose( false, "", 0.0 );
}

void Agent::doMountsComplete( Keldo::MountStatus status, Vek::Ptr<Keldo::EntityManager> const & entities ) {
   VEK_TRACE( agentTrace, 8, "Agent::doMountsComplete" );
   VEK_ASSERT( status == Keldo::mountSuccess_ );
   fetchMounts( entities );
   // Has to exist before createCommonSmInfo, which hands it to the feature machines.
   clearCountersRequestIs();
   groupSizeInfoIs();
   createCommonSmInfo( entities );
   setSystemLimits( entities->mounted<Hardware::Kora::FruConfig const>( "hardware/kora/system/config/fru" ) );
   setUpWriters();
   mountTables( entities );
   populateIntfCounterRegs();
   populateDescriptors();
   computeDmaSize();
   coprocessorStatusIs( "" );
   coprocessorStatusAdapterSmIs( coprocessorStatusAttrLog(), coprocessorStatus() );
   doCreateSms();
}

void Agent::fetchMounts( Vek::Ptr<Keldo::EntityManager> const & entities ) {
#define MOUNT( attribute, Type, mode, path ) attribute##Is( entities->mounted<Type>( mountPath( path ) ) );
#define LOCAL( attribute, Type, name, path ) attribute##Is( entities->mounted<Type const>( path ) );
#include "agent/AgentTable.h"
   // Replaces three mounted attributes by their settled forms. This must happen before anyone
   // copies koraStatus() or its neighbours, or helpers would go on reading the mounted ones.
   auto const settled = settledStatusIs( koraStatus(), tmMapping(), coprocessorAssociatedInfo() );
   koraStatusIs( settled->status );
   tmMappingIs( settled->tmMapping );
   coprocessorAssociatedInfoIs( settled->chips );
}

void Agent::createCommonSmInfo( Vek::Ptr<Keldo::EntityManager> const & entities ) {
   auto const common = Vek::make<FlexCounterCommonSmInfo>();
   common->entityManagerIs( entities );
   common->koraStatusIs( koraStatus() );
   common->clearCountersRequestIs( clearCountersRequest() );
   common->ethIntfStatusDirIs( ethIntfStatusDir() );
   common->agentConfigDirIs( flexCounterAgentConfigDir() );
   common->agentStatusDirIs( flexCounterAgentStatusDir() );
   flexCounterCommonSmInfoIs( common );
}

void Agent::setSystemLimits( Vek::Ptr<Hardware::Kora::FruConfig const> const & fruConfig ) {
   auto const limits = Vek::Entity::singleton<Hardware::Kora::SystemLimits>( "Hardware::Kora::SystemLimits" );
   limits->sysFruConfigIs( fruConfig );
   limits->queuesPerGenericCoppPortIs( koraStatus()->queuesPerGenericCoppPort() );
   limits->numLocalVoqsIs( koraStatus()->numLocalVoqs() );
   limits->totalVoqsIs( koraStatus()->totalVoqs() );
}

void Agent::setUpWriters() {
   queueCounterWriterConfig()->writerMountNameIs( "KoraCounters" );
   queueCounterWriterConfig()->numUnicastQueuesIs( 8 );
   queueCounterWriterConfig()->numMulticastQueuesIs( 8 );
   aclDropConfig()->writerMountNameIs( "KoraCounters" );
}

void Agent::mountTables( Vek::Ptr<Keldo::EntityManager> const & entities ) {
#define TABLE( attribute, Type, size, its )                                                                          \
   attribute##Is( mountTable<Type>( entities, Catalogue::its, VekPlinx::writer, size ) );
#include "agent/AgentTable.h"
}

} // namespace KoraCounters
