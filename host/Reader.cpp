#include "host/Reader.h"

#include <cinttypes>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>

Reader::Reader( std::string const & root ) {
   int ends[ 2 ];
   if( socketpair( AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends ) != 0 )
      return;
   posix_spawn_file_actions_t actions;
   posix_spawn_file_actions_init( &actions );
   posix_spawn_file_actions_adddup2( &actions, ends[ 1 ], STDIN_FILENO );
   posix_spawn_file_actions_adddup2( &actions, ends[ 1 ], STDOUT_FILENO );
   char const * const arguments[] = { "reader", "--read", root.c_str(), nullptr };
   posix_spawn( &process_, "/proc/self/exe", &actions, nullptr, const_cast<char * const *>( arguments ), environ );
   posix_spawn_file_actions_destroy( &actions );
   close( ends[ 1 ] );
   answers_ = fdopen( ends[ 0 ], "r" );
}

Reader::~Reader() {
   if( answers_ )
      std::fclose( answers_ );
   if( process_ )
      waitpid( process_, nullptr, 0 );
}

std::map<unsigned, VlanReader::Counts> Reader::read() {
   std::map<unsigned, VlanReader::Counts> vlans;
   if( !answers_ || send( fileno( answers_ ), "\n", 1, MSG_NOSIGNAL ) != 1 )
      return vlans;
   unsigned vlan;
   VlanReader::Counts c;
   while( std::fscanf( answers_, "%u %" SCNu64 " %" SCNu64 " %" SCNu64 " %" SCNu64, &vlan, &c.inPackets, &c.inBytes,
             &c.outPackets, &c.outBytes )
         == 5
      && vlan )
      vlans[ vlan ] = c;
   return vlans;
}

int Reader::serve( std::string const & root ) {
   VlanReader reader( root );
   while( std::getchar() != EOF ) {
      for( auto const & [ vlan, c ] : reader.read() )
         std::printf( "%u %" PRIu64 " %" PRIu64 " %" PRIu64 " %" PRIu64 "\n", vlan, c.inPackets, c.inBytes,
            c.outPackets, c.outBytes );
      std::puts( "0 0 0 0 0" );
      std::fflush( stdout );
   }
   return 0;
}
