#pragma once
// The counts of ports that MACsec protects. An engine counts what the port can't tell apart, as running totals in a
// table of its linecard. What they were at the last poll stands in a table of our own, so that nothing is missed while
// the agent is away. Of a card that came later, all totals are new.
//
// Until an engine has told its first total since the port is protected, nobody knows what is new in it, and the port goes
// on counting for itself. So does a port for which there is no room in our table.

#include "features/Ports.h"
#include "keldo/Keldo.h"
#include "kora/Status.h"
#include "uxo/MacSec.h"

#include <optional>
#include <unordered_map>

namespace KoraCounters {

class MacsecCounters : public Vek::Entity {
 public:
   MacsecCounters( Vek::Ptr<Macsec::Status const> const & macsecStatus,
      Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
      Vek::Ptr<Keldo::EntityManager const> const & entityManager );

   struct Counted {
      UxoMacSec::Counters::MacSecIntfCounters counters;
      Vek::Seconds since; // 0: nobody knows
   };

   bool hasCounted( Nelto::IntfId const & intfId ); // since its card came

   // The port has come to a place where others may have counted: what its engine has counted until now is no matter.
   void beginsAnew( Nelto::IntfId const & intfId );

   // What was counted since the last call; none for a port that counts for itself. To be asked once a poll.
   std::optional<Counted> counted( Nelto::IntfId const & intfId );

 private:
   using Engine = UxoMacSec::Counters::Status;

   void handleMacsecStatus( Nelto::IntfId const & intfId );
   void doInitMacSecCounterStatus( Nelto::IntfId const & intfId );
   void clearLocalCopy( Nelto::IntfId const & intfId );
   UxoMacSec::Counters::AllIntfStatus & localCopy();
   Vek::Ptr<Engine> getMacSecCounterStatus( Nelto::IntfId const & intfId ); // null where it has no port

   Vek::Ptr<Hardware::Kora::Status const> const koraStatus_;
   Vek::Ptr<Keldo::EntityManager const> const entityManager_;
   std::unordered_map<Nelto::IntfId, Vek::Ptr<Engine>> macSecCounterStatus_;
   Vek::Ptr<UxoMacSec::Counters::AllIntfStatus> macSecLocalCopyStatus_; // null until a port is protected
   Vek::Watch<Macsec::Status const> const macsecStatus_;
};

} // namespace KoraCounters
