#pragma once
// Access to the chips' registers and memories through their coprocessors: a lite ring carries one batch of prepared
// reads at a time, for polling; the command ring carries batches of command objects, each with its own answer.

#include "schan/CmdRing.h"
#include "schan/Coprocessor.h"
#include "schan/LiteRing.h"
