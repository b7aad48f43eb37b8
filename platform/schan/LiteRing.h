#pragma once
// A lite ring carries one batch of register reads at a time, which the coprocessors run while the agent goes on:
//
//    ring->prepare();
//    answer = ring->enqmsg( command, 2, dataWords + 1, fap, format );  …
//    ring->post();
//    if( ring->ready() ) { …read each answer…; ring->reclaim(); }
//
//  - An answer stands where enqmsg() said, from ready() until reclaim(). It is null when no coprocessor serves the
//    chip, or while a batch is posted.
//  - One more word may be read behind an answer, so that data of any length can be taken 64 bits at a time.
//  - Every read is answered, also when its chip has vanished: then with the error flag and without data.
//  - A ring that is dropped takes its batch along.

#include "schan/Coprocessor.h"
#include "vek/Loop.h"

#include <memory>
#include <set>
#include <vector>

namespace SchanAccel {

// What the rings of an agent have in common.
class SchanLiteRingManagerSm : public Vek::Entity {
 public:
   SchanLiteRingManagerSm( Vek::String const & name, U32 coprocessors, U32 dmaSizePerCop, U32 maxFapsInSystem,
      Vek::Ptr<CoprocessorStatus const> const & status, Vek::Ptr<ValidCop> const & validCop );

   Vek::Ptr<ValidCop> const & validCop() const { return validCop_; } // kept equal to the status

   // Errors that are to be expected are not traced.
   void agentNonFatalErrorCodeIs( U32 code, bool nonFatal );
   bool isNonFatal( U32 code ) const { return nonFatal_.contains( code ); }

   U32 dmaSizePerCop() const { return dmaSizePerCop_; } // bytes that one chip's reads take in a batch

 private:
   void handleCoprocessor();

   U32 const dmaSizePerCop_;
   Vek::Ptr<ValidCop> const validCop_;
   std::set<U32> nonFatal_;
   Vek::Watch<CoprocessorStatus const> const status_;
};

VEK_ENUM( SchanLiteRingState, idle = 0, posted = 2 );

class SchanLiteRing : public Vek::Entity {
 public:
   SchanLiteRing( Vek::String const & name, Vek::Ptr<SchanLiteRingManagerSm> const & manager,
      Vek::Ptr<ValidCop> const & validCop );

   static Vek::Ptr<SchanLiteRing> SchanLiteRingIs( Vek::String const & name,
      Vek::Ptr<SchanLiteRingManagerSm> const & manager, Vek::Ptr<ValidCop> const & validCop ) {
      return Vek::make<SchanLiteRing>( name, manager, validCop );
   }

   Vek::Ptr<SchanLiteRingManagerSm> const & manager() const { return manager_; }

   Vek::Ptr<ValidCop> const & validCop() const { return validCop_; }

   SchanLiteRingState state() const { return state_; }

   void prepare(); // starts an empty batch; changes nothing while one is posted
   U32 const * enqmsg( U32 const * command, U32 words, U32 responseWords, FapId fap, U32 format );
   void post();
   bool ready() const { return answered_; }
   void reclaim();

 private:
   struct Read {
      FapId fap;
      U32 format;
      U32 words;
      U32 responseWords;
      U32 * command; // the answer's place follows
   };

   void handleTimer();
   void answer( Read const & read, CopPort & port ) const;
   U32 * place( U32 words );

   Vek::Ptr<SchanLiteRingManagerSm> const manager_;
   Vek::Ptr<ValidCop> const validCop_;
   SchanLiteRingState state_ = SchanLiteRingState::idle;
   bool answered_ = false;
   std::vector<Read> batch_;
   std::vector<std::unique_ptr<U32[]>> pieces_; // commands and answers; kept from batch to batch
   std::size_t piece_ = 0;
   U32 used_ = 0; // words of that piece
   Vek::Timer timer_;
};

} // namespace SchanAccel
