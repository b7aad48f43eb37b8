/*
 * Joins four tables into one row a queue: in and out, for ports and for port-channels. What came
 * in starts at column 0 and what went out at column 4, so both directions of a queue meet under
 * the same name. Rows of zeros go last, since a queue may have counted in one direction only.
 */
#pragma once
// What each queue of a port or port-channel has let through and dropped since its last clear.

#include "host/Shown.h"

#include <bit>

class QueueReader {
 public:
   Shown read() { // what has counted something
      Shown queues;
      auto const add = [ & ]( std::size_t column, auto const & key, int queue, Numbers const & counts ) {
         if( key.intf.view().starts_with( "Ethernet" ) || key.intf.view().starts_with( "Port-Channel" ) ) {
            Numbers & row = queues[ nameOf( key.intf ) + " queue " + std::to_string( queue ) ];
            // A queue seen in one direction only still gets all eight columns.
            row.resize( 8 );
            ::add( row, column, counts );
         }
      };
      in_.for_each( [ & ]( auto const & key, Catalogue::QueueCounts const & its ) {
         // This table hands over no snapshot, so the counts are taken against an empty one.
         add( 0, key, key.trafficClass, sinceClear( its, {} ) );
      } );
      portChannelsIn_.for_each( [ & ]( auto const & key, auto const & now, auto const & then ) {
         add( 0, key, key.number, sinceClear( now.counts, then.counts ) );
      } );
      out_.for_each( [ & ]( auto const & key, Catalogue::QueueCounts const & its ) {
         // The queue goes by the lowest class in its mask: 0b00101000 ends in three zero bits and
         // gives queue 3.
         add( 4, key, std::countr_zero( key.trafficClasses ), sinceClear( its, {} ) );
      } );
      portChannelsOut_.for_each( [ & ]( auto const & key, auto const & now, auto const & then ) {
         add( 4, key, std::countr_zero( key.trafficClasses ), sinceClear( now.counts, then.counts ) );
      } );
      leaveOutZeros( queues );
      return queues;
   }

 private:
   Catalogue::QueueReader<Catalogue::QueueIn> in_{ Catalogue::queuesIn };
   Catalogue::QueueReader<Catalogue::QueueOut> out_{ Catalogue::queuesOut };
   Catalogue::PairReader<Catalogue::IntfClass, Catalogue::Entry<Catalogue::IntfClass, Catalogue::QueueCounts>>
      portChannelsIn_{ Catalogue::portChannelQueuesIn };
   Catalogue::PairReader<Catalogue::PortChannelQueue, Catalogue::PortChannelOut> portChannelsOut_{
      Catalogue::portChannelQueuesOut
   };
};
