#pragma once
// The registers that hold the counters of interfaces, by chip revision, and the numbers by which counters are known.
// A register description is filled when it is made and only read afterwards. One without asicReg is never read.

#include "hardware/Registers.h"
#include "hardware/Revision.h"
#include "vek/Entity.h"
#include "vek/Value.h"

#include <map>
#include <memory>
#include <vector>

namespace Hardware::Kora {

using RegisterPtr = std::shared_ptr<AsicUtils::ChipAsicBase>;

struct CounterField { // one counter in a register
   Vek::String name;
   U32 counterEnum = 0;
   U32 fieldEnum = 0;

   VEK_VALUE( CounterField, name, counterEnum, fieldEnum );
};

class IntfCounterDescInfo : public Vek::Entity { // one register of a port
 public:
   using Entity::Entity;

   VEK_ATTR( U32, descEnum );
   VEK_ATTR( RegisterPtr, asicReg );
   VEK_ATTR( U32, row );
   VEK_KEYED( U32, CounterField, counterEnum, counterField ); // the first decides how the register is addressed
};

class NifCounterRegInfo : public Vek::Entity { // a counter that spans all its fields
 public:
   VEK_ATTR( U8, key );
   VEK_ATTR( RegisterPtr, asicReg );
   VEK_ATTR( std::vector<U32>, fieldEnum );
};

class NifCounterGroupInfo : public Vek::Entity { // one kind of input discards
 public:
   VEK_ATTR( U32, descEnum );
   VEK_ATTR( U32, counterEnum );
   VEK_KEYED( U8, Vek::Ptr<NifCounterRegInfo>, key, nifRegInfo ); // by register instance
};

class EgqDcmCounterRegInfo : public Vek::Entity { // deleted packets of one egress queue
 public:
   using Entity::Entity;

   VEK_ATTR( U32, descEnum );
   VEK_ATTR( U32, counterEnum );
   VEK_ATTR( RegisterPtr, asicReg );
   VEK_ATTR( U32, row ); // the queue, below 8
   VEK_ATTR( std::vector<U32>, fieldEnum );
};

class FapIntfCounterRegInfo : public Vek::Entity {
 public:
   VEK_ATTR( FapRevision, revision );
   VEK_KEYED( U32, Vek::Ptr<IntfCounterDescInfo>, descEnum, portCounterDesc );
   VEK_KEYED( U32, Vek::Ptr<IntfCounterDescInfo>, descEnum, gportCounterDesc ); // QSGMII ports
   VEK_KEYED( U32, Vek::Ptr<IntfCounterDescInfo>, descEnum, cdmibCounterDesc ); // ports on Blackhawk SerDes
   VEK_KEYED( U32, Vek::Ptr<NifCounterGroupInfo>, counterEnum, nifInfo );
   VEK_KEYED( U32, Vek::Ptr<EgqDcmCounterRegInfo>, descEnum, egqDcmCounterReg );

   // Words that the reads of one interface take in a command ring.
   U32 maxTotalDescWidthPerIntf( U32 queues, U32 inDiscards ) const;
};

Vek::Ptr<FapIntfCounterRegInfo> fapIntfCounterRegInfoFactory( FapRevision const & revision );

class IntfCounterRegDir : public Vek::Entity {
 public:
   VEK_KEYED( FapRevision, Vek::Ptr<FapIntfCounterRegInfo>, revision, fapRegInfo );
};

extern std::map<Vek::String, U32> const regNameToEnumMap;

} // namespace Hardware::Kora
