/*
 * Declares traffic through VLAN interfaces and sub-interfaces, on a common base that clears their
 * counts. A clear goes by way of a shared request entity: requestClear() writes it there, and a
 * watch on the same attribute calls beginAnew(), so it makes no difference who wrote it. The two
 * classes add the names to draw from, the entries that an agent sees and the addresses of the
 * counters.
 */
#pragma once
// Interfaces that are no ports of their own, whose packets any chip may see.

#include "kora/KeyMaps.h"
#include "sim/Traffic.h"
#include "uxo/Uxo.h"

namespace Sim {

class IntfTraffic : public FlexTraffic { // cleared by name, and "all" means those of all kinds
 protected:
   using FlexTraffic::FlexTraffic;

   void requestClear( Vek::String const & what ) override {
      requests_->clearCountersRequestIs( what, switch_.moment() );
   }

 private:
   Vek::Watch<Uxo::HwCliConfig> const requests_{ switch_.entity<Uxo::HwCliConfig>( "hardware/uxo/cliconfig" ), this,
      { { Uxo::HwCliConfig::clearCountersRequestAttr, &IntfTraffic::beginAnew } } };
};

class VlanIntfs : public IntfTraffic { // "Vlan100"
 public:
   VlanIntfs( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "VLAN interface"; }

 private:
   // Draws one of four names, Vlan2, Vlan902, Vlan1802 or Vlan2702, so the same ones come up
   // again.
   Vek::String someObject() override { return "Vlan" + std::to_string( 2 + below( 4 ) * 900 ); }
   void configure( Vek::String const & intf, bool there ) override;
   void tellAnew( Vek::String const & intf ) override;
   bool keepsLast( FeatureId ) const override { return false; }
   std::optional<U32> address( Vek::String const & intf, U32 column, FapId fap, U32 core ) const override;
};

// Routed ones "Port-Channel1.2", bridged ones "Port-Channel2.2". Of these, number 3 belongs to a pseudowire.
class SubIntfs : public IntfTraffic {
 public:
   SubIntfs( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "sub-interface"; }

 private:
   // The dot belongs to the prefix, else Port-Channel20.1 would be taken for a bridged one.
   static bool isBridged( Vek::String const & intf ) { return intf.starts_with( "Port-Channel2." ); }
   static U32 indexOf( Vek::String const & intf ) { return std::stoul( intf.substr( intf.rfind( '.' ) + 1 ) ); }
   // Port-Channel1.2 has 3902, or 3912 once it has moved. With the indexes 1 to 3 that are drawn,
   // the two ranges don't meet.
   U32 vlanOf( Vek::String const & intf ) const { return 3900 + indexOf( intf ) + 10 * moved_.contains( intf ); }

   Vek::String someObject() override { return Vek::format( "Port-Channel%u.%u", 1 + below( 2 ), 1 + below( 3 ) ); }
   FeatureId feature( Vek::String const & intf, U32 column ) const override;
   bool keepsLast( FeatureId feature ) const override;
   bool isCounted( FeatureId feature ) const override {
      return keepsLast( feature ) && IntfTraffic::isCounted( feature );
   }
   void configure( Vek::String const & intf, bool there ) override;
   void tellAnew( Vek::String const & intf ) override;
   std::optional<U32> address( Vek::String const & intf, U32 column, FapId fap, U32 core ) const override;

   // An interface that goes stays in here, so it has the same VLAN when it comes back.
   std::set<Vek::String> moved_; // to another internal VLAN
};

} // namespace Sim
