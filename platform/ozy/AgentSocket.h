#pragma once
// The agent's debug socket: a local stream socket that only its own user may open, at <temporary
// folder>/<name>-<process>.<number>. Each line is a command, "<command type> <text>":
//
//    echo "debug show 3" | socat - UNIX-CONNECT:/tmp/KoraCounters-4711.0
//
// What users rely on:
//  - Commands run from the loop, one after the other. Answers go straight to the descriptor that comes with them.
//  - Nothing that a client sends, or leaves unread, can hold up the agent or end it. There are 16 clients at most: the
//    next one takes the place of the one that has been there the longest.
//  - An agent that gets no socket says so in a trace and works without.

#include "vek/Loop.h"

#include <list>

namespace Ozy {

class AgentSocketCallback : public Vek::Entity {
 public:
   AgentSocketCallback( Vek::String const & name, Vek::String const & commandType )
      : Entity( name ),
        commandType_( commandType ) {}

   Vek::String const & commandType() const { return commandType_; }

   virtual void handleCommand( U32 fd, Vek::String text ) = 0; // the text behind the command type

 private:
   Vek::String const commandType_;
};

class AgentSocketHandlerSm : public Vek::Entity {
 public:
   explicit AgentSocketHandlerSm( Vek::String const & name );
   ~AgentSocketHandlerSm() override;

   VEK_KEYED( Vek::String, Vek::Ptr<AgentSocketCallback>, commandType, agentSocketCallback );

   Vek::String const & path() const { return path_; } // empty: no socket

 private:
   struct Connection {
      int fd;
      Vek::String text; // what came of the next line
   };
   using Connections = std::list<Connection>; // oldest first

   void handleListen();
   void handleConnection();
   void handleInput( Connections::iterator its );
   void handleLine( int fd, Vek::String const & line );
   void close( Connections::iterator its );

   Vek::String path_;
   int socket_ = -1;
   Connections connections_;
   Vek::Timer listening_;
};

} // namespace Ozy
