#pragma once
// The two registers that tell a port how to count: one description, which set-up writes and the audit compares.

#include "intf/LocalIntfCounterDir.h"
#include "schan/CmdRing.h"

namespace KoraCounters {

struct MibRegister {
   using Image = std::shared_ptr<AsicUtils::ChipAsicBase>;
   using Fields = std::vector<std::pair<char const *, U32>>;

   Hardware::Kora::SchanInfo at;
   Image image; // as it must be
   Image ( *empty )( Hardware::ChipType );
   Fields ( *fields )( Image const & image );

   bool matches( Image const & read ) const { return fields( read ) == fields( image ); }

   Vek::String text( Image const & read ) const {
      Vek::String all;
      for( auto const & [ name, value ] : fields( read ) )
         all += name + std::to_string( value );
      return all;
   }
};

struct MibRegisters {
   MibRegister mode;
   MibRegister ctrl;
};

MibRegisters mibRegisters( PortPlacement const & placement );

// The commands of one port for these registers, of one generation of its set-up.
class MibCounterCmds : public SchanAccel::SchanCmds {
 public:
   MibCounterCmds( Nelto::IntfId const & intfId, U32 genId, bool isAudit )
      : intfId( intfId ),
        schanCmdGenId( genId ),
        isAudit( isAudit ) {}

   Nelto::IntfId const intfId;
   U32 const schanCmdGenId;
   bool const isAudit;
};

Vek::Ptr<MibCounterCmds> mibCounterCmdsFactory( LocalIntfCounterDir const & port );

class MibAuditCmds : public MibCounterCmds { // reads them back
 public:
   explicit MibAuditCmds( LocalIntfCounterDir const & port );

   VEK_ATTR( Vek::Ptr<Hardware::Kora::SchanFapReadCmd>, counterModeReadCmd );
   VEK_ATTR( Vek::Ptr<Hardware::Kora::SchanFapReadCmd>, counterCtrlReadCmd );
};

} // namespace KoraCounters
