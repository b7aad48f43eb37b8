/*
 * Builds one running total of samples and datagrams out of counters that the chips keep by
 * themselves. updateCounters gets a chip's total, not an increase, so lastReadTable_ remembers the
 * last reading of each counter and the interface it belongs to. Datagrams come from the eventor
 * table in the same way, with datagrams_ as memory. While the feature is off, formerlyRead_ keeps
 * the readings of engines that still count, so that setup can resume from them. Handlers for
 * ports, chips and allocations keep these memories in step with the hardware.
 */
#include "sampling/SflowAccelCounterControlSm.h"

#include "feature/KeyMap.h"
#include "flexcounters/FlexCounters.h"
#include "flitlogger/Flitlogger.h"
#include "kora/CrpsCounters.h"
#include "uxo/Helpers.h"
#include "vek/Env.h"

namespace KoraCounters {

using namespace Hardware::SflowAccel;
using FlexCounters::SflowAccel_;
using Flitlogger::defaultFlitloggerHandle;
using Hardware::Kora::CoprocessorAssociatedInfo;
using Hardware::Kora::CrpsCounters;
using Hardware::Kora::Status;
using Nelto::IntfId;

namespace {

Vek::Trace trace( "SflowAccelCounterControlSm" );

// Three memories with different lives: the first exists between setup and cleanup, while the other
// two are opened in the constructor and stay when the feature is turned off.
constexpr char const * lastReadPath = "flexCounters/counterTable/SflowAccel";
constexpr char const * formerlyReadPath = "KoraCounters/sflowAccelFormerlyRead";
constexpr char const * datagramsPath = "KoraCounters/sflowAccelDatagrams";

// Datagrams are counted by the chips' eventors. Off: each sample makes one.
bool toggleJ2SflowAccelEventorEnabled() {
   // Read on the first call and kept for the life of the process, so both places that ask get the
   // same answer and no datagram is counted twice.
   static bool const enabled = getToggleState( "J2SflowAccelEventor", "Kora.json", true );
   return enabled;
}

} // namespace

#define SFLOW_TRACE( level, ... ) VEK_TRACE( trace, level, "SflowAccelCounterControlSm::", __VA_ARGS__ )

std::vector<Keldo::Mount> SflowAccelCounterControlSm::mounts() {
   return {
      { "hardware/sflowAccel/config", Vek::type<Hardware::SflowAccel::Config>(), "r" },
      { "sflow/counterConfig", Vek::type<Sflow::CounterConfig>(), "r" },
      { "hardware/kora/sflowAccel/sflowPPMapping", Vek::type<Hardware::Kora::SflowAccelPPMapping>(), "r" },
   };
}

SflowAccelCounterControlSm::SflowAccelCounterControlSm(
   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common,
   Vek::Ptr<IreEventorCounterTable const> const & ireEventorCounterTable,
   Vek::Ptr<CoprocessorAssociatedInfo const> const & chips )
   : FlexCounterControlSm( status, common, trace ),
     sflowAccelConfig_( entity<Config const>( "hardware/sflowAccel/config" ) ),
     sflowCounterConfig_( entity<Sflow::CounterConfig const>( "sflow/counterConfig" ), this,
        { { Sflow::CounterConfig::clearGenerationAttr, &SflowAccelCounterControlSm::handleCountersCleared } } ),
     sflowAccelPPMapping_( entity<PPMapping const>( "hardware/kora/sflowAccel/sflowPPMapping" ), this,
        { { PPMapping::counterIdxAttr, &SflowAccelCounterControlSm::handleIntf },
           { PPMapping::portChannelFapIdAttr, &SflowAccelCounterControlSm::handleIntf } } ),
     ireEventorCounterTable_( ireEventorCounterTable, this,
        { { IreEventorCounterTable::ireEventorCounterAttr, &SflowAccelCounterControlSm::handleIreEventorCounter } } ),
     koraStatus_( common->koraStatus(), this,
        { { Status::slotInfoAttr, &SflowAccelCounterControlSm::handlePortMapVersion },
           { Status::portMapVersionNumberAttr, &SflowAccelCounterControlSm::handlePortMapVersion } } ),
     allocations_( entity<Vek::Dir const>( "hardware/kora/crps/KoraCounters" ), [ this ] { handleAllocation(); } ),
     cards_( entity<Uxo::Counters::Status const>( "hardware/kora/counter/debug/status" ) ),
     chips_( chips, this, { { CoprocessorAssociatedInfo::fapInfoAttr, &SflowAccelCounterControlSm::handleChips } } ) {
   // The eventor table and cards_ aren't required here: code that uses them tests for null first.
   VEK_ASSERT( sflowAccelConfig_ && sflowCounterConfig_ && sflowAccelPPMapping_ && koraStatus_ && chips_ );
   // Both memories are opened before the calls below, because handleAllocation walks formerlyRead_
   // and setup fills datagrams_.
   datagrams_.writerIs( datagramsPath, 0 );
   formerlyRead_.writerIs( formerlyReadPath, 0 );
   handleAllocation(); // some may have gone while there was no agent
   handleInitialized( features );
}

// ---- Memory ----

void SflowAccelCounterControlSm::setupCounterMemory() {
   SFLOW_TRACE( 1, "setupCounterMemory" );
   auto const & entities = commonSmInfo()->entityManager();
   lastReadTable_ = mountTable<SflowAccelCounterTable>( entities, lastReadPath, VekPlinx::writer );
   sflowAccelTable_ = mountTable<Counters>( entities, Catalogue::accelerators, VekPlinx::writer );
   // Records present totals without counting them. A key that is known already is left alone, so
   // that what its chip sent since is still counted at the next notice.
   if( ireEventorCounterTable_ )
      for( IreEventorCounter const & its : ireEventorCounterTable_->ireEventorCounter() )
         if( !datagrams_.lookup( its.key ) ) // it had sent them before anybody counted
            datagrams_.is( datagramsOf( its ) );
   // Makes up for events that came while there were no tables. The allocations go first: they drop
   // former readings of engines that have gone, before handlePortMapVersion calls handleIntf,
   // which would resume from them.
   handleAllocation();
   handleChips();
   handlePortMapVersion();
   handleCountersCleared();
}

void SflowAccelCounterControlSm::cleanupCounterMemory() {
   SFLOW_TRACE( 1, "cleanupCounterMemory" );
   intfIdToCounterKey_.clear();
   // Engines that remain count on, so their last reading is kept for the next setup. A chip whose
   // allocation is unknown isn't taken for one that has engines.
   for( SflowAccelCounterEntry const & its : lastReadTable_->entry() )
      if( hasEngines( its.key.fap ) == true )
         formerlyRead_.is( its );
   // The members become null before the rows go, so a handler that runs meanwhile finds no table
   // and returns.
   std::exchange( sflowAccelTable_, nullptr )->fpgaCounterDelAll();
   std::exchange( lastReadTable_, nullptr )->entryDelAll();
   // The paths are unmounted after their rows are deleted, and setup mounts them anew.
   VekPlinx::Mount tables( commonSmInfo()->entityManager() );
   tables.doUnmount( Catalogue::accelerators.folder() );
   tables.doUnmount( lastReadPath );
}

// ---- Which counter belongs to which interface ----

void SflowAccelCounterControlSm::forgetIntf( IntfId const & intfId ) {
   auto const its = intfIdToCounterKey_.extract( intfId );
   // Null when the interface had no counter or its row has gone. A row that names another
   // interface is left as it is.
   auto * const entry = its ? lastReadTable_->entry().ownEntry( its.mapped() ) : nullptr;
   if( !entry || entry->intfId != intfId )
      return;
   // If a port and its port-channel share a counter and the port goes, the row passes to the
   // port-channel and counting goes on. With nobody left it stays without an interface, and
   // updateCounters turns its readings away.
   entry->intfId = {};
   for( auto const & [ other, key ] : intfIdToCounterKey_ ) // a port and its port-channel may share it
      if( key == its.mapped() )
         entry->intfId = other;
}

void SflowAccelCounterControlSm::forgetIntfs() {
   // The rows keep their last readings and lose only their owner. The caller has to run handleIntf
   // for the mapped interfaces afterwards, or nothing more is counted.
   intfIdToCounterKey_.clear();
   auto & table = lastReadTable_->entry();
   for( auto const & its : table )
      table.ownEntry( its.key )->intfId = {};
}

void SflowAccelCounterControlSm::handleIntf( IntfId const & intfId ) {
   SFLOW_TRACE( 1, "handleIntf" );
   if( !lastReadTable_ )
      return;
   if( !sflowAccelPPMapping_->counterIdxHas( intfId ) ) {
      SFLOW_TRACE( 8, "handleIntf, delete, intfId: ", intfId );
      forgetIntf( intfId );
      return;
   }
   U32 const counterIdx = sflowAccelPPMapping_->counterIdx( intfId );
   SFLOW_TRACE( 8, "handleIntf, insert, intfId: ", intfId, ", counterIdx: ", counterIdx );
   // What is known stays as it is: handlePortMapVersion goes through all mapped interfaces again
   // once the map is valid.
   if( !koraStatus_->portMapValid() ) {
      SFLOW_TRACE( 0, "handleIntf, invalid portMap while processing intfId: ", intfId );
      return;
   }
   FapId const fap = fapIdFromIntf( intfId );
   // Without a chip or an active core there is no counter to name, so the interface is given up
   // until a later event brings one.
   LocalCoreId const core = fap.isNull() ? LocalCoreId::null() : PPMapping::eoamActiveCore( koraStatus_, fap );
   if( core.isNull() ) {
      forgetIntf( intfId );
      return;
   }
   CounterKey const key{ counterIdx, core, fap };
   // The reading to start from is sought in three steps: the live row, then a former one of the
   // same chip generation, then 0. With a former reading of 5000, a next one of 5200 adds 200;
   // from 0 it would add all 5200 again. A genId of 0 means that the generation isn't known yet,
   // and then the former reading is accepted.
   SflowAccelCounterEntry its{ key, 0, chips_->fapInfo( fap ).genId, {} };
   if( auto const known = lastReadTable_->entry().lookup( key ) )
      its = *known;
   else if( auto const former = formerlyRead_.lookup( key );
            former && ( !its.genId || former->genId == its.genId ) )
      its = *former;
   its.intfId = intfId;
   lastReadTable_->entryIs( its );
   intfIdToCounterKey_[ intfId ] = key; // what its former counter still holds is counted, too
}

// Has three answers: nothing when the chip's allocation isn't known, otherwise whether one of its
// sources serves this feature. Callers must keep unknown apart from false.
std::optional<bool> SflowAccelCounterControlSm::hasEngines( FapId fap ) const {
   auto const chip = allocations_.chip( koraStatus_->fapName( fap ) );
   if( !chip )
      return std::nullopt;
   for( auto const & [ source, allocation ] : chip->sourceAllocationInfo() )
      if( allocation->featureIdHas( SflowAccel_ ) )
         return true;
   return false;
}

// A chip keeps its engines until all that they have counted is read, and for good while nobody can program it. Its next
// ones begin at 0.
void SflowAccelCounterControlSm::handleAllocation() {
   // Former readings are kept only where engines are known to exist; an unknown chip loses them.
   for( SflowAccelCounterEntry const & its : formerlyRead_ )
      if( hasEngines( its.key.fap ) != true )
         formerlyRead_.del( its.key );
   // Here only a certain false resets, so an unknown chip keeps its reading. If the last one was
   // 900 and new engines report 40, starting from 0 gives the right 40.
   if( lastReadTable_ )
      for( SflowAccelCounterEntry const & its : lastReadTable_->entry() )
         if( its.lastReadCount && hasEngines( its.key.fap ) == false )
            lastReadTable_->entry().ownEntry( its.key )->lastReadCount = 0;
}

FapId SflowAccelCounterControlSm::fapIdFromIntf( IntfId const & intfId ) const {
   // A port-channel has no place of its own in the port map, so its chip comes from the mapping.
   // For other interfaces it is found through the system port. Null tells handleIntf to give the
   // interface up.
   if( Nelto::PortChannelIntfId::isPortChannelIntfId( intfId ) ) {
      if( sflowAccelPPMapping_->portChannelFapIdHas( intfId ) )
         return sflowAccelPPMapping_->portChannelFapId( intfId );
      SFLOW_TRACE( 0, "fapIdFromIntf, fapId not mapped to lag intf ", intfId );
   } else {
      if( koraStatus_->systemPhyPortIdHas( intfId ) )
         return koraStatus_->portMap( koraStatus_->systemPhyPortId( intfId ) ).fapId;
      SFLOW_TRACE( 0, "fapIdFromIntf, sppid not mapped to intf ", intfId );
   }
   return FapId::null();
}

// Their totals begin at 0, after a reset, too.
void SflowAccelCounterControlSm::handleChips() {
   SFLOW_TRACE( 1, "handleChips" );
   if( !lastReadTable_ )
      return;
   // Each row is copied, changed and written back. A genId of 0 on the chip's side says nothing
   // and changes nothing; a new one restarts the reading at 0.
   for( SflowAccelCounterEntry its : lastReadTable_->entry() )
      if( U64 const genId = chips_->fapInfo( its.key.fap ).genId; genId && genId != its.genId ) {
         if( its.genId ) // else it is only now told which chip has been counting
            its.lastReadCount = 0;
         its.genId = genId;
         lastReadTable_->entryIs( its );
      }
}

void SflowAccelCounterControlSm::handlePortMapVersion() {
   SFLOW_TRACE( 1, "handlePortMapVersion portMapVersionNumber: ", koraStatus_->portMapVersionNumber() );
   // An invalid map proves nothing about which chips have left, so no row is removed on its
   // account.
   if( !lastReadTable_ || !koraStatus_->portMapValid() )
      return;
   // Rows and datagram totals of chips that have left go first, then the links are built anew from
   // the mapping, because a new map can move an interface to another chip or core.
   for( auto const & entry : lastReadTable_->entry() )
      if( hasLeft( *koraStatus_, entry.key.fap ) )
         lastReadTable_->entryDel( entry.key );
   for( Datagrams const & its : datagrams_ )
      if( hasLeft( *koraStatus_, its.sent.key.fapId ) )
         datagrams_.del( its.sent.key );
   forgetIntfs();
   for( auto const & [ intfId, counterIdx ] : sflowAccelPPMapping_->counterIdx() )
      handleIntf( intfId );
}

// ---- Counts ----

void SflowAccelCounterControlSm::updateCounters(
   FeatureId, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   CounterKey const key{ counterHwAddr, core, fap };
   if( !lastReadTable_ ) {
      FLIT( defaultFlitloggerHandle,
         "SflowAccelCounterControlSm::updateCounters() Counter table does not exist for featureId ",
         U32{ SflowAccel_ } );
      // Who can't be programmed counts on for nobody. Who is only ready before others has begun already.
      if( hasEngines( fap ) == true && allocations_.chip( koraStatus_->fapName( fap ) )->outOfReach() ) {
         // The reading follows the chip although nothing is counted, so that the next setup starts
         // from here and not from 0.
         auto its = formerlyRead_.lookup( key ).value_or( SflowAccelCounterEntry{ key, 0, 0, {} } );
         its.lastReadCount = packets;
         if( U64 const genId = chips_->fapInfo( fap ).genId )
            its.genId = genId;
         formerlyRead_.is( its );
      }
      return;
   }
   SFLOW_TRACE( 8, "updateCounters, got fapId ", fap, ", coreId ", core, ", hwAddr ", counterHwAddr, ", packets ",
      packets, ", octets ", octets );
   auto const & revision = koraStatus_->fapRevision( fap );
   // Returns before the last reading is touched, so the next reading that can be used brings in
   // this rise as well.
   if( revision == Hardware::Kora::FapRevision() ) {
      FLIT( defaultFlitloggerHandle, "SflowAccelCounterControlSm::updateCounters() fapRevision unknown" );
      return;
   }
   U32 const width = CrpsCounters::crpsCountersFactory( revision.majorRev )->narrowEntryBitLength();
   // A width of 0 would make the shift by width - 1 below meaningless.
   if( !width ) {
      FLIT( defaultFlitloggerHandle, "SflowAccelCounterControlSm::updateCounters() invalid narrowEntryBitLength" );
      return;
   }
   auto * const entry = lastReadTable_->entry().ownEntry( key, hints( fap, counterHwAddr ).counts );
   // A counter without an interface isn't counted, and its last reading stays where it was.
   if( !entry || entry->intfId == IntfId() ) {
      FLIT( defaultFlitloggerHandle, "SflowAccelCounterControlSm::updateCounters() invalid update for tableKey( ",
         fap, ", ", core, ", ", counterHwAddr, " )" );
      return;
   }
   U64 const last = std::exchange( entry->lastReadCount, packets );
   Vek::written(); // first: who dies in between loses the samples, and makes up none
   SFLOW_TRACE( 8, "updateCounters, ", packets < last ? "counter overflowed" : "packet counts",
      ", previous packet count: ", last, ", current packet count: ", packets );
   // Tells a wrap from a restart when the reading falls. Take a width of 8 bits: from 250 to 4 the
   // rise is 10, under half the range of 256, so it is a wrap and 10 samples. From 100 to 20 it
   // would be 176, more than half, so the counter began anew and the samples are 20.
   U64 const rise = Uxo::rise( last, packets, width );
   bool const beganAnew = packets < last && rise >> ( width - 1 ); // who wraps has come less than half the way
   // With the eventors on, datagrams are passed as 0 here because handleIreEventorCounter adds
   // them; otherwise each sample counts as one.
   if( U64 const samples = beganAnew ? packets : rise )
      updateSflowAccelCounters( samples, toggleJ2SflowAccelEventorEnabled() ? 0 : samples );
}

// Totals are followed also while nobody counts datagrams, so that those of a chip that is out of reach when somebody
// begins to aren't taken for new.
void SflowAccelCounterControlSm::handleIreEventorCounter( IreEventorCounterKey const & key ) {
   SFLOW_TRACE( 1, "handleIreEventorCounter ", key );
   IreEventorCounter const sent = ireEventorCounterTable_->ireEventorCounter( key );
   if( !toggleJ2SflowAccelEventorEnabled() || !sent.packetCount )
      return; // the chip has gone, or has just come, and what it has sent is told by the next poll
   Datagrams const now = datagramsOf( sent );
   auto const last = datagrams_.lookup( key );
   datagrams_.is( now ); // first: who dies in between makes up none
   // On the same card, 700 followed by 760 adds 60. Another card starts from 0, so its 25 adds 25,
   // and so does a chip that is seen for the first time.
   bool const isSameCard = last && last->card == now.card;
   U64 const datagrams = Uxo::rise( isSameCard ? last->sent.packetCount : 0, sent.packetCount );
   if( datagrams && lastReadTable_ )
      updateSflowAccelCounters( 0, datagrams );
}

SflowAccelCounterControlSm::Datagrams SflowAccelCounterControlSm::datagramsOf(
   IreEventorCounter const & sent ) const {
   // Without card information each chip gets the same empty value, so totals are then compared as
   // if the card had stayed.
   return { sent, cards_ ? cards_->fapInfo( sent.key.fapId ) : Uxo::Counters::FapInfo() };
}

// Needs sflowAccelTable_. Its callers test lastReadTable_ instead, which works because setup and
// cleanup treat the two together.
void SflowAccelCounterControlSm::updateSflowAccelCounters( U64 samples, U64 datagrams ) {
   SFLOW_TRACE( 1, "updateSflowAccelCounters" );
   FpgaCounter diff{ .accelId = AccelId::totalAccelId() };
   // The values go by position, so their order has to match the fields of the counter. The last
   // one scales the samples: 10 with a multiplier of 4 give 40. The multiplier is that of the
   // moment, and earlier sums aren't scaled again.
   diff.counter = { samples, datagrams, samples, samples, 0, samples, 0, datagrams,
      samples * sflowAccelConfig_->sampleMultiplier() };
   auto & table = sflowAccelTable_->fpgaCounter();
   FpgaCounter * current = table.entry( diff.accelId, total_ );
   // The first count creates the row with the present clear generation; with a lower one, the next
   // handleCountersCleared would wipe what has just been counted. The row is then looked up again
   // to be changed in place.
   if( !current ) {
      table.is( { .accelId = diff.accelId, .clearGeneration = sflowCounterConfig_->clearGeneration() } );
      current = table.entry( diff.accelId, total_ );
   }
   SFLOW_TRACE( 8, "updateSflowAccelCounters,  currentCounters: ", *current, " diffCounters: ", diff,
      " sflowAccelCounters: ", *current + diff );
   *current += diff;
   table.commit( current );
}

void SflowAccelCounterControlSm::handleCountersCleared() {
   SFLOW_TRACE( 1, "handleCountersCleared" );
   U32 const generation = sflowCounterConfig_->clearGeneration();
   // The row carries the generation it was last cleared for, so a clear takes effect once, also
   // across a restart. A row at 3 with a configuration at 4 is replaced by zeros marked 4, and a
   // second call changes nothing. The last readings stay, so only new samples follow.
   if( sflowAccelTable_ && sflowAccelTable_->fpgaCounter( AccelId::totalAccelId() ).clearGeneration < generation )
      sflowAccelTable_->fpgaCounterIs( { .accelId = AccelId::totalAccelId(), .clearGeneration = generation } );
}

} // namespace KoraCounters
