#pragma once
// What the environment tells the agent: a few variables, set even when empty, and the feature toggles.

#include "vek/Types.h"

// On a simulated switch. One answer a process.
bool inSimulation();

namespace Env {

bool flitloggerDisabled();
char const * flitloggerDir(); // null when not set
bool performanceTestFltrace();

// The owner of the agent's DMA memory; without a process name, who allocates it, by source path.
Vek::String dmaOwner( char const * sourcePath );

} // namespace Env

// A feature toggle, from the file of that name in the directory $TOGGLE_DIR: one JSON object of names and truth
// values. Read at the first question, then one answer a process. Without directory, file, valid contents or the
// name in them: the default.
bool getToggleState( Vek::String const & name, Vek::String const & file, bool byDefault );

// Hosts and tests answer beforehand.
void toggleIs( Vek::String const & name, bool on );
