#pragma once
// The library's one exported function: the operating system finds it by name and drives what it returns.

#include "agent/Agent.h"

namespace KoraCounters {

[[gnu::visibility( "default" )]] Vek::Ptr<AgentBase::CAgent> agentFactory( Vek::String name );

} // namespace KoraCounters
