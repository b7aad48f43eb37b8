#pragma once
// Whether a table of another agent has begun afresh, since its file was damaged or removed. What it held isn't there then,
// but hasn't gone: it is told once more, one by one.

#include "vek/Loop.h"

namespace KoraCounters {

class TableBirth { // all births are of what was read last
 public:
   explicit TableBirth( U64 birth ) : birth_( birth ) {}

   bool isNew( U64 birth ) { // since the last call
      U64 const former = birth ? std::exchange( birth_, birth ) : 0;
      return former && former != birth;
   }

   bool isTelling( U64 birth ) { // of what it held
      if( isNew( birth ) )
         told_ = Vek::System::currentTime() + longestTelling;
      return Vek::System::currentTime() < told_;
   }

   static constexpr Vek::Seconds longestTelling = 60; // of any agent that begins anew

 private:
   U64 birth_;
   Vek::Seconds told_ = 0;
};

} // namespace KoraCounters
