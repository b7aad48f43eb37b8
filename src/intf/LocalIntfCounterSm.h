#pragma once
// Takes one port from its placement to its first counts: tells the chip how to count, resolves the registers, and reads
// them once to get rid of what they held before. Each new generation begins anew, but for what is known of registers that
// stay the port's.
//
// Once nothing is left there but what is new, the port is qualified, for the next agent, too. That is as soon as the last
// of its registers has been read, whatever else has become of the port by then.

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
   CountedPort countedPort() const;
   bool isAtItsPlace() const;               // nobody else has come there since, and the chip wasn't reset
   void comesToItsPlace( bool isFollowed ); // by this agent, from where it was

   LocalIntfCounterDir licd_;
   CounterInterfaceSm * const counterInterfaceSm_;
   Vek::Ptr<LocalIntfCounterConfigAuditSm> configAuditSm_;
};

} // namespace KoraCounters
