#pragma once
// The numbers that name chips, cores, ports and queues. A new id is null; records whose fields start at 0 say
// so.

#include "hardware/Revision.h"
#include "vek/Value.h"

namespace SchanAccel {
struct FapId;
}

namespace Hardware::Kora {

struct FapId : Vek::BoundedId<FapId, U16> {
   using BoundedId::BoundedId;
   static constexpr Bounds bounds{ 0, 2047, 2048, "FapId::value < FapId::min or > FapId::null not allowed" };

   // Coprocessors have an id type of their own for the same FAPs.
   template<std::same_as<SchanAccel::FapId> Its>
   constexpr FapId( Its const & fap ) : BoundedId( fap.isNull() ? bounds.first : fap.value() ) {}

   template<std::same_as<SchanAccel::FapId> Its>
   constexpr operator Its() const {
      return isNull() ? Its::null() : Its( value() );
   }

   static constexpr FapId myFap() { return 2047; } // every FAP, or the FAP of a local port

   static constexpr FapId anyFap() { return 2046; } // in key maps: the entry holds for any FAP
};

struct LocalCoreId : Vek::BoundedId<LocalCoreId, U16> {
   using BoundedId::BoundedId;
   static constexpr Bounds bounds{ 0, 3, 4,
      "LocalCoreId::value < LocalCoreId::min or > LocalCoreId::null not allowed" };

   static constexpr LocalCoreId all() { return 3; }
};

VEK_ID(
   SystemCoreId, U16, 0, 2047, 2048, "SystemCoreId::value < SystemCoreId::min or > SystemCoreId::null not allowed" );

// Ports are numbered slot by slot; the last slot holds the local ports, which exist on every FAP.
struct SystemPhyPortId : Vek::BoundedId<SystemPhyPortId, U16> {
   using BoundedId::BoundedId;
   static constexpr Bounds bounds{ 0, 0x3fff, 0x4000,
      "SystemPhyPortId::value < SystemPhyPortId::min or > SystemPhyPortId::null not allowed" };
   static constexpr U32 portsPerSlot = 512;
   static constexpr U32 localSlot = 31;

   constexpr U32 slotId() const { return value() / portsPerSlot; }

   constexpr bool isLocal() const { return slotId() == localSlot; }

   template<std::integral N>
   constexpr SystemPhyPortId operator+( N ports ) const {
      return value() + ports;
   }
};

struct VoqId : Vek::BoundedId<VoqId, U16> {
   using BoundedId::BoundedId;
   static constexpr Bounds bounds{ 0, 0x7fff, 0x8000, "VoqId::value < VoqId::min or > VoqId::null not allowed" };

   enum DropVoqId : U8 {}; // the number of a drop VOQ

   static constexpr U32 fabricMcastVoqMinVal() { return 0; }

   static constexpr U32 fabricMcastVoqMaxVal() { return 7; }

   static constexpr U32 dropVoqMinVal() { return 8; }

   static constexpr U32 dropVoqMaxVal() { return 15; }

   static constexpr DropVoqId DropVoqIdInstance( U32 voq ) { return static_cast<DropVoqId>( voq ); }
};

inline Vek::String stringValue( VoqId::DropVoqId voq ) { return "DropVoq" + std::to_string( voq ); }

struct VoqOffset : Vek::BoundedId<VoqOffset, U8> { // a queue of an interface
   using BoundedId::BoundedId;
   static constexpr Bounds bounds{ 0, 254, 255,
      "VoqOffset::value < VoqOffset::min or > VoqOffset::null not allowed" };

   static constexpr VoqOffset all() { return 254; }
};

struct AradNifSerdesId : Vek::BoundedId<AradNifSerdesId, U16> {
   using BoundedId::BoundedId;
   static constexpr Bounds bounds{ 0, 143, 144,
      "AradNifSerdesId::value < AradNifSerdesId::min or > AradNifSerdesId::null not allowed" };

   static constexpr U16 maxForFapRevMajor( FapRevMajor major ) { // the largest there is
      constexpr PerMajor<U16> last = { 0, 31, 31, 71, 71, 53, 95, 127, 127, 51 };
      return at( last, major );
   }
};

VEK_ID(
   AradNifPortId, S16, 0, 127, -1, "AradNifPortId::value < AradNifPortId::null or > AradNifPortId::max not allowed" );
VEK_ID( AradQsgmiiId, U8, 0, 95, 96, // null: the port is no QSGMII port
   "AradQsgmiiId::value < AradQsgmiiId::min or > AradQsgmiiId::null not allowed" );

namespace Counters {

struct TrafficClass : Vek::BoundedId<TrafficClass, U8> {
   using BoundedId::BoundedId;
   static constexpr Bounds bounds{ 0, 55, 56,
      "TrafficClass::value < TrafficClass::min or > TrafficClass::all not allowed" };
   static constexpr U8 all = 56; // every class, or no single one
};

struct CrpsId : Vek::BoundedId<CrpsId, U8> {
   using BoundedId::BoundedId;
   static constexpr Bounds bounds{ 0, 33, 34, "CrpsId::value < CrpsId::min or > CrpsId::invalid not allowed" };
   static constexpr U8 invalid = 34;
};

struct TxQTcLsb { // what an egress record tells of its queue and traffic class
   U8 txQueue = 0;
   U8 tcLsb = 0;

   VEK_VALUE( TxQTcLsb, txQueue, tcLsb );
};

} // namespace Counters
} // namespace Hardware::Kora
