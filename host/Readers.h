#pragma once
// What people see of each kind of counted things. It knows the catalogue of the shared tables and nothing else of the
// agent, so any process may use it.

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

using Numbers = std::vector<std::uint64_t>;   // one a column
using Shown = std::map<std::string, Numbers>; // by object

class Readers {
 public:
   Readers();

   Shown read( std::string const & kind );

 private:
   std::map<std::string, std::function<Shown()>> kinds_;
};
