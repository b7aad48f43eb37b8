#pragma once
// A process of its own that reads the VLANs' counts whenever it is asked to. It knows the folder of the shared tables
// and nothing else of the agent, which may start, end and die meanwhile.

#include "host/VlanReader.h"

#include <cstdio>
#include <sys/types.h>

class Reader {
 public:
   explicit Reader( std::string const & root );
   ~Reader();

   Reader( Reader const & ) = delete;

   std::map<unsigned, VlanReader::Counts> read(); // by VLAN; nothing when the process is gone

   static int serve( std::string const & root ); // what that process does

 private:
   pid_t process_ = 0;
   std::FILE * answers_ = nullptr; // requests go the other way
};
