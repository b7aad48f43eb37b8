/*
 * Declares the kinds of tunnel traffic that the simulation can run, each as a class that tells the
 * common base what its objects are called and where their counters lie. someObject() draws a name
 * from a small range, configure() makes or removes that object, and address() gives the place of
 * its counters. These three have to agree on the form of the name, since indexes and addresses are
 * parsed out of it. Policies alone keeps state of its own, the set of rerouted policies, which
 * changes what address() answers.
 */
#pragma once

#include "flexcounters/FlexCounters.h"
#include "sim/Intfs.h"
#include "sim/Published.h"

namespace Sim {

// One unnamed column and one feature; the name's number is the counter index, while address()
// gives a separate number.
class EgressTunnels : public PublishedTraffic { // "tunnel 7"
 public:
   EgressTunnels( Switch & itsSwitch, U32 seed )
      : PublishedTraffic( itsSwitch, seed, { "" }, { FlexCounters::EgressTunnel_ } ) {}

   Vek::String kind() const override { return "tunnel"; }

 private:
   static FlexCounters::CounterIndex indexOf( Vek::String const & tunnel ) {
      // Skips the seven characters of "tunnel " with its space, so "tunnel 7" gives 7. A name
      // without digits there makes stoul() throw.
      return std::stoul( tunnel.substr( 7 ) );
   }
   // Only five names, so that draws soon meet a tunnel that is there already.
   Vek::String someObject() override { return Vek::format( "tunnel %u", 1 + below( 5 ) ); }
   void configure( Vek::String const & tunnel, bool there ) override;
   void requestClear( Vek::String const & tunnel ) override;
   // The same for each FAP and core, matching tunnelIs(), which writes one number for all FAPs.
   std::optional<U32> address( Vek::String const & tunnel, U32, FapId, U32 ) const override {
      return numberOf( tunnel );
   }
};

// Uses the same feature as EgressTunnels, and its tunnels go into the same tables, so their
// indexes must not overlap; pathIs() starts its own above 1000.
class Policies : public PublishedTraffic { // "10.2.0.7", which each core sends into a tunnel of its own
 public:
   Policies( Switch & itsSwitch, U32 seed )
      : PublishedTraffic( itsSwitch, seed, { "" }, { FlexCounters::EgressTunnel_ } ) {}

   Vek::String kind() const override { return "policy"; }
   void clear( Vek::String const & what ) override { clearByItself( what ); }
   void handleClear() override {} // that leaves them as they are
   Vek::String change() override;

 private:
   // The last byte is the policy's id, so two policies that differ only in the other bytes would
   // share tunnels.
   Vek::String someObject() override { return Vek::format( "10.2.0.%u", 1 + below( 5 ) ); }
   void configure( Vek::String const & policy, bool there ) override;
   void requestClear( Vek::String const & what ) override;
   std::optional<U32> address( Vek::String const & policy, U32, FapId, U32 core ) const override {
      return numberOf(
         Vek::format( "%s on core %u%s", policy, core, otherPath_.contains( policy ) ? ", other path" : "" ) );
   }
   // The second part is the same for each policy, so the address alone tells keys apart.
   static SrTePolicy::PolicyKey keyOf( Vek::String const & policy ) { return { addressOf( policy ), 100 }; }
   void pathIs( Vek::String const & policy, bool there, U32 chance );
   void reroute( Vek::String const & policy );

   // Only reroute() changes it. Removing a policy leaves its entry, so one that is added again is
   // on the path it took last.
   std::set<Vek::String> otherPath_; // policies that take their second one
};

class GreTunnels : public IntfTraffic { // "Tunnel7"
 public:
   GreTunnels( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "GRE tunnel"; }

 private:
   Vek::String someObject() override { return Vek::format( "Tunnel%u", 1 + below( 5 ) ); }
   void configure( Vek::String const & tunnel, bool there ) override;
   // Writes everything again over what is there, with new config and status objects and without a
   // removal in between, then lets time pass.
   void tellAnew( Vek::String const & tunnel ) override {
      configure( tunnel, true );
      passTime();
   }
   bool keepsLast( FeatureId ) const override { return false; }
   std::optional<U32> address( Vek::String const & tunnel, U32, FapId, U32 ) const override {
      return numberOf( tunnel );
   }
};

// Cleared by address, while its counters are found by number; both types of key that configure()
// writes lead to the same group.
class DecapGroups : public PublishedTraffic { // "10.0.0.7"
 public:
   DecapGroups( Switch & itsSwitch, U32 seed )
      : PublishedTraffic( itsSwitch, seed, { "" }, { FlexCounters::DecapGroup_ } ) {}

   Vek::String kind() const override { return "decap group"; }

 private:
   Vek::String someObject() override { return Vek::format( "10.0.0.%u", 1 + below( 5 ) ); }
   void configure( Vek::String const & group, bool there ) override;
   void requestClear( Vek::String const & group ) override;
   std::optional<U32> address( Vek::String const & group, U32, FapId, U32 ) const override {
      return numberOf( group );
   }
};

// Three columns whose places depend on the FAP's family, so address() is defined with the tables
// it needs in the source file.
class Vteps : public PublishedTraffic { // remote ends of VXLAN tunnels, "10.1.0.7"
 public:
   Vteps( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "VXLAN endpoint"; }

 private:
   Vek::String someObject() override { return Vek::format( "10.1.0.%u", 1 + below( 5 ) ); }
   void configure( Vek::String const & vtep, bool there ) override;
   void requestClear( Vek::String const & vtep ) override;
   std::optional<U32> address( Vek::String const & vtep, U32 column, FapId fap, U32 core ) const override;
};

} // namespace Sim
