/*
 * Sums up the packets that the sampling accelerator takes, one counter per port, and shows a
 * single total. A new port map version runs handlePortMap(), which decides the counters that
 * exist. send() passes traffic on to PublishedTraffic, and address() tells which cell of a chip a
 * counter has. handleSeen() compares what was seen with what was sent, and shown() leaves out the
 * difference.
 */
#include "sim/Accelerator.h"

#include "flexcounters/FlexCounters.h"

namespace Sim {

using namespace Hardware::Kora;

Accelerator::Accelerator( Switch & itsSwitch, U32 seed )
   : PublishedTraffic( itsSwitch, seed, { "" }, { FlexCounters::SflowAccel_ } ),
     engines_( switch_.entity<CounterEngineStatus>( "hardware/kora/system/counter/status" ) ),
     mapping_( switch_.entity<SflowAccelPPMapping>( "hardware/kora/sflowAccel/sflowPPMapping" ) ),
     status_( switch_.status(), this, { { Status::portMapVersionNumberAttr, &Accelerator::handlePortMap } } ) {}

void Accelerator::handlePortMap() {
   std::map<Vek::String, PortMap> now;
   for( auto const & [ intf, counterIdx ] : mapping_->counterIdx() )
      if( !switch_.hasPort( intf ) )
         mapping_->counterIdxDel( intf );
   for( auto const & [ intf, id ] : status_->systemPhyPortId() )
      if( switch_.hasPort( intf ) && !Nelto::SubIntfId::isSubIntfId( intf ) ) {
         PortMap const & port = status_->portMap( id );
         now[ Vek::text( port ) ] = port;
         mapping_->counterIdxIs( intf, port.fapPortId );
      }
   // counters_ already holds the new map when lose() and add() run. The key is the text of the
   // port map, so a port whose text changes is lost and added anew.
   for( auto const & [ counter, port ] : std::exchange( counters_, now ) )
      if( !now.contains( counter ) )
         lose( counter );
   for( auto const & [ counter, port ] : now )
      if( !objects().contains( counter ) )
         add( counter );
}

// The accelerator takes samples while somebody counts them, and fewer than it takes to move a counter by half its range
// while its chip can't be read.
void Accelerator::send( U32 bursts, U32 packets ) {
   auto const samples = Vek::make<Counters::FeatureIdList>();
   samples->featureIdIs( FlexCounters::SflowAccel_ );
   // Fewer than 8 bursts give none, 20 give 2.
   if( Counters::CounterEngineUtils::featuresEnabled( engines_, samples )->featureIds() )
      PublishedTraffic::send( bursts / 8, std::min( packets, 1u << 27 ) );
}

std::optional<U32> Accelerator::address( Vek::String const & port, U32, FapId fap, U32 core ) const {
   auto const counter = counters_.find( port );
   if( counter == counters_.end() || counter->second.fapId != fap || core
      || switch_.family( fap ) != fapTypeJericho2_ )
      return std::nullopt;
   return counter->second.fapPortId;
}

// Clears all ports, whatever name is given.
void Accelerator::clear( Vek::String const & ) {
   auto const config = switch_.entity<Sflow::CounterConfig>( "sflow/counterConfig" );
   config->clearGenerationIs( config->clearGeneration() + 1 );
   beginAnew( "all" );
}

U64 Accelerator::samples() const {
   U64 samples = 0;
   for( auto const & [ port, counts ] : PublishedTraffic::shown() )
      samples += counts[ 0 ];
   return samples;
}

Shown Accelerator::shown() const {
   U64 const seen = samples() - missing_;
   return seen ? Shown{ { "all chips", { seen } } } : Shown();
}

void Accelerator::handleSeen( Shown const & seen ) {
   // With 1000 sampled and 940 seen, 60 are missing, and shown() gives 940 if at least 60 are in
   // hand. More seen than sampled wraps to a huge number, which normally exceeds what is in hand
   // and so counts as 0.
   U64 const missing = samples() - ( seen.empty() ? 0 : seen.begin()->second[ 0 ] );
   missing_ = missing <= packetsInHand() ? missing : 0;
   if( !missing )
      handleMadeUp();
}

} // namespace Sim
