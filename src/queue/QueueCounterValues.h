#pragma once
// The counters of queues as plain values: the keys that ask for them, and what they hold.
//
// Most have four totals and slots, one count each. The bits of a slot's index say what it counts, the lowest first:
// packets or bytes, let in or dropped, and so on up to the traffic class. So four slots in a row are one queue's
// packets and bytes let in, then those dropped.
//
//  - An index out of its bounds raises RangeException, so nobody reaches beyond the slots.
//  - Counts wrap.
//  - A counter is true when it differs from a new one.

#include "kora/CrpsCounters.h"
#include "kora/Ids.h"
#include "nelto/IntfId.h"
#include "ozy/MaybeU63.h"

#include <array>
#include <set>

namespace KoraCounters {

using Hardware::Kora::CrpsCounters;
using Hardware::Kora::Counters::TrafficClass;

struct IngressCounterKey {
   Hardware::Kora::FapId fapId;
   Hardware::Kora::LocalCoreId coreId;
   Nelto::IntfId intfId;
   Hardware::Kora::VoqOffset voqOffset;

   VEK_VALUE( IngressCounterKey, fapId, coreId, intfId, voqOffset );
};

struct EgressCounterKey {
   Nelto::IntfId intfId;
   TrafficClass tc; // a new key asks for all

   VEK_VALUE( EgressCounterKey, intfId, tc );
};

// ---- Indexes ----

#define INDEX( T, last )                                                                                             \
   using BoundedId::BoundedId;                                                                                       \
   static constexpr Bounds bounds { 0, last, #T "::value < " #T "::min or > " #T "::max not allowed" }

// A field of an index: `width` bits from bit `shift` on. Setting it leaves the others.
#define BITS( shift, width, Field, name )                                                                            \
   constexpr Field name() const { return static_cast<Field>( value() >> shift & ( ( 1u << width ) - 1 ) ); }         \
   constexpr void name##Is( Field field ) {                                                                          \
      constexpr U32 mask = ( ( 1u << width ) - 1 ) << shift;                                                         \
      *this = ( value() & ~mask ) | ( static_cast<U32>( field ) << shift & mask );                                   \
   }                                                                                                                 \
   static_assert( true )

struct IngressCounterIndex : Vek::BoundedId<IngressCounterIndex, U32> {
   INDEX( IngressCounterIndex, 319 );
   BITS( 0, 1, U32, counterType );
   BITS( 1, 1, CrpsCounters::AdmissionResult, admissionResult );
   BITS( 2, 7, TrafficClass, tc );
};

struct EgressCounterIndex : Vek::BoundedId<EgressCounterIndex, U32> {
   INDEX( EgressCounterIndex, 255 );
   BITS( 0, 1, U32, counterType );
   BITS( 1, 1, CrpsCounters::AdmissionResult, admissionResult );
   BITS( 2, 1, CrpsCounters::DestinationClass, destinationClass );
   BITS( 3, 2, U32, dropPrecedence );
   BITS( 5, 3, TrafficClass, tc );
};

struct EgressTmCounterIndex : Vek::BoundedId<EgressTmCounterIndex, U32> {
   INDEX( EgressTmCounterIndex, 63 );
   BITS( 0, 1, U32, counterType );
   BITS( 1, 1, CrpsCounters::AdmissionResult, admissionResult );
   BITS( 2, 1, CrpsCounters::DestinationClass, destinationClass );
   BITS( 3, 3, TrafficClass, tc );
};

struct EgressLagCounterIndex : Vek::BoundedId<EgressLagCounterIndex, U32> {
   INDEX( EgressLagCounterIndex, 127 );
   BITS( 0, 1, U32, counterType );
   BITS( 1, 1, CrpsCounters::AdmissionResult, admissionResult );
   BITS( 2, 1, CrpsCounters::DestinationClass, destinationClass );
   BITS( 3, 3, TrafficClass, tc );
   BITS( 6, 1, bool, ambiguousTc ); // tc stands for itself and tc + 4
};

struct EgressCounterTcIndex : Vek::BoundedId<EgressCounterTcIndex, U32> {
   INDEX( EgressCounterTcIndex, 7 );
};

struct EgressCounterDpIndex : Vek::BoundedId<EgressCounterDpIndex, U32> {
   INDEX( EgressCounterDpIndex, 3 );
};

struct EgressCounterDtIndex : Vek::BoundedId<EgressCounterDtIndex, U32> {
   INDEX( EgressCounterDtIndex, 1 );
};

#undef BITS
#undef INDEX

// One element for each value of an index.
template<class Element, class Index>
struct Slots : std::array<Element, Index::bounds.max + 1> {
   constexpr Element & operator[]( Index index ) { return this->data()[ index ]; }

   constexpr Element const & operator[]( Index index ) const { return this->data()[ index ]; }
};

// ---- Counters ----

struct IngressCounter {
   U64 pktEnq = 0;
   U64 byteEnq = 0;
   U64 pktDrop = 0;
   U64 byteDrop = 0;

   VEK_VALUE( IngressCounter, pktEnq, byteEnq, pktDrop, byteDrop );
};

struct EgressAclCounter {
   Ozy::MaybeU63 mlagCounter;

   VEK_VALUE( EgressAclCounter, mlagCounter );
};

struct EgressMtuCounter {
   Ozy::MaybeU63 enqueueCounter;
   Ozy::MaybeU63 dropCounter;
   Ozy::MaybeU63 totalCounter;

   VEK_VALUE( EgressMtuCounter, enqueueCounter, dropCounter, totalCounter );
};

// As VEK_VALUE, for counters with slots: they print but don't read back.
#define PRINTED( T, ... )                                                                                            \
   VEK_VALUE( T, __VA_ARGS__ );                                                                                      \
   static T parse( Vek::String const & ) {                                                                           \
      throw Vek::ParseError( "No String constructor for " #T " - has collection" );                                  \
   }                                                                                                                 \
   static_assert( true )

// What the counters with slots have in common.
template<class Counter>
struct QueueTotals {
   U64 pktEnqTc = 0;
   U64 byteEnqTc = 0;
   U64 pktDropTc = 0;
   U64 byteDropTc = 0;

   explicit operator bool() const { return static_cast<Counter const &>( *this ) != Counter(); }

   friend Counter operator+( Counter sum, Counter const & other ) {
      sum.pktEnqTc += other.pktEnqTc;
      sum.byteEnqTc += other.byteEnqTc;
      sum.pktDropTc += other.pktDropTc;
      sum.byteDropTc += other.byteDropTc;
      std::transform(
         sum.qCounter.begin(), sum.qCounter.end(), other.qCounter.begin(), sum.qCounter.begin(), std::plus<U64>() );
      return sum;
   }

   auto operator<=>( QueueTotals const & ) const = default;
};

struct IngressTcCounter : QueueTotals<IngressTcCounter> {
   Slots<U64, IngressCounterIndex> tcCounter{};

   PRINTED( IngressTcCounter, pktEnqTc, byteEnqTc, pktDropTc, byteDropTc, tcCounter );
};

struct EgressCounter : QueueTotals<EgressCounter> {
   Slots<U64, EgressCounterIndex> qCounter{};

   PRINTED( EgressCounter, pktEnqTc, byteEnqTc, pktDropTc, byteDropTc, qCounter );
};

struct EgressLagCounter : QueueTotals<EgressLagCounter> {
   Slots<U64, EgressLagCounterIndex> qCounter{};

   PRINTED( EgressLagCounter, pktEnqTc, byteEnqTc, pktDropTc, byteDropTc, qCounter );
};

struct TcLsbs : std::set<U8> { // a traffic class's two low bits; texts leave them out
   friend std::ostream & operator<<( std::ostream & out, TcLsbs const & ) { return out << "None"; }
};

struct EgressTmCounter : QueueTotals<EgressTmCounter> {
   TcLsbs tcLsbOfAmbiguousTcs{}; // of classes that share their counts with another; a sum has those of its left side
   Slots<U64, EgressTmCounterIndex> qCounter{};

   PRINTED( EgressTmCounter, pktEnqTc, byteEnqTc, pktDropTc, byteDropTc, tcLsbOfAmbiguousTcs, qCounter );
};

// An interface's counters by traffic class, drop precedence and destination class.
struct EgressDtCounter {
   U64 pktEnq = 0;
   U64 byteEnq = 0;
   U64 pktDrop = 0;
   U64 byteDrop = 0;

   VEK_VALUE( EgressDtCounter, pktEnq, byteEnq, pktDrop, byteDrop );
};

struct EgressDpCounter {
   Slots<EgressDtCounter, EgressCounterDtIndex> dtCounters{};

   PRINTED( EgressDpCounter, dtCounters );
};

struct EgressTcCounter {
   Slots<EgressDpCounter, EgressCounterDpIndex> dpCounters{};

   explicit operator bool() const { return *this != EgressTcCounter(); }

   PRINTED( EgressTcCounter, dpCounters );
};

struct EgressPerIntfCounter {
   Slots<EgressTcCounter, EgressCounterTcIndex> tcCounters{};

   explicit operator bool() const { return *this != EgressPerIntfCounter(); }

   PRINTED( EgressPerIntfCounter, tcCounters );
};

#undef PRINTED

} // namespace KoraCounters
