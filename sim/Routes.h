#pragma once

#include "flexcounters/FlexCounters.h"
#include "flexcounters/Tables.h"
#include "sim/Published.h"

namespace Sim {

class MplsRoutes : public PublishedTraffic { // "label 100"
 public:
   MplsRoutes( Switch & itsSwitch, U32 seed )
      : PublishedTraffic( itsSwitch, seed, { "" }, { FlexCounters::MplsLfib_ } ) {}

   Vek::String kind() const override { return "MPLS route"; }
   Vek::String change() override; // a route that goes would leave its last packets to nobody's

 private:
   static Nelto::BoundedMplsLabelStack labelsOf( Vek::String const & route );
   Vek::String someObject() override { return Vek::format( "label %u", 100 * ( 1 + below( 5 ) ) ); }
   void configure( Vek::String const & route, bool there ) override;
   void requestClear( Vek::String const & route ) override;
   std::optional<U32> address( Vek::String const & route, U32, FapId, U32 ) const override {
      return numberOf( route );
   }
};

class MulticastRoutes : public PublishedTraffic { // "route 7"
 public:
   MulticastRoutes( Switch & itsSwitch, U32 seed )
      : PublishedTraffic( itsSwitch, seed, { "" }, { FlexCounters::Ipv4Mcast_ } ) {}

   Vek::String kind() const override { return "multicast route"; }

 private:
   static FlexCounters::CounterIndex indexOf( Vek::String const & route ) { return std::stoul( route.substr( 6 ) ); }
   Vek::String someObject() override { return Vek::format( "route %u", 1 + below( 5 ) ); }
   void configure( Vek::String const & route, bool there ) override;
   void requestClear( Vek::String const & route ) override;
   std::optional<U32> address( Vek::String const & route, U32, FapId, U32 ) const override {
      return numberOf( route );
   }
};

} // namespace Sim
