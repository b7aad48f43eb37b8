#pragma once
// The machines that publish what VLANs and interfaces count. All work alike:
//  - Each object of the kind is asked for through the feature's helper every 5 s, and when the feature says so.
//  - Two tables hold the counts now and those at the last clear; readers show the difference. Counts that start over
//    lower the snapshot too. An object that goes leaves both tables.
//  - Features keep what they have counted, so an object that comes, or comes again, takes that as its first snapshot:
//    it starts at 0. Those that exist when the machine is made start then.
//  - Another process reads the snapshot, the counts, and the snapshot again, until that is the same as before. A
//    count below its snapshot has just started over: the difference is 0.
//  - A request to clear polls first. Requests from before the machine's time are not served again.
//  - A helper that throws loses the poll of that object, with a trace.
//  - The tables keep their contents when the machine goes.

#include "interface/Interfaces.h"
#include "ozy/Task.h"
#include "uxo/Helpers.h"
#include "uxo/L3Intf.h"
#include "uxo/Uxo.h"

#include <bit>
#include <set>

namespace Uxo {

void tracePollError( Vek::String const & object, std::exception const & error );

template<class Id, class Requests>
class CounterPoller : public Vek::Entity {
 protected:
   CounterPoller( Vek::Ptr<Requests const> const & requests, Vek::Ptr<Ozy::TimerWheel> const & timerWheel )
      : requests_( requests, this, { { Requests::clearCountersRequestAttr, &CounterPoller::handleRequest } } ),
        timer_( timerWheel->clock(), this, &CounterPoller::handleTimer ) {}

   void handleObjects() {
      for( Id const & id : objects() )
         handleObject( id );
   }

   void restartObject( Id const & id ) { // what counts it is another
      if( counted_.erase( id ) )
         end( id );
      handleObject( id );
   }

   void handleObject( Id const & id ) { // came, went, or counts otherwise than before
      if( !exists( id ) ) {
         if( counted_.erase( id ) )
            end( id );
         return;
      }
      try {
         if( !counted_.contains( id ) ) {
            end( id ); // for an earlier agent
            if( !begin( id ) )
               return;
            counted_.insert( id );
         }
         count( id );
      } catch( std::exception const & error ) {
         tracePollError( Vek::text( id ), error );
      }
   }

   // The snapshot, nowhere above the counts.
   template<std::size_t size>
   static std::array<U64, size> lowered( std::array<U64, size> snapshot, std::array<U64, size> const & counts ) {
      for( std::size_t i = 0; i != size; ++i )
         snapshot[ i ] = std::min( snapshot[ i ], counts[ i ] );
      return snapshot;
   }

 private:
   virtual std::vector<Id> objects() const = 0;
   virtual bool exists( Id const & id ) const = 0;
   virtual bool begin( Id const & id ) = 0; // false: nothing counts it yet
   virtual void count( Id const & id ) = 0;
   virtual void clear( Id const & id ) = 0;
   virtual void end( Id const & id ) = 0;

   void handleTimer() {
      timer_.timeMinIs( Vek::System::currentTime() + 5 );
      handleObjects();
   }

   void handleRequest( Vek::String const & name ) {
      if( !requests_->clearCountersRequestHas( name ) )
         return;
      for( Id const & id : std::set<Id>( counted_ ) )
         if( name == "all" || name == Vek::text( id ) ) {
            handleObject( id );
            clear( id );
         }
   }

   std::set<Id> counted_;
   Vek::Watch<Requests const> requests_;
   Vek::Timer timer_;
};

// Interfaces of one kind. `get` and `init` are the helper's operations.
template<class ConfigDir, class StatusDir, class Helper, auto get, auto init>
class IntfCountersSm : public CounterPoller<Nelto::IntfId, HwCliConfig> {
   using Counters = Vek::Ptr<Plinx::Interface::AllIntfCounterDir>;
   using Snapshots = Vek::Ptr<Plinx::Interface::AllIntfCounterSnapshotDir>;

 public:
   IntfCountersSm( Vek::Ptr<ConfigDir const> const & configDir, Vek::Ptr<StatusDir const> const & statusDir,
      Vek::Ptr<HwCliConfig const> const & requests, Counters const & counters, Snapshots const & snapshots,
      Vek::Ptr<Ozy::TimerWheel> const & timerWheel, Vek::Ptr<Interface::GlobalIntfConfig const> const & globalConfig,
      Vek::Ptr<Helper> const & helper )
      : CounterPoller( requests, timerWheel ),
        configDir_( configDir ),
        counters_( counters ),
        snapshots_( snapshots ),
        globalConfig_( globalConfig ),
        helper_( helper ),
        statusDir_( statusDir, this, { { StatusDir::intfStatusAttr, &IntfCountersSm::handleObject } } ) {
      for( auto const & counter : counters_->counter() )
         if( !exists( counter.intfId ) )
            end( counter.intfId );
      this->handleObjects();
   }

 private:
   std::vector<Nelto::IntfId> objects() const override {
      std::vector<Nelto::IntfId> intfIds;
      if( statusDir_ )
         for( auto const & [ intfId, status ] : statusDir_->intfStatus() )
            intfIds.push_back( intfId );
      return intfIds;
   }

   bool exists( Nelto::IntfId const & intfId ) const override {
      return statusDir_ && statusDir_->intfStatusHas( intfId );
   }

   bool begin( Nelto::IntfId const & intfId ) override {
      auto const record = Vek::make<UxoTypes::IntfCountersBase>();
      if constexpr( std::is_void_v<decltype( ( helper_.get()->*init )( intfId, record ) )> )
         ( helper_.get()->*init )( intfId, record );
      else if( !( helper_.get()->*init )( intfId, record ) )
         return false;
      Plinx::Interface::IntfCounter const counter{ intfId, record->intfStatistics() };
      snapshots_->counterSnapshotIs( counter );
      counters_->counterIs( counter );
      return true;
   }

   void count( Nelto::IntfId const & intfId ) override {
      auto const now = Vek::make<UxoTypes::IntfCountersBase>();
      auto const before = Vek::make<UxoTypes::IntfCountersBase>();
      auto counter = counters_->counter( intfId );
      before->intfStatisticsIs( counter.statistics );
      ( helper_.get()->*get )( intfId, now, before );

      counter.statistics = now->intfStatistics();
      counter.statistics.timestamp = Vek::System::currentTime();
      auto counted = counter.statistics;
      for( std::size_t i = 0; i != counted.counter.size(); ++i )
         counted.counter[ i ] -= before->intfStatistics().counter[ i ];
      counter.rates = Interface::updateIntfMovingAverages( counter.rates, counted, counted.timestamp,
         loadInterval( configDir_ ? configDir_->intfConfig( intfId ) : nullptr ), loadInterval( globalConfig_ ) );
      counters_->counterIs( counter );

      auto snapshot = snapshots_->counterSnapshot( intfId );
      auto const low = lowered( snapshot.statistics.counter, counter.statistics.counter );
      if( low != std::exchange( snapshot.statistics.counter, low ) )
         snapshots_->counterSnapshotIs( snapshot );
   }

   void clear( Nelto::IntfId const & intfId ) override {
      snapshots_->counterSnapshotIs( counters_->counter( intfId ) );
   }

   void end( Nelto::IntfId const & intfId ) override {
      counters_->counterDel( intfId );
      snapshots_->counterSnapshotDel( intfId );
   }

   template<class Config>
   static Interface::LoadInterval loadInterval( Vek::Ptr<Config> const & config ) {
      return config ? config->loadInterval() : Interface::LoadInterval();
   }

   Vek::Ptr<ConfigDir const> const configDir_;
   Counters const counters_;
   Snapshots const snapshots_;
   Vek::Ptr<Interface::GlobalIntfConfig const> const globalConfig_;
   Vek::Ptr<Helper> const helper_;
   Vek::Watch<StatusDir const> statusDir_;
};

class SubIntfCountersSm
   : public IntfCountersSm<Interface::SubIntfConfigDir, Interface::SubIntfStatusDir,
        UxoHelper::UxoSubIntfCountersHelper, &UxoHelper::UxoSubIntfCountersHelper::getSubIntfCounters,
        &UxoHelper::UxoSubIntfCountersHelper::initCountersForSubIntf> {
 public:
   SubIntfCountersSm( Vek::Ptr<Interface::SubIntfConfigDir const> const & configDir,
      Vek::Ptr<Interface::SubIntfStatusDir const> const & statusDir, Vek::Ptr<HwCliConfig const> const & requests,
      Vek::Ptr<Plinx::Interface::AllIntfCounterDir> const & counters,
      Vek::Ptr<Plinx::Interface::AllIntfCounterSnapshotDir> const & snapshots,
      Vek::Ptr<UxoL3Intf::Table const> const & l3IntfTable, Vek::Ptr<Ozy::TimerWheel> const & timerWheel,
      Vek::Ptr<Interface::GlobalIntfConfig const> const & globalConfig,
      Vek::Ptr<UxoHelper::UxoSubIntfCountersHelper> const & helper )
      : IntfCountersSm( configDir, statusDir, requests, counters, snapshots, timerWheel, globalConfig, helper ),
        l3IntfTable_( l3IntfTable, this,
           { { UxoL3Intf::Table::intfL3IdAttr, &SubIntfCountersSm::restartObject } } ) {}

   void handleSubIntf() { handleObjects(); }

   void handleSubIntf( Nelto::IntfId const & intfId ) { handleObject( intfId ); }

 private:
   Vek::Watch<UxoL3Intf::Table const> l3IntfTable_; // L3 sub-interfaces count by their internal VLAN
};

namespace Counters {

class VlanCountersSm : public CounterPoller<Bridging::VlanId, Bridging::VlanCountersCliReq> {
 public:
   VlanCountersSm( Vek::Ptr<Bridging::Config const> const & config,
      Vek::Ptr<Bridging::VlanCountersCliReq const> const & requests,
      Vek::Ptr<Plinx::Bridging::VlanCounterDir> const & counters,
      Vek::Ptr<Plinx::Bridging::VlanCounterSnapshotDir> const & snapshots,
      Vek::Ptr<Ozy::TimerWheel> const & timerWheel, Vek::Ptr<UxoHelper::UxoVlanCountersHelper> const & helper );

   void handleVlanConfig() { handleObjects(); }

 private:
   std::vector<Bridging::VlanId> objects() const override;
   bool exists( Bridging::VlanId const & vlanId ) const override;
   bool begin( Bridging::VlanId const & vlanId ) override;
   void count( Bridging::VlanId const & vlanId ) override;
   void clear( Bridging::VlanId const & vlanId ) override;
   void end( Bridging::VlanId const & vlanId ) override;

   Vek::Ptr<Plinx::Bridging::VlanCounterDir> const counters_;
   Vek::Ptr<Plinx::Bridging::VlanCounterSnapshotDir> const snapshots_;
   Vek::Ptr<UxoHelper::UxoVlanCountersHelper> const helper_;
   Vek::Watch<Bridging::Config const> config_;
};

} // namespace Counters

} // namespace Uxo

namespace UxoCounters {

struct SviCountersSm
   : Uxo::IntfCountersSm<Interface::VlanIntfConfigDir, Interface::VlanIntfStatusDir, SviCountersHelper,
        &SviCountersHelper::getSviCounters, &SviCountersHelper::initCountersForSvi> {
   using IntfCountersSm::IntfCountersSm;

   void handleVlanIntf() { handleObjects(); }
};

struct GreTunnelIntfCountersSm
   : Uxo::IntfCountersSm<Interface::TunnelIntfConfigDir, Interface::TunnelIntfStatusDir, GreTunnelIntfCountersHelper,
        &GreTunnelIntfCountersHelper::getGreTunnelIntfCounters,
        &GreTunnelIntfCountersHelper::initCountersForGreTunnelIntf> {
   using IntfCountersSm::IntfCountersSm;

   void handleTunnelIntf() { handleObjects(); }
};

} // namespace UxoCounters
