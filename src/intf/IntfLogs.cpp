/*
 * Defines the log messages about priority flow control and misprogrammed counters, each with its
 * severity, format, explanation and advice. The watchdog's messages sit in a table local to this
 * file, while the last two handles can be used elsewhere. That depends on the header included
 * here: a const object at namespace scope is local to its file unless it was declared extern
 * before.
 */
#include "intf/IntfLogs.h"

namespace KoraCounters {

using Vek::logError;
using Vek::LogHandle;
using Vek::logInformation;
using Vek::logWarning;
using Vek::NoActionRequired;

namespace {

// Shared by the two recovery messages, so a change alters both. It takes seven values in this
// order: the recovery time as text, two texts that name the queue, the interface, the elapsed
// seconds, one more text and the number of recoveries. The timeout message takes the same values
// without the first.
#define RECOVERED                                                                                                    \
   "The priority flow control pause recovery-time (%s) for %s queue %s of interface %s elapsed after %f seconds. "   \
   "%s. This queue has recovered %u time(s) since last clear"

// What becomes of stuck queues is told by those who act on it.
LogHandle const ofTheWatchdog[] = {
   { "PFC_TIMEOUT_EXPIRED", logError,
      "The priority flow control pause timeout for %s queue %s of interface %s expired after %f seconds. %s. This "
      "queue has been stuck %u time(s) since last clear",
      "The queue identified in the log message was continuously paused for longer than the watchdog timeout "
      "configured for the interface",
      NoActionRequired, 0.0, 1.0, 0 },
   { "PFC_DROP_ALL", logError,
      "%s queue %s of interface %s is forced to be in stuck condition and all packets will be dropped",
      "The queue identified in the log message has been unconditionally marked as stuck following pertinent "
      "configuration applied on the interface and all traffic destined to it will be dropped",
      NoActionRequired, 0.0, 1.0, 0 },
   { "PFC_RECOVERY_TIME_ELAPSED", logInformation, RECOVERED,
      "The queue identified in the log message has recovered from congestion for longer than the recovery-time "
      "configured for the interface",
      NoActionRequired, 0.0, 1.0, 0 },
   { "PFC_FORCE_RECOVERY_TIME_ELAPSED", logInformation, RECOVERED,
      "The queue identified in the log message has been stuck for longer than the recovery-time configured for the "
      "interface",
      NoActionRequired, 0.0, 1.0, 0 },
   { "PFC_WATCHDOG_ACTION_PROGRAMMING_FAILED", logError,
      "PFC Watchdog action could not be programmed for %s queue %s of interface %s due to hardware resource "
      "exhaustion.",
      " Exceeded hardware resource limits", NoActionRequired, 0.0, 1.0, 0 },
   { "PFC_WATCHDOG_QUEUE_DROP_PROGRAMMING_FAILED", logError,
      "PFC Watchdog queue drop could not be programmed for %s queue %s of interface %s due to hardware resource "
      "exhaustion. Reverting to drain behavior for the queue",
      " Exceeded hardware resource limits", NoActionRequired, 0.0, 1.0, 0 },
};

} // namespace

// The priority is given as text and the number of frames as an unsigned number, in the order of
// the format. Its last three arguments differ from those of all other handles here, so they
// shouldn't be copied from a neighbour.
LogHandle const pfcUnconfiguredPriority( "PFC_UNCONFIGURED_PRIORITY", logInformation,
   "Priority %s on interface %s received %u priority flow control pause frames",
   " The priority identified in log message is not configured", NoActionRequired, 250.0, 1.0, 2 );

// Unlike the others, it tells the operator what to do. Adjacent literals are joined without a gap,
// so each piece needs its own space at the end: without it, the command would read "showinterfaces
// counters".
LogHandle const mibMisprogrammed( "KORA_COUNTER_INTF_MIB_MISPROGRAMMED", logWarning,
   "Misprogrammed MIB counters for interface %s",
   "The hardware programming for interface MIB counters is invalid. This may cause incorrect counters in `show "
   "interfaces counters`.",
   "Consider restarting the KoraCounters agent to restore the proper programming (`agent KoraCounters terminate`)",
   0.0, 1.0, 0 );

} // namespace KoraCounters
