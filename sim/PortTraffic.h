#pragma once
// What ports count by counter engines: IP packets that come and go, and marks of congestion. A port has its counts while
// it is there. What its chip still holds when it moves belongs to nobody.

#include "flexcounters/FlexCounters.h"
#include "kora/Config.h"
#include "sim/Published.h"

namespace Sim {

class PortTraffic : public PublishedTraffic { // "Ethernet3/1"
 public:
   PortTraffic( Switch & itsSwitch, U32 seed, std::vector<char const *> columns, FeatureId feature,
      std::vector<FeatureId> const & others = {} );

   Vek::String change() override { return toggle(); }
   void handleStart() override;

 protected:
   Vek::String someObject() override { return ""; }
   void configure( Vek::String const &, bool ) override {}

   virtual bool isByPort() const { return true; } // under its number; and it is cleared by itself

   // Its number on that core; none: it is elsewhere.
   std::optional<U32> numberAt( Vek::String const & port, FapId fap, U32 core ) const;

   Vek::String somePort() { return *std::next( objects().begin(), below( static_cast<U32>( objects().size() ) ) ); }

 private:
   using PortMap = Hardware::Kora::PortMap;

   void handlePortMap();
   void handleClearRequest( Vek::String const & what ); // "all", or a port

   std::map<Vek::String, PortMap> ports_;
   std::set<Vek::String> gone_; // for a while at least, since the last agent ended
   Vek::Watch<Hardware::Kora::Status const> const status_;
   Vek::Watch<Hardware::Kora::CliReqConfig const> const clears_;
};

class IpPackets : public PortTraffic { // that come
 public:
   IpPackets( Switch & itsSwitch, U32 seed )
      : PortTraffic( itsSwitch, seed, { "type 1", "type 2", "MPLS" }, FlexCounters::IpIngress_,
         { FlexCounters::IpVsiIngress_ } ) {}

   Vek::String kind() const override { return "IP in"; }
   Vek::String change() override;

 private:
   bool keepsLast( FeatureId ) const override { return true; } // while sub-interfaces are counted instead
   std::optional<U32> address( Vek::String const & port, U32 column, FapId fap, U32 core ) const override;

   Vek::Watch<Hardware::Kora::CliReqConfig const> const clears_{ switch_.entity<Hardware::Kora::CliReqConfig>(
                                                                    "hardware/kora/system/config/clireq" ),
      this, { { Hardware::Kora::CliReqConfig::clearCountersRequestAttr, &IpPackets::beginAnew } } };
};

class RoutedPackets : public PortTraffic { // that leave
 public:
   RoutedPackets( Switch & itsSwitch, U32 seed )
      : PortTraffic( itsSwitch, seed, { "type 1" }, FlexCounters::IpEgress_ ) {}

   Vek::String kind() const override { return "IP out"; }
   Vek::String change() override;

 private:
   bool isByPort() const override { return false; }
   void configure( Vek::String const & port, bool there ) override;
   void tellAnew( Vek::String const & port ) override;
   std::optional<U32> address( Vek::String const & port, U32 column, FapId fap, U32 core ) const override;

   std::map<Vek::String, U32> vlans_; // internal ones
};

} // namespace Sim
