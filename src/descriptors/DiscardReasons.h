/*
 * Maps single bits of the PQP discard-reason register to names and display texts, in one inline
 * table that the J2 and J2C rows for that register in Jericho2ClupToEvnt.cpp both point to.
 */
#pragma once
// Why packets are discarded on their way into the egress queues, the same on Jericho and Jericho2.

#include "descriptors/RegisterLines.h"

namespace KoraCounters::RegisterLines {

// The two numbers are the first and last bit, equal here because a reason is one bit. Position in
// the list is not the bit number: bits 6 and 7 have no entry, so the seventh entry is bit 8.
inline constexpr Field pqpDiscardReasons[] = {
   { "TotalPdsViolated", 0, 0, "Pqp Total PDs Violated" },
   { "TotalPdsUcPoolSizeViolated", 1, 1, "Pqp Total PDs UC Pool Size Violated" },
   { "PerPortUcPds", 2, 2, "Pqp Per Port UC PDs" },
   { "PerQueueUcPds", 3, 3, "Pqp Per Queue UC PDs" },
   { "PerPortUcDbs", 4, 4, "Pqp Per Port UC DBs" },
   { "PerQueueUcDbs", 5, 5, "Pqp Per Queue UC DBs" },
   { "TotalPdsMcPoolSize", 8, 8, "Pqp Total PDs MC Pool Size" },
   { "PerInterfacePds", 9, 9, "Pqp Per Interface PDs" },
   { "McSp", 10, 10, "Pqp MC SP" },
   { "PerMcTc", 11, 11, "Pqp Per MC-TC" },
   { "McPdsPerPort", 12, 12, "Pqp MC PDs Per Port" },
   { "McPdsPerQueue", 13, 13, "Pqp MC PDs Per Queue" },
   { "McPerPortSize", 14, 14, "Pqp MC Per Port Size (bytes)" },
   { "McPerQueueSize", 15, 15, "Pqp MC Per Queue Size (bytes)" },
};

} // namespace KoraCounters::RegisterLines
