/*
 * Converts counter sources to text and back, and answers for an allocation record which feature
 * leads it and whether another record has the same contents.
 */
#include "kora/Allocation.h"

#include "flexcounters/FlexCounters.h"

namespace Hardware::Kora {
namespace Counters {

std::ostream & operator<<( std::ostream & out, CrpsSource const & source ) {
   return out << stringValue( static_cast<CrpsSourceType>( source.sourceType ) ) << source.instance;
}

// Cuts at the first digit: "ingressFlex7" is cut at position 11 into "ingressFlex" and 7, so a
// type's name can't contain digits. Without a digit the whole text is the type, and the check for
// npos keeps substr from throwing.
CrpsSource CrpsSource::parse( Vek::String const & text ) {
   auto const instance = text.find_first_of( "0123456789" );
   return { Vek::fromText<CrpsSourceType>( text.substr( 0, instance ) ),
      Vek::fromText<U16>( instance == text.npos ? "" : text.substr( instance ) ) };
}

} // namespace Counters

// EgressAclDrop_ is returned only when it is the sole feature, and Invalid_ when there is none.
FlexCounters::FeatureId CrpsSourceAllocationInfo::primaryFeatureId() const {
   for( FlexCounters::FeatureId const feature : featureId() )
      if( feature != FlexCounters::EgressAclDrop_ )
         return feature;
   return featureId().empty() ? FlexCounters::Invalid_ : FlexCounters::EgressAclDrop_;
}

bool CrpsSourceAllocationInfo::isEqual( Vek::Ptr<CrpsSourceAllocationInfo const> const & other ) const {
   if( other.get() == this )
      return true;
   if( !other || srcAndFapType_ != other->srcAndFapType_ || numEntries_ != other->numEntries_
      || featureId_ != other->featureId_ || featureAttr_.all() != other->featureAttr_.all()
      || inputFeatureAttr_.all() != other->inputFeatureAttr_.all() )
      return false;
   auto const & chunks = chunkInfo_.all();
   auto const & others = other->chunkInfo_.all();
   // The blocks are held by pointer, so their contents are compared. With both ends given,
   // differing numbers of blocks yield false.
   return std::equal( chunks.begin(), chunks.end(), others.begin(), others.end(),
      []( auto const & a, auto const & b ) { return a.first == b.first && a.second->isEqual( *b.second ); } );
}

} // namespace Hardware::Kora
