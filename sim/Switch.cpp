#include "sim/Switch.h"

#include "features/Bridging.h"
#include "features/Qos.h"
#include "flexcounters/FeatureConfig.h"
#include "interrupts/Interrupts.h"
#include "kora/CrpsCounters.h"
#include "koracounters/DebugDescriptors.h"
#include "koracounters/VoqCounters.h"
#include "plinx/Mem.h"
#include "sim/Traffic.h"
#include "uxo/DebugCounters.h"
#include "vek/Trace.h"

#include <csignal>
#include <sstream>

namespace Sim {

using namespace Hardware::Kora;
using Nelto::IntfId;

namespace {

constexpr Vek::Seconds chipRound = 0.1; // between two flushes of a chip's counter engines

struct Killed {};

bool dying = false; // an agent that was killed

// TRACES="CrpsProgramSm=3 FifoDmaSm" shows those up to that level, or all, with the time on the switch.
void showTraces( Vek::String const & wanted ) {
   std::istringstream words( wanted );
   for( Vek::String word; words >> word; ) {
      std::size_t const end = std::min( word.find( '=' ), word.size() );
      U32 const level = end == word.size() ? 9 : static_cast<U32>( std::atoi( word.c_str() + end + 1 ) );
      Vek::Trace::maskIs( word.substr( 0, end ), ( 2u << level ) - 1 );
   }
   Vek::Trace::sinkIs( []( Vek::String const & name, U32 level, Vek::String const & text ) {
      std::fprintf( stderr, "%.3f %s %u: %s\n", Vek::System::currentTime(), name.c_str(), level, text.c_str() );
   } );
}

} // namespace

Vek::String Card::slotName() const {
   return switch_.status()->fixedSystem() ? "FixedSystem" : "Linecard" + std::to_string( slot_ );
}

Vek::String Card::fapName( U32 chip ) const {
   return switch_.status()->fixedSystem() ? Vek::format( "Fap%u", chip ) : Vek::format( "Fap%u/%u", slot_, chip );
}

// ---- The chassis ----

Switch::Switch( U32 slots, U32 fapsPerSlot )
   : status_( entity<Status>( "hardware/kora/system/status/kora" ) ),
     tmMapping_( entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" ) ),
     sliceConfig_( entity<SliceConfig>( "hardware/kora/system/config/slice" ) ),
     copInfo_( entity<CoprocessorAssociatedInfo>( "hardware/kora/system/status/coprocessorInfo" ) ),
     cops_( entity<SchanAccel::CoprocessorStatusAttrLog>(
        Vek::String( cellPath ) + "/hardware/schanAccel/lindel/coprocessor/chipaccel" ) ),
     chips_( status_, this,
        { { Status::slotInfoAttr, &Switch::handleTold }, { Status::fapRevisionAttr, &Switch::handleTold } } ),
     coprocessors_( cops_, this, { { SchanAccel::CoprocessorStatusAttrLog::coprocessorAttr, &Switch::handleTold } } ),
     timer_( Vek::activityManager().clock(), this, &Switch::handleTimer ) {
   for( Vek::Seconds const time : { 0, 1000 } ) // whatever the last one's clock has come to
      Vek::System::timeIs( time );
   if( char const * const wanted = std::getenv( "TRACES" ) )
      showTraces( wanted );
   copPortIs( this );
   state_->lookedUp = [ this ](
                         auto const & path, bool writes, auto & entity ) { handleLookUp( path, writes, entity ); };

   status_->fixedSystemIs( slots == fixed );
   slots = std::max( slots, 1u );
   status_->maxFapsIs( slots * fapsPerSlot );
   status_->maxFapsInSystemIs( slots * fapsPerSlot );
   status_->maxFapsPerSlotIs( fapsPerSlot );
   status_->intfTableSizeIs( 1024 );
   status_->maxPortChannelsIs( 16 );
   status_->queuesPerGenericCoppPortIs( 64 );
   status_->numLocalVoqsIs( 128 );
   status_->totalVoqsIs( slots < 16 ? 8192 : 32768 );
   status_->numVoqsPerSubIntfIs( 8 );
   voqs_.resize( ( status_->totalVoqs() - firstPortVoq ) / voqsPerPort );
   change( [ & ] {
      for( U32 slot = 0; slot != slots; ++slot )
         makeSlot( slot );
      addLocalPort( "CoppSystemAclLog" );
      addLocalPort( "AclDropPerPort" );
   } );

   // Who starts describes thousands of registers there. To die in the midst of it is all the same.
   entity<KoraCounters::FapDescriptorDir>( "hardware/kora/counter/debug/descriptor" )->publishedIs( false );

   // What is configured on every switch.
   entity<KoraCounters::VoqCounters::Config>( "hardware/kora/counter/voq/config" )->pollPeriodIs( 1 );
   entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" )->pollIntervalIs( 2 );
   entity<Uxo::Counters::CliConfig>( "hardware/kora/counter/debug/cli/config" )->pollIntervalIs( 5 );
   entity<Bridging::HwCapabilities>( "bridging/hwcapabilities" )->frameSizeIs( 10240 );
   auto const qos = entity<Qos::Status>( "qos/status" );
   for( U32 tc = 0; tc != 8; ++tc ) {
      qos->tcToCosIs( tc, tc );
      qos->tcToTxQueueIs( tc, tc );
   }
}

Switch::~Switch() {
   stop();
   killAfter( never );
   copPortIs( nullptr );
}

void Switch::makeSlot( U32 slot ) {
   Card const empty( *this, slot, {}, slot * status_->maxFapsPerSlot() );
   SlotInfo info;
   info.slotId = std::to_string( slot );
   info.slotType = linecardSlot;
   info.firstFapId = empty.fap();
   status_->slotInfoIs( empty.slotName(), info );
   status_->firstSystemPhyPortIdIs( info.slotId, slot * SystemPhyPortId::portsPerSlot );
   status_->numSystemPhyPortIdsIs( info.slotId, SystemPhyPortId::portsPerSlot );
}

void Switch::change( std::function<void()> const & body ) {
   status_->portMapValidIs( false );
   tmMapping_->tmMapValidIs( false );
   body();
   tmMapping_->tmMapValidIs( true );
   tmMapping_->tmMapVersionNumberInc( 1 );
   status_->portMapValidIs( true );
   status_->portMapVersionNumberInc( 1 );
   announceInterfaces();
}

Vek::Seconds Switch::moment() {
   Vek::System::timeIs( Vek::System::currentTime() + 0.001 );
   return Vek::System::currentTime();
}

// ---- Cards ----

void Switch::supports( FapRevision revision ) {
   if( status_->supportedFapRevMajorHas( revision.majorRev ) )
      return;
   VEK_ASSERT( !started_, "cards of another major can't come once an agent has started; call supports() before" );
   status_->supportedFapRevMajorIs( revision.majorRev, fapRevToFapType( revision ) );
   status_->maxNumCoresPerFapIs( std::max<U16>(
      status_->maxNumCoresPerFap(), static_cast<U16>( numCoresForFapRevMajor( revision.majorRev ) ) ) );
}

Card & Switch::card( U32 slot, FapRevision revision, U32 chips ) {
   supports( revision );
   VEK_ASSERT( !cards_.contains( slot ), "slot ", slot, " is taken" );
   VEK_ASSERT( chips && chips <= status_->maxFapsPerSlot(), chips, " chips on one card" );
   Card & card =
      cards_.emplace( slot, Card( *this, slot, revision, slot * status_->maxFapsPerSlot() ) ).first->second;
   SlotInfo info = status_->slotInfo( card.slotName() );
   VEK_ASSERT( info.slotType, "there is no slot ", slot );
   FapType const type = fapRevToFapType( revision );
   change( [ & ] {
      removePorts( slot ); // the former card's
      for( U32 number = 0; number != chips; ++number ) {
         FapId const fap = card.fap( number );
         Vek::String const name = card.fapName( number );
         auto const chip = card.chips_.emplace_back( Vek::make<Chip>( revision ) );
         chip->accessHandler = [ this ] { handleStep( accesses ); };
         chip->interruptHandler = [ this, name ]( U32 id ) {
            entity<::Kora::Interrupts::KoraInterruptStatus>( "hardware/kora/interrupt/fap" )
               ->interruptIs( { name, id }, moment() );
         };
         status_->fapTypeIs( fap, type );
         status_->fapNumCoresIs( fap, static_cast<U16>( numCoresForFapRevMajor( revision.majorRev ) ) );
         status_->fapIdToBaseSystemCoreIdIs( fap, 2 * fap ); // no chip has more cores
         status_->fapNameIs( fap, name );
         tmMapping_->fapTmMapIs( fap, { revision } );
         status_->fapRevisionIs( fap, revision );
         configuredIs( fap, true );
      }
      info.slotState = slotStateInitialized_;
      info.numChips = chips;
      info.fapType = type;
      info.cardGenIdTime = card.time_ = moment();
      status_->slotInfoIs( card.slotName(), info );
      info.slotId = "0"; // a fabric card is replaced, too, whose numbers say nothing of linecards
      info.slotType = linecardSlot + 1;
      info.firstFapId = 0;
      status_->slotInfoIs( "Fabric1", info );
   } );

   for( U32 number = 0; number != chips; ++number ) {
      FapId const fap = card.fap( number );
      copInfo_->fapInfoIs( { card.fapName( number ), fap, revision, status_->fapNumCores( fap ), ++genId_ } );
   }
   coprocessorIs( slot, true );
   return card;
}

void Switch::coprocessorIs( U32 slot, bool there ) {
   if( !there ) {
      cops_->coprocessorDel( slot );
      return;
   }
   Card const & its = card( slot );
   SchanAccel::Fapmask mask;
   for( U32 number = 0; number != its.chips_.size(); ++number )
      mask.set( its.fap( number ) );
   cops_->coprocessorIs( slot, mask );
}

bool Switch::isServed( FapId fap ) const {
   for( auto const & [ cop, mask ] : cops_->coprocessor() )
      if( mask.has( fap ) )
         return told_.contains( fap );
   return false;
}

// An agent goes on with a chip that is told anew, but it must have heard of it.
void Switch::handleTold() {
   for( auto const & [ fap, chip ] : chips() ) {
      if( !status_->fapRevision( fap ).isFapRevUnknown()
         && status_->slotInfoHas( fapNameToLinecardName( fapName( fap ) ) ) )
         told_.insert( fap );
   }
}

void Switch::configuredIs( FapId fap, bool there ) {
   Vek::String const name = fapName( fap );
   auto const cell = sliceConfig_->cellConfigIs( fapNameToLinecardName( name ) );
   if( !there ) {
      cell->fapConfigDel( name );
      return;
   }
   auto const pciHam = Vek::make<Fru::PciHam>();
   pciHam->hamImplIs( chip( fap ) );
   auto const config = cell->fapConfigIs( name );
   config->fapTypeIs( status_->fapType( fap ) );
   config->pciHamIs( pciHam );
}

void Switch::reset( FapId fap ) {
   auto info = copInfo_->fapInfoDel( fap );
   auto const its = chip( fap );
   its->goneIs( its->accesses() );
   for( Traffic * const traffic : traffic_ )
      traffic->handleGone();
   its->goneIs( 0, 0 );
   its->reset();
   for( Traffic * const traffic : traffic_ )
      traffic->handleReset( fap );
   info.genId = ++genId_;
   copInfo_->fapInfoIs( info );
}

void Switch::pull( U32 slot ) {
   VEK_ASSERT( cards_.contains( slot ), "there is no card in slot ", slot );
   for( auto const & chip : card( slot ).chips_ ) {
      chip->goneIs( chip->accesses() );
      chip->hardwarePresentIs( false );
   }
   for( Traffic * const its : traffic_ )
      its->handleGone();
   auto const node = cards_.extract( slot );
   Card const & card = node.mapped();
   coprocessorIs( slot, false );
   U32 const chips = static_cast<U32>( card.chips_.size() );
   for( U32 number = 0; number != chips; ++number )
      copInfo_->fapInfoDel( card.fap( number ) );
   std::erase_if( told_, [ this ]( FapId fap ) { return !chip( fap ); } );
   change( [ & ] {
      SlotInfo info = status_->slotInfo( card.slotName() );
      info.slotState = slotStateAbsent_;
      info.cardGenIdTime = Vek::never;
      status_->slotInfoIs( card.slotName(), info );
      sliceConfig_->cellConfigDel( card.slotName() );
      for( U32 number = 0; number != chips; ++number ) {
         status_->fapNameDel( card.fap( number ) );
         status_->fapRevisionDel( card.fap( number ) );
      }
      if( !keepsPlaces( slot ) )
         removePorts( slot );
   } );
   for( U32 number = 0; number != chips; ++number ) { // the clean-up has asked for them
      status_->fapTypeDel( card.fap( number ) );
      tmMapping_->fapTmMapDel( card.fap( number ) );
   }
}

Vek::Ptr<Chip> Switch::chip( FapId fap ) const {
   auto const it = cards_.find( fap / status_->maxFapsPerSlot() );
   U32 const number = fap % status_->maxFapsPerSlot();
   return it != cards_.end() && number < it->second.chips_.size() ? it->second.chip( number ) : nullptr;
}

std::map<FapId, Vek::Ptr<Chip>> Switch::chips() const {
   std::map<FapId, Vek::Ptr<Chip>> all;
   for( auto const & [ slot, card ] : cards_ )
      for( U32 number = 0; number != card.chips_.size(); ++number )
         all[ card.fap( number ) ] = card.chip( number );
   return all;
}

FapType Switch::family( FapId fap ) const {
   auto const its = chip( fap );
   return its ? fapRevToFapType( its->revision() ) : fapTypeUnknown_;
}

Vek::String Switch::fapName( FapId fap ) const {
   Card const & its = cards_.at( fap / status_->maxFapsPerSlot() );
   return its.fapName( fap - its.fap() );
}

Vek::Seconds Switch::cardTime( IntfId const & port ) const {
   for( auto const & [ slot, card ] : cards_ )
      if( card.slotName() == intfIdToLinecardName( *status_, port ) )
         return card.time_;
   return Vek::never;
}

bool Switch::execute( SchanAccel::FapId fap, U32 const * command, U32 words, U32 * response, U32 responseWords ) {
   auto const its = chip( fap );
   return its && its->execute( fap, command, words, response, responseWords );
}

// ---- Packets ----

std::optional<CountedAt> Switch::count(
   FlexCounters::FeatureId feature, FapId fap, LocalCoreId core, U32 address, Counts const & frames ) {
   auto const its = chip( fap );
   if( !its )
      return std::nullopt;
   U64 const more = onWire( feature, *its, { frames.packets, 0 } ).bytes;
   return its->count( feature, core, address, frames.bytes - more, frames.packets );
}

Counts Switch::onWire( FlexCounters::FeatureId feature, Chip const & chip, Counts const & counted ) {
   S32 const correction =
      CrpsCounters::crpsCountersFactory( chip.revision().majorRev )->packetByteCorrection( feature );
   return { counted.packets, counted.bytes + counted.packets * static_cast<U64>( correction ) };
}

// ---- Other agents ----

void Switch::enable( FlexCounters::FeatureId feature ) {
   live( [ & ] {
      entity<Uxo::FlexCounter::FeatureConfigDir>( "flexCounter/featureConfigDir/cli" )
         ->featureIs( feature, Uxo::FlexCounter::enabled_ );
   } );
}

void Switch::disable( FlexCounters::FeatureId feature ) {
   live( [ & ] {
      entity<Uxo::FlexCounter::FeatureConfigDir>( "flexCounter/featureConfigDir/cli" )->featureDel( feature );
   } );
}

void Switch::clear( Vek::String const & what ) {
   live( [ & ] {
      entity<CliReqConfig>( "hardware/kora/system/config/clireq" )->clearCountersRequestIs( what, moment() );
   } );
   if( what == "all" )
      for( Traffic * const its : traffic_ )
         its->handleClear();
}

void Switch::restartOthers() {
   others_ = Vek::make<Keldo::EntityManager>( "others" );
   for( Traffic * const its : traffic_ )
      its->handleOthers();
}

// ---- The agent ----

Vek::Ptr<AgentBase::CAgent> const & Switch::start( AgentFactory const & factory, Vek::String const & name ) {
   VEK_ASSERT( !agent_, "an agent is running" );
   VEK_ASSERT( status_->supportedFapRevMajors(), "no card is there, and none may come; call supports()" );
   started_ = true;
   told_.clear();
   handleTold();
   for( Traffic * const its : traffic_ )
      its->handleStart();
   agent_ = factory( name );
   work( [ this ] { AgentBase::start( agent_, state_, cellPath ); } );
   if( flushesHeld_ )
      flushesAreHeld( true );
   if( agent_ )
      run( 0 );
   return agent_;
}

void Switch::flushesAreHeld( bool held ) {
   flushesHeld_ = held;
   if( agent_ )
      work( [ this ] { agent_->flushEntityLogConfig()->heldIs( flushesHeld_ ); } );
}

void Switch::stop() {
   VEK_ASSERT( !agent_ || agent_->heldOnce(), "somebody still holds the agent" );
   agent_ = nullptr;
   VekSharedMem::getEntityManager( state_ )->holdersEnded();
}

void Switch::handleLookUp( Vek::String const & path, bool writes, Vek::Ptr<Vek::Entity> & entity ) const {
   VEK_ASSERT( !agent_ || state_->getMountGroup( agent_.get() )->has( path, writes ), "the agent hasn't mounted ",
      path, writes ? " for writing" : "" );
   if( hidden_.contains( path ) )
      entity = Vek::make<Vek::Entity>();
}

void Switch::killAfter( U64 steps, Step kind ) {
   stepsLeft_ = steps;
   stepKind_ = kind;
   Vek::afterWrite = nullptr;
   if( kind == writes && steps != never )
      Vek::afterWrite = [ this ] { handleStep( writes ); };
}

bool Switch::kill( U64 accesses, Vek::Seconds duration ) {
   killAfter( accesses );
   run( duration );
   killAfter( never );
   return !agent_;
}

void Switch::handleStep( Step kind ) {
   VEK_ASSERT( !dying, "who dies in earnest runs no destructor: none may write, or reach for a chip" );
   if( kind != stepKind_ || stepsLeft_ == never || !live_
      || ( kind == writes && std::exchange( notItsOwn_, false ) ) )
      return;
   if( stepsLeft_-- )
      return;
   stepsLeft_ = never; // what is done on the way out is none of the agent's work
   leftBehind_ = root_.files();
   dying = true;
   throw Killed();
}

void Switch::run( Vek::Seconds duration ) {
   handleTimer();
   work( [ duration ] { Vek::activityManager().runUntil( Vek::System::currentTime() + duration ); } );
}

void Switch::settle() {
   U32 polls = 0; // each takes what the rings hold
   for( auto const & [ fap, its ] : chips() )
      polls = std::max( polls, its->counters().ringsToCome() );
   run( Traffic::quiet + polls );
}

void Switch::live( std::function<void()> const & write ) {
   notItsOwn_ = true;
   work( write );
   notItsOwn_ = false;
}

void Switch::work( std::function<void()> const & body ) {
   struct sigaction before; // the access may have been guarded
   Mem::guard();            // for good, not as long as this agent lives
   sigaction( SIGBUS, nullptr, &before );
   live_ = true;
   try {
      body();
   } catch( Killed const & ) {
      sigaction( SIGBUS, &before, nullptr );
      Vek::afterWrite = [ this ] { handleStep( writes ); };
      stop();
      Vek::afterWrite = nullptr;
      dying = false;
      root_.filesAre( leftBehind_ );
      for( Traffic * const its : traffic_ )
         its->handleKilled();
   }
   live_ = false;
}

void Switch::handleTimer() { // the chips' own work
   Busy const busy;
   for( auto const & [ slot, card ] : cards_ )
      for( auto const & chip : card.chips_ )
         chip->flush();
   timer_.timeMinIs( Vek::System::currentTime() + chipRound );
}

} // namespace Sim
