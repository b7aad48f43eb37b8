#pragma once
// Whose ports they are, as the port map has told when it was last valid: chips go on counting while others are at work
// on it, and then some ports are missing. New ones are there already.

#include "kora/Status.h"
#include "vek/ChangedKeys.h"

#include <unordered_map>

namespace KoraCounters {

class PortIntfs {
 public:
   explicit PortIntfs( Vek::Ptr<Hardware::Kora::Status const> const & status )
      : changed_( status, Hardware::Kora::Status::portMapToIntfIdAttr ),
        status_( status, this,
           { { Hardware::Kora::Status::portMapVersionNumberAttr, &PortIntfs::handlePortMapVersion, true } } ) {}

   Nelto::IntfId const & operator[]( Hardware::Kora::PortMap const & port ) const { // empty: nobody's
      auto const its = intfs_.find( port );
      return its == intfs_.end() ? status_->portMapToIntfId( port ) : its->second;
   }

 private:
   void handlePortMapVersion() {
      if( !status_->portMapValid() )
         return;
      auto const changed = changed_.take();
      if( !changed ) {
         intfs_.clear();
         for( auto const & [ port, intfId ] : status_->portMapToIntfId() )
            intfs_[ port ] = intfId;
      } else
         for( Hardware::Kora::PortMap const & port : *changed )
            if( status_->portMapToIntfIdHas( port ) )
               intfs_[ port ] = status_->portMapToIntfId( port );
            else
               intfs_.erase( port );
   }

   std::unordered_map<Hardware::Kora::PortMap, Nelto::IntfId> intfs_;
   Vek::ChangedKeys<Hardware::Kora::PortMap> changed_;
   Vek::Watch<Hardware::Kora::Status const> const status_;
};

} // namespace KoraCounters
