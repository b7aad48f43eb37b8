#pragma once
// The counter engine's commands on the agent's socket: "debug measureonce 3", "debug measureall 3", "debug show 3",
// each for one FAP. What follows a command's name in the same word is ignored, and so are FAPs that aren't there.

#include "ozy/AgentSocket.h"

namespace KoraCounters {

class CounterEngineSm;

class DebugCommandCallback : public Ozy::AgentSocketCallback {
 public:
   // The engine owns the socket, which owns this.
   DebugCommandCallback(
      Vek::String const & name, Vek::String const & commandType, CounterEngineSm & counterEngineSm )
      : AgentSocketCallback( name, commandType ),
        counterEngineSm_( counterEngineSm ) {}

   void handleCommand( U32 fd, Vek::String text ) override;

 private:
   CounterEngineSm & counterEngineSm_;
};

} // namespace KoraCounters
