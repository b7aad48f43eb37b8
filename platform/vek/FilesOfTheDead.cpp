#include "vek/FilesOfTheDead.h"

#include <cerrno>
#include <charconv>
#include <csignal>
#include <map>
#include <string>

namespace Vek {

namespace fs = std::filesystem;

void removeFilesOfTheDead( fs::path const & prefix, fs::file_type type, std::size_t kept ) {
   std::string const begin = prefix.filename();
   std::multimap<fs::file_time_type, fs::path, std::greater<>> left; // newest first
   std::error_code ignored;                                          // others may be at it too
   for( fs::directory_entry const & entry : fs::directory_iterator( prefix.parent_path(), ignored ) ) {
      std::string const name = entry.path().filename();
      pid_t maker = 0;
      if( name.starts_with( begin ) && entry.symlink_status( ignored ).type() == type )
         std::from_chars( name.data() + begin.size(), name.data() + name.size(), maker );
      if( maker > 0 && kill( maker, 0 ) != 0 && errno == ESRCH )
         left.emplace( entry.last_write_time( ignored ), entry.path() );
   }
   for( auto const & [ time, path ] : left )
      if( !kept )
         fs::remove_all( path, ignored );
      else
         --kept;
}

} // namespace Vek
