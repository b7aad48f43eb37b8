/*
 * Scans one directory for entries whose names carry a process number, collects those whose process
 * is gone, sorted by age, and removes all but the newest few.
 */
#include "vek/FilesOfTheDead.h"

#include <cerrno>
#include <charconv>
#include <csignal>
#include <fnmatch.h>
#include <map>
#include <string>

namespace Vek {

namespace fs = std::filesystem;

void removeFilesOfTheDead( fs::path const & name, fs::file_type type, std::size_t kept ) {
   std::string const whole = name.filename();
   std::size_t const at = whole.find( "%d" );
   // "flit-%d.log*" gives "flit-" and the pattern ".log*".
   std::string const begin = whole.substr( 0, at ), rest = whole.substr( at + 2 );
   std::multimap<fs::file_time_type, fs::path, std::greater<>> left; // newest first
   std::error_code ignored;                                          // others may be at it too
   for( fs::directory_entry const & entry : fs::directory_iterator( name.parent_path(), ignored ) ) {
      std::string const its = entry.path().filename();
      pid_t maker = 0;
      if( !its.starts_with( begin ) || entry.symlink_status( ignored ).type() != type )
         continue;
      char const * const end = std::from_chars( its.data() + begin.size(), its.data() + its.size(), maker ).ptr;
      // Without a number maker stays 0, and kill() takes 0 and below for process groups. Signal 0
      // only asks; a failure other than ESRCH, such as EPERM, means the process still exists.
      if( fnmatch( rest.c_str(), end, 0 ) == 0 && maker > 0 && kill( maker, 0 ) != 0 && errno == ESRCH )
         left.emplace( entry.last_write_time( ignored ), entry.path() );
   }
   for( auto const & [ time, path ] : left )
      if( !kept )
         fs::remove_all( path, ignored );
      else
         --kept;
}

} // namespace Vek
