/*
 * Tells the flex counter library how to mount the MaxQueueSize_ table, with its collection
 * "entry", for all FAPs.
 */
#include "kora/Tables.h"

#include "flexcounters/FlexCounters.h"

namespace Hardware::Kora {

Uxo::FlexCounter::CounterTableMounter<MaxQueueSizeCounterTable> MaxQueueSizeCounterTable::tableMounter(
   Vek::Ptr<Keldo::EntityManager const> const & entities ) {
   return { entities, FlexCounters::MaxQueueSize_, Uxo::FlexCounter::allFaps, false, { "entry", 256 } };
}

} // namespace Hardware::Kora
