#pragma once
// What each queue of a port or port-channel has let through and dropped since its last clear.
//
// A port's counts stand in an array for each chip and one for those that are gone, at the index that a table tells. Its
// version there is odd while somebody clears or moves them, and another one after that. Port-channels have theirs in
// tables.

#include "host/Shown.h"

#include <bit>

class QueueReader {
 public:
   explicit QueueReader( std::string const & root )
      : in_( root, "IngressVoq", "ingressVoqCounters" ),
        out_( root, "EgressQueue", "egressQueueCounters" ) {}

   Shown read() { // what has counted something
      Shown queues;
      in_.read( queues, 0 );
      out_.read( queues, 4 );
      return queues;
   }

 private:
   using Intf = Plinx::Text<32>;
   using Block = std::array<std::uint64_t, 4>; // packets and bytes let through, packets and bytes dropped
   using Array = Plinx::ArrayReader<std::uint64_t>;

   static constexpr std::uint16_t anyChip = 0x7ff;

   struct PortKeyIn {
      std::uint16_t core;
      Intf intf;
      std::uint8_t tc;

      bool operator==( PortKeyIn const & ) const = default;

      std::uint16_t chip() const { return anyChip; }
      int queue() const { return tc; }
   };

   struct PortKeyOut {
      std::uint16_t its, core;
      Intf intf;
      std::uint8_t classes, dropPrecedences; // a bit for each
      std::uint32_t multicast;

      bool operator==( PortKeyOut const & ) const = default;

      std::uint16_t chip() const { return its; }
      int queue() const { return std::countr_zero( classes ); }
   };

   struct PortChannelKeyIn {
      Intf intf;
      std::uint8_t tc;

      auto operator<=>( PortChannelKeyIn const & ) const = default;

      int queue() const { return tc; }
   };

   struct PortChannelKeyOut {
      Intf intf;
      std::uint8_t classes;
      std::uint32_t multicast;

      auto operator<=>( PortChannelKeyOut const & ) const = default;

      int queue() const { return std::countr_zero( classes ); }
   };

   template<class PortKey, class PortChannelKey>
   class Direction {
    public:
      Direction( std::string const & root, std::string const & feature, std::string const & collection )
         : root_( root ),
           feature_( feature ),
           ports_( root, "flexCounter/table/" + feature + "/all/snapshot/" + collection + "Map" ),
           portChannels_( root, "Lag/QueueCounter/currentTable/" + feature + "/" + collection + "Entry" ),
           portChannelSnapshots_( root, "Lag/QueueCounter/snapshotTable/" + feature + "/" + collection + "Entry" ) {}

      void read( Shown & queues, std::size_t column ) {
         auto const add = [ & ]( auto const & key, Block const & counts ) {
            if( counts == Block() )
               return;
            Numbers & row = queues[ std::string( key.intf.view() ) + " queue " + std::to_string( key.queue() ) ];
            row.resize( 2 * counts.size() );
            for( std::size_t at = 0; at != counts.size(); ++at )
               row[ column + at ] += counts[ at ];
         };
         findChips();
         std::vector<std::pair<std::uint32_t, Port>> ports; // before the parts: counts may move to others
         Port port;
         for( std::uint32_t slot = 0; ports_.next( slot, port ); ++slot )
            if( port.key.intf.view().starts_with( "Ethernet" ) )
               ports.emplace_back( slot, port );
         findParts();
         for( auto const & [ slot, its ] : ports )
            add( its.key, sinceClear( slot, its ) );
         for( auto const & [ key, counts ] : portChannels() )
            add( key, counts );
      }

    private:
      struct Port { // both tables have the same; the snapshots' changes with every clear
         PortKey key;
         std::uint32_t index, version;

         bool operator==( Port const & ) const = default;
      };

      struct PortChannel {
         PortChannelKey key;
         Block counts;
      };

      struct Chip {
         std::string file;
         Array now, then;
         std::vector<bool> parts{}; // of the file that have ever been written: to look at others would take memory

         bool counts( std::uint32_t index ) const {
            std::size_t const part =
               ( Plinx::headerSize + std::size_t{ index } * sizeof( std::uint64_t ) ) / partSize;
            return part < parts.size() && parts[ part ];
         }
      };

      static constexpr std::size_t partSize = 4096; // no page is smaller

      using PortChannels = std::map<PortChannelKey, Block>;
      using PortChannelReader = Plinx::TableReader<PortChannelKey, PortChannel>;

      void findChips() { // the last one stands for those that are gone
         for( ;; ) {
            std::string const name = "-fap" + std::string( chips_.size() < 10, '0' ) + std::to_string( chips_.size() )
               + "-" + feature_ + "/queueCounter";
            Chip chip{ Plinx::arrayPath( root_, "current" + name ), { root_, "current" + name },
               { root_, "snapshot" + name } };
            if( !chip.now.size() )
               return;
            chips_.push_back( std::move( chip ) );
         }
      }

      void findParts() {
         for( Chip & chip : chips_ ) {
            chip.parts.clear();
            int const file = open( chip.file.c_str(), O_RDONLY | O_CLOEXEC );
            for( off_t at = 0; ( at = lseek( file, at, SEEK_DATA ) ) >= 0; ) {
               auto const first = static_cast<std::size_t>( at ) / partSize;
               at = lseek( file, at, SEEK_HOLE );
               chip.parts.resize( first );
               chip.parts.resize( ( static_cast<std::size_t>( at ) + partSize - 1 ) / partSize, true );
            }
            if( file >= 0 )
               close( file );
         }
      }

      // Nothing when it went meanwhile, or when somebody died over it; the next agent puts it in order.
      Block sinceClear( std::uint32_t slot, Port port ) {
         for( int tries = 0; tries != 1000; ++tries ) {
            Block counts{};
            for( std::size_t chip = 0; chip != chips_.size(); ++chip )
               if( ( port.key.chip() == anyChip || port.key.chip() == chip ) && chips_[ chip ].counts( port.index ) )
                  for( std::uint32_t at = 0; at != counts.size(); ++at )
                     counts[ at ] += chips_[ chip ].now[ port.index + at ] - chips_[ chip ].then[ port.index + at ];
            std::atomic_thread_fence( std::memory_order_acquire );
            std::uint32_t same = slot;
            Port now;
            if( !ports_.next( same, now ) || same != slot || now.key != port.key )
               break;
            if( now == port && port.version % 2 == 0 )
               return counts;
            if( now != port )
               findParts();
            port = now;
            sched_yield();
         }
         return {};
      }

      static PortChannels all( PortChannelReader & table ) {
         PortChannels its;
         table.for_each( [ & ]( PortChannel const & record ) { its[ record.key ] = record.counts; } );
         return its;
      }

      PortChannels portChannels() {
         for( PortChannels snapshots = all( portChannelSnapshots_ );; ) {
            PortChannels counts = all( portChannels_ );
            if( snapshots != std::exchange( snapshots, all( portChannelSnapshots_ ) ) )
               continue;
            for( auto & [ key, its ] : counts )
               if( auto const then = snapshots.find( key ); then != snapshots.end() )
                  for( std::size_t at = 0; at != its.size(); ++at )
                     its[ at ] -= then->second[ at ];
            return counts;
         }
      }

      std::string const root_;
      std::string const feature_;
      Plinx::TableReader<PortKey, Port> ports_;
      PortChannelReader portChannels_;
      PortChannelReader portChannelSnapshots_;
      std::vector<Chip> chips_;
   };

   Direction<PortKeyIn, PortChannelKeyIn> in_;
   Direction<PortKeyOut, PortChannelKeyOut> out_;
};
