#pragma once
// Mounts the table of a feature's counters. Its path follows from feature, FAP and kind alone, so that every process
// finds it and whoever unmounts it needs to know no more.

#include "flexcounters/FeatureId.h"
#include "plinx/Mount.h"

namespace Uxo::FlexCounter {

constexpr U32 allFaps = 0xffffffff;

template<class Table>
class CounterTableMounter {
 public:
   CounterTableMounter( Vek::Ptr<Keldo::EntityManager const> const & entities, FlexCounters::FeatureId featureId,
      U32 fapId, bool snapshot, VekPlinx::CollectionInfo const & collection = { "", 0 } )
      : mount_( entities ),
        tableMountPath_( "flexCounter/table/" + stringValue( featureId ) + "/"
           + ( fapId == allFaps ? "all" : std::to_string( fapId ) ) + ( snapshot ? "/snapshot" : "/current" ) ),
        collection_( collection ) {}

   void doMount( bool writer ) {
      VekPlinx::MountInfo info( writer ? VekPlinx::writer : VekPlinx::reader );
      info.collectionInfoIs( collection_ );
      mount_.doMount( tableMountPath_, Vek::type<Table>(), info );
   }

   void doUnmount() { mount_.doUnmount( tableMountPath_ ); }

   Vek::Ptr<Table> table() const { return mount_.template getEntity<Table>( tableMountPath_ ); } // null: not mounted

   Vek::String const & tableMountPath() const { return tableMountPath_; }

 private:
   VekPlinx::Mount mount_;
   Vek::String const tableMountPath_;
   VekPlinx::CollectionInfo const collection_;
};

} // namespace Uxo::FlexCounter
