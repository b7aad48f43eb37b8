#pragma once

#include "features/Bridging.h"
#include "sim/Published.h"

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

class VlanClasses : public PublishedTraffic { // what comes on routed "Port-Channel7", by traffic class
 public:
   VlanClasses( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "traffic class"; }
   void clear( Vek::String const & what ) override;

 private:
   static U32 vlanOf( Vek::String const & intf ) { return 3300 + Nelto::numberAfter( "Port-Channel", intf ); }

   Vek::String someObject() override { return Vek::format( "Port-Channel%u", 1 + below( 5 ) ); }
   FeatureId feature( Vek::String const &, U32 ) const override { return FlexCounters::VlanTcIngress_; }
   void configure( Vek::String const & intf, bool there ) override;
   std::optional<U32> address( Vek::String const & intf, U32 column, FapId, U32 ) const override {
      return vlanOf( intf ) << 3 | column;
   }

   Vek::Ptr<Bridging::Config> const config_;
};

} // namespace Sim
