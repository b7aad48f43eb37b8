/*
 * Starts this same program again as a child, with a socket pair as the child's input and output.
 * read() sends a kind and takes rows up to an empty line, while serve() is the loop that answers,
 * so the two must agree on the format. Requests and answers alternate, one at a time.
 */
#include "host/Reader.h"

#include "plinx/Mem.h"

#include <iostream>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>

Reader::Reader() {
   int ends[ 2 ];
   // Close-on-exec leaves the child only the copies made by dup2. If it inherited the parent's end
   // as well, it would never see its input end.
   if( socketpair( AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends ) != 0 )
      return;
   posix_spawn_file_actions_t actions;
   posix_spawn_file_actions_init( &actions );
   posix_spawn_file_actions_adddup2( &actions, ends[ 1 ], STDIN_FILENO );
   posix_spawn_file_actions_adddup2( &actions, ends[ 1 ], STDOUT_FILENO );
   char const * const arguments[] = { "reader", "--read", nullptr };
   posix_spawn( &process_, "/proc/self/exe", &actions, nullptr, const_cast<char * const *>( arguments ), environ );
   posix_spawn_file_actions_destroy( &actions );
   close( ends[ 1 ] );
   answers_ = fdopen( ends[ 0 ], "r" );
}

Reader::~Reader() {
   // Closing comes first: it ends the child's input, and with it the loop in serve(), so that the
   // wait can finish.
   if( answers_ )
      std::fclose( answers_ );
   if( process_ )
      waitpid( process_, nullptr, 0 );
}

// A request is a line with the kind; the answer is a line an object, its name and its numbers behind tabs, and an empty
// line.
Shown Reader::read( std::string const & kind ) {
   Shown shown;
   std::string const request = kind + '\n';
   // MSG_NOSIGNAL turns a child that is gone into an error here instead of a SIGPIPE.
   if( !answers_ || send( fileno( answers_ ), request.data(), request.size(), MSG_NOSIGNAL ) <= 0 )
      return shown;
   char * line = nullptr;
   std::size_t size = 0;
   while( getline( &line, &size, answers_ ) > 1 ) {
      char * number = std::strchr( line, '\t' );
      Numbers & numbers = shown[ std::string( line, number ) ];
      while( *number == '\t' )
         numbers.push_back( std::strtoull( number, &number, 10 ) );
   }
   std::free( line );
   return shown;
}

int Reader::serve() {
   Mem::guard();
   Readers readers;
   // The empty line and the flush come after a failure too; without them the asking side would go
   // on waiting.
   for( std::string kind; std::getline( std::cin, kind ); std::cout << std::endl )
      try {
         for( auto const & [ object, numbers ] : readers.read( kind ) ) {
            std::cout << object;
            for( std::uint64_t const number : numbers )
               std::cout << '\t' << number;
            std::cout << '\n';
         }
      } catch( Ilvon::Exception const & exception ) { // it costs this kind, this time
         std::cerr << kind << ": " << exception.msg() << '\n';
      }
   return 0;
}
