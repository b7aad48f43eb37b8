/*
 * Gives interface counters their names and numbers and builds the register descriptions of a chip
 * revision from them. One number serves as register, description and counter at once, and its
 * range alone decides which kind of description is made: egress queue, input discards or port. A
 * counter added to the map is therefore described without further code, provided that its number
 * lies in the right range.
 */
#include "kora/IntfRegisters.h"

#include "hardware/ChipRules.h"

namespace Hardware::Kora {

// Filled during static initialization, so initializers of globals in other source files can't rely
// on it. It is sorted by name, not by number.
std::map<Vek::String, U32> const regNameToEnumMap = [] {
   std::map<Vek::String, U32> map{
      { "CduIndiscardPort", cduIndiscardPort_ },
      { "NbiIndiscardPort", nbiIndiscardPort_ },
      { "NbiIndiscardPriorityPort", nbiIndiscardPriorityPort_ },
      { "NbiNumThrownBurstsRxHrf", nbiNumThrownBurstsRxHrf_ },
      { "NbiNumThrownBurstsRxPort", nbiNumThrownBurstsRxPort_ },
   };
   for( U32 queue = 0; queue < queuesPerPort; ++queue )
      map.emplace( "EgqDcm" + std::to_string( queue ), egqDcm_ + queue );
   for( U32 counter = firstPortMib_; counter <= lastPortMib_; ++counter )
      if( counter != 0x59 && counter != 0x6e && counter != 0x8e ) // three numbers are free
         map.emplace( "PortMib" + Vek::hex( counter ), counter );
   return map;
}();

U32 FapIntfCounterRegInfo::maxTotalDescWidthPerIntf( U32 queues, U32 inDiscards ) const {
   constexpr U32 wordsPerRead = 10;
   // With 80 port descriptions, 8 queues and 2 input discards this is 90 * 10 = 900 words.
   return ( portCounterDescs() + queues + inDiscards ) * wordsPerRead;
}

// Every counter has a register of its own, of 64 bits, and ports of all kinds have the same ones.
Vek::Ptr<FapIntfCounterRegInfo> fapIntfCounterRegInfoFactory( FapRevision const & revision ) {
   auto const info = Vek::make<FapIntfCounterRegInfo>();
   info->revisionIs( revision );
   for( auto const & [ name, counter ] : regNameToEnumMap ) {
      // Tests only the upper end, so the numbers from egqDcm_ on must be the lowest in the map; a
      // smaller one would be taken for a queue and get a wrong row.
      bool const perQueue = counter < egqDcm_ + queuesPerPort;
      auto const asicReg = std::make_shared<InterfaceRegister>( counter, 2, perQueue );
      if( perQueue ) {
         auto const queue = Vek::make<EgqDcmCounterRegInfo>( name );
         queue->descEnumIs( counter );
         queue->counterEnumIs( counter );
         queue->asicRegIs( asicReg );
         queue->rowIs( counter - egqDcm_ );
         queue->fieldEnumIs( { counter } );
         info->egqDcmCounterRegIs( queue );
      } else if( counter < firstPortMib_ ) {
         auto const reg = Vek::make<NifCounterRegInfo>();
         reg->asicRegIs( asicReg );
         reg->fieldEnumIs( { counter } );
         // A group can hold several registers by key; here each gets just one, whose key is not
         // set.
         auto const group = Vek::make<NifCounterGroupInfo>();
         group->descEnumIs( counter );
         group->counterEnumIs( counter );
         group->nifRegInfoIs( reg );
         info->nifInfoIs( group );
      } else {
         // The same object goes into the three port lists below, so a change made through one of
         // them would show in the others.
         auto const desc = Vek::make<IntfCounterDescInfo>( name );
         desc->descEnumIs( counter );
         desc->asicRegIs( asicReg );
         desc->counterFieldIs( { name, counter, counter } );
         info->portCounterDescIs( desc );
         info->gportCounterDescIs( desc );
         info->cdmibCounterDescIs( desc );
      }
   }
   return info;
}

} // namespace Hardware::Kora
