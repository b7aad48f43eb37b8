#pragma once
// The machines that publish what VLANs and interfaces count. All work alike:
//  - Each object of the kind is asked for through the feature's helper every 5 s, and when the feature says so.
//  - Two tables hold the feature's running totals, and those at the last clear: the snapshot. Readers show the
//    difference, which wraps like all counts.
//  - What the totals rise by is new. When they change otherwise, or begin again at 0, the snapshot moves along and the
//    difference stays.
//  - An object that goes leaves both tables. One that comes, or comes again, starts with a difference of 0, whatever
//    the feature has counted under its name before.
//  - The machine keeps nothing to itself: that of the next agent goes on with the tables as they are.
//  - Another process reads the snapshot, the totals, and the snapshot again, until that is the same as before.
//  - A request to clear polls first. Requests from before the machine's time are not served again.
//  - A helper that throws loses the poll of that object, with a trace; its packets come with the next one.

#include "interface/Interfaces.h"
#include "ozy/Task.h"
#include "uxo/Helpers.h"
#include "uxo/L3Intf.h"
#include "uxo/Uxo.h"

#include <algorithm>
#include <array>
#include <bit>

namespace Uxo {

void tracePollError( Vek::String const & object, std::exception const & error );

template<class Id, std::size_t fields, class Requests>
class CounterPoller : public Vek::Entity {
 protected:
   using Counts = std::array<U64, fields>;

   CounterPoller( Vek::Ptr<Requests const> const & requests, Vek::Ptr<Ozy::TimerWheel> const & timerWheel )
      : requests_( requests, this, { { Requests::clearCountersRequestAttr, &CounterPoller::handleRequest } } ),
        timer_( timerWheel->clock(), this, &CounterPoller::handleTimer ) {}

   void handleObject( Id const & id ) { // came, went, or is to be polled
      poll( id, []( U64 ) { return true; } );
   }

   void handleObjects() {
      for( Id const & id : objects() )
         handleObject( id );
   }

   void handleSource( Id const & id ) { // the object's totals are others from now on
      poll( id, []( U64 ) { return false; } );
   }

   void handleDirection() { // totals that read 0 while nobody counted may hold old packets
      for( Id const & id : objects() )
         poll( id, []( U64 last ) { return last != 0; } );
   }

   static Counts sum( Counts a, Counts const & b ) {
      std::transform( a.begin(), a.end(), b.begin(), a.begin(), std::plus() );
      return a;
   }

   // Writes the snapshot and the totals of an object as one change, for other processes.
   template<class Record, class Write>
   static void write( Plinx::Map<Id, Record> & snapshots, Record const & snapshot, Write const & writeTotals ) {
      Id const id = Plinx::Table<Id, Record>::keyOf( snapshot );
      if( snapshots.lookup( id ) == snapshot )
         writeTotals();
      else if( Record * const its = snapshots.entry( id ) ) { // readers wait for it
         *its = snapshot;
         writeTotals();
         snapshots.commit( its );
      } else {
         snapshots.is( snapshot );
         writeTotals();
      }
   }

 private:
   virtual std::vector<Id> objects() const = 0;
   virtual bool exists( Id const & id ) const = 0;

   // The totals, as they stand in the table, and as the helper has them now. None: nothing counts the object.
   virtual std::optional<Counts> published( Id const & id ) const = 0;
   virtual std::optional<Counts> totals( Id const & id, std::optional<Counts> const & last ) = 0;

   virtual void publish( Id const & id, Counts const & totals, Counts const & counted, Counts const & old ) = 0;
   virtual void clear( Id const & id ) = 0;
   virtual void end( Id const & id ) = 0;

   void poll( Id const & id, bool ( *riseIsNew )( U64 last ) ) {
      if( !exists( id ) ) {
         end( id );
         return;
      }
      try {
         std::optional<Counts> const last = published( id );
         std::optional<Counts> const now = totals( id, last );
         if( !now )
            return;
         Counts counted{};
         Counts old = *now; // the rest of the change, which the snapshot follows
         for( std::size_t i = 0; last && i != fields; ++i ) {
            if( riseIsNew( ( *last )[ i ] ) )
               counted[ i ] = rise( ( *last )[ i ], ( *now )[ i ] );
            old[ i ] -= ( *last )[ i ] + counted[ i ];
         }
         publish( id, *now, counted, old );
      } catch( std::exception const & error ) {
         tracePollError( Vek::text( id ), error );
      }
   }

   void handleTimer() {
      timer_.timeMinIs( Vek::System::currentTime() + 5 );
      handleObjects();
   }

   void handleRequest( Vek::String const & name ) {
      if( !requests_->clearCountersRequestHas( name ) )
         return;
      for( Id const & id : objects() )
         if( name == "all" || name == Vek::text( id ) ) {
            handleObject( id );
            if( published( id ) )
               clear( id );
         }
   }

   Vek::Watch<Requests const> requests_;
   Vek::Timer timer_;
};

// Interfaces of one kind. `get` and `init` are the helper's operations.
template<class ConfigDir, class StatusDir, class Helper, auto get, auto init>
class IntfCountersSm : public CounterPoller<Nelto::IntfId, 13, HwCliConfig> {
   using Current = Vek::Ptr<Plinx::Interface::AllIntfCounterDir>;
   using Snapshots = Vek::Ptr<Plinx::Interface::AllIntfCounterSnapshotDir>;

 public:
   IntfCountersSm( Vek::Ptr<ConfigDir const> const & configDir, Vek::Ptr<StatusDir const> const & statusDir,
      Vek::Ptr<HwCliConfig const> const & requests, Current const & counters, Snapshots const & snapshots,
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
         this->handleObject( counter.intfId );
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

   std::optional<Counts> published( Nelto::IntfId const & intfId ) const override {
      return counters_->counterHas( intfId ) ? std::optional( counters_->counter( intfId ).statistics.counter )
                                             : std::nullopt;
   }

   std::optional<Counts> totals( Nelto::IntfId const & intfId, std::optional<Counts> const & last ) override {
      auto const now = Vek::make<UxoTypes::IntfCountersBase>();
      if( last ) {
         auto const before = Vek::make<UxoTypes::IntfCountersBase>();
         before->intfStatisticsIs( { .counter = *last } );
         ( helper_.get()->*get )( intfId, now, before );
      } else if constexpr( std::is_void_v<decltype( ( helper_.get()->*init )( intfId, now ) )> )
         ( helper_.get()->*init )( intfId, now );
      else if( !( helper_.get()->*init )( intfId, now ) )
         return std::nullopt;
      return now->intfStatistics().counter;
   }

   void publish(
      Nelto::IntfId const & intfId, Counts const & totals, Counts const & counted, Counts const & old ) override {
      auto snapshot = snapshots_->counterSnapshot( intfId );
      snapshot.intfId = intfId;
      snapshot.statistics.counter = this->sum( snapshot.statistics.counter, old );
      F64 const now = Vek::System::currentTime();
      auto const rates =
         Interface::updateIntfMovingAverages( counters_->counter( intfId ).rates, { .counter = counted }, now,
            loadInterval( configDir_ ? configDir_->intfConfig( intfId ) : nullptr ), loadInterval( globalConfig_ ) );
      this->write( snapshots_->counterSnapshot(), snapshot, [ & ] {
         counters_->counterIs( { intfId, { totals, now }, rates } );
      } );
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
   Current const counters_;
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
        l3IntfTable_( l3IntfTable, this, { { UxoL3Intf::Table::intfL3IdAttr, &SubIntfCountersSm::handleSource } } ) {}

   void handleSubIntf() { handleObjects(); }

   void handleSubIntf( Nelto::IntfId const & intfId ) { handleSource( intfId ); }

 private:
   Vek::Watch<UxoL3Intf::Table const> l3IntfTable_; // L3 sub-interfaces count by their internal VLAN
};

namespace Counters {

class VlanCountersSm : public CounterPoller<Bridging::VlanId, 8, Bridging::VlanCountersCliReq> {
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
   std::optional<Counts> published( Bridging::VlanId const & vlanId ) const override;
   std::optional<Counts> totals( Bridging::VlanId const & vlanId, std::optional<Counts> const & last ) override;
   void publish(
      Bridging::VlanId const & vlanId, Counts const & totals, Counts const & counted, Counts const & old ) override;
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

   void handleVlanIntf() { handleDirection(); }
};

struct GreTunnelIntfCountersSm
   : Uxo::IntfCountersSm<Interface::TunnelIntfConfigDir, Interface::TunnelIntfStatusDir, GreTunnelIntfCountersHelper,
        &GreTunnelIntfCountersHelper::getGreTunnelIntfCounters,
        &GreTunnelIntfCountersHelper::initCountersForGreTunnelIntf> {
   using IntfCountersSm::IntfCountersSm;

   void handleTunnelIntf() { handleDirection(); }
};

} // namespace UxoCounters
