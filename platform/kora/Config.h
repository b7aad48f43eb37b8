#pragma once
// Small entities of the state database that the agent reads, and three that it writes. The written ones survive a
// restart of the agent.

#include "nelto/IntfId.h"
#include "vek/Entity.h"
#include "vek/Value.h"

namespace Hardware::Kora {

class CliConfig : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_ATTR( U32, tcamCounterSelection ); // 0 all, 1 ACL only, 2 PBR only, 3 none
};

class CliReqConfig : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_COLL( Vek::String, F64, clearCountersRequest ); // by whom, and when
};

class ClearEgressMlagCountersRequest : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_ATTR( U64, version ); // each change asks for one clear
};

class FruConfig : public Vek::Entity {
 public:
   using Entity::Entity;
};

class MirrorRateLimitStatus : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_ATTR( bool, mirrorRateLimitingEnabled );
};

class PfcWatchdogCongestedPort : public Vek::Entity {
 public:
   VEK_COLL( U8, bool, tc ); // traffic classes declared stuck
};

class PfcWatchdogConfig : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_MADE( Nelto::IntfId, PfcWatchdogCongestedPort, congestedPort );
};

namespace Counters {

class Status : public Vek::Entity { // how far the interface counters have got
 public:
   using Entity::Entity;

   struct IntfConfigurationStatus {
      Nelto::IntfId intfId;
      F64 portGenTime = 0.0;

      VEK_VALUE( IntfConfigurationStatus, intfId, portGenTime );
   };

   VEK_ATTR( U32, pollCount );  // polls started
   VEK_ATTR( U32, fetchCount ); // polls processed
   VEK_ATTR( Vek::Seconds, timestampLastPoll );
   VEK_ATTR( Vek::Seconds, timestampLastFetch );

   // Interfaces whose registers were cleared once, with the port's generation at that time.
   VEK_KEYED( Nelto::IntfId, IntfConfigurationStatus, intfId, qualifiedIntf );

   void qualifiedIntfIs( Nelto::IntfId const & intfId, F64 portGenTime ) {
      qualifiedIntfIs( { .intfId = intfId, .portGenTime = portGenTime } );
   }
};

} // namespace Counters
} // namespace Hardware::Kora

namespace Hardware::KoraLag {

class Status : public Vek::Entity {
 public:
   using Entity::Entity;
};

} // namespace Hardware::KoraLag

namespace Hardware {

class PciDeviceStatusDir : public Vek::Entity {
 public:
   using Entity::Entity;
};

} // namespace Hardware

namespace Hardware::Kora::L3Counters {

class LemCounter : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_ATTR( bool, lemOverflow );
};

} // namespace Hardware::Kora::L3Counters
