/*
 * Declares traffic that is counted by VLAN: plain VLANs, and two kinds of routed interface that
 * are reached through an internal VLAN. RoutedIntfs does the configuring and clearing for both
 * kinds, and its derived classes supply the names, the VLAN of each name and the layout of the
 * counters. The internal VLANs go into one bridging configuration, so the ranges of the derived
 * classes have to stay apart.
 */
#pragma once

#include "features/Bridging.h"
#include "flexcounters/FlexCounters.h"
#include "interface/Interfaces.h"
#include "sim/Published.h"

namespace Sim {

class Vlans : public FlexTraffic { // by number
 public:
   Vlans( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "VLAN"; }

 private:
   // Gives 1, 801, 1601, 2401, 3201 or 4001, spread over the range of VLAN numbers and clear of
   // the internal ones at 3301 to 3305 and 3601 to 3605.
   Vek::String someObject() override { return std::to_string( 1 + below( 6 ) * 800 ); }
   void configure( Vek::String const & vlan, bool there ) override;
   void requestClear( Vek::String const & what ) override;
   bool hasTables( FeatureId feature ) const override;
   // The answer doesn't depend on the feature asked about: one enabled VLAN feature decides it for
   // all of them.
   bool keepsLast( FeatureId ) const override { return isAnyCounted(); }
   bool isAnyCounted() const { return isAnyEnabled( { FlexCounters::VlanIngress_, FlexCounters::VlanEgress_ } ); }
   // Direction, FAP and core make no difference to the place, since "in" and "out" are features of
   // their own.
   std::optional<U32> address( Vek::String const & vlan, U32, FapId, U32 ) const override {
      return std::stoul( vlan );
   }

   // Fetched once in the constructor and held for good, as are the requests.
   Vek::Ptr<Bridging::Config> const config_;
   Vek::Ptr<Bridging::VlanCountersCliReq> const requests_;
   // Mutable because hasTables() is const and still notes the time here. It is compared for
   // equality, so it counts only within the moment it was written.
   mutable Vek::Seconds came_ = 0; // when a feature did last
};

// A derived class hands in the directory where its interfaces are configured, and the base fills
// it without knowing which kind it is.
class RoutedIntfs : public PublishedTraffic { // known by their internal VLANs, and cleared by name
 public:
   RoutedIntfs( Switch & itsSwitch, U32 seed, std::vector<char const *> columns, std::vector<FeatureId> features,
      Vek::Ptr<Interface::IntfConfigDir> const & configs, std::vector<FeatureId> const & others = {} );

   void clear( Vek::String const & what ) override;

 protected:
   // Must give the same VLAN for a name each time, as configure(), tellAnew() and address() all
   // rely on it, and different VLANs for different interfaces. It is pure here, so no constructor
   // of this class may call it.
   virtual U32 vlanOf( Vek::String const & intf ) const = 0;

 private:
   void configure( Vek::String const & intf, bool there ) override;
   void tellAnew( Vek::String const & intf ) override;

   Vek::Ptr<Interface::IntfConfigDir> const configs_;
   Vek::Ptr<Bridging::Config> const bridging_;
};

class VlanClasses : public RoutedIntfs { // what comes on routed "Port-Channel7", by traffic class
 public:
   VlanClasses( Switch & itsSwitch, U32 seed )
      : RoutedIntfs( itsSwitch, seed,
         { "class 0", "class 1", "class 2", "class 3", "class 4", "class 5", "class 6", "class 7" },
         { FlexCounters::VlanTcIngress_ },
         itsSwitch.entity<Interface::EthLagIntfConfigDir>( "interface/config/eth/lag" ) ) {}

   Vek::String kind() const override { return "traffic class"; }

 private:
   // "Port-Channel2" has VLAN 3302. SubIntfPackets starts at 3600, which leaves a wide gap for
   // these.
   U32 vlanOf( Vek::String const & intf ) const override { return 3300 + Nelto::numberAfter( "Port-Channel", intf ); }
   Vek::String someObject() override { return Vek::format( "Port-Channel%u", 1 + below( 5 ) ); }
   // Eight places for each VLAN, one a class, so the column fits the low three bits: class 5 on
   // VLAN 3302 lies at 3302 * 8 + 5 = 26421.
   std::optional<U32> address( Vek::String const & intf, U32 column, FapId, U32 ) const override {
      return vlanOf( intf ) << 3 | column;
   }
};

// The three columns are kinds of packet under a single feature, and where they lie depends on the
// FAP's family.
class SubIntfPackets : public RoutedIntfs { // IP packets that come on "Ethernet9/1.7"
 public:
   SubIntfPackets( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "IP in by VLAN"; }

 private:
   // "Ethernet9/1.2" has VLAN 3602. The numbers must stay below 4096, because address() may put
   // the column in the bits from 12 up.
   U32 vlanOf( Vek::String const & intf ) const override { return 3600 + Nelto::numberAfter( "Ethernet9/1.", intf ); }
   Vek::String someObject() override { return Vek::format( "Ethernet9/1.%u", 1 + below( 5 ) ); }
   bool keepsLast( FeatureId ) const override { return true; } // while ports are counted instead
   std::optional<U32> address( Vek::String const & intf, U32 column, FapId fap, U32 core ) const override;
};

} // namespace Sim
