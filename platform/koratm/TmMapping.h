#pragma once
// Where the traffic manager places ports and queues. The maps may be read only while tmMapValid holds. A rebuild
// clears that flag first and raises tmMapVersionNumber last, with the flag set again; the flag itself tells nobody.

#include "hardware/Revision.h"
#include "kora/Ids.h"
#include "nelto/IntfId.h"
#include "vek/Entity.h"
#include "vek/Value.h"

namespace KoraTm {

using Hardware::Kora::FapId;
using Hardware::Kora::LocalCoreId;
using Hardware::Kora::SystemPhyPortId;
using Hardware::Kora::VoqId;

struct PortTmMap {
   static constexpr U16 noQPair = 1024;

   Nelto::IntfId intfId;
   FapId fapId;        // 2047: the port exists on every FAP
   LocalCoreId coreId; // 2: on every core
   U16 fapPortId = 0;
   bool active = false;
   bool subIntf = false; // no egress queues of its own
   U16 baseVoq = 0;
   U16 numVoqs = 0;
   bool tcLimited = false; // only traffic classes below numTcs are in use
   U16 numTcs = 0;
   U16 baseQPair = noQPair;
   U16 numQPairs = 0; // 0, 1, 2 or 8
   F64 genTime = 0.0; // grows with each new mapping of the port

   VEK_VALUE( PortTmMap, intfId, fapId, coreId, fapPortId, active, subIntf, baseVoq, numVoqs, tcLimited, numTcs,
      baseQPair, numQPairs, genTime );
};

struct FapTmMap {
   Hardware::Kora::FapRevision fapRevision;

   VEK_VALUE( FapTmMap, fapRevision );
};

struct VoqMap { // whose queue it is
   Nelto::IntfId intfId;
   U8 tc = 0;
   bool valid = false;

   VEK_VALUE( VoqMap, intfId, tc, valid );
};

class TmMapping : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_ATTR( bool, tmMapValid );
   VEK_ATTR( U32, tmMapVersionNumber );
   VEK_HASH( SystemPhyPortId, PortTmMap, portTmMap ); // sub-interfaces too
   VEK_HASH( FapId, FapTmMap, fapTmMap );
   VEK_HASH( VoqId, VoqMap, voqMap );
};

} // namespace KoraTm
