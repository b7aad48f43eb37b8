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
      : in_( root, "IngressVoq", Catalogue::queuesIn, Catalogue::portChannelQueuesIn ),
        out_( root, "EgressQueue", Catalogue::queuesOut, Catalogue::portChannelQueuesOut ) {}

   Shown read() { // what has counted something
      Shown queues;
      in_.read( queues, 0 );
      out_.read( queues, 4 );
      return queues;
   }

 private:
   using Block = std::array<std::uint64_t, sizeof( Catalogue::QueueCounts ) / sizeof( std::uint64_t )>;
   using Array = Plinx::ArrayReader<std::uint64_t>;

   static int queueOf( Catalogue::QueueIn const & key ) { return key.trafficClass; }
   static int queueOf( Catalogue::IntfClass const & key ) { return key.number; }
   static int queueOf( auto const & leaving ) { return std::countr_zero( leaving.trafficClasses ); }

   static constexpr std::uint16_t anyChip = 0x7ff;

   static bool isOn( std::size_t, Catalogue::QueueIn const & ) { return true; }
   static bool isOn( std::size_t chip, Catalogue::QueueOut const & key ) {
      return key.chip == anyChip || key.chip == chip;
   }

   template<class PortKey, class PortChannelKey>
   class Direction {
    public:
      Direction( std::string const & root, char const * feature,
         Catalogue::Pair<PortKey, Catalogue::QueuePlace<PortKey>> const & ports,
         Catalogue::EntryPair<PortChannelKey, Catalogue::QueueCounts> const & portChannels )
         : root_( root ),
           feature_( feature ),
           ports_( root, ports.snapshots ),
           portChannels_( root, portChannels.totals ),
           portChannelSnapshots_( root, portChannels.snapshots ) {}

      void read( Shown & queues, std::size_t column ) {
         auto const add = [ & ]( auto const & key, Block const & counts ) {
            if( counts == Block() )
               return;
            Numbers & row = queues[ std::string( key.intf.view() ) + " queue " + std::to_string( queueOf( key ) ) ];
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
      using Port = Catalogue::QueuePlace<PortKey>; // the snapshots' changes with every clear
      using PortChannel = Catalogue::Entry<PortChannelKey, Catalogue::QueueCounts>;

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
            auto const path = [ & ]( char const * when ) {
               return Catalogue::queueCounts( when, static_cast<unsigned>( chips_.size() ), feature_ );
            };
            Chip chip{ Plinx::arrayPath( root_, path( "current" ) ), { root_, path( "current" ) },
               { root_, path( "snapshot" ) } };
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
               if( isOn( chip, port.key ) && chips_[ chip ].counts( port.index ) )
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
         table.for_each(
            [ & ]( PortChannel const & record ) { its[ record.key ] = std::bit_cast<Block>( record.counts ); } );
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
      char const * const feature_;
      Plinx::TableReader<PortKey, Port> ports_;
      PortChannelReader portChannels_;
      PortChannelReader portChannelSnapshots_;
      std::vector<Chip> chips_;
   };

   Direction<Catalogue::QueueIn, Catalogue::IntfClass> in_;
   Direction<Catalogue::QueueOut, Catalogue::PortChannelQueue> out_;
};
