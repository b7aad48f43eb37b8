#pragma once
// A second process for a test. Its body returns whether all was well.

#include <gtest/gtest.h>

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

class ChildProcess {
 public:
   template<class Body>
   explicit ChildProcess( Body body ) : pid_( fork() ) {
      if( pid_ == 0 )
         _exit( body() ? 0 : 1 );
   }

   ~ChildProcess() {
      if( pid_ > 0 )
         killed();
   }

   ChildProcess( ChildProcess const & ) = delete;

   bool succeeded() {
      int const status = wait();
      return WIFEXITED( status ) && WEXITSTATUS( status ) == 0;
   }

   void killed() { // and gone
      kill( pid_, SIGKILL );
      wait();
   }

   int wait() {
      int status = 0;
      waitpid( std::exchange( pid_, 0 ), &status, 0 );
      return status;
   }

 private:
   pid_t pid_;
};
