/*
 * Leads from a FAP and a counter's name to the counter's index: the FAP's revision picks the
 * directory, and the name is looked up there. The directory may be null and must be checked before
 * the second step.
 */
#include "koracounters/DebugDescriptors.h"

namespace KoraCounters {

using Uxo::Counters::CounterDescriptorDir;

Vek::Ptr<CounterDescriptorDir const> descDirForFapRevision( Vek::Ptr<FapDescriptorDir const> const & descriptorDir,
   Vek::Ptr<Hardware::Kora::Status const> const & koraStatus, Hardware::Kora::FapId fapId ) {
   auto const descriptor = descriptorDir->desc( koraStatus->fapRevision( fapId ) );
   return descriptor ? descriptor->descDir() : nullptr;
}

U32 shmemIndexForCounter( Vek::Ptr<CounterDescriptorDir const> const & descDir, Vek::String const & name ) {
   constexpr U32 unknown = 0xffffffff;
   // Without a dot substr() takes the whole name. Only the first dot divides: the rest must equal
   // a vendorFieldName().
   auto const dot = name.find( '.' );
   auto const descriptor = descDir->nameToDescriptor( name.substr( 0, dot ) );
   if( !descriptor )
      return unknown;
   if( dot == name.npos )
      return descriptor->index();
   for( auto const & [ index, field ] : descriptor->field() )
      if( field->vendorFieldName() == name.substr( dot + 1 ) )
         return index;
   return unknown;
}

} // namespace KoraCounters
