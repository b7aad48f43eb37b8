/*
 * Collects the keys of changed interfaces and ports until take() hands them over as interfaces and
 * begins afresh. Changes that can't be pinned to single interfaces make it answer with none, and
 * the caller then has to treat every interface as changed.
 */
#pragma once
// Whose ports the maps have placed anew, or may have, since somebody asked last.

#include "kora/Status.h"
#include "koratm/TmMapping.h"
#include "vek/ChangedKeys.h"

#include <set>

namespace KoraCounters {

class ChangedIntfs {
 public:
   using Status = Hardware::Kora::Status;
   using TmMapping = KoraTm::TmMapping;
   using Intfs = std::set<Nelto::IntfId>;

   ChangedIntfs( Vek::Ptr<Status const> const & status, Vek::Ptr<TmMapping const> const & tmMapping )
      : status_( status ),
        tmMapping_( tmMapping ) {}

   void add( Nelto::IntfId const & intfId ) { added_.insert( intfId ); } // something else has changed

   // None: all that there are. Others tell of the maps as a whole, or of cards and chips.
   std::optional<Intfs> take() {
      Intfs all = std::exchange( added_, {} );
      // Everything is taken before the decision, so an early return leaves no old keys behind for
      // the next call.
      auto const slots = slots_.take();
      auto const faps = faps_.take();
      auto const intfs = intfs_.take();
      auto const ports = ports_.take(), tmPorts = tmPorts_.take();
      // One changed card or chip is enough for none, as is a collector that can't name its keys.
      if( !slots || !slots->empty() || !faps || !faps->empty() || !intfs || !ports || !tmPorts )
         return std::nullopt;
      all.insert( intfs->begin(), intfs->end() );
      for( auto const * const changed : { &*ports, &*tmPorts } )
         for( auto const port : *changed ) {
            // The two maps may name different interfaces for a port, so both go in; the set drops
            // duplicates.
            all.insert( status_->intfId( port ) );
            all.insert( tmMapping_->portTmMap( port ).intfId );
         }
      return all;
   }

 private:
   // Both pointers are declared before the collectors, whose initializers use them.
   Vek::Ptr<Status const> const status_;
   Vek::Ptr<TmMapping const> const tmMapping_;
   Intfs added_;
   Vek::ChangedKeys<Vek::String> slots_{ status_, Status::slotInfoAttr };
   Vek::ChangedKeys<Hardware::Kora::FapId> faps_{ status_, Status::fapRevisionAttr };
   Vek::ChangedKeys<Nelto::IntfId> intfs_{ status_, Status::systemPhyPortIdAttr, Status::primarySerdesAttr,
      Status::nifPortIdAttr, Status::qsgmiiIdAttr };
   Vek::ChangedKeys<Hardware::Kora::SystemPhyPortId> ports_{ status_, Status::intfIdAttr, Status::portMapAttr,
      Status::coreMapAttr, Status::outTmPortAttr, Status::numQPairsAttr };
   Vek::ChangedKeys<Hardware::Kora::SystemPhyPortId> tmPorts_{ tmMapping_, TmMapping::portTmMapAttr };
};

} // namespace KoraCounters
