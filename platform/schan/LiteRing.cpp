/*
 * Collects reads into batches, runs a posted batch from a timer and keeps the usable coprocessors
 * in line with the status. enqmsg() lays a command and the space for its answer side by side, and
 * after post() the timer has the port write each answer straight into that space. answered_ turns
 * true only after the last read, so a half-answered batch never shows as ready.
 */
#include "schan/LiteRing.h"

#include "vek/Trace.h"

#include <algorithm>

namespace SchanAccel {

static Vek::Trace trace( "SchanLiteRing" );

SchanLiteRingManagerSm::SchanLiteRingManagerSm( Vek::String const & name, U32, U32 dmaSizePerCop, U32,
   Vek::Ptr<CoprocessorStatus const> const & status, Vek::Ptr<ValidCop> const & validCop )
   : Entity( name ),
     dmaSizePerCop_( dmaSizePerCop ),
     validCop_( validCop ),
     status_( status, this,
        { { CoprocessorStatus::coprocessorAttr, &SchanLiteRingManagerSm::handleCoprocessor, true } } ) {}

void SchanLiteRingManagerSm::agentNonFatalErrorCodeIs( U32 code, bool nonFatal ) {
   if( nonFatal )
      nonFatal_.insert( code );
   else
      nonFatal_.erase( code );
}

// Each chip goes to the first coprocessor that claims it; then all masks shrink, and only then do
// they grow. If chip 5 moves from coprocessor 1 to 2, mask 1 loses it in the second loop and mask
// 2 gains it in the last, so it is never in both.
void SchanLiteRingManagerSm::handleCoprocessor() {
   Fapmask taken;
   std::map<U32, Fapmask> masks;
   for( auto const & [ cop, mask ] : status_->coprocessor() )
      for( FapId const fap : mask )
         if( !taken.has( fap ) ) { // while a chip moves, two may claim it
            taken.set( fap );
            masks[ cop ].set( fap );
         }
   for( auto const & [ cop, mask ] : validCop_->fapmask() ) {
      Fapmask staying;
      for( FapId const fap : mask )
         if( auto const it = masks.find( cop ); it != masks.end() && it->second.has( fap ) )
            staying.set( fap );
      if( staying.empty() )
         validCop_->fapmaskDel( cop );
      else
         validCop_->fapmaskIs( cop, staying );
   }
   for( auto const & [ cop, mask ] : masks )
      validCop_->fapmaskIs( cop, mask );
}

SchanLiteRing::SchanLiteRing(
   Vek::String const & name, Vek::Ptr<SchanLiteRingManagerSm> const & manager, Vek::Ptr<ValidCop> const & validCop )
   : Entity( name ),
     manager_( manager ),
     validCop_( validCop ),
     timer_( Vek::activityManager().clock(), this, &SchanLiteRing::handleTimer ) {}

void SchanLiteRing::prepare() {
   if( state_ == SchanLiteRingState::idle )
      reclaim();
}

U32 const * SchanLiteRing::enqmsg( U32 const * command, U32 words, U32 responseWords, FapId fap, U32 format ) {
   if( state_ != SchanLiteRingState::idle )
      return nullptr;
   if( batch_.empty() || batch_.back().fap != fap ) // reads of a chip come together
      if( !validCop_->serves( fap ) )
         return nullptr;
   U32 * const its = place( words + responseWords + 1 );
   std::copy_n( command, words, its );
   batch_.push_back( { fap, format, words, responseWords, its } );
   return its + words;
}

void SchanLiteRing::post() {
   if( state_ != SchanLiteRingState::idle )
      return;
   state_ = SchanLiteRingState::posted;
   timer_.timeMinIs( 0 );
}

void SchanLiteRing::reclaim() {
   state_ = SchanLiteRingState::idle;
   answered_ = false;
   batch_.clear();
   piece_ = 0;
   used_ = 0;
}

void SchanLiteRing::handleTimer() {
   // The timer may still fire after reclaim() has dropped the batch it was set for.
   if( state_ != SchanLiteRingState::posted || answered_ )
      return;
   CopPort * const port = CopPort::copPort();
   if( !port ) {
      timer_.timeMinIs( Vek::System::currentTime() + portRetryDelay );
      return;
   }
   for( Read const & read : batch_ )
      answer( read, *port );
   answered_ = true;
}

void SchanLiteRing::answer( Read const & read, CopPort & port ) const {
   U32 * const response = read.command + read.words;
   if( !port.execute( read.fap, read.command, read.words, response, read.responseWords ) ) {
      // Makes up the answer of a vanished chip: for readRegister, opcode 11, the header becomes 12
      // << 26 | 0x40 = 0x30000040. Bit 6 is in the error mask of both formats, so isError() sees a
      // failure, with code 0.
      std::fill_n( response, read.responseWords, 0 );
      response[ 0 ] = ( opcodeOf( *read.command ) + 1 ) << 26 | errorFlag;
   }
   if( !isError( read.format, response[ 0 ] ) )
      return;
   U32 const code = read.responseWords > 1 ? response[ 1 ] : 0;
   if( !manager_->isNonFatal( code ) )
      VEK_TRACE(
         trace, 1, name(), ": FAP ", read.fap, " fails to read 0x", Vek::hex( read.command[ 1 ] ), ", error ", code );
}

// Uses separate pieces instead of one growing buffer, because enqmsg() has already handed out
// pointers into them. In a piece of 1024 words, reads with 2 command and 2 answer words take 5
// each: 204 of them fill 1020, and the next one moves on to another piece.
U32 * SchanLiteRing::place( U32 words ) {
   U32 const pieceWords = std::max( manager_->dmaSizePerCop() / 4, 1024u );
   VEK_ASSERT( words <= pieceWords );
   if( used_ + words > pieceWords ) {
      ++piece_;
      used_ = 0;
   }
   if( piece_ == pieces_.size() )
      pieces_.push_back( std::make_unique<U32[]>( pieceWords ) );
   return pieces_[ piece_ ].get() + std::exchange( used_, used_ + words );
}

} // namespace SchanAccel
