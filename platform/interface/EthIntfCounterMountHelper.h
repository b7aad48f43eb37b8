#pragma once
// Mounts the published counters of interfaces for their writer, one table for each kind of interface.

#include "interface/EthCounters.h"
#include "plinx/Mount.h"

namespace Interface {

class EthIntfCounterMountHelper { // the tables outlive it
 public:
   explicit EthIntfCounterMountHelper( Vek::Ptr<VekSharedMem::EntityManager> const & tables ) : tables_( tables ) {}

   Vek::Ptr<AllEthIntfCounterPlinx> doMountWrite( Vek::String const & writer, Vek::String const & kind, U32 size ) {
      Vek::String const path = "counters/ethIntf/" + writer + "/" + kind;
      VekPlinx::MountInfo info( VekPlinx::writer );
      info.collectionInfoIs( { "counter", size } );
      tables_->doMount( path, Vek::type<AllEthIntfCounterPlinx>(), info );
      return tables_->getEntity<AllEthIntfCounterPlinx>( path );
   }

 private:
   Vek::Ptr<VekSharedMem::EntityManager> const tables_;
};

} // namespace Interface
