#pragma once
// Packets that access lists deny, by the Ethernet port that they came in at, in a shared table. The entry of a port that
// goes stays, and goes on counting when the port comes back, whether its interface has been told by then or not.

#include "base/ChangedIntfs.h"
#include "interface/Interfaces.h"
#include "queue/CounterEngineAccessor.h"
#include "uxo/DropMonitors.h"

namespace KoraCounters {

// Denied packets leave for queues that exist on every chip and have one for each of its ports: there they are counted.
class IntfAclDropCountersHelper : public UxoHelper::UxoHelperCountersSm {
 public:
   IntfAclDropCountersHelper(
      Vek::String const & name, Vek::Ptr<CounterEngineAccessor const> const & counterAccessor )
      : UxoHelperCountersSm( name ),
        counterAccessor_( counterAccessor ) {}

   Vek::Ptr<CounterEngineAccessor const> const & counterAccessor() const { return counterAccessor_; }

   U64 getIntfAclDropCounters( Nelto::IntfId const & intfId ) const override;
   U32 getIntfPlace( Nelto::IntfId const & intfId ) const override;

 private:
   Vek::Ptr<CounterEngineAccessor const> const counterAccessor_;
};

class IntfAclDropCountersSm : public Vek::Entity {
 public:
   using AllEthPhyIntfStatusDir = Interface::AllEthPhyIntfStatusDir;
   using AllDropCounterDir = Plinx::Interface::AllDropCounterDir;

   IntfAclDropCountersSm( Vek::Ptr<AllEthPhyIntfStatusDir const> const & intfStatusDir,
      Vek::Ptr<AllDropCounterDir> const & intfAclDropCountersDir,
      Vek::Ptr<IntfAclDropCountersHelper> const & platformHelper,
      Vek::Ptr<Interface::AclDropConfig> const & aclDropConfig,
      Vek::Ptr<Hardware::Kora::CounterEnginePollStatus const> const & enginePolls );
   ~IntfAclDropCountersSm() override; // ports may move before the next agent comes

   VEK_MADE( Nelto::IntfId, Uxo::Counters::IntfAclDropCountersSm, uxoIntfAclDropCountersSm );

 private:
   void updateFormer();
   void handleIntfStatus( Nelto::IntfId intfId );
   void follow( Nelto::IntfId const & intfId ); // its port, also when no status is left of it
   void handlePortMapValid();
   void handlePortMap();
   void updateAll();

   Vek::Ptr<AllDropCounterDir> const intfAclDropCountersDir_;
   Vek::Ptr<IntfAclDropCountersHelper> const platformHelper_;
   Vek::Ptr<Interface::AclDropConfig> const aclDropConfig_;
   Vek::Ptr<Hardware::Kora::CounterEnginePollStatus const> const enginePolls_;
   Vek::Seconds lastPoll_ = 0; // whose counts all have
   Vek::Watch<AllEthPhyIntfStatusDir const> const intfStatusDir_;
   ChangedIntfs moved_;
   Vek::Watch<Hardware::Kora::Status const> const koraStatus_;
};

} // namespace KoraCounters
