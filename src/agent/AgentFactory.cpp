/*
 * Each call makes a new Agent under the given name and returns it as its base class.
 */
#include "agent/AgentFactory.h"

#include "agent/CounterAgent.h"

namespace KoraCounters {

Vek::Ptr<AgentBase::CAgent> agentFactory( Vek::String name ) { return Vek::make<Agent>( std::move( name ) ); }

} // namespace KoraCounters
