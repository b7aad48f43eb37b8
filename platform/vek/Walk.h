#pragma once
// How collections are walked. A walk survives every change of what it walks, the last other reference to its owner
// included: it goes on with the next greater key. Without order it meets the keys that were there at its start,
// except those removed meanwhile. It hands out copies, so the current element may go, too.

#include "vek/Ptr.h"

#include <cstddef>
#include <iterator>
#include <optional>
#include <type_traits>
#include <vector>

namespace Vek {

class Entity;

template<class Map>
class Walk {
   using Key = typename Map::key_type;
   static constexpr bool ordered = requires( Map m, Key k ) { m.upper_bound( k ); };
   static constexpr bool pairs = requires { typename Map::mapped_type; };

 public:
   using Element = typename Map::value_type;

   class Iterator {
    public:
      using difference_type = std::ptrdiff_t;
      using value_type = Element;

      Iterator() = default;

      explicit Iterator( Map const & map ) : map_( &map ) {
         if constexpr( ordered )
            take( map.begin() );
         else {
            for( auto const & [ key, value ] : map )
               keys_.push_back( key );
            ++*this;
         }
      }

      Element const & operator*() const { return *element_; }

      Element const * operator->() const { return &*element_; }

      Iterator & operator++() {
         if constexpr( ordered )
            take( map_->upper_bound( key() ) );
         else {
            auto next = map_->end();
            while( next == map_->end() && nextKey_ < keys_.size() )
               next = map_->find( keys_[ nextKey_++ ] );
            take( next );
         }
         return *this;
      }

      void operator++( int ) { ++*this; }

      bool operator==( std::default_sentinel_t ) const { return !element_; }

    private:
      Key const & key() const {
         if constexpr( pairs )
            return element_->first;
         else
            return *element_;
      }

      void take( typename Map::const_iterator next ) {
         if( next == map_->end() )
            element_.reset();
         else
            element_.emplace( *next );
      }

      struct NoKeys {};

      Map const * map_ = nullptr;
      std::optional<Element> element_;
      [[no_unique_address]] std::conditional_t<ordered, NoKeys, std::vector<Key>> keys_;
      std::size_t nextKey_ = 0;
   };

   explicit Walk( Map const & map, Ptr<Entity const> const & owner = nullptr ) : owner_( owner ), map_( &map ) {}

   Iterator begin() const { return Iterator( *map_ ); }

   std::default_sentinel_t end() const { return {}; }

   U32 size() const { return static_cast<U32>( map_->size() ); }

   bool empty() const { return map_->empty(); }

 private:
   Ptr<Entity const> const owner_;
   Map const * map_;
};

} // namespace Vek
