#pragma once

#include <functional>

namespace Vek {

// Runs after each write that other processes can see: to the state database, to a table, to an array. There a
// simulation lets the agent die. Otherwise there is none.
extern std::function<void()> afterWrite;

inline void written() {
   if( afterWrite ) [[unlikely]]
      afterWrite();
}

} // namespace Vek
