#pragma once

#include "sim/Traffic.h"

namespace Sim {

// Rules of access lists, "rule 7", on packets that come and that go. Whoever reads them keeps the snapshots, so nobody
// clears their counters, and a rule that has matched nothing isn't seen.
class AccessLists : public FlexTraffic {
 public:
   AccessLists( Switch & itsSwitch, U32 seed )
      : FlexTraffic( itsSwitch, seed, { "in", "out" }, { FlexCounters::AclIngress_, FlexCounters::Acl15_ } ) {
      for( U32 rule = 0; rule != 8; ++rule )
         add( Vek::format( "rule %u", 1000 * rule / 2 ) );
   }

   Vek::String kind() const override { return "access list"; }

   void clear( Vek::String const & ) override {}
   Vek::String change() override { return toggle(); }

   Shown shown() const override {
      Shown rules = FlexTraffic::shown();
      std::erase_if( rules, []( auto const & rule ) { return rule.second == Numbers( rule.second.size() ); } );
      return rules;
   }

 private:
   Vek::String someObject() override { return ""; }
   void configure( Vek::String const &, bool ) override {}
   void requestClear( Vek::String const & ) override {}

   // All features whose rules number their cells share these.
   std::optional<U32> address( Vek::String const & rule, U32 column, FapId, U32 ) const override {
      return 2 * std::stoul( rule.substr( 5 ) ) + column;
   }
};

} // namespace Sim
