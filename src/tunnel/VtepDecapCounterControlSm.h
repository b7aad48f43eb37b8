#pragma once
// Counts what is taken out of VXLAN tunnels, by the remote end and by kind, and publishes it in "counter/vtepDecap".

#include "feature/FlexCounterControlSm.h"
#include "feature/KeyMapFollower.h"
#include "feature/WholeClear.h"
#include "flexcounters/FlexCounters.h"
#include "uxo/Uxo.h"

namespace KoraCounters {

enum VtepDecapCounterType : U32 { drop_ = 0, known_ = 1, unknown_ = 2 };

struct VtepDecapCounts {
   std::array<FlexCounters::PacketsAndOctets, 3> byType{};

   VtepDecapCounts & operator+=( VtepDecapCounts const & other ) {
      for( std::size_t type = 0; type != byType.size(); ++type )
         byType[ type ] += other.byType[ type ];
      return *this;
   }

   VEK_VALUE( VtepDecapCounts, byType );
};

// What a chip's counter address stands for. Chips that count by incoming interface tell the kind by two bits, the others
// have three counters for each end.
struct VtepDecapCounterAddr {
   U32 value = 0;
   Hardware::Kora::FapType fapType = Hardware::Kora::fapTypeUnknown_;

   U32 vtepId() const { return isByInLif() ? inLifIndex() : value / 3; }

   VtepDecapCounterType decapType() const {
      if( isByInLif() )
         return dropBit() ? drop_ : knownBit() ? known_ : unknown_;
      return std::array{ known_, unknown_, drop_ }[ value % 3 ];
   }

   U8 counterPtrType() const { return isByInLif() ? 1 : 2; }

   bool dropBit() const { return value & 1; }
   bool knownBit() const { return value >> 1 & 1; }
   U16 inLifIndex() const { return value >> 2 & 0x1fff; }

   static U32 buildCounterAddr( U16 inLifIndex, U8 knownBitVal, U8 dropBitVal ); // for simulated systems

   VEK_VALUE( VtepDecapCounterAddr, value, fapType );

 private:
   bool isByInLif() const { return fapGeneratesInLifIndexCounterPtrs( fapType ); }
};

class VtepDecapCounterControlSm : public FlexCounterControlSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::VtepDecap_ };
   static std::vector<Keldo::Mount> mounts(); // what it needs beside the agent's own

   VtepDecapCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   using VxlanHwStatus = Vxlan::VxlanHwStatus;
   using VxlanHwStatusDir = Vxlan::VxlanHwStatusDir;
   using HerVtepStatusDir = Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir;

   void setupCounterMemory() override;
   void cleanupCounterMemory() override;
   void clearCounters( Vek::String const & intfName ) override;
   void handleVtepClearRequest( Nelto::IpGenAddr const & vtep );
   void clearVtep( Nelto::IpGenAddr const & vtep );

   void handleVxlanIntf( Nelto::IntfId const & intfId );
   void handleVtep( Nelto::IpGenAddr const & vtep );
   bool vtepExists( Nelto::IpGenAddr const & vtep ) const;
   void removeStaleCounter( Nelto::IpGenAddr const & vtep );

   CounterPublisher<Nelto::IpGenAddr, VtepDecapCounts> vtepCounters_{ Catalogue::vteps };
   WholeClear<Nelto::IpGenAddr> vtep_{ "KoraCounters/clearingVtep",
      [ this ]( auto const & vtep ) { clearVtep( vtep ); }, 1, 2 }; // the other part: what leaves to it
   KeyMapFollower<Hardware::Kora::VtepDecapCounterHwKeyMapTable> counterKeyMap_;
   std::map<Nelto::IntfId, Vek::Watch<VxlanHwStatus const>> vxlanHwStatus_;
   Vek::Watch<VxlanHwStatusDir const> const vxlanHwStatusDir_;
   Vek::Watch<HerVtepStatusDir const> const herVtepStatusDir_;
   Vek::Watch<Vxlan::VxlanHwCounter const> const vxlanHwCounter_;
};

} // namespace KoraCounters
