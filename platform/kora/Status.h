#pragma once
// What the system knows of its cards, chips and ports. Others write it; the agent reads and watches.
//
// The collections under "port map" may be read only while portMapValid holds. A rebuild clears that flag first and
// raises portMapVersionNumber last, with the flag set again. The number tells that ports or queues may be others. The
// flag, as it goes down, tells whoever counts to read now what the former ones have counted.

#include "fru/Fru.h"
#include "hardware/Revision.h"
#include "kora/Config.h"
#include "kora/FapLists.h"
#include "kora/Ids.h"
#include "nelto/IntfId.h"
#include "vek/Entity.h"
#include "vek/Value.h"

namespace Hardware::Kora {

enum SlotState : U32 { slotStateAbsent_ = 0, slotStateInitialized_ = 3 };

constexpr U32 linecardSlot = 1; // the slotType of cards that carry FAPs

struct SlotInfo {
   Fru::SlotId slotId;
   U32 slotType = 0;
   SlotState slotState = slotStateAbsent_;
   FapType fapType = fapTypeUnknown_;
   FapId firstFapId; // set for empty linecard slots too
   U32 numChips = 0;
   F64 cardGenIdTime = 0.0; // grows with each card; infinite once the card is out

   VEK_VALUE( SlotInfo, slotId, slotType, slotState, fapType, firstFapId, numChips, cardGenIdTime );
};

struct PortMap { // a port as its FAP knows it
   FapId fapId;
   U32 fapPortId = 256;

   VEK_VALUE( PortMap, fapId, fapPortId );
};

struct CoreMap {
   FapId fapId;
   LocalCoreId core;

   VEK_VALUE( CoreMap, fapId, core );
};

class Status : public Vek::Entity {
 public:
   using Entity::Entity;

   // Fixed before the agent starts.
   VEK_COLL( FapRevMajor, FapType, supportedFapRevMajor ); // all that any card may bring
   VEK_ATTR( U32, maxFaps );
   VEK_ATTR( U32, maxFapsInSystem ); // FAP ids are below it; the id itself stands for the sum of all FAPs
   VEK_ATTR( U32, maxFapsPerSlot );
   VEK_ATTR( U16, maxNumCoresPerFap );
   VEK_ATTR( U32, intfTableSize );
   VEK_ATTR( U32, maxPortChannels );
   VEK_ATTR( U16, queuesPerGenericCoppPort );
   VEK_ATTR( U16, numLocalVoqs );
   VEK_ATTR( U16, totalVoqs );
   VEK_ATTR( U8, numVoqsPerSubIntf );
   VEK_ATTR( bool, fixedSystem );
   VEK_ATTR( U32, sliceNameMode ); // 2: QoS slices are named as slots
   VEK_ATTR( bool, ipsecSupported );

   // Slots, by name and by id.
   VEK_COLL( Vek::String, SlotInfo, slotInfo );
   VEK_COLL( Fru::SlotId, SystemPhyPortId, firstSystemPhyPortId );
   VEK_COLL( Fru::SlotId, U32, numSystemPhyPortIds );

   // FAPs.
   VEK_COLL( FapId, FapRevision, fapRevision );
   VEK_COLL( FapId, FapType, fapType );
   VEK_COLL( FapId, Vek::String, fapName ); // holds exactly the FAPs that are present
   VEK_COLL( FapId, U16, fapNumCores );
   VEK_COLL( FapId, SystemCoreId, fapIdToBaseSystemCoreId );

   // Port map.
   VEK_COLL( Nelto::IntfId, SystemPhyPortId, systemPhyPortId );
   VEK_COLL( SystemPhyPortId, Nelto::IntfId, intfId );
   VEK_COLL( SystemPhyPortId, PortMap, portMap );
   VEK_HASH( PortMap, Nelto::IntfId, portMapToIntfId );
   VEK_COLL( SystemPhyPortId, CoreMap, coreMap );
   VEK_COLL( SystemPhyPortId, U16, outTmPort );
   VEK_COLL( SystemPhyPortId, U16, numQPairs );
   VEK_COLL( Nelto::IntfId, AradNifSerdesId, primarySerdes );
   VEK_COLL( Nelto::IntfId, AradNifPortId, nifPortId );
   VEK_COLL( Nelto::IntfId, AradQsgmiiId, qsgmiiId );
   VEK_ATTR( bool, portMapValid );
   VEK_ATTR( U32, portMapVersionNumber );

   FapId fapIdForFapName( Vek::String const & fapName ) const; // null when unknown
};

FapId firstFapId( Vek::Ptr<Status const> const & status, Fru::SlotId const & slotId ); // null without such a slot
std::vector<FapId> fapsOfSlot( Status const & status, SlotInfo const & slot ); // no more than a slot has room for
bool isSubIntf( Vek::Ptr<Status const> const & status, SystemPhyPortId port );

// What counter memory and layouts go by. Every id has an answer, also those of empty slots and of the sum.
FapRevMajor fapRevMajorFromFapIdForCounters( Vek::Ptr<Status const> const & status, FapId fapId );
FapType fapTypeFromFapIdForCounters( Vek::Ptr<Status const> const & status, FapId fapId );

// The majors of a family, or all for the unknown one. A null status has none.
Vek::Ptr<FapRevMajorList const> supportedFapRevMajors( Vek::Ptr<Status const> const & status, FapType fapType );

// "Linecard3" for "Fap3/0" and "Ethernet3/1"; "FixedSystem" where the name has no slot. Ports of a fixed system may be named
// as if they had one: "Ethernet49/1".
Vek::String fapNameToLinecardName( Vek::String const & fapName );
Vek::String intfIdToLinecardName( Status const & status, Nelto::IntfId const & intfId );

class SystemLimits : public Vek::Entity { // written once, at start
 public:
   using Entity::Entity;

   static Vek::Ptr<SystemLimits> instance(); // one a process

   VEK_ATTR( Vek::Ptr<FruConfig const>, sysFruConfig );
   VEK_ATTR( U32, queuesPerGenericCoppPort );
   VEK_ATTR( U16, numLocalVoqs );
   VEK_ATTR( U16, totalVoqs );
};

namespace Constants {
constexpr U32 maxGSysportsPerArad = 32; // ports of a FAP that have egress ACL counters
constexpr U32 maxGSysportsPerJericho = 88;
constexpr U32 maxGSysportsPerJericho2 = 112;

constexpr U32 trafficClassesPerPort() { return 8; }
} // namespace Constants

} // namespace Hardware::Kora
