/*
 * Lists the tables under a folder by way of a second process. tablesSeenByAnotherProcess() starts
 * this program again and parses a count and a path from each line it prints; showTables() prints
 * such lines from the headers of the mapped files. The two share the line format, and a run that
 * fails counts as no tables at all.
 */
#include "host/Tables.h"

#include "plinx/Reader.h"

#include <cstdio>
#include <filesystem>
#include <spawn.h>
#include <sstream>
#include <sys/wait.h>

namespace {

constexpr std::string_view suffix = ".table";

// What this program prints when it is started with these arguments; nothing if it fails.
std::string outputOf( char const * task, std::string const & root ) {
   int ends[ 2 ];
   if( pipe2( ends, O_CLOEXEC ) != 0 )
      return {};
   posix_spawn_file_actions_t actions;
   posix_spawn_file_actions_init( &actions );
   posix_spawn_file_actions_adddup2( &actions, ends[ 1 ], STDOUT_FILENO );
   char const * const arguments[] = { "reader", task, root.c_str(), nullptr };
   pid_t process = 0;
   bool const runs =
      posix_spawn( &process, "/proc/self/exe", &actions, nullptr, const_cast<char * const *>( arguments ), environ )
      == 0;
   posix_spawn_file_actions_destroy( &actions );
   // Otherwise the parent would hold the write end itself, and the loop below would never see the
   // end of the output.
   close( ends[ 1 ] );

   std::string output;
   char part[ 4096 ];
   for( ssize_t size; ( size = read( ends[ 0 ], part, sizeof part ) ) > 0; )
      output.append( part, static_cast<std::size_t>( size ) );
   close( ends[ 0 ] );
   int status = 0;
   // The wait comes after the output is drained, as a child that has filled the pipe can't go on
   // until someone reads.
   bool const succeeded = runs && waitpid( process, &status, 0 ) == process && status == 0;
   return succeeded ? output : "";
}

} // namespace

std::map<std::string, unsigned> tablesSeenByAnotherProcess( std::string const & root ) {
   std::map<std::string, unsigned> tables;
   std::istringstream lines( outputOf( "--tables", root ) );
   std::string path;
   // The rest of the line is the path, so spaces inside it survive: "12 a/b c" gives 12 records
   // for "a/b c".
   for( unsigned records; lines >> records && std::getline( lines >> std::ws, path ); )
      tables[ path ] = records;
   return tables;
}

int showTables( std::string const & root ) {
   for( std::filesystem::path const & file : std::filesystem::recursive_directory_iterator( root ) ) {
      if( file.extension() != suffix )
         continue;
      Plinx::Mapping const mapping( file );
      auto const * const table = reinterpret_cast<Plinx::TableHeader const *>( mapping.data() );
      // The size is tested first, since a shorter file has no whole header to look into.
      if( mapping.size() < Plinx::headerSize || table->format != table->expected )
         return 1;
      // Below the root, a/b.table is printed as a/b.
      std::string const path = file.lexically_relative( root );
      std::printf( "%u %s\n", table->count.load(), path.substr( 0, path.size() - suffix.size() ).c_str() );
   }
   return 0;
}
