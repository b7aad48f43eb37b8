#pragma once

#include "features/Bridging.h"
#include "sim/Traffic.h"

namespace Sim {

class Vlans : public FlexTraffic { // by number
 public:
   Vlans( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "VLAN"; }

 private:
   Vek::String someObject() override { return std::to_string( 1 + below( 6 ) * 800 ); }
   void configure( Vek::String const & vlan, bool there ) override;
   void requestClear( Vek::String const & what ) override;
   std::optional<U32> address( Vek::String const & vlan, U32, FapId, U32 ) const override {
      return std::stoul( vlan );
   }

   Vek::Ptr<Bridging::Config> const config_;
   Vek::Ptr<Bridging::VlanCountersCliReq> const requests_;
};

} // namespace Sim
