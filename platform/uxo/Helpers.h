#pragma once
// How polling machines ask features for running totals.

#include "features/CounterTables.h"

namespace Uxo {

// What is new in a running total. One that has fallen began again at 0, unless it is so narrow that it wraps.
constexpr U64 rise( U64 before, U64 now, U32 bits = 64 ) {
   if( now >= before )
      return now - before;
   return bits < 64 ? now + ( U64( 1 ) << bits ) - before : now;
}

} // namespace Uxo

namespace UxoHelper {

struct UxoHelperCountersSm : Vek::Entity {
   using Vek::Entity::Entity;

   virtual U64 getIntfAclDropCounters( Nelto::IntfId const & intfId ) const = 0; // a running total
   virtual U32 getIntfPlace(
      Nelto::IntfId const & intfId ) const = 0; // who has another place has another total; 0: none
};

} // namespace UxoHelper
