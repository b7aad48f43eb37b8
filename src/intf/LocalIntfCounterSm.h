#pragma once
// Takes one port from its placement to its first counts: tells the chip how to count, resolves the registers, reads them
// once to get rid of what they held before, and declares the port qualified. Each new generation begins anew, but for
// what is known of registers that stay the port's.
//
// A port is qualified for the next agent, too, which then counts all that it finds in the registers. So one whose first
// read has missed a register counts, but isn't declared until that register has been read.

#include "intf/LocalIntfCounterConfigAuditSm.h"

namespace KoraCounters {

class LocalIntfCounterSm : public Vek::Entity {
 public:
   LocalIntfCounterSm( Nelto::IntfId const & intfId, CounterInterfaceSm * counterInterfaceSm )
      : licd_( intfId ),
        counterInterfaceSm_( counterInterfaceSm ) {}

   LocalIntfCounterDir & licd() { return licd_; }

   void genIdIs( U32 genId ); // the port waits until it is placed again
   void placed( PortPlacement const & placement );

   void mibConfigStateIs( IntfCounterConfigState state );
   LocalIntfCounterDir::Told readResponses();

   Vek::Ptr<LocalIntfCounterConfigAuditSm> const & configAuditSm() const { return configAuditSm_; } // or none

 private:
   void stateIs( IntfCounterState state );
   void doMibConfigure();
   void waitForMibConfigure();
   void doPopulateCounterAndSchanReadCmds();
   void waitForScrubRead();
   void doQualifyIntf();
   void qualifiedIs();
   bool scrubReadRequired( PortPlacement const & before ) const;

   LocalIntfCounterDir licd_;
   bool scrubReadRequired_ = false; // where the port is now
   CounterInterfaceSm * const counterInterfaceSm_;
   Vek::Ptr<LocalIntfCounterConfigAuditSm> configAuditSm_;
};

} // namespace KoraCounters
