#pragma once
// Which counter features are asked for, and what the agents of those counters tell about themselves.

#include "flexcounters/FeatureId.h"
#include "vek/Dir.h"
#include "vek/Value.h"

#include <map>

namespace FlexCounters {

struct FeatureStatus : Vek::Entity { // named by the feature's text
   using Vek::Entity::Entity;
   VEK_ATTR( FeatureId, featureId );
   VEK_ATTR( bool, defaultState );
   VEK_ATTR( bool, state );
};

} // namespace FlexCounters

namespace Uxo::FlexCounter {

using FlexCounters::FeatureAttributeState;
using FlexCounters::FeatureId;

VEK_ENUM( ConfigState, disabled_ = 0, enabled_ = 1, default_ = 2 );

struct FeatureConfigDir : Vek::Entity { // one agent's requests
   VEK_COLL( FeatureId, ConfigState, feature );
   VEK_COLL( FeatureId, FeatureAttributeState, featureAttribute );
};

// Merges the requests of all agents into one. Enabled beats default, default beats disabled; of the attributes the
// largest wins. What nobody asks for is not in the result.
class FeatureConfigAggregatorSm : public Vek::Entity {
 public:
   explicit FeatureConfigAggregatorSm( Vek::Ptr<Vek::Dir const> const & requestDir );

   Vek::Ptr<FeatureConfigDir const> featureConfigDir() const { return merged_; }

 private:
   struct Requests {
      Requests( Vek::Ptr<FeatureConfigDir const> const & requests, FeatureConfigAggregatorSm * owner );

      Vek::Watch<FeatureConfigDir const> dir;
   };

   void handleRequests( Vek::String const & name );
   void merge();

   Vek::Ptr<FeatureConfigDir> const merged_ = Vek::make<FeatureConfigDir>();
   std::map<Vek::String, Requests> requests_;
   Vek::Watch<Vek::Dir const> requestDir_;
};

struct CounterTableDir : Vek::Entity {
   using Vek::Entity::Entity;
};

struct MplsLfibCounterTableReset : Vek::Entity { // the status answers with the configuration's version
   VEK_ATTR( U32, version );
};

} // namespace Uxo::FlexCounter

namespace Uxo::FlexCounterAgent {

struct StatusDir : Vek::Entity {};

} // namespace Uxo::FlexCounterAgent
