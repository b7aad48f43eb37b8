#pragma once
// Which number the hardware knows a layer-3 interface by, both ways.

#include "features/Bridging.h"
#include "interface/Interfaces.h"
#include "vek/KeyWatch.h"

namespace UxoL3Intf {

using L3Id = U32; // a VLAN or VSI; 0 is none

class Table : public Vek::Entity {
 public:
   using Vek::Entity::Entity;

   L3Id intfIdToL3Id( Nelto::IntfId const & intfId ) const { return intfL3Id( intfId ); }

   Nelto::IntfId const & l3IdToIntfId( L3Id l3Id ) const { // empty: nobody has it
      return l3Intf_[ l3Id < l3Intf_.size() ? l3Id : 0 ];
   }

   void l3IdIs( Nelto::IntfId const & intfId, L3Id l3Id ); // 0 takes the interface out

   VEK_COLL( Nelto::IntfId, L3Id, intfL3Id ); // for watching; written by l3IdIs only

 private:
   std::vector<Nelto::IntfId> l3Intf_ = std::vector<Nelto::IntfId>( 4096 ); // by number
};

} // namespace UxoL3Intf

namespace Uxo {

// Keeps the table filled: a VLAN interface has its VLAN, an L3 sub-interface its internal VLAN.
class UxoL3IntfSm : public Vek::Entity {
 public:
   UxoL3IntfSm( Vek::Ptr<Bridging::Config const> const & bridgingConfig,
      Vek::Ptr<Interface::VlanIntfStatusDir const> const & vlanIntfStatusDir,
      Vek::Ptr<UxoL3Intf::Table> const & table );

 private:
   void handleIntf( Nelto::IntfId const & intfId );

   Vek::Ptr<UxoL3Intf::Table> const table_;
   Vek::KeyWatch<Bridging::Config, Nelto::IntfId> const bridgingConfig_;
   Vek::Watch<Interface::VlanIntfStatusDir const> vlanIntfStatusDir_;
};

struct UxoL3IntfData : Vek::Entity {
   using Vek::Entity::Entity;
   VEK_ATTR( Vek::Ptr<UxoL3Intf::Table>, uxoL3IntfTable );
   VEK_MADE_ONE( UxoL3IntfSm, uxoL3IntfSm );
};

} // namespace Uxo
