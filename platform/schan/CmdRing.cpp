/*
 * Serves the announced batches of all rings from one timer. A raised enqueueVersion sets it, and a
 * pass takes batches off the configurations, runs their commands through the port and queues each
 * batch in its ring's status. Another watch keeps attached_ in step with the reported
 * coprocessors, and run() asks attached_ before it turns to the port.
 */
#include "schan/CmdRing.h"

#include "vek/Trace.h"

namespace SchanAccel {

static Vek::Trace trace( "CmdRing" );

// Each command writes itself into the same scratch buffer, since only the length counts here.
// run() has it written again, so request() must return the same length both times.
U32 SchanCmds::sizeInCmdRing() const {
   U32 words[ maxCommandWords ];
   U32 size = 0;
   for( auto const & [ index, command ] : cmd() )
      size += command->request( words );
   return size;
}

Vek::Ptr<SchanCmds> CmdsStatus::cmdBatchDeq() {
   if( batches_.empty() )
      return nullptr;
   Vek::Ptr<SchanCmds> const batch = batches_.front();
   batches_.pop_front();
   return batch;
}

Vek::Ptr<CmdRingConfigStatusPairs> cmdRingConfigStatusPairsFactory( Vek::String const & name ) {
   return Vek::make<CmdRingConfigStatusPairs>( name );
}

CmdRingSm::CmdRingSm( Vek::String const & name, Vek::Ptr<CmdRingConfigStatusPairs> const & pairs,
   Vek::Ptr<CoprocessorStatus const> const & status, Vek::Ptr<CoprocessorStatus> const & attached,
   Vek::Ptr<SchanAccelCmdRing> const & ring, Vek::Ptr<Vek::Clock const> const & clock,
   Vek::Ptr<Vek::Clock const> const &, U32 )
   : Entity( name ),
     pairs_( pairs ),
     attached_( attached ),
     ring_( ring ),
     timer_( clock, this, &CmdRingSm::handleTimer ),
     status_( status, this, { { CoprocessorStatus::coprocessorAttr, &CmdRingSm::handleCoprocessor, true } } ) {
   // Only configurations present now are watched. Growing a deque at its end leaves the earlier
   // watches where they are.
   for( auto const & [ index, config ] : pairs->config() )
      configs_.emplace_back( config, this,
         Vek::Watch<CmdRingConfig>::Rows<CmdRingSm>{
            { CmdRingConfig::enqueueVersionAttr, &CmdRingSm::handleEnqueue } } );
}

void CmdRingSm::handleCoprocessor() { coprocessorsCopied( *status_, *attached_ ); }

void CmdRingSm::handleEnqueue() { timer_.timeMinIs( 0 ); }

void CmdRingSm::handleTimer() {
   CopPort * const port = CopPort::copPort();
   if( !port ) {
      timer_.timeMinIs( Vek::System::currentTime() + portRetryDelay );
      return;
   }
   U32 const room = ring_->size / sizeof( U32 );
   U32 used = 0;
   for( auto const & [ index, config ] : pairs_->config() ) {
      auto const & status = pairs_->status( config );
      // What a completion's reaction announces waits for the next pass.
      for( U64 left = config->enqueueVersion() - status->version(); left; --left ) {
         Vek::Ptr<SchanCmds> const batch = config->cmdBatchFront();
         U32 const size = batch ? batch->sizeInCmdRing() : 0;
         // With a ring of 4096 bytes, room is 1024 words: after a batch of 600, one of 500 would
         // make 1100 and waits for the next pass. A batch larger than the whole room still runs,
         // while used is 0.
         if( used && used + size > room ) {
            timer_.timeMinIs( 0 );
            return;
         }
         used += size;
         config->cmdBatchDeq();
         CmdsStatus completed;
         if( batch ) {
            run( batch, *port );
            completed.cmdBatchEnq( batch );
         }
         // An announcement without a batch counts too, with an empty CmdsStatus, so that version
         // catches up with enqueueVersion.
         status->versionInc( 1 );
         status->cmdsCompletedEnq( completed );
      }
   }
}

void CmdRingSm::run( Vek::Ptr<SchanCmds> const & batch, CopPort & port ) const {
   bool failed = false;
   for( auto const & [ index, cmd ] : batch->cmd() ) {
      U32 response[ 1 + maxDataWords ] = {};
      bool success = false;
      if( !failed ) {
         U32 command[ maxCommandWords ];
         U32 const words = cmd->request( command );
         bool const answered = attached_->serves( cmd->fapId() )
            && port.execute( cmd->fapId(), command, words, response, std::size( response ) );
         success = answered && !( response[ 0 ] & errorFlag );
         if( !success ) {
            AccelErrorState const error{ answered ? response[ 1 ] : AccelErrorState::noAnswer };
            VEK_TRACE( trace, 1, name(), ": command for FAP ", cmd->fapId(), " failed: ", error );
            // Without a helper, any failure ends the batch.
            failed = !errorHelper_ || errorHelper_->handleError( error, batch, cmd ) != SchanErrorHelper::tolerated;
         }
      }
      // Commands skipped after a failure are answered as well, with zeros and false.
      cmd->responseIs( response, success );
   }
   batch->failedIs( failed );
}

} // namespace SchanAccel
