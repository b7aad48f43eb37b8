#pragma once
// Ilvon::Exception and Ilvon::CorruptionDetectedException, raised by tables in shared memory that are damaged.

#include "plinx/Reader.h"
