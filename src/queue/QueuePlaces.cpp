/*
 * Works out where the packet count of each queue lies, with the byte count right behind it. Both
 * directions walk the ports through forEachPort(), pass over interfaces that are not valid, and
 * map a key to the core's offset plus the entry address times countersPerEntry. On the way out,
 * the revision of the FAP, or the chassis for a local port, decides whether queue entries or
 * traffic manager entries are made. When the places have been worked out anew, heirOf() finds the
 * key under which an old queue's counts go on.
 */
#include "queue/QueuePlaces.h"

#include "queue/CounterQueueUtil.h"

#include <bit>

namespace KoraCounters {

using Hardware::Kora::EgressQueueCrpsIndex;
using Hardware::Kora::EgressTmCrpsIndex;
using Hardware::Kora::FapId;
using Hardware::Kora::FapRevMajor;
using Hardware::Kora::SystemPhyPortId;
using Hardware::Kora::VoqId;
using KoraTm::PortTmMap;
using Nelto::IntfId;

namespace {

Vek::Trace trace( "QueueCountersControlSm" );

// As bits 1, 2, 4 and 8 these stay apart from 0x0f, the bitmap of traffic manager entries, by
// which isEgressTmEntry() knows them.
constexpr U32 dropPrecedences = 4;
constexpr U32 destinationClasses = 2;

using EgressPlaces = QueuePlaces<EgressQueueKey>;

// The cores on which a port has queues, from the first to before the second. Local ports are on all.
std::pair<U32, U32> coresOf( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus, PortTmMap const & port ) {
   // A coreId that is no core of the chip stands for all of them: with two cores, coreId 1 gives 1
   // to before 2, and coreId 2 gives 0 to before 2.
   U32 const cores = koraStatus->maxNumCoresPerFap();
   return port.coreId < cores ? std::pair( U32{ port.coreId }, port.coreId + 1u ) : std::pair( 0u, cores );
}

// FAPs that count packets on their way out: each class, drop precedence and destination has a counter.
void addEgressLsbQueues(
   EgressPlaces & places, U32 perCore, FapRevMajor major, std::pair<U32, U32> cores, PortTmMap const & port ) {
   EgressQueueCrpsIndex index( major );
   index.fapPortIs( port.fapPortId );
   for( U32 core = cores.first; core != cores.second; ++core )
      for( U32 tc = 0; tc != trafficClasses; ++tc )
         for( U32 dp = 0; dp != dropPrecedences; ++dp )
            for( U32 destType = 0; destType != destinationClasses; ++destType ) {
               index.tcIs( tc );
               index.dpIs( dp );
               index.destinationClassIs( destType );
               EgressQueueKey const key{ port.fapId, core, port.intfId, static_cast<U8>( 1 << tc ),
                  static_cast<U8>( 1 << dp ), static_cast<CrpsCounters::DestinationClass>( destType ) };
               // With perCore 4096, core 1 and entry address 5, the packets are at 4096 + 10 =
               // 4106 and the bytes at 4107.
               places[ key ] = core * perCore + index.entryAddr() * countersPerEntry;
            }
}

// FAPs whose traffic manager counts: each class that it can tell from others and each destination has a counter.
void addEgressTmQueues( EgressPlaces & places, U32 perCore, FapRevMajor major, std::pair<U32, U32> cores,
   PortTmMap const & port, Vek::Ptr<TrafficClassMapping const> const & tcMapping ) {
   for( U32 core = cores.first; core != cores.second; ++core )
      for( U32 tc = 0; tc != trafficClasses; ++tc ) {
         auto const qPairOffset = queueOffsetFromTc( port.numQPairs, tc, tcMapping );
         // The key's bitmap depends on this, so a class that shares its counter gets another key
         // than one that has its own.
         bool const ambiguousTc = isAmbiguousTc( tc, port.numQPairs, tcMapping );
         VEK_TRACE( trace, 8, "createValidEgressTmQueueCounterEntriesPerIntf", " intfId: ", port.intfId,
            " numQpair: ", port.numQPairs, " qPairOffset: ", qPairOffset ? std::to_string( *qPairOffset ) : "none",
            " ambiguousTc: ", ambiguousTc );
         if( !qPairOffset )
            continue;
         EgressTmCrpsIndex index( major );
         index.qPairIs( port.baseQPair + *qPairOffset );
         // Queue pair and low bits together pick the counter. Classes 2 and 6 both give 2 here, so
         // it takes different queue pairs to tell them apart.
         index.tcLsbIs( tc & 3 );
         for( U32 destType = 0; destType != destinationClasses; ++destType ) {
            index.destinationClassIs( destType );
            EgressQueueKey const key{ port.fapId, core, port.intfId, tcBitmap( tc, ambiguousTc ), 0x0f,
               static_cast<CrpsCounters::DestinationClass>( destType ) };
            // The place has to come from storageAddress(), as it does in QueueRecords when a
            // record is written. An address in the family's own layout could point elsewhere.
            places[ key ] = core * perCore + storageAddress( index ) * countersPerEntry;
         }
      }
}

template<class Use>
void forEachPort( IntfSppidCache const & intfs, SomePorts const & ports, Use const & use ) {
   // No set means the ports of the whole cache, while an empty set means none. A port of the set
   // that has no traffic manager map is passed over.
   if( !ports )
      for( auto const & [ port, portTmMap ] : intfs.portTmMap() )
         use( intfs.intfId( port ), portTmMap );
   else
      for( SystemPhyPortId const port : *ports )
         if( intfs.portTmMapHas( port ) )
            use( intfs.intfId( port ), intfs.portTmMap( port ) );
}

} // namespace

U32 countersPerCore(
   Vek::Ptr<Hardware::Kora::Status const> const & status, Hardware::Kora::Counters::CrpsSource const & source ) {
   // The size comes in bytes, but indexes count single counters. The result is the step from one
   // core's block to the next.
   return CrpsCounters::maxCountersMemSizePerCore( status, source ) / sizeof( QueueCounter );
}

QueuePlaces<IngressVoqKey> ingressQueuePlaces( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping, Vek::Ptr<IntfSppidCache const> const & intfs,
   SomePorts const & ports ) {
   U32 const perCore = countersPerCore( koraStatus, ingressVoqSource );
   QueuePlaces<IngressVoqKey> places;
   auto const add = [ & ]( IntfId const & intfId, U32 tc, U32 voq ) {
      // A VOQ beyond the last could give a place outside its core's block, so it is left out, and
      // the others go on.
      if( voq >= CrpsCounters::IngressQueueCounters::numQueues() ) {
         VEK_TRACE( trace, 0, "createValidIngressVoqEntryPerIntfVoq", " intfId: ", intfId, " has no VOQ ", voq );
         return;
      }
      // Each core has its own block, so a queue gets one place per core. VOQ 100 on core 0 is at
      // 400, where the packets let in are, and its dropped ones are at 402.
      for( U32 core = 0; core != koraStatus->maxNumCoresPerFap(); ++core )
         places[ { core, intfId, static_cast<U8>( tc ) } ] = core * perCore + 2 * voq * countersPerEntry;
   };
   // These VOQs belong to no port, so they are left out when some ports are asked for. Multicast
   // names count from the first VOQ of the range, while the drop queues below are named by the VOQ
   // itself. Both ranges include their last value.
   for( U32 voq = VoqId::fabricMcastVoqMinVal(); !ports && voq <= VoqId::fabricMcastVoqMaxVal(); ++voq )
      add( Vek::format( "FabricMcast%u", voq - VoqId::fabricMcastVoqMinVal() ), 0, voq );
   for( U32 voq = VoqId::dropVoqMinVal(); !ports && voq <= VoqId::dropVoqMaxVal(); ++voq )
      add( Vek::format( "Queue%u", voq ), 0, voq );
   forEachPort( *intfs, ports, [ & ]( IntfId const & intfId, PortTmMap const & portTmMap ) {
      if( isIngressIntfValid( intfId, tmMapping, intfs ) )
         for( U32 voq = 0; voq != portTmMap.numVoqs; ++voq )
            add( intfId, voq, portTmMap.baseVoq + voq );
      else
         VEK_TRACE( trace, 8, "createValidIngressVoqCounterEntries", " Found invalid intfId: ", intfId,
            " so not creating a new entry" );
   } );
   return places;
}

QueuePlaces<EgressQueueKey> egressQueuePlaces( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping, Vek::Ptr<TrafficClassMapping const> const & tcMapping,
   Vek::Ptr<IntfSppidCache const> const & intfs, SomePorts const & ports ) {
   U32 const lsbPerCore = countersPerCore( koraStatus, egressQueueSource );
   U32 const tmPerCore = countersPerCore( koraStatus, egressTmSource );
   EgressPlaces places;
   forEachPort( *intfs, ports, [ & ]( IntfId const & intfId, PortTmMap const & portTmMap ) {
      if( !isEgressIntfValid( intfId, tmMapping, intfs ) ) {
         VEK_TRACE( trace, 8, "createValidEgressQueueCounterEntries", " Found invalid intfId: ", intfId,
            " so not creating a new entry" );
         return;
      }
      bool const local = portTmMap.fapId == FapId::myFap();
      // For a local port this goes to the trace alone, as the chassis answers for it below.
      FapRevMajor const major = tmMapping->fapTmMap( portTmMap.fapId ).fapRevision.majorRev;
      VEK_TRACE(
         trace, 3, "createValidEgressQueueCounterEntriesPerIntf", " intfId: ", intfId, " fapRevMajor: ", major );
      auto const cores = coresOf( koraStatus, portTmMap );
      // A range error costs this port the entries still to come. Those already added stay, and the
      // next port has its turn.
      try {
         // For a remote port the two tests exclude each other. A local one may pass both, and its
         // keys do not collide, because their drop precedence bitmaps differ.
         if( local ? chassisSupportsEgqQueueCounters( koraStatus ) : !useEgqTm( major ) )
            addEgressLsbQueues(
               places, lsbPerCore, local ? fapRevMajorForEgressCounters( koraStatus ) : major, cores, portTmMap );
         if( ( local ? chassisSupportsEgqTmQueueCounters( koraStatus ) : useEgqTm( major ) )
            && intfs->hasQPairs( portTmMap ) )
            addEgressTmQueues( places, tmPerCore, local ? fapRevMajorForEgressTmCounters( koraStatus ) : major, cores,
               portTmMap, tcMapping );
      } catch( Vek::RangeException const & problem ) { // whoever mapped the port was wrong
         VEK_TRACE( trace, 0, "createValidEgressQueueCounterEntries", " intfId: ", intfId, " ", problem.what() );
      }
   } );
   return places;
}

std::optional<IngressVoqKey> heirOf( IngressVoqKey const & key, QueuePlaces<IngressVoqKey> const & places ) {
   // The key names a single class, so no sharing can change it: the queue goes on as itself or
   // ends.
   return places.contains( key ) ? std::optional( key ) : std::nullopt;
}

// Traffic classes may begin to share a counter, or no longer do so. The counts are the lowest one's.
std::optional<EgressQueueKey> heirOf( EgressQueueKey key, QueuePlaces<EgressQueueKey> const & places ) {
   // The lowest bit set names the class: 0b01000100, for classes 2 and 6, gives 2. If those two
   // part, class 2 inherits the counts.
   U32 const tc = static_cast<U32>( std::countr_zero( key.tcBitmap ) );
   // The bitmap of a class on its own is tried before the shared one. FAP, core, interface, drop
   // precedence and destination have to be the same as before.
   for( bool const shared : { false, true } ) {
      key.tcBitmap = tcBitmap( tc, shared );
      if( places.contains( key ) )
         return key;
   }
   return std::nullopt;
}

} // namespace KoraCounters
