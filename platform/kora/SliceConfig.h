#pragma once
// How the FAPs of each card are reached: by slot name, then by FAP name. A card without entry is gone.

#include "fru/Fru.h"
#include "hardware/Revision.h"
#include "vek/Entity.h"

namespace Hardware::Kora {

class FapConfig : public Vek::Entity { // named as in Status::fapName
 public:
   using Entity::Entity;

   VEK_ATTR( FapType, fapType );
   VEK_ATTR( Vek::Ptr<Fru::PciHam const>, pciHam ); // never null
};

class CellConfig : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_MADE( Vek::String, FapConfig, fapConfig );
};

class SliceConfig : public Vek::Entity {
 public:
   using Entity::Entity;

   VEK_MADE( Vek::String, CellConfig, cellConfig );

   Vek::Ptr<FapConfig const> fapConfig( Vek::String const & slotName, Vek::String const & fapName ) const {
      auto const cell = cellConfig( slotName );
      return cell ? cell->fapConfig( fapName ) : nullptr;
   }
};

} // namespace Hardware::Kora
