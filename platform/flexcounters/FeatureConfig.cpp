/*
 * Keeps one merged result in step with the requests of several agents. A watch on the directory
 * calls handleRequests() for an agent's object, and a watch on each such object calls merge() for
 * its values. Both ways end in merge(), which works everything out again from requests_, so the
 * result doesn't depend on which notice came.
 */
#include "flexcounters/FeatureConfig.h"

#include <optional>
#include <set>

namespace Uxo::FlexCounter {

namespace {

// The numbers of the states can't be compared themselves: default_ is 2 and enabled_ is 1, yet
// enabled_ must win.
U32 weight( ConfigState state ) { return state == enabled_ ? 2 : state == default_ ? 1 : 0; }

} // namespace

FeatureConfigAggregatorSm::Requests::Requests(
   Vek::Ptr<FeatureConfigDir const> const & requests, FeatureConfigAggregatorSm * owner )
   : dir( requests, owner,
      { { FeatureConfigDir::featureAttr, &FeatureConfigAggregatorSm::merge },
         { FeatureConfigDir::featureAttributeAttr, &FeatureConfigAggregatorSm::merge } } ) {}

FeatureConfigAggregatorSm::FeatureConfigAggregatorSm( Vek::Ptr<Vek::Dir const> const & requestDir )
   : requestDir_( requestDir, this, { { Vek::Dir::entityAttr, &FeatureConfigAggregatorSm::handleRequests } } ) {
   if( requestDir )
      for( auto const & [ name, requests ] : requestDir->entity() )
         handleRequests( name );
}

void FeatureConfigAggregatorSm::handleRequests( Vek::String const & name ) {
   // The old watch has to go first, as try_emplace() leaves an existing entry alone. If the name
   // no longer leads to requests, it stays removed.
   requests_.erase( name );
   if( auto const requests = requestDir_->entity<FeatureConfigDir const>( name ) )
      requests_.try_emplace( name, requests, this );
   merge();
}

void FeatureConfigAggregatorSm::merge() {
   std::set<FeatureId> featureIds;
   auto const gather = [ & ]( FeatureConfigDir const & dir ) {
      for( auto const & [ featureId, state ] : dir.feature() )
         featureIds.insert( featureId );
      for( auto const & [ featureId, state ] : dir.featureAttribute() )
         featureIds.insert( featureId );
   };
   // What the result holds now is gathered too, or features that nobody asks for any more would
   // never be deleted.
   gather( *merged_ );
   for( auto const & [ name, requests ] : requests_ )
      gather( *requests.dir );

   // Each value is worked out just before it is set: reactions to the one before may have changed the requests.
   for( FeatureId const featureId : featureIds ) {
      // Empty is not 0: an attribute that some agent sets to 0 stays in the result.
      std::optional<FeatureAttributeState> attribute;
      for( auto const & [ name, requests ] : requests_ )
         if( requests.dir->featureAttributeHas( featureId ) )
            attribute = std::max( attribute.value_or( 0 ), requests.dir->featureAttribute( featureId ) );
      if( attribute )
         merged_->featureAttributeIs( featureId, *attribute );
      else
         merged_->featureAttributeDel( featureId );

      std::optional<ConfigState> state;
      for( auto const & [ name, requests ] : requests_ )
         if( requests.dir->featureHas( featureId ) )
            state = std::max( state.value_or( disabled_ ), requests.dir->feature( featureId ),
               []( ConfigState a, ConfigState b ) { return weight( a ) < weight( b ); } );
      if( state )
         merged_->featureIs( featureId, *state );
      else
         merged_->featureDel( featureId );
   }
}

} // namespace Uxo::FlexCounter
