/*
 * Rewrites the switch's port maps so that interfaces on one connector are split, merged or begun
 * again. cardIs() records the ids, queues, serdes and chip number of four lanes; portsAre() ends
 * the interfaces there and begins the named ones from these records, within one change of the
 * switch. The records outlast the interfaces and aren't read again, so a new card needs cardIs()
 * before the next portsAre().
 */
#pragma once
// The first four ports of a card, as the lanes of one connector: they are one port, or each of them is one.

#include "sim/Switch.h"

#include <array>

namespace KoraCounters {

class Breakout {
 public:
   using Names = std::array<Nelto::IntfId, 4>; // by lane; none: it is part of another port

   static inline Names const whole{ "Ethernet3/1" };
   static inline Names const halves{ "Ethernet3/1/1", {}, "Ethernet3/1/3" };
   static inline Names const split{ "Ethernet3/1/1", "Ethernet3/1/2", "Ethernet3/1/3", "Ethernet3/1/4" };

   explicit Breakout( Sim::Switch & itsSwitch ) : switch_( itsSwitch ) { cardIs(); }

   void cardIs() { // as it has come
      for( U32 lane = 0; lane != lanes_.size(); ++lane ) {
         Nelto::IntfId const intf = "Ethernet3/" + std::to_string( lane + 1 );
         auto const id = status_->systemPhyPortId( intf );
         lanes_[ lane ] = { id, switch_.port( intf ), status_->primarySerdes( intf ), status_->nifPortId( intf ) };
      }
      // The card comes with an interface on each lane, and the records hold their names. This ends
      // all four and begins Ethernet3/1 alone.
      portsAre( whole );
   }

   Names names() const {
      Names all;
      for( U32 lane = 0; lane != lanes_.size(); ++lane )
         all[ lane ] = port( lane ).intfId;
      return all;
   }

   KoraTm::PortTmMap const & port( U32 lane ) const { return lanes_[ lane ].port; }
   U32 number( U32 lane ) const { return static_cast<U32>( lanes_[ lane ].nifPortId ); } // on its chip

   void numberIs( U32 lane, U32 number ) { // for the next port there
      lanes_[ lane ].nifPortId = static_cast<Hardware::Kora::AradNifPortId>( number );
   }

   // Everything ends before anything begins, since a name may change lanes. If Ethernet3/2 went
   // from lane 2 to lane 0 lane by lane, ending lane 2 would delete the entries just made for lane
   // 0. The names that are there already may be given, too: they begin again as new generations.
   void portsAre( Names const & names ) {
      switch_.change( [ & ] {
         for( Lane & lane : lanes_ )
            if( lane.port.intfId != Nelto::IntfId() )
               end( lane );
         for( U32 lane = 0; lane != lanes_.size(); ++lane )
            if( names[ lane ] != Nelto::IntfId() )
               begin( lanes_[ lane ], names[ lane ] );
      } );
   }

 private:
   struct Lane {
      Hardware::Kora::SystemPhyPortId id;
      KoraTm::PortTmMap port;
      Hardware::Kora::AradNifSerdesId serdesId;
      Hardware::Kora::AradNifPortId nifPortId;
   };

   void end( Lane & lane ) {
      // Takes the name and marks the lane as free; the rest of the record stays for the next port.
      Nelto::IntfId const intf = std::exchange( lane.port.intfId, {} );
      status_->systemPhyPortIdDel( intf );
      status_->intfIdDel( lane.id );
      status_->portMapToIntfIdDel( status_->portMap( lane.id ) );
      status_->primarySerdesDel( intf );
      status_->nifPortIdDel( intf );
      status_->qsgmiiIdDel( intf );
      mapping_->portTmMapDel( lane.id );
      for( U32 voq = 0; voq != lane.port.numVoqs; ++voq )
         mapping_->voqMapDel( lane.port.baseVoq + voq );
   }

   void begin( Lane & lane, Nelto::IntfId const & intf ) {
      lane.port.intfId = intf;
      // Set before the record is copied into the mapping below. It tells this port from an earlier
      // one of the same name and place.
      lane.port.genTime = switch_.moment();
      status_->systemPhyPortIdIs( intf, lane.id );
      status_->intfIdIs( lane.id, intf );
      status_->portMapToIntfIdIs( status_->portMap( lane.id ), intf );
      status_->primarySerdesIs( intf, lane.serdesId );
      status_->nifPortIdIs( intf, lane.nifPortId );
      status_->qsgmiiIdIs( intf, Hardware::Kora::AradQsgmiiId::null() );
      mapping_->portTmMapIs( lane.id, lane.port );
      for( U32 voq = 0; voq != lane.port.numVoqs; ++voq )
         mapping_->voqMapIs( lane.port.baseVoq + voq, { intf, static_cast<U8>( voq ), true } );
   }

   // Must stay ahead of the two members below, which are initialized from it. The switch has to
   // outlive this object.
   Sim::Switch & switch_;
   Vek::Ptr<Hardware::Kora::Status> const status_ = switch_.status();
   Vek::Ptr<KoraTm::TmMapping> const mapping_ = switch_.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
   std::array<Lane, 4> lanes_;
};

} // namespace KoraCounters
