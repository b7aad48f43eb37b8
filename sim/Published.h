#pragma once
// Things whose counts go straight into a table of their own, under a number that another agent chose and told.

#include "kora/KeyMaps.h"
#include "sim/Traffic.h"

namespace Sim {

class PublishedTraffic : public FlexTraffic { // what has counted nothing isn't seen
 public:
   using FlexTraffic::FlexTraffic;

   void clear( Vek::String const & ) override {
      switch_.clear( "all" );
   } // that is what the command line offers for all of them
   void handleClear() override { beginAnew( "all" ); }

   Shown shown() const override {
      Shown all = FlexTraffic::shown();
      std::erase_if( all, []( auto const & its ) { return its.second == Numbers( its.second.size() ); } );
      return all;
   }

 protected:
   bool keepsLast( FeatureId ) const override { return false; }

   void requestClear( Vek::String const & ) override {}

   static Nelto::IpGenAddr addressOf( Vek::String const & object ) { return Nelto::IpGenAddr::parse( object ); }
};

} // namespace Sim
