#pragma once
// All of the agent's own state in the database.

#include "koracounters/ClearCounters.h"
#include "koracounters/VoqCounters.h"
