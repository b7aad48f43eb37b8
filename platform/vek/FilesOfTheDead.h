#pragma once
// Removes what processes left that are gone: files of that type whose name goes on after `prefix` with their maker's
// number. The `kept` newest ones stay, and so does whatever else people have named like that.

#include <filesystem>

namespace Vek {

void removeFilesOfTheDead(
   std::filesystem::path const & prefix, std::filesystem::file_type type, std::size_t kept = 0 );

} // namespace Vek
