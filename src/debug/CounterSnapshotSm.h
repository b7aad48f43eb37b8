#pragma once
// Keeps one named snapshot of all debug counters, from which readers count: taken at regular times, whenever the
// command line asks for it, and, if it is the one named "agent", for each chip that is taken up. It holds the counts of all
// chips, also of one that can't be reached just then. A chip that nobody knew yet gets it when it comes.
//
// The snapshot named "clear" also starts maxima, minima and levels anew, which have no sense relative to a former value.

#include "uxo/DebugCounters.h"
#include "uxo/FapFollower.h"
#include "uxo/ShmemManager.h"
#include "vek/Loop.h"

namespace KoraCounters {

class CounterSnapshotSm : public Vek::Entity { // goes by the snapshot's name
 public:
   CounterSnapshotSm( Vek::String const & name, Vek::Ptr<Uxo::Counters::ConfigSnapshot const> const & snapshotConfig,
      Vek::Ptr<Uxo::Counters::CliConfigSnapshot const> const & snapshotCliConfig,
      Vek::Ptr<Uxo::Counters::StatusSnapshot> const & snapshotStatus,
      Vek::Ptr<Uxo::Counters::ShmemManagerDir> const & shmemManagerDir,
      Vek::Ptr<Uxo::Counters::FapInfoDir const> const & fapInfoDir );

 private:
   using Request = Uxo::Counters::CliConfigSnapshotRequest;

   void handleSnapshotPeriod();
   void handleTimer();
   void handleRequest( Vek::String const & name );
   void handleTimestampSnapshotRequest();
   void handleFapInfo( U32 fapId );
   void doTakeSnapshot();
   void doTakeSnapshot( U32 fapId );

   Vek::Ptr<Uxo::Counters::StatusSnapshot> const snapshotStatus_;
   Vek::Ptr<Uxo::Counters::ShmemManagerDir> const shmemManagerDir_;
   Vek::Timer timer_;
   Vek::Watch<Request const> request_; // the one of that name
   Vek::Watch<Uxo::Counters::CliConfigSnapshot const> const snapshotCliConfig_;
   Vek::Watch<Uxo::Counters::ConfigSnapshot const> const snapshotConfig_;
   Uxo::Counters::FapFollower fapInfoDir_;
};

} // namespace KoraCounters
