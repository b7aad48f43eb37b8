#pragma once
// The name of an interface. It is kept inline and zero-padded, so that it serves as it is in shared-memory
// keys. Any text is taken; what does not fit is cut. What kind of interface it is, the name alone tells.

#include "vek/Value.h"

#include <array>
#include <charconv>
#include <compare>
#include <concepts>
#include <cstring>
#include <ostream>
#include <string_view>

namespace Nelto {

class IntfId {
 public:
   IntfId() = default;

   template<std::convertible_to<std::string_view> Text>
   IntfId( Text const & text ) {
      std::string_view const view = text;
      view.copy( name_.data(), name_.size() - 1 );
   }

   static IntfId parse( Vek::String const & text ) { return text; }

   Vek::String stringValue() const { return Vek::String( view() ); }

   // Others' memory may hold a name without an end.
   std::string_view view() const { return { name_.data(), strnlen( name_.data(), name_.size() ) }; }

   [[gnu::always_inline]] bool operator==( IntfId const & other ) const { // for each record that counts
      return !( ( word( 0 ) ^ other.word( 0 ) ) | ( word( 1 ) ^ other.word( 1 ) ) | ( word( 2 ) ^ other.word( 2 ) )
         | ( word( 3 ) ^ other.word( 3 ) ) );
   }

   bool startsWith( std::string_view text ) const { return !std::memcmp( name_.data(), text.data(), text.size() ); }

   std::strong_ordering operator<=>( IntfId const & other ) const {
      return std::memcmp( name_.data(), other.name_.data(), name_.size() ) <=> 0;
   }

   U32 hash( U32 seed = 0 ) const {
      U64 state = seed;
      for( std::size_t i = 0; i != 4; ++i )
         state = Vek::mixed( state, word( i ) );
      return static_cast<U32>( state );
   }

   friend std::ostream & operator<<( std::ostream & out, IntfId const & intfId ) { return out << intfId.view(); }

 private:
   U64 word( std::size_t i ) const {
      U64 word;
      std::memcpy( &word, name_.data() + i * sizeof word, sizeof word );
      return word;
   }

   std::array<char, 32> name_{};
};

// The number in a name of the form prefix and number; `none` for other names.
inline U32 numberAfter( std::string_view prefix, IntfId const & intfId, U32 none = 0xffffffff ) {
   std::string_view const name = intfId.view();
   if( !name.starts_with( prefix ) )
      return none;
   U32 number;
   auto const [ end, error ] = std::from_chars( name.data() + prefix.size(), name.data() + name.size(), number );
   return error == std::errc() && end == name.data() + name.size() ? number : none;
}

struct EthIntfId { // sub-interfaces of Ethernet ports included

   static bool isEthIntfId( IntfId const & intfId ) { return intfId.startsWith( "Ethernet" ); }
};

struct PortChannelIntfId { // their sub-interfaces included

   static bool isPortChannelIntfId( IntfId const & intfId ) { return intfId.startsWith( "Port-Channel" ); }
};

struct SubIntfId {
   static bool isSubIntfId( IntfId const & intfId ) {
      std::string_view const name = intfId.view();
      auto const dot = name.rfind( '.' );
      return dot != name.npos && dot + 1 != name.size()
         && name.find_first_not_of( "0123456789", dot + 1 ) == name.npos;
   }
};

struct VlanIntfId {
   static bool isVlanIntfId( IntfId const & intfId ) { return vlanId( intfId ) != 0; }

   static U32 vlanId( IntfId const & intfId ) { return numberAfter( "Vlan", intfId, 0 ); }
};

struct TunnelIntfId {
   static bool isTunnelIntfId( IntfId const & intfId ) { return ~numberAfter( "Tunnel", intfId ); }
};

struct FabricMcastIntfId {
   static bool isFabricMcastIntfId( IntfId const & intfId ) { return ~numberAfter( "FabricMcast", intfId ); }
};

struct QueueIntfId { // drop queues

   static bool isQueueIntfId( IntfId const & intfId ) { return ~numberAfter( "Queue", intfId ); }
};

} // namespace Nelto

template<>
struct std::hash<Nelto::IntfId> {
   std::size_t operator()( Nelto::IntfId const & intfId ) const { return intfId.hash(); }
};
