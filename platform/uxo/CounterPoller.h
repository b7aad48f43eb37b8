#pragma once
// The machines that publish what VLANs and interfaces count. All work alike:
//  - Each object of the kind is asked for through the feature's helper every 5 s, and when the feature says so. The
//    helper tells running totals, or none: nothing counts the object, whose counts stay as they are.
//  - The totals are published beside those at the last clear, as flexcounters/CounterPair.h has it.
//  - What they rise by is new; so is the whole of one that has fallen, since it began again at 0.
//  - An object that goes leaves both tables, if only by the next poll when nobody has told of it. One that comes, or comes
//    again, starts with a difference of 0, whatever the feature has counted under its name before.
//  - The machine keeps nothing to itself: that of the next agent goes on with the tables as they are.
//  - A direction that the feature has stopped counting shows 0 until it is counted again.
//  - A request to clear polls first. One that came while there was no machine is made up for by the next, once.
//  - A helper that throws loses the poll of that object, with a trace; its packets come with the next one.

#include "features/CounterTables.h"
#include "flexcounters/CounterPair.h"
#include "interface/Interfaces.h"
#include "keldo/Keldo.h"
#include "plinx/Catalogue.h"
#include "uxo/Helpers.h"
#include "uxo/RateClock.h"
#include "uxo/Uxo.h"
#include "vek/Loop.h"

#include <array>
#include <functional>
#include <map>

namespace Uxo {

void tracePollError( Vek::String const & object, std::exception const & error );
void traceFall( Vek::String const & object );

// Its statistics are the member `stats` of a published record. They are all counts, or begin with an array of them.
template<class Key, class Record, auto stats, class Requests>
class CounterPoller : public Vek::Entity {
 public:
   using Stats = std::remove_cvref_t<decltype( std::declval<Record>().*stats )>;

   static constexpr std::size_t fields = [] {
      if constexpr( requires( Stats its ) { its.counter; } )
         return std::tuple_size_v<decltype( Stats::counter )>;
      else
         return sizeof( Stats ) / sizeof( U64 );
   }();

   struct Polled {
      Polled( Stats const & running, U32 uncounted = 0 ) : totals( running ), off( uncounted ) {}

      Stats totals;
      U32 off; // the bit of each field that nobody counts now
   };

   using Helper = std::function<std::optional<Polled>( Key const & )>;

   void handleObjects() {
      for( Key const & key : objects() )
         handleObject( key );
   }

   void handleObject( Key const & key ) { // came, went, or is to be polled
      if( !exists( key ) ) {
         counters_.erase( key );
         return;
      }
      try {
         auto const now = helper_( key );
         if( !now )
            return;
         auto const before = counters_.total( key );
         Record total{ key }, snapshot = before ? counters_.snapshot( key ) : total;
         total.*stats = now->totals;
         Counts const last = countsOf( before.value_or( total ) ), totals = countsOf( total );
         Counts counted{}, old = countsOf( snapshot );
         bool fell = false;
         for( std::size_t i = 0; i != fields; ++i ) {
            if( now->off >> i & 1 ) {
               fell |= before && last[ i ] != old[ i ];
               old[ i ] = totals[ i ];
               continue;
            }
            counted[ i ] = rise( last[ i ], totals[ i ] );
            fell |= totals[ i ] < last[ i ];
            old[ i ] +=
               totals[ i ] - ( before ? last[ i ] : 0 ) - counted[ i ]; // the difference grows by what is new
         }
         if( fell )
            traceFall( Vek::text( key ) );
         countsIs( snapshot, old );
         finish( total, before.value_or( Record() ), counted );
         counters_.is( total, snapshot );
      } catch( std::exception const & error ) {
         tracePollError( Vek::text( key ), error );
      }
   }

   void forgetObject( Key const & key ) {
      counters_.erase( key );
      handleObject( key );
   }

   void end() { counters_.eraseAll(); } // nobody is counted any more

 protected:
   using Counts = std::array<U64, fields>;

   bool isPublished( Key const & key ) const { return counters_.total( key ).has_value(); }

   template<class K, class R>
   CounterPoller( Catalogue::Pair<K, R> const & tables, U32 size, Vek::Ptr<Requests const> const & requests,
      Helper helper ) // with room for so many at first
      : counters_( tables.totals.file(), tables.snapshots.file(), size ),
        helper_( std::move( helper ) ),
        requests_( requests, this, { { Requests::clearCountersRequestAttr, &CounterPoller::handleRequest } } ) {
      static_assert( Catalogue::isAlike<Key, K> && Catalogue::isAlike<Record, R> );
      served_.writerIs( tables.snapshots.file() + "Served" );
      served_.resize( 1 );
   }

   void start() { // last in a constructor
      if( requests_ ) {
         std::multimap<F64, Vek::String> late; // in their order: what is served says that all before is, too
         for( auto const & [ name, time ] : requests_->clearCountersRequest() )
            if( time > served_[ 0 ] )
               late.emplace( time, name );
         for( auto const & [ time, name ] : late )
            handleRequest( name );
      }
      handleTimer();
   }

 private:
   static_assert( sizeof( Stats ) >= sizeof( Counts ) && std::is_trivially_copyable_v<Stats> );

   virtual std::vector<Key> objects() const = 0;
   virtual bool exists( Key const & key ) const = 0;
   virtual void finish( Record &, Record const & /*before*/, Counts const & /*counted*/ ) const {} // a new total

   static Key const & keyOf( Record const & record ) { return Plinx::Table<Key, Record>::keyOf( record ); }

   static Counts countsOf( Record const & record ) {
      Counts counts;
      std::memcpy( &counts, &( record.*stats ), sizeof counts );
      return counts;
   }

   static void countsIs( Record & record, Counts const & counts ) {
      std::memcpy( static_cast<void *>( &( record.*stats ) ), &counts, sizeof counts );
   }

   void handleTimer() {
      timer_.timeMinIs( Vek::System::currentTime() + 5 );
      for( Record const & counter : counters_ )
         if( Key const key = keyOf( counter ); !exists( key ) )
            counters_.erase( key );
      handleObjects();
   }

   void handleRequest( Vek::String const & name ) {
      if( !requests_->clearCountersRequestHas( name ) )
         return;
      for( Record const & counter : counters_ )
         if( Key const key = keyOf( counter ); name == "all" || name == Vek::text( key ) ) {
            handleObject( key );
            counters_.clear( key );
         }
      served_.is( 0, std::max( served_[ 0 ], requests_->clearCountersRequest( name ) ) );
   }

   FlexCounter::CounterPair<Key, Record> counters_;
   Plinx::Array<F64> served_; // the time of the last request
   Helper const helper_;
   Vek::Watch<Requests const> const requests_;
   Vek::Timer timer_{ Vek::activityManager().clock(), this, &CounterPoller::handleTimer };
};

namespace Counters {

class VlanCountersSm : public CounterPoller<Bridging::VlanId, Plinx::Bridging::VlanCounter,
                          &Plinx::Bridging::VlanCounter::vlanStats, Bridging::VlanCountersCliReq> {
 public:
   VlanCountersSm( Vek::Ptr<Keldo::EntityManager> const & entities, Helper helper );

 private:
   std::vector<Bridging::VlanId> objects() const override;
   bool exists( Bridging::VlanId const & vlanId ) const override { return config_->vlanHas( vlanId ); }

   Vek::Watch<Bridging::Config const> const config_;
};

} // namespace Counters

struct IntfPaths {
   char const * config;
   char const * status;
   Catalogue::Pair<Catalogue::Intf, Catalogue::IntfCounts> counters;
};

// Interfaces of one kind, with their rates. Each comes with its status, and goes with it, unless somebody knows that it is
// there all the same: a status may be told anew.
template<class Status>
class IntfCountersSm : public CounterPoller<Nelto::IntfId, Plinx::Interface::IntfCounter,
                          &Plinx::Interface::IntfCounter::statistics, HwCliConfig> {
   using StatusDir = Interface::IntfStatusDir<Status>;

 public:
   using IsKnown = std::function<bool( Nelto::IntfId const & )>;

   IntfCountersSm( Vek::Ptr<Keldo::EntityManager> const & entities, IntfPaths const & paths, U32 size, Helper helper,
      IsKnown isKnown = {} )
      : CounterPoller( paths.counters, size, entities->mounted<HwCliConfig const>( "hardware/uxo/cliconfig" ),
         std::move( helper ) ),
        rateClock_( entities, [ this ] { handleObjects(); } ),
        configDir_( entities->mounted<Interface::IntfConfigDir const>( paths.config ) ),
        globalConfig_( entities->mounted<Interface::GlobalIntfConfig const>( "interface/config/global" ) ),
        isKnown_( std::move( isKnown ) ),
        statusDir_( entities->mounted<StatusDir const>( paths.status ), this,
           { { StatusDir::intfStatusAttr, &IntfCountersSm::handleObject } } ) {
      start();
   }

 private:
   std::vector<Nelto::IntfId> objects() const override {
      std::vector<Nelto::IntfId> intfIds;
      for( auto const & [ intfId, status ] : statusDir_->intfStatus() )
         intfIds.push_back( intfId );
      return intfIds;
   }

   bool exists( Nelto::IntfId const & intfId ) const override {
      return statusDir_->intfStatusHas( intfId ) || ( isKnown_ && isPublished( intfId ) && isKnown_( intfId ) );
   }

   void finish( Plinx::Interface::IntfCounter & total, Plinx::Interface::IntfCounter const & before,
      Counts const & counted ) const override {
      auto const loadInterval = []( auto const & config ) {
         return config ? config->loadInterval() : Interface::LoadInterval();
      };
      total.statistics.timestamp = Vek::System::currentTime();
      total.rates = Interface::updateIntfMovingAverages( before.rates, { .counter = counted }, rateClock_.time(),
         loadInterval( configDir_->intfConfig( total.intfId ) ), loadInterval( globalConfig_ ), rateClock_.since() );
   }

   FlexCounter::RateClock const rateClock_;
   Vek::Ptr<Interface::IntfConfigDir const> const configDir_;
   Vek::Ptr<Interface::GlobalIntfConfig const> const globalConfig_;
   IsKnown const isKnown_;
   Vek::Watch<StatusDir const> const statusDir_;
};

using SubIntfCountersSm = IntfCountersSm<Interface::SubIntfStatus>;

} // namespace Uxo

namespace UxoCounters {

using SviCountersSm = Uxo::IntfCountersSm<Interface::IntfStatus>;
using GreTunnelIntfCountersSm = Uxo::IntfCountersSm<Interface::IntfStatus>;

} // namespace UxoCounters
