#pragma once
// Base of the features that publish what each interface has counted, in one kind or several. An interface's counts go with
// it, also if that happens while nobody follows, and what chips tell late brings none of them back.

#include "feature/FlexCounterControlSm.h"
#include "feature/KnownIntfs.h"

namespace KoraCounters {

class PublishedIntfsSm : public FlexCounterControlSm {
 protected:
   using IntfId = Nelto::IntfId;

   PublishedIntfsSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Trace const & trace,
      Vek::Ptr<KnownIntfs const> const & knownIntfs )
      : FlexCounterControlSm( status, common, trace ),
        knownIntfs_( knownIntfs, this, { { KnownIntfs::intfAttr, &PublishedIntfsSm::handleIntf } } ) {
      VEK_ASSERT( knownIntfs_ );
   }

   virtual void handleIntf( IntfId const & intfId ) { // came, moved or went
      VEK_TRACE( featureTrace(), 1, "handleIntfStatus intfId: ", intfId );
      if( !isThere( intfId ) )
         forgetIntf( intfId );
   }

   // Its key is an interface, or an interface and one of so many kinds.
   template<class Key>
   void isPublishedByIntf( CounterPublisher<Key> & counters, U32 kinds = 1 ) {
      isPublished( counters );
      tables_.push_back( { [ &counters, kinds ]( IntfId const & intfId ) {
                             for( U32 kind = 0; kind != kinds; ++kind )
                                counters.deleteCounterEntry( keyOf<Key>( intfId, kind ) );
                          },
         [ &counters, kinds ]( IntfId const & intfId ) {
            for( U32 kind = 0; kind != kinds; ++kind )
               counters.clearCounterEntry( keyOf<Key>( intfId, kind ) );
         },
         [ this, &counters ] {
            counters.forEachKey( [ & ]( Key const & key ) {
               if( !isThere( intfOf( key ) ) )
                  counters.deleteCounterEntry( key );
            } );
         } } );
   }

   template<class Key, class Counts>
   void count(
      CounterPublisher<Key> & counters, Key const & key, Counts const & counts, Plinx::Hint const & hint ) const {
      if( !counters.updateKnownEntry( key, counts, hint ) && isThere( intfOf( key ) ) )
         counters.updateCounterEntry( key, counts );
   }

   void forgetIntf( IntfId const & intfId ) const {
      for( Table const & its : tables_ )
         its.forget( intfId );
   }

   void clearIntf( IntfId const & intfId ) const {
      for( Table const & its : tables_ )
         its.clear( intfId );
   }

   bool isThere( IntfId const & intfId ) const { // what no interface has counted stays, too
      return intfId == IntfId() || knownIntfs_->intfHas( intfId );
   }

   void setupCounterMemory() override {
      FlexCounterControlSm::setupCounterMemory();
      for( Table const & its : tables_ )
         its.forgetGone();
   }

   Vek::Watch<KnownIntfs const> const knownIntfs_;

 private:
   struct Table {
      std::function<void( IntfId const & )> forget, clear;
      std::function<void()> forgetGone;
   };

   template<class Key>
   static Key keyOf( IntfId const & intfId, U32 kind ) {
      Key key{ intfId };
      if constexpr( !std::same_as<Key, IntfId> ) {
         auto & [ its, second ] = key;
         second = static_cast<std::remove_cvref_t<decltype( second )>>( kind );
      }
      return key;
   }

   template<class Key>
   static IntfId const & intfOf( Key const & key ) {
      if constexpr( std::same_as<Key, IntfId> )
         return key;
      else
         return key.intfId;
   }

   std::vector<Table> tables_;
};

} // namespace KoraCounters
