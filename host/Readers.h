#pragma once
// What people see of each kind of counted things. It knows the folder of the shared tables and nothing else of the
// agent, so any process may use it.

#include "host/AccessListReader.h"
#include "host/DropReader.h"
#include "host/IntfReader.h"
#include "host/PortReader.h"
#include "host/VlanReader.h"

class Readers {
 public:
   explicit Readers( std::string const & root )
      : ports_( root ),
        vlans_( root ),
        vlanIntfs_( root, "svi" ),
        subIntfs_( root, "subintf" ),
        accessLists_( root ),
        drops_( root ) {}

   Shown read( std::string const & kind ) {
      auto const it = kinds_.find( kind );
      return it == kinds_.end() ? Shown() : it->second();
   }

 private:
   PortReader ports_;
   VlanReader vlans_;
   IntfReader vlanIntfs_;
   IntfReader subIntfs_;
   AccessListReader accessLists_;
   DropReader drops_;

   std::map<std::string, std::function<Shown()>> const kinds_{
      { "interface", [ this ] { return ports_.read(); } },
      { "VLAN", [ this ] { return vlans_.read(); } },
      { "VLAN interface", [ this ] { return vlanIntfs_.read(); } },
      { "sub-interface", [ this ] { return subIntfs_.read(); } },
      { "access list", [ this ] { return accessLists_.read(); } },
      { "drop", [ this ] { return drops_.read(); } },
   };
};
