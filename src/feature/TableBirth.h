#pragma once
// Whether a table of another agent has begun afresh, since its file was damaged or removed. What it held isn't there then,
// but hasn't gone: it is told once more, one by one.

#include "plinx/Storage.h"
#include "vek/Loop.h"

namespace KoraCounters {

class TableBirth {
 public:
   template<class K>
   TableBirth( Vek::String const & path, Vek::Attr<K> const & attr )
      : file_( Plinx::tablePath( Mem::root(), path + '/' + attr.name ) ) {
      isNew();
   }

   bool isNew() { // since the last call
      if( !file_.isCurrent() || file_.isLeft() )
         file_.openAgain();
      if( !file_.mapping() || file_.header()->format != Plinx::TableHeader::expected )
         return false;
      U64 const birth = static_cast<Plinx::TableHeader const *>( file_.header() )->birth;
      U64 const former = std::exchange( birth_, birth );
      return former && former != birth;
   }

   bool isTelling() { // of what it held
      if( isNew() )
         told_ = Vek::System::currentTime() + longestTelling;
      return Vek::System::currentTime() < told_;
   }

   static constexpr Vek::Seconds longestTelling = 60; // of any agent that begins anew

 private:
   Plinx::FollowedFile file_;
   U64 birth_ = 0; // none yet
   Vek::Seconds told_ = 0;
};

} // namespace KoraCounters
