/*
 * Expands short lists of block names into maps from name to address, one map for each chip family
 * listed, and then files that map under the revisions of the family. Addresses are not written
 * down: they count up from firstAddr in the order of the names, so a name added or removed in the
 * middle moves those behind it.
 */
#include "kora/FapLists.h"

#include <sstream>

namespace Hardware::Kora {

namespace {

struct Blocks {
   FapType fapType;
   U32 firstAddr;      // the others follow in order
   char const * names; // "cfc*2" stands for cfc0 and cfc1
};

constexpr Blocks chipBlocks[] = {
   { fapTypeArad_, 1,
      "cfc crps egq epni fcr fdr fdt mmu clp0 clp1 nbi xlp0 xlp1 ips ipt iqm fct ire idr irr ihp ihb cgm sch oamp" },
   { fapTypeJericho_, 1,
      "cgm0 cgm1 crps0 ddp0 dqm0 drca0 drcb0 drcc0 drcd0 drce0 drcf0 drcg0 drch0 ecgm0 edb0 egq0 egq1 epni0 epni1 "
      "fcr0 fct0 fda0 fdr0 fdt0 fsrd0 fsrd1 fsrd2 fsrd3 idr0 iep0 ihb0 ihb1 ihp0 ihp1 ilkn_pmh0 ilkn_pml0 ilkn_pml1 "
      "imp0 ips0 ips1 ipst0 ipt0 iqm0 iqm1 iqmt0 ire0 irr0 ite0 mmu0 nbih0 nbil0 nbil1 oamp0 ocb0 olp0 ppdb_a0 "
      "ppdb_b0 spb0 sqm0 tar0 txq0 ipsec0" },
   { fapTypeJericho2_, 16,
      "cdu*10 cdum*2 cfc*2 cgm*2 clu*6 clup*6 crps*2 ddp*2 dqm*2 ecgm*2 eci*1 edb*2 epni*2 eps*2 erpp*2 esb*1 "
      "etppa*1 etppb*1 etppc*1 evnt*1 fcr*1 fct*1 fda*1 fdr*2 fdt*1 fmac*28 fqp*2 hbc*16 ile*8 ilu*8 ippb*2 ippd*2 "
      "ips*2 ipt*2 iqm*2 ire*2 itpp*2 itppd*2 mact*1 mdb_arm*1 mesh_topology*1 mrps*2 mtm*1 nmg*2 oamp*1 ocb*2 olp*1 "
      "pqp*2 rqp*2 sch*1 sif*2 spb*2 sqm*2 tcam*1 tdu*2" },
};

Vek::Ptr<BlockNameToAddr> blockNameToAddr( Blocks const & blocks ) {
   auto const map = Vek::make<BlockNameToAddr>();
   // Runs on across names and their copies: from 16, cdu*10 takes 16 to 25, cdum*2 takes 26 and
   // 27, and cfc0 gets 28.
   U32 addr = blocks.firstAddr;
   std::istringstream names( blocks.names );
   for( Vek::String name; names >> name; ) {
      auto const star = name.find( '*' );
      if( star == name.npos )
         map->addrIs( name, addr++ );
      else
         for( int i = 0, count = std::stoi( name.substr( star + 1 ) ); i < count; ++i )
            map->addrIs( name.substr( 0, star ) + std::to_string( i ), addr++ );
   }
   return map;
}

} // namespace

FapRevBlockNameToAddr::FapRevBlockNameToAddr() {
   for( Blocks const & blocks : chipBlocks ) {
      // Qualified because the class has a member of the same name. The revisions of a family share
      // this one map, so it must not be changed for a single revision.
      auto const map = Kora::blockNameToAddr( blocks );
      // Leaves out numMajors but includes the last minor. Starting at minorUnknown_ lets a
      // revision be found when only its major is known.
      for( U32 major = majorArad_; major != numMajors; ++major )
         for( U32 minor = minorUnknown_; minor <= minor84A1_; ++minor ) {
            FapRevision const revision{ FapRevMajor( major ), FapRevMinor( minor ) };
            if( fapRevToFapType( revision ) == blocks.fapType )
               blockNameToAddrIs( revision, map );
         }
   }
}

} // namespace Hardware::Kora
