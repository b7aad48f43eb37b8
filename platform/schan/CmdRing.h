#pragma once
// The command ring runs batches of commands and hands each back, as the same object, with what its commands read.
//
//  - A batch is put into its ring's configuration and announced by raising enqueueVersion. It comes back in the ring's
//    status on a later pass of the loop, in order, whether or not its commands succeeded.
//  - A failed command is put to the error helper: what it tolerates fails alone, else the rest of the batch isn't run.

#include "schan/Coprocessor.h"
#include "vek/Loop.h"

#include <deque>

namespace SchanAccel {

class SchanCmd : public Vek::Entity {
 public:
   virtual FapId fapId() const = 0;

   // Writes the command's words, maxCommandWords at most, and returns their number.
   virtual U32 request( U32 * words ) const = 0;

   // The answer, header first; its data, maxDataWords in all, is zero where the chip gave none.
   virtual void responseIs( U32 const * words, bool success ) = 0;
};

class SchanCmds : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_QUEUE( Vek::Ptr<SchanCmd>, cmd );
   VEK_ATTR( bool, failed ); // by more than is tolerated; valid once it has come back

   virtual U32 sizeInCmdRing() const; // in words
};

class CmdsStatus { // finished batches, oldest first
 public:
   void cmdBatchEnq( Vek::Ptr<SchanCmds> const & batch ) { batches_.push_back( batch ); }

   Vek::Ptr<SchanCmds> cmdBatchDeq(); // null when there is none

   bool operator==( CmdsStatus const & ) const = default;

 private:
   std::deque<Vek::Ptr<SchanCmds>> batches_;
};

class CmdRingConfig : public Vek::Entity { // the asking side of a ring
 public:
   using Entity::Entity;

   VEK_QUEUE( Vek::Ptr<SchanCmds>, cmdBatch );
   VEK_ATTR( U64, enqueueVersion );
   VEK_ATTR( U64, dequeueVersion ); // the status's version, once its completions have been taken out
};

class CmdRingStatus : public Vek::Entity { // the answering side
 public:
   using Entity::Entity;

   VEK_QUEUE( CmdsStatus, cmdsCompleted );
   VEK_ATTR( U64, version ); // announcements served so far
};

class CmdRingConfigStatusPairs : public Vek::Entity { // the first ring goes first
 public:
   using Entity::Entity;

   VEK_QUEUE( Vek::Ptr<CmdRingConfig>, config );
   VEK_HASH( Vek::Ptr<CmdRingConfig>, Vek::Ptr<CmdRingStatus>, status );
};

Vek::Ptr<CmdRingConfigStatusPairs> cmdRingConfigStatusPairsFactory( Vek::String const & name );

class SchanAccelCmdRing : public Vek::Entity { // describes the ring's memory, which isn't its own
 public:
   SchanAccelCmdRing( Vek::String const & name, U32 size, U64 virtualAddress, U32 physicalAddress )
      : Entity( name ),
        size( size ),
        virtualAddress( virtualAddress ),
        physicalAddress( physicalAddress ) {}

   U32 const size; // in bytes
   U64 const virtualAddress;
   U32 const physicalAddress;
};

struct AccelErrorState {
   static constexpr U32 noAnswer = 1; // the chip is gone, or no coprocessor serves it; other codes are the chip's

   U32 code = 0;

   VEK_VALUE( AccelErrorState, code );
};

class SchanErrorHelper : public Vek::Entity {
 public:
   static constexpr U32 failsBatch = 1;
   static constexpr U32 tolerated = 2;

   virtual U32 handleError(
      AccelErrorState const & error, Vek::Ptr<SchanCmds> const & batch, Vek::Ptr<SchanCmd> const & cmd ) = 0;
};

class CmdRingSm : public Vek::Entity {
 public:
   // The pairs are complete. `attached` is kept equal to the coprocessors that the ring uses.
   CmdRingSm( Vek::String const & name, Vek::Ptr<CmdRingConfigStatusPairs> const & pairs,
      Vek::Ptr<CoprocessorStatus const> const & status, Vek::Ptr<CoprocessorStatus> const & attached,
      Vek::Ptr<SchanAccelCmdRing> const & ring, Vek::Ptr<Vek::Clock const> const & clock,
      Vek::Ptr<Vek::Clock const> const & errorClock, U32 priority );

   void errorHelperIs( Vek::Ptr<SchanErrorHelper> const & helper ) { errorHelper_ = helper; }

 private:
   void handleCoprocessor();
   void handleEnqueue();
   void handleTimer();
   void run( Vek::Ptr<SchanCmds> const & batch, CopPort & port ) const;

   Vek::Ptr<CmdRingConfigStatusPairs> const pairs_;
   Vek::Ptr<CoprocessorStatus> const attached_;
   Vek::Ptr<SchanAccelCmdRing> const ring_;
   Vek::Ptr<SchanErrorHelper> errorHelper_;
   Vek::Timer timer_;
   Vek::Watch<CoprocessorStatus const> const status_;
   std::deque<Vek::Watch<CmdRingConfig>> configs_;
};

} // namespace SchanAccel
