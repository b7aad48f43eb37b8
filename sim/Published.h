#pragma once
// Things whose counts go straight into a table of their own, under a number that another agent chose and told.

#include "flexcounters/ClearConfig.h"
#include "kora/KeyMaps.h"
#include "sim/Traffic.h"

namespace Sim {

// An object goes from two tables, from either one first, and sometimes a while before the other.
template<class Go, class GoToo>
void inEitherOrder( Switch & sw, U32 chance, Go const & go, GoToo const & goToo ) {
   if( chance & 1 )
      goToo();
   else
      go();
   if( chance & 2 )
      sw.run( 3 );
   if( chance & 1 )
      go();
   else
      goToo();
}

class PublishedTraffic : public FlexTraffic { // what has counted nothing isn't seen
 public:
   using FlexTraffic::FlexTraffic;

   void clear( Vek::String const & what ) override {
      if( what == "all" )
         switch_.clear( what ); // whatever their kind
      else
         clearByItself( what );
   }
   void handleClear() override { beginAnew( "all" ); }

   void handleOthers() override { // who tells one after the other
      for( Vek::String const & object : objects() ) {
         configure( object, true );
         switch_.run( 0.1 * below( 2 ) );
      }
   }

   Shown shown() const override {
      Shown all = FlexTraffic::shown();
      std::erase_if( all, []( auto const & its ) { return its.second == Numbers( its.second.size() ); } );
      return all;
   }

 protected:
   bool keepsLast( FeatureId ) const override { return false; }

   void tellAnew( Vek::String const & object ) override {
      configure( object, true );
      passTime();
   }

   void requestClear( Vek::String const & ) override {}

   void clearByItself( Vek::String const & what ) {
      requestClear( what );
      if( switch_.agent() ) // such a request doesn't wait for one
         beginAnew( what );
   }

   template<class Requests, class Key>
   void clearRequestIs( char const * path, Key const & key ) {
      auto const requests = switch_.entity<Requests>( path );
      requests->clearCountersRequestIs( key, true );
      requests->clearCountersRequestDel( key );
   }

   static Nelto::IpGenAddr addressOf( Vek::String const & object ) { return Nelto::IpGenAddr::parse( object ); }
};

} // namespace Sim
