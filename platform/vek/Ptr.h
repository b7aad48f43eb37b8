#pragma once
// Counted references. The count lives in the object, so a plain pointer (`this` among them) can be made a
// reference at any time. The last release destroys the object at once, also from inside a reaction.

#include "vek/Types.h"

#include <cstddef>
#include <functional>
#include <ostream>
#include <type_traits>
#include <utility>

namespace Vek {

template<class T>
class Ptr {
 public:
   Ptr( T * object = nullptr ) : object_( object ) {
      if( object_ )
         object_->referenceAdded();
   }

   Ptr( Ptr const & other ) : Ptr( other.object_ ) {}

   Ptr( Ptr && other ) noexcept : object_( std::exchange( other.object_, nullptr ) ) {}

   template<class U, class = std::enable_if_t<std::is_convertible_v<U *, T *>>>
   Ptr( Ptr<U> const & other ) : Ptr( other.get() ) {}

   ~Ptr() {
      if( object_ )
         object_->referenceDropped();
   }

   Ptr & operator=( Ptr other ) noexcept { // the new reference is taken before the old one goes
      std::swap( object_, other.object_ );
      return *this;
   }

   T * get() const { return object_; }

   T & operator*() const { return *object_; }

   T * operator->() const { return object_; }

   explicit operator bool() const { return object_; }

   // Null when the object is of another type.
   template<class U>
   Ptr<U> cast() const {
      return dynamic_cast<U *>( object_ );
   }

   template<class U>
   bool operator==( Ptr<U> const & other ) const {
      return object_ == other.get();
   }

   bool operator==( std::nullptr_t ) const { return !object_; }

   friend std::ostream & operator<<( std::ostream & out, Ptr const & p ) {
      return out << static_cast<void const *>( p.object_ );
   }

 private:
   T * object_;
};

template<class T>
constexpr bool isPtr = false;
template<class T>
constexpr bool isPtr<Ptr<T>> = true;

// The only way to create an entity. The count is 1 while the constructor runs, so Ptr( this ) is harmless there.
template<class T, class... Args>
Ptr<T> make( Args &&... args ) {
   T * const object = new T( std::forward<Args>( args )... );
   Ptr<T> const made( object );
   object->referenceDropped(); // the one it was born with
   return made;
}

} // namespace Vek

template<class T>
struct std::hash<Vek::Ptr<T>> {
   std::size_t operator()( Vek::Ptr<T> const & p ) const { return std::hash<T *>()( p.get() ); }
};
