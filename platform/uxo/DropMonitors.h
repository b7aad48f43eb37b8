#pragma once
// What is kept of packets that the chips drop inside themselves, and of the traffic through all ports.

#include "features/CounterTables.h"
#include "uxo/Helpers.h"
#include "vek/Loop.h"

namespace Uxo::Counters {

VEK_ENUM( ChipType, forwarding_ = 1, mac_ = 3 );

struct RisingTotal { // a count out of running totals
   U64 count = 0;
   U64 total = 0; // as last seen

   U64 add( U64 newTotal ) {
      count += rise( total, newTotal );
      total = newTotal;
      return count;
   }

   VEK_VALUE( RisingTotal, count, total );
};

namespace InternalDrop {

struct CliConfig : Vek::Entity {};
struct SharedConfig : Vek::Entity {};

struct InternalDropKey {
   Plinx::Text<44> name;
   U32 fapId = 0;

   VEK_VALUE( InternalDropKey, name, fapId );
};

struct InternalDropEntry {
   InternalDropKey key;
   RisingTotal drops{};
   F64 lastChange = 0; // since 1970

   VEK_VALUE( InternalDropEntry, key, drops, lastChange );
};

struct Status : Vek::Entity { // survives a restart of the agent
   PLINX_MAP( InternalDropKey, InternalDropEntry, internalDrop );
};

class InternalDropSm : public Vek::Entity {
 public:
   explicit InternalDropSm( Vek::Ptr<Status> const & status ) : status_( status ) {}

   // Any name will do. The first total makes the entry, even if it is 0.
   void updateCounterWithName( Vek::String const & name, U32 fapId, U64 total );

 private:
   Vek::Ptr<Status> const status_;
};

} // namespace InternalDrop

namespace FlowTrendMonitor {

struct SharedConfig : Vek::Entity {};

struct FlowTrendEntry {
   U64 inUcastPkts = 0;
   U64 outUcastPkts = 0;

   VEK_VALUE( FlowTrendEntry, inUcastPkts, outUcastPkts );
};

struct FlowTrend {
   Plinx::Text<32> name;
   U32 index = 0;
   ChipType chipType = mac_;
   FlowTrendEntry packets{}; // of the last poll

   VEK_VALUE( FlowTrend, name, index, chipType, packets );
};

struct Status : Vek::Entity {
   PLINX_MAP( Plinx::Text<32>, FlowTrend, flowTrend );
};

class FlowTrendMonitorSm : public Vek::Entity {
 public:
   explicit FlowTrendMonitorSm( Vek::Ptr<Status> const & status ) : status_( status ) {}

   void updateQueueWithName( Vek::String const & name, U32 index, ChipType chipType, FlowTrendEntry const & packets );

 private:
   Vek::Ptr<Status> const status_;
};

} // namespace FlowTrendMonitor

// Keeps one interface's count of ACL drops up to date, on top of what the table says. How far it has come stands there,
// too, so nothing counts twice when an interface or an agent comes back. A new interface, or one that has moved, counts
// from then on.
class IntfAclDropCountersSm : public Vek::Entity {
 public:
   IntfAclDropCountersSm( Nelto::IntfId const & intfId, Vek::Ptr<Vek::Clock const> const & clock,
      Vek::Ptr<Plinx::Interface::AllDropCounterDir> const & counters,
      Vek::Ptr<UxoHelper::UxoHelperCountersSm const> const & helper )
      : intfId_( intfId ),
        counters_( counters ),
        helper_( helper ),
        timer_( clock, this, &IntfAclDropCountersSm::handleTimer ) {
      update();
   }

   void update(); // at once, as before ports move

 private:
   void handleTimer();
   std::optional<U64> countedByOthers( U32 place ); // up to where; who comes later goes on from there

   Nelto::IntfId const intfId_;
   Vek::Ptr<Plinx::Interface::AllDropCounterDir> const counters_;
   Vek::Ptr<UxoHelper::UxoHelperCountersSm const> const helper_;
   Vek::Timer timer_;
};

} // namespace Uxo::Counters
