#pragma once
// Removes what processes left that are gone: files of that type with such a name, where "%d" stands for their maker's number
// and a pattern as shells have it may follow. The `kept` newest ones stay, and so does what people have named much like that.

#include <filesystem>

namespace Vek {

void removeFilesOfTheDead(
   std::filesystem::path const & name, std::filesystem::file_type type, std::size_t kept = 0 );

} // namespace Vek
