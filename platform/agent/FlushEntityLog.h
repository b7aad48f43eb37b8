#pragma once
// Waiting until all that an agent wrote into its entities has left the process. Nothing is ever under way here, so
// an answer is complete when it is handed over, unless a host holds the answers back.

#include "vek/Entity.h"

#include <deque>

namespace AgentBase {
class CAgent;
}

namespace Agent {

class FlushEntityLogResponse : public Vek::Entity {
 public:
   VEK_ATTR( bool, completed );
};

class FlushEntityLogConfig : public Vek::Entity {
 public:
   Vek::Ptr<FlushEntityLogResponse> addRequest() {
      auto const response = Vek::make<FlushEntityLogResponse>();
      open_.push_back( response );
      heldIs( held_ );
      return response;
   }

   void heldIs( bool held ) { // the open ones complete, in their order, when it ends
      held_ = held;
      while( !held_ && !open_.empty() ) {
         auto const response = open_.front();
         open_.pop_front();
         response->completedIs( true );
      }
   }

 private:
   bool held_ = false;
   std::deque<Vek::Ptr<FlushEntityLogResponse>> open_;
};

class FlushEntityLogSm : public Vek::Entity {
 public:
   FlushEntityLogSm( Vek::Ptr<FlushEntityLogConfig> const &, AgentBase::CAgent * ) {}
};

} // namespace Agent
