#pragma once
// Lists of chip families and revisions, and the addresses of the chips' blocks by name.

#include "hardware/Revision.h"
#include "vek/Entity.h"

namespace Hardware::Kora {

class FapRevMajorList : public Vek::Entity { // users compare it by identity
 public:
   VEK_SET( FapRevMajor, fapRevMajor );
};

class BlockNameToAddr : public Vek::Entity {
 public:
   VEK_COLL( Vek::String, U32, addr );
};

class FapRevBlockNameToAddr : public Vek::Entity { // knows every revision, with and without its stepping
 public:
   FapRevBlockNameToAddr();

   VEK_COLL( FapRevision, Vek::Ptr<BlockNameToAddr>, blockNameToAddr );
};

} // namespace Hardware::Kora
