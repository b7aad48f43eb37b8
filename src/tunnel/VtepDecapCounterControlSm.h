#pragma once
// Counts what is taken out of VXLAN tunnels, by the remote end and by kind, and publishes it in "counter/vtepDecap".

#include "engine/FlexCounterControlSm.h"
#include "flex/KeyMap.h"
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
   VtepDecapCounterAddr( U32 address, Hardware::Kora::FapType fapType );

   Hardware::Kora::VtepDecapCounterHwKey key;
   VtepDecapCounterType decapType;
};

class VtepDecapCounterControlSm : public FlexCounterControlSm {
 public:
   VtepDecapCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   using VxlanHwStatus = Vxlan::VxlanHwStatus;
   using VxlanHwStatusDir = Vxlan::VxlanHwStatusDir;
   using HerVtepStatusDir = Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir;

   void setupCounterMemory() override;
   void clearCounters( Vek::String const & intfName ) override;
   void handleVtepClearRequest( Nelto::IpGenAddr const & vtep );

   void handleVxlanIntf( Nelto::IntfId const & intfId );
   void handleVtep( Nelto::IpGenAddr const & vtep );
   bool vtepExists( Nelto::IpGenAddr const & vtep ) const;
   void removeStaleCounters();

   CounterPublisher<Nelto::IpGenAddr, VtepDecapCounts> vtepCounters_{ "counter/vtepDecap" };
   KeyMap<Hardware::Kora::VtepDecapCounterHwKeyMapTable> const counterKeyMap_;
   std::map<Nelto::IntfId, Vek::Watch<VxlanHwStatus const>> vxlanHwStatus_;
   Vek::Watch<VxlanHwStatusDir const> const vxlanHwStatusDir_;
   Vek::Watch<HerVtepStatusDir const> const herVtepStatusDir_;
   Vek::Watch<Vxlan::VxlanHwCounter const> const vxlanHwCounter_;
};

} // namespace KoraCounters
