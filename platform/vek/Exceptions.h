#pragma once
// What the framework raises where a caller may want to go on. Broken invariants stop the agent instead
// (VEK_ASSERT in Trace.h).

#include "vek/Types.h"

#include <exception>
#include <stdexcept>

namespace Vek {

struct RangeException : std::runtime_error { // a bounded number got a value outside its bounds
   using std::runtime_error::runtime_error;
};

struct NullArgument : std::runtime_error { // a null reference where a value is needed; names the argument
   using std::runtime_error::runtime_error;
};

struct Reinstantiation : std::runtime_error { // a made member asked for again with other arguments
   using std::runtime_error::runtime_error;
};

struct ParseError : std::runtime_error { // a text that is not a value of its type
   using std::runtime_error::runtime_error;
};

// For destructors: who ends over a failure leaves everything as it is. While the stack unwinds there is no current
// exception; whoever has caught it has one.
inline bool endsOverFailure() { return std::uncaught_exceptions() || std::current_exception(); }

} // namespace Vek
