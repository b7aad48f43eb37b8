#pragma once

#include "flexcounters/FlexCounters.h"
#include "sim/Traffic.h"

namespace Sim {

// Rules of access lists, "rule 7", on packets that come and that go. Whoever reads them keeps the snapshots, so nobody
// clears their counters, and a rule that has matched nothing isn't seen.
class Rules : public FlexTraffic {
 public:
   Rules( Switch & itsSwitch, U32 seed, std::vector<char const *> columns, std::vector<FeatureId> features )
      : FlexTraffic( itsSwitch, seed, std::move( columns ), std::move( features ) ) {
      for( U32 rule = 0; rule != 8; ++rule )
         add( Vek::format( "rule %u", 1000 * rule / 2 ) );
   }

   void clear( Vek::String const & ) override {}
   Vek::String change() override { return toggle(); }

   Shown shown() const override {
      Shown rules = FlexTraffic::shown();
      std::erase_if( rules, []( auto const & rule ) { return rule.second == Numbers( rule.second.size() ); } );
      return rules;
   }

 protected:
   static U32 numberOf( Vek::String const & rule ) { return static_cast<U32>( std::stoul( rule.substr( 5 ) ) ); }

 private:
   Vek::String someObject() override { return ""; }
   void configure( Vek::String const &, bool ) override {}
   void requestClear( Vek::String const & ) override {}
};

class AccessLists : public Rules { // whose rules number their cells: all such features share these
 public:
   AccessLists( Switch & itsSwitch, U32 seed )
      : Rules( itsSwitch, seed, { "in", "out" }, { FlexCounters::AclIngress_, FlexCounters::Acl15_ } ) {}

   Vek::String kind() const override { return "access list"; }

 private:
   std::optional<U32> address( Vek::String const & rule, U32 column, FapId, U32 ) const override {
      return 2 * numberOf( rule ) + column;
   }
};

class AccessTables : public Rules { // the others, with a table for each feature
 public:
   AccessTables( Switch & itsSwitch, U32 seed )
      : Rules( itsSwitch, seed, { "in", "out", "out (Acl50)" },
         { FlexCounters::Acl19_, FlexCounters::Acl20_, FlexCounters::Acl50_ } ) {}

   Vek::String kind() const override { return "access table"; }

 private:
   bool keepsLast( FeatureId ) const override { return false; }
   std::optional<U32> address( Vek::String const & rule, U32, FapId, U32 ) const override { return numberOf( rule ); }
};

} // namespace Sim
