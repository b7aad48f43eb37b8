#pragma once
// The keys of collections that were told since somebody asked last. It is for maps that others change piece by piece and
// that may be read only once they are valid again: then only what has changed needs a look.

#include "vek/Entity.h"

#include <optional>
#include <unordered_set>

namespace Vek {

template<class Key>
class ChangedKeys {
 public:
   using Keys = std::unordered_set<Key>;

   // Of one collection, or of several that have their keys in common.
   template<class T, class... Its>
   ChangedKeys( Ptr<T const> const & entity, Its... attributes )
      : watch_( entity, this,
         { { Attr<Key>( attributes ), &ChangedKeys::handleNotice }...,
            { Attr<Key>( attributes ), &ChangedKeys::handleKey }... } ) {
      static_assert( ( Its::template isOf<T> && ... ) );
   }

   // None: any may have changed. Nobody has asked yet, or a collection was emptied.
   std::optional<Keys> take() {
      bool const all = std::exchange( keyless_, 0 );
      Keys keys = std::exchange( keys_, {} );
      return all ? std::nullopt : std::optional( std::move( keys ) );
   }

 private:
   void handleNotice() { ++keyless_; }

   void handleKey( Key const & key ) {
      --keyless_;
      keys_.insert( key );
   }

   Keys keys_;
   U32 keyless_ = 1; // notices
   Watch<Entity const> const watch_;
};

} // namespace Vek
