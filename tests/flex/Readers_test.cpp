// What people see of tables whose contents the simulated switch doesn't have.

#include "flex/IpCounterControlSm.h"
#include "host/Readers.h"
#include "kora/AclCounters.h"
#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>

namespace {

struct ReadersTest : testing::Test {
   // Declared before the readers, so that it exists before them and goes after them.
   SharedRoot root;
   Readers readers;
};

} // namespace

TEST_F( ReadersTest, allPacketsThatLeaveAreShownWhateverTheirTypeAndInterface ) {
   KoraCounters::IpFlexCounters counters{ Catalogue::ipOut };
   counters.setupCounterMemory();
   // Each type has its own pair of packets and octets in a row: ip1_ the first, ip2_ the second,
   // mpls_ the third. The 7 MPLS packets therefore come fifth, behind four zeros.
   counters.updateCounterEntry( { "Ethernet3/1", FlexCounters::mpls_ }, { 7, 700 } );
   counters.updateCounterEntry( { "Ethernet3/1.5", FlexCounters::ip1_ }, { 1, 100 } );
   counters.updateCounterEntry( { "Vlan100", FlexCounters::ip2_ }, { 2, 200 } );
   EXPECT_EQ( readers.read( "IP out" ),
      ( Shown{ { "Ethernet3/1", { 0, 0, 0, 0, 7, 700 } }, { "Ethernet3/1.5", { 1, 100 } },
         { "Vlan100", { 0, 0, 2, 200 } } } ) );
}

TEST_F( ReadersTest, vlanInterfacesAreShownBesideSubInterfaces ) {
   KoraCounters::IpFlexCounters counters{ Catalogue::ipRoutedIn };
   counters.setupCounterMemory();
   counters.updateCounterEntry( { "Vlan100", FlexCounters::ip1_ }, { 2, 200 } );
   EXPECT_EQ( readers.read( "IP in by VLAN" ), ( Shown{ { "Vlan100", { 2, 200, 0, 0, 0, 0 } } } ) );
}

TEST_F( ReadersTest, rulesOfAllChipsAreShown ) {
   for( unsigned chip = 0; chip != 60; ++chip ) {
      Plinx::Array<U64> cells;
      cells.writerIs( Catalogue::ruleCells( chip ).file() );
      cells.resize( 10 );
      // The chips' cells are added up: 0 + 1 + ... + 59 = 1770. Cell 4 comes out as the first of
      // the four numbers of rule 1, and rules without any count are left out.
      cells.is( 4, chip );
   }
   EXPECT_EQ( readers.read( "access list" ), ( Shown{ { "rule 1", { 59 * 60 / 2, 0, 0, 0 } } } ) );
}
