#pragma once
// From the counters of a port's registers to the statistics that people see, as a table of positions.

#include "interface/EthCounters.h"
#include "intf/LocalIntfCounterDir.h"
#include "uxo/MacSec.h"

namespace KoraCounters {

struct PortStatistics { // of one poll
   Interface::EthStatistics eth{};
   Interface::IntfStatistics intf{}; // without input discards and the discards of queues

   // With MACsec, the engine has seen the packets that the port can't tell apart.
   PortStatistics( LocalIntfCounterDir & port, UxoMacSec::Counters::MacSecIntfCounters const * macsec );
};

} // namespace KoraCounters
