#include "intf/PortStatistics.h"

#include "hardware/ChipRules.h"
#include "intf/IntfTrace.h"

namespace KoraCounters {

using Interface::EthStatistics;
using Interface::IntfStatistics;
using UxoMacSec::Counters::MacSecIntfCounters;

namespace {

struct Row { // a position is the sum of these counters; an enum of 0 counts nothing
   U8 position;
   U8 macsec; // the engine's counter in their place; 0: there is none
   U8 counterEnum[ 4 ];
};

constexpr Row ethRows[] = {
   { 0, 0, { 0x8f } },
   { 1, 0, { 0x83 } },
   { 2, 0, { 0x54 } },
   { 3, 0, { 0x50 } },
   { 5, 0, { 0x81 } },
   { 6, 0, { 0x92 } },
   { 7, 0, { 0x91, 0x7e } },
   { 9, 0, { 0x53, 0x6c } },
   { 10, 0, { 0x6c } }, // runts
   { 11, 0, { 0x5a } },
   { 13, 0, { 0x53 } },
   { 14, 0, { 0x71 } },
   { 15, 0, { 0x93 } },
   { 16, 0, { 0x6f } },
   { 17, 0, { 0x55 } },
   { 18, 0, { 0x56 } },
   { 19, 30, { 0x4e } }, // frames in, by size
   { 20, 31, { 0x47 } },
   { 21, 32, { 0x4b } },
   { 22, 33, { 0x4d } },
   { 23, 34, { 0x46 } },
   { 24, 35, { 0x48, 0x58 } },
   { 25, 36, { 0x4a, 0x4c, 0x4f, 0x49 } }, // those of 0x58 among them
   { 26, 39, { 0x7a } },                   // frames out, by size
   { 27, 40, { 0x73 } },
   { 28, 41, { 0x77 } },
   { 29, 42, { 0x79 } },
   { 30, 43, { 0x72 } },
   { 31, 44, { 0x74, 0x84 } },
   { 32, 45, { 0x76, 0x78, 0x7b, 0x75 } }, // those of 0x84 among them
   { 33, 0, { 0x94 } },
   { 34, 0, { 0x70 } },
};

constexpr Row intfRows[] = {
   { 0, 25, { 0x90 } },                                           // packets out: unicast first
   { 1, 26, { 0x82 } }, { 2, 27, { 0x7c } }, { 3, 22, { 0x6d } }, // packets in: unicast first
   { 4, 23, { 0x57 } }, { 5, 24, { 0x51 } }, { 7, 29, { 0x7d } }, // octets
   { 8, 28, { 0x52, 0x6b } }, { 12, 0, { 0x7f, 0x80, 0x85 } },    // errors out
};

template<std::size_t rows>
void fill( auto & counter, Row const ( &table )[ rows ], LocalIntfCounterDir const & port,
   MacSecIntfCounters const * macsec ) {
   for( auto const & [ position, engine, its ] : table )
      counter[ position ] = macsec && engine
         ? macsec->counter[ engine ]
         : port.val( its[ 0 ] ) + port.val( its[ 1 ] ) + port.val( its[ 2 ] ) + port.val( its[ 3 ] );
}

// Frames just above the standard size are also counted as large ones, and taken off there. A port's registers are not
// read at one moment, so what is still missing there is taken off in the next polls.
void takeOff( U64 adjustment, U64 & large, U64 & left, LocalIntfCounterDir const & port, char const * name ) {
   left += adjustment;
   if( large < left ) [[unlikely]]
      FLIT( intfFlitlog, "doProcessResults[ intfId:", port.intfId, " ] skipped update ", name, " actual:", large,
         " adjustment:", left );
   U64 const taken = std::min( large, left );
   large -= taken;
   left -= taken;
}

} // namespace

PortStatistics::PortStatistics( LocalIntfCounterDir & port, MacSecIntfCounters const * macsec ) {
   fill( eth.counter, ethRows, port, macsec );
   fill( intf.counter, intfRows, port, macsec );
   if( !macsec ) {
      takeOff( port.val( 0x58 ), eth.counter[ EthStatistics::in1523ToMaxOctetFrames ], port.oversizeCounted[ 0 ],
         port, "in1523ToMaxOctetFrames" );
      takeOff( port.val( 0x84 ), eth.counter[ EthStatistics::out1523ToMaxOctetFrames ], port.oversizeCounted[ 1 ],
         port, "out1523ToMaxOctetFrames" );
   }
   for( U32 priority = 0; priority != 8; ++priority ) {
      eth.perPrio0.countIs( priority, port.val( 0x86 + priority ) );
      eth.perPrio1.countIs( priority, port.val( Hardware::Kora::pfcPauseFrames_ + priority ) );
   }
   // Errors in.
   intf.counter[ 10 ] =
      eth.counter[ 2 ] + eth.counter[ 3 ] + eth.counter[ 18 ] + eth.counter[ 11 ] + eth.counter[ 9 ];
   if( eth.counter[ 10 ] )
      FLIT( intfFlitlog, "CounterInterfaceSm::doProcessResults runt: ", eth.counter[ 10 ], " intfId: ", port.intfId );
}

} // namespace KoraCounters
