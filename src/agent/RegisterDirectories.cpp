// Which registers the pollers will read on the chips that may be present, and the command-ring memory that this takes.

#include "agent/CounterAgent.h"
#include "base/AgentTrace.h"

namespace KoraCounters {

using Hardware::Kora::FapRevision;

// Ports of other revisions, Arad A0 and Jericho2c Plus, aren't read: their interfaces show no packets.
void Agent::populateIntfCounterRegs() {
   intfCounterRegDirIs();
   for( FapRevision const & revision : { FapRevision::fapRevAradB0(), FapRevision::fapRevAradB1(),
           FapRevision::fapRevAradPlusA0(), FapRevision::fapRevJerichoA0(), FapRevision::fapRevJerichoA1(),
           FapRevision::fapRevJerichoB0(), FapRevision::fapRevJerichoPlusA0(), FapRevision::fapRevJerichoPlusA1(),
           FapRevision::fapRevJerichoPlus81A0(), FapRevision::fapRevJerichoPlus81A1(),
           FapRevision::fapRevJerichoPlus82A0(), FapRevision::fapRevJerichoPlus82A1(),
           FapRevision::fapRevJerichoPlus84A0(), FapRevision::fapRevJerichoPlus84A1(),
           FapRevision::fapRevQumranAxA0(), FapRevision::fapRevQumranAxB0(), FapRevision::fapRevJericho2B0(),
           FapRevision::fapRevJericho2B1(), FapRevision::fapRevJericho2cA0(), FapRevision::fapRevJericho2cA1(),
           FapRevision::fapRevQumran2aA0(), FapRevision::fapRevQumran2aB0(), FapRevision::fapRevQumran2aB1() } )
      if( koraStatus()->supportedFapRevMajorHas( revision.majorRev ) )
         intfCounterRegDir()->fapRegInfoIs( Hardware::Kora::fapIntfCounterRegInfoFactory( revision ) );
}

void Agent::populateDescriptors() {
   counterPopulateHelperIs(
      debugDescriptor(), Hardware::Kora::supportedFapRevMajors( koraStatus(), Hardware::Kora::fapTypeUnknown_ ) );
}

void Agent::computeDmaSize() {
   VEK_TRACE( agentTrace, 8, "Agent::computeDmaSize" );
   // Words that the reads of all debug registers of a chip take; the greediest revision decides.
   U32 descWords = 0;
   for( auto const & [ revision, descriptors ] : debugDescriptor()->desc() ) {
      VEK_TRACE( agentTrace, 8, "Fap revision has ", descriptors->descDir()->descriptorCount(), " descriptors" );
      U32 words = 0;
      for( auto const & [ index, descriptor ] : descriptors->descDir()->descriptor() )
         if( !descriptor->isExternal() )
            words += ( descriptor->widthInWords() + 9u ) & ~1u; // an even number of data words, and 8 around them
      descWords = std::max( descWords, words );
   }

   U32 intfWords = 0;
   for( auto const & [ revision, info ] : intfCounterRegDir()->fapRegInfo() ) {
      U32 const widthPerIntf = info->maxTotalDescWidthPerIntf( 8, 2 );
      U32 const intfsPerCore = Hardware::Kora::maxNifPortsPerCore( revision.majorRev );
      U32 const numCores = Hardware::Kora::numCoresForFapRevMajor( revision.majorRev );
      U32 const width = widthPerIntf * intfsPerCore * numCores;
      intfWords = std::max( intfWords, width );
      VEK_TRACE( agentTrace, 8, " fapRevision: ", revision, ", widthPerIntf: ", widthPerIntf,
         ", intfsPerCore: ", intfsPerCore, ", numCores: ", numCores, ", width: ", width,
         ", maxIntfCountersDmaWidth: ", intfWords );
   }

   U32 const size = std::max( 4096u, 4 * ( descWords + intfWords ) );
   VEK_TRACE( agentTrace, 0, "DMA size for intf/debug counters: ", size, " bytes/fap" );
   dmaSizePerCopIs( size );
}

} // namespace KoraCounters
