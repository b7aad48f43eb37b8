#pragma once
// When the debug counters are polled and snapshotted, and what has come of it.

#include "uxo/FapInfo.h"

namespace Uxo::Counters {

// Any change of a request asks for its step at once.
struct Requests : Vek::Entity {
   VEK_ATTR( U32, enqueueRequest ); // post a poll
   VEK_ATTR( U32, processRequest ); // collect the results
};

struct CliConfig : Requests {
   VEK_ATTR( F64, pollInterval ); // seconds; 0: no polls
};

struct ConfigSnapshot : Vek::Entity {
   using Vek::Entity::Entity;
   VEK_ATTR( F64, snapshotPeriod ); // seconds; infinite, 0 or less: never by itself
};

struct Config : Requests {
   VEK_MADE( Vek::String, ConfigSnapshot, snapshot );
};

struct CliConfigSnapshotRequest : Vek::Entity {
   using Vek::Entity::Entity;
   VEK_ATTR( F64, timestampSnapshotRequest ); // each change asks for one snapshot
};

struct CliConfigSnapshot : Vek::Entity {
   VEK_MADE( Vek::String, CliConfigSnapshotRequest, request );
};

struct StatusSnapshot : Vek::Entity {
   using Vek::Entity::Entity;
   VEK_ATTR( F64, timestampSnapshot ); // of the last complete one
};

struct Status : Vek::Entity {
   VEK_KEYED( U32, FapInfo, fapId, fapInfo ); // the card for which a FAP's array was made
   VEK_COLL( U32, U64, fapPollCount );
   VEK_COLL( U32, U64, mactCamEntriesCount );
   VEK_COLL( U32, Vek::Seconds, mactCamEntriesLastOccurred );
   VEK_COLL( U32, U64, rqpDiscardsCount );
   VEK_COLL( U32, Vek::Seconds, rqpDiscardsLastOccurred );
   VEK_ATTR( U64, pollCount );
   VEK_ATTR( U64, fetchCount );
   VEK_ATTR( F64, timestampLastPoll );
   VEK_ATTR( F64, timestampLastFetch );
   VEK_MADE( Vek::String, StatusSnapshot, snapshot );
};

} // namespace Uxo::Counters
