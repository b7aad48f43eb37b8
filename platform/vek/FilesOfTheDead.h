#pragma once
// Removes what processes left that are gone: files and folders whose name goes on after `prefix` with their maker's
// number. The `kept` newest ones stay.

#include <filesystem>

namespace Vek {

void removeFilesOfTheDead( std::filesystem::path const & prefix, std::size_t kept = 0 );

} // namespace Vek
