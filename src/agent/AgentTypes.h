#pragma once
// Every type that the agent's table names.

#include "agent/Agent/Agent.h"
