/*
 * Serves text commands over a local stream socket, driven by the activity manager's loop. The
 * constructor opens the socket, a timer's handler has the loop watch it, and each accepted client
 * gets a list entry and a watch of its own. Input gathers in that entry until a newline completes
 * a line, whose first word picks the callback that receives the rest.
 */
#include "ozy/AgentSocket.h"

#include "vek/FilesOfTheDead.h"
#include "vek/Trace.h"

#include <csignal>
#include <cstdio>
#include <filesystem>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace Ozy {

namespace {

namespace fs = std::filesystem;

Vek::Trace trace( "AgentSocket" );

constexpr std::size_t longestLine = 4096;
constexpr std::size_t mostConnections = 16;

int listenAt( Vek::String const & path ) {
   sockaddr_un address{ AF_UNIX, {} };
   // Equal length is refused too, which leaves room for the final zero that the zeroed address
   // already holds.
   if( path.size() >= sizeof address.sun_path )
      return -1;
   path.copy( address.sun_path, path.size() );
   int const fd = socket( AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0 );
   if( fd < 0 )
      return -1;
   // Looks at the path itself, not through a link, and removes nothing but a socket: any other
   // file stays and makes bind() fail.
   if( std::error_code none; fs::is_socket( fs::symlink_status( path, none ) ) )
      unlink( path.c_str() );       // left by a process of the same number that crashed
   fchmod( fd, S_IRUSR | S_IWUSR ); // the file is born with it
   if( !bind( fd, reinterpret_cast<sockaddr const *>( &address ), sizeof address ) && !listen( fd, 4 ) )
      return fd;
   close( fd );
   return -1;
}

} // namespace

AgentSocketHandlerSm::AgentSocketHandlerSm( Vek::String const & name )
   : Entity( name ),
     listening_( Vek::activityManager().clock(), this, &AgentSocketHandlerSm::handleListen ) {
   static U32 sockets = 0; // an agent may start again in the same process
   std::error_code missing;
   Vek::String const prefix = fs::temp_directory_path( missing ) / ( name + '-' );
   path_ = prefix + Vek::format( "%d.%d", getpid(), sockets++ );
   if( !missing ) {
      Vek::removeFilesOfTheDead( prefix + "%d.*", fs::file_type::socket );
      socket_ = listenAt( path_ );
   }
   if( socket_ < 0 ) {
      VEK_TRACE( trace, 0, "no debug socket at ", path_ );
      path_.clear();
      return;
   }
   std::signal( SIGPIPE, SIG_IGN ); // a client may leave before its answer
}

AgentSocketHandlerSm::~AgentSocketHandlerSm() {
   while( !connections_.empty() )
      close( connections_.begin() );
   if( socket_ < 0 )
      return;
   Vek::activityManager().readable( socket_ );
   ::close( socket_ );
   unlink( path_.c_str() );
}

void AgentSocketHandlerSm::handleListen() {
   if( socket_ >= 0 )
      Vek::activityManager().readable( socket_, [ this ] { handleConnection(); } );
}

void AgentSocketHandlerSm::handleConnection() {
   int const fd = accept4( socket_, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC );
   if( fd < 0 && ( errno == EMFILE || errno == ENFILE || errno == ENOBUFS || errno == ENOMEM ) ) {
      Vek::activityManager().readable( socket_ ); // who waits there would keep the loop busy
      // The timer calls handleListen() again, which restores the watch. Other failures of
      // accept4() leave the watch in place.
      listening_.timeMinIs( Vek::System::currentTime() + 1 );
   }
   if( fd < 0 )
      return;
   if( connections_.size() == mostConnections )
      close( connections_.begin() );
   // List iterators survive changes to other entries, so the watch can keep this one until close()
   // erases it.
   auto const its = connections_.insert( connections_.end(), { fd, "" } );
   Vek::activityManager().readable( fd, [ this, its ] { handleInput( its ); } );
}

void AgentSocketHandlerSm::handleInput( Connections::iterator its ) {
   Vek::Ptr const kept( this ); // a command may end the agent
   char chunk[ 1024 ];
   ssize_t const bytes = read( its->fd, chunk, sizeof chunk );
   if( bytes < 0 && errno == EAGAIN )
      return;
   Vek::String & text = its->text;
   if( bytes > 0 )
      text.append( chunk, static_cast<std::size_t>( bytes ) );
   else if( !text.empty() )
      text += '\n'; // the last line may come without
   // One read may complete several lines: "a\nb\nc" runs "a" and "b" and keeps "c" for the next
   // read.
   for( std::size_t end; ( end = text.find( '\n' ) ) != text.npos; ) {
      Vek::String const line = text.substr( 0, end );
      text.erase( 0, end + 1 );
      handleLine( its->fd, line );
   }
   // Checked after complete lines are gone, so the limit applies to the unfinished rest: 4096
   // bytes may wait, 4097 end the connection.
   if( bytes <= 0 || text.size() > longestLine )
      close( its );
}

void AgentSocketHandlerSm::handleLine( int fd, Vek::String const & line ) {
   // For "debug show 3" this is 5: type "debug", text "show 3". Without a blank it is the line's
   // length, and the text is empty.
   std::size_t const blank = std::min( line.find( ' ' ), line.size() );
   Vek::String const type = line.substr( 0, blank );
   if( auto const callback = agentSocketCallback( type ) )
      callback->handleCommand( static_cast<U32>( fd ), line.substr( std::min( blank + 1, line.size() ) ) );
   else
      dprintf( fd, "unknown command type: %s\n", type.c_str() );
}

void AgentSocketHandlerSm::close( Connections::iterator its ) {
   // The watch goes first, since the system may give the closed number to the next client.
   Vek::activityManager().readable( its->fd );
   ::close( its->fd );
   connections_.erase( its );
}

} // namespace Ozy
