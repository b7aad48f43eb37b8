/*
 * Gives Jericho chips running totals of enqueued and discarded bytes per core and follows what an
 * agent's polls should make of them. send adds to the totals and tell publishes them;
 * handlePollCount notes which chips a poll asks, and handleFetchCount then takes their totals over
 * into what is shown.
 */
#include "sim/IngressBytes.h"

#include "kora/Tables.h"

namespace Sim {

using namespace Hardware::Kora;

namespace {

constexpr DebugCounterEnum counters[ 2 ][ 2 ] = { { iqm0EnqueueByteCnt_, iqm0DiscardedByteCnt_ },
   { iqm1EnqueueByteCnt_, iqm1DiscardedByteCnt_ } };

bool isJericho( Chip const & chip ) {
   return chip.revision().majorRev == majorJericho_ || chip.revision().majorRev == majorJerichoPlus_;
}

} // namespace

IngressBytes::IngressBytes( Switch & itsSwitch, U32 seed )
   : Traffic( itsSwitch, seed ),
     polls_( switch_.entity<Uxo::Counters::Status>( "hardware/kora/counter/debug/status" ), this,
        { { Uxo::Counters::Status::pollCountAttr, &IngressBytes::handlePollCount },
           { Uxo::Counters::Status::fetchCountAttr, &IngressBytes::handleFetchCount } } ),
     status_( switch_.status(), this, { { Status::portMapVersionNumberAttr, &IngressBytes::handlePortMap, true } } ) {
}

void IngressBytes::send( U32 bursts, U32 packets ) {
   for( auto & [ fap, its ] : faps_ ) {
      if( !isJericho( *its.chip ) || its.chip->gone() )
         continue;
      Counts const frames = burst( bursts * packets + 1 );
      its.bytes[ below( 2 ) ][ below( 2 ) ] += frames.bytes;
      tell( fap, its );
      sent_ += frames;
   }
}

void IngressBytes::tell( FapId fap, Fap const & its ) {
   auto const table = switch_.table<FapDebugCountersTable>( "hardware/kora/fap/debugCounters/" + Vek::text( fap ) );
   for( U32 const core : { 0, 1 } )
      for( U32 const column : { 0, 1 } )
         table->counterIs( { { counters[ core ][ column ] }, its.bytes[ core ][ column ] } );
}

void IngressBytes::handleStart() {
   // Comes first so that begin also reaches chips that are new.
   handlePortMap();
   for( auto & [ fap, its ] : faps_ )
      begin( its );
}

void IngressBytes::handlePortMap() {
   // A replaced chip keeps its number, so the old entry has to go before the loop can take the new
   // chip as unknown.
   std::erase_if( faps_, [ this ]( auto const & its ) { return switch_.chip( its.first ) != its.second.chip; } );
   for( auto const & [ fap, chip ] : switch_.chips() ) {
      if( faps_.contains( fap ) )
         continue;
      Fap const & its = faps_.emplace( fap, Fap{ chip } ).first->second;
      if( isJericho( *chip ) )
         tell( fap, its );
   }
}

void IngressBytes::handlePollCount() {
   for( auto & [ fap, its ] : faps_ )
      its.asked = switch_.isServed( fap );
}

void IngressBytes::handleFetchCount() {
   for( auto & [ fap, its ] : faps_ ) {
      bool const served = switch_.isServed( fap );
      // A chip's totals are taken only if it was served at both steps. `begun` is set after this,
      // so the poll that sets it takes nothing over yet.
      if( its.asked && its.begun && served )
         its.taken = its.bytes;
      its.begun |= std::exchange( its.asked, false );
      if( !served || ( !isJericho( *its.chip ) && its.chip->revision().majorRev != majorJericho2_ ) )
         continue;
      // With a base of 4 the two cores show as core 4 and core 5.
      SystemCoreId const base = status_->fapIdToBaseSystemCoreId( fap );
      for( U32 const core : { 0, 1 } )
         shown_[ "core " + Vek::text( base + core ) ] = its.taken[ core ];
   }
}

} // namespace Sim
