#pragma once
// A count that may be missing. It wraps at 63 bits: the top bit says "absent", also in the plain numbers that it is
// made from. A sum with anything absent is absent.

#include "vek/Value.h"

namespace Ozy {

class MaybeU63 {
 public:
   constexpr MaybeU63() = default; // 0, present

   constexpr MaybeU63( U64 value ) : bits_( value < absentBit ? value : absentBit ) {}

   constexpr bool present() const { return bits_ != absentBit; }

   constexpr U64 value() const { return present() ? bits_ : 0; }

   friend constexpr MaybeU63 operator+( MaybeU63 a, MaybeU63 b ) {
      return a.present() && b.present() ? ( a.bits_ + b.bits_ ) % absentBit : absentBit;
   }

   constexpr MaybeU63 & operator+=( MaybeU63 other ) { return *this = *this + other; }

   constexpr bool operator==( MaybeU63 const & ) const = default;

   static MaybeU63 parse( Vek::String const & text ) {
      return text == "None" ? absentBit : Vek::fromText<U64>( text );
   }

   friend std::ostream & operator<<( std::ostream & out, MaybeU63 count ) {
      return count.present() ? out << count.bits_ : out << "None";
   }

 private:
   static constexpr U64 absentBit = 1ull << 63;

   U64 bits_ = 0;
};

} // namespace Ozy
