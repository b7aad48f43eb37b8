#pragma once
// What the queues of ports and port-channels let through and drop: virtual output queues on the way in, on any chip, and
// egress queues on the way out.
//
// Chips count by numbers. Whose queue that is, is settled when the agent takes the record: by the ports, traffic classes
// and port-channels as it knows them then.

#include "features/Ports.h"
#include "features/Qos.h"
#include "interface/Interfaces.h"
#include "kora/Config.h"
#include "sim/Traffic.h"

namespace Sim {

class Queues : public Traffic { // "Ethernet3/1 queue 5", by traffic class
 public:
   using Block = std::array<U64, 4>; // packets and bytes let through, packets and bytes dropped

   Queues( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "queue"; }
   std::vector<Vek::String> columns() const override;

   void countingIs( bool ) override {} // queues always count
   void send( U32 bursts, U32 packets = 1000 ) override;
   void clear( Vek::String const & what ) override { switch_.clear( what ); }
   void addSome() override;
   Vek::String change() override;
   Vek::String changeClasses();
   Shown shown() const override; // of what has counted something
   void handleGone() override;
   void handleStart() override;
   void handleKilled() override;
   void handleSeen( Shown const & seen ) override;

   // What a port tells of its 16 queues, unicast and multicast, whatever was cleared. Packets that are let in count on
   // their way out.
   std::array<Block, 16> ofPort( Nelto::IntfId const & port ) const;

   std::vector<Nelto::IntfId> ports() const;
   std::vector<Nelto::IntfId> intfs() const; // sub-interfaces and ports without a card have queues on the way in, too

 private:
   struct Queue {
      Nelto::IntfId intf;
      bool out = false;
      U32 number = 0; // its traffic class, and 8 more for multicast

      VEK_VALUE( Queue, intf, out, number );
   };

   struct Place { // how its chip counts it; on the way in, any chip does
      bool out = false;
      FapId fap;
      U32 core = 0;
      U32 address = 0; // of what is let through; what is dropped comes next

      VEK_VALUE( Place, out, fap, core, address );
   };

   struct Held { // by a chip, when last seen
      Place place;
      bool dropped = false;
      Counts counts;
   };

   struct Counted {
      Block shown{};  // since the last clear
      Block kept{};   // since the queue came, for the next agent
      Block ofPort{}; // since the port came
   };

   using Ledger = std::map<Queue, Counted>;

   bool sends( Nelto::IntfId const & intf ) const; // it has queues on the way out
   Place place( KoraTm::PortTmMap const & port, Queue const & queue, U32 dropPrecedence ) const;
   void count( Ledger & ledger, Held const & its, Counts const & counts ) const;
   Ledger counted() const; // with what the chips hold
   static Vek::String rowOf( Queue const & queue );
   void settle();
   void handleMaps();
   void followMaps();
   void handleClear( Vek::String const & what );
   Vek::String swapQueues( Nelto::IntfId const & intf );
   Vek::String changePortChannel( Nelto::IntfId const & portChannel, Nelto::IntfId const & port );

   Ledger counted_; // as taken by an agent
   Ledger inHand_;  // of that, by agents that were killed
   std::unordered_map<Vek::Ptr<Chip>, std::map<CountedAt, Held>> held_;

   // As the agent knows them.
   std::map<Place, Queue> queues_;
   std::map<Queue, std::pair<F64, Place>> places_;      // with the time when its card came
   std::map<Nelto::IntfId, Nelto::IntfId> portChannel_; // by member
   std::array<Qos::TxQueueId, 8> classes_;

   Vek::Ptr<Qos::Status> const qos_;
   Vek::Ptr<Lag::Config> const members_;
   Vek::Ptr<Interface::EthLagIntfConfigDir> const portChannels_;
   Vek::Watch<Hardware::Kora::Status const> const status_;
   Vek::Watch<KoraTm::TmMapping> const tmMapping_;
   Vek::Watch<Hardware::Kora::CliReqConfig const> const clears_;
};

} // namespace Sim
