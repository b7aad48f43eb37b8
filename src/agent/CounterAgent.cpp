#include "agent/CounterAgent.h"

#include "agent/AgentTrace.h"
#include "agent/FeatureMounts.h"

namespace KoraCounters {

using Keldo::Mount;
using Vek::type;

Agent::~Agent() {
#define MADE( attribute, type ) attribute##Del();
#include "agent/AgentTable.h"
}

void Agent::doInit() {
   VEK_TRACE( agentTrace, 0, "Creating agent ", agentKeldoName() );
   auto const mounts = entityManager()->getMountGroup( this );
   auto const at = [ this ]( Vek::String const & path ) { return path.starts_with( '/' ) ? cellPath() + path : path; };
#define MOUNT( attribute, Type, mode, path ) mounts->doMount( Mount{ at( path ), type<std::remove_const_t<Type>>(), mode } );
#define VIEW( Type, mode, path ) mounts->doMount( Mount{ at( path ), type<std::remove_const_t<Type>>(), mode } );
#include "agent/AgentTable.h"
   doFeatureMounts( mounts );

#define LOCAL( attribute, Type, name, path ) createLocalEntity( name, type<Type>(), path );
#include "agent/AgentTable.h"
   localEntitiesCreatedIs( true );
   mounts->doClose( false, "", 0.0 );
}

void Agent::doMountsComplete( Keldo::MountStatus status, Vek::Ptr<Keldo::EntityManager> const & entities ) {
   VEK_TRACE( agentTrace, 8, "Agent::doMountsComplete" );
   VEK_ASSERT( status == Keldo::mountSuccess_ );
   flexCounterCommonSmInfoIs( Vek::make<FlexCounterCommonSmInfo>() );

   // A path without an entity, or with one of another type, leaves its attribute null.
   auto const at = [ this ]( Vek::String const & path ) { return path.starts_with( '/' ) ? cellPath() + path : path; };
#define MOUNT( attribute, Type, mode, path ) attribute##Is( entities->getEntity<Type>( at( path ) ) );
#define LOCAL( attribute, Type, name, path ) attribute##Is( entities->getEntity<Type const>( path ) );
#include "agent/AgentTable.h"

   clearCountersRequestIs();
   groupSizeInfoIs();
   auto const & common = flexCounterCommonSmInfo();
   common->entityManagerIs( entities );
   common->koraStatusIs( koraStatus() );
   common->clearCountersRequestIs( clearCountersRequest() );
   common->ethIntfStatusDirIs( ethIntfStatusDir() );
   common->agentConfigDirIs( flexCounterAgentConfigDir() );
   common->agentStatusDirIs( flexCounterAgentStatusDir() );

   setSystemLimits( entities->getEntity<Hardware::Kora::FruConfig const>( "hardware/kora/system/config/fru" ) );
   setUpWriters();
   mountTables( entities );
   populateIntfCounterRegs();
   populateDescriptors();
   computeDmaSize();
   coprocessorStatusIs( "" );
   coprocessorStatusAdapterSmIs( coprocessorStatusAttrLog(), coprocessorStatus() );
   doCreateSms();
}

void Agent::setSystemLimits( Vek::Ptr<Hardware::Kora::FruConfig const> const & fruConfig ) {
   if( !koraStatus() )
      return;
   auto const limits = Vek::Entity::singleton<Hardware::Kora::SystemLimits>( "Hardware::Kora::SystemLimits" );
   limits->sysFruConfigIs( fruConfig );
   limits->queuesPerGenericCoppPortIs( koraStatus()->queuesPerGenericCoppPort() );
   limits->numLocalVoqsIs( koraStatus()->numLocalVoqs() );
   limits->totalVoqsIs( koraStatus()->totalVoqs() );
}

void Agent::setUpWriters() {
   if( auto const & queues = queueCounterWriterConfig() ) {
      queues->writerMountNameIs( "KoraCounters" );
      queues->numUnicastQueuesIs( 8 );
      queues->numMulticastQueuesIs( 8 );
   }
   if( aclDropConfig() )
      aclDropConfig()->writerMountNameIs( "KoraCounters" );
}

void Agent::mountTables( Vek::Ptr<Keldo::EntityManager> const & entities ) {
   if( !koraStatus() )
      return;
   if( ethIntfCounterWriterStatus() )
      allEthIntfCountersIs( Interface::EthIntfCounterMountHelper( shmemEm() )
                               .doMountWrite( ethIntfCounterWriterStatus()->name(), "current",
                                  koraStatus()->intfTableSize() ) );

   VekPlinx::Mount tables( entities );
   tables.handleInitialized();
   auto const mounted = [ & ]<class Table>( std::type_identity<Table>, char const * collection, U32 size,
                           Vek::String const & path ) {
      VekPlinx::MountInfo info( VekPlinx::writer );
      info.collectionInfoIs( { collection, size } );
      tables.doMount( path, type<Table>(), info );
      return tables.getEntity<Table>( path );
   };
#define TABLE( attribute, Type, collection, size, path ) \
   attribute##Is( mounted( std::type_identity<Type>(), collection, size, path ) );
#include "agent/AgentTable.h"
}

} // namespace KoraCounters
