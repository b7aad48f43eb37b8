#pragma once
// A process of its own that reads the shared tables whenever it is asked to, while the agent starts, ends and dies.

#include "host/Readers.h"

#include <cstdio>
#include <sys/types.h>

class Reader {
 public:
   Reader();
   ~Reader();

   Reader( Reader const & ) = delete;

   Shown read( std::string const & kind ); // nothing when the process is gone

   static int serve(); // what that process does

 private:
   pid_t process_ = 0;
   std::FILE * answers_ = nullptr; // requests go the other way
};
