// What others tell of a switch, piece by piece and in any order, and what comes through the door.

#include "agent/SettledStatus.h"

#include "sim/Switch.h"
#include "tests/road/Seeds.h"

#include <gtest/gtest.h>
#include <random>

using namespace Hardware::Kora;
using KoraCounters::SettledStatus;
using KoraTm::TmMapping;
using Nelto::IntfId;

namespace {

// As texts, collections with different key and value types share one type, so they fit in one
// vector and print readably when they differ.
template<class Collection>
auto copied( Collection const & all ) {
   std::map<Vek::String, Vek::String> copy;
   for( auto const & [ key, value ] : all )
      copy[ Vek::text( key ) ] = Vek::text( value );
   return copy;
}

// Whose ports and queues they are.
auto maps( Status const & its, TmMapping const & tm ) {
   // The order matters, because AnyChange compares and changes its model by position in this
   // vector.
   return std::vector{ copied( its.systemPhyPortId() ), copied( its.intfId() ), copied( its.portMap() ),
      copied( its.portMapToIntfId() ), copied( its.coreMap() ), copied( its.outTmPort() ), copied( its.numQPairs() ),
      copied( its.primarySerdes() ), copied( its.nifPortId() ), copied( its.qsgmiiId() ), copied( tm.portTmMap() ),
      copied( tm.voqMap() ) };
}

auto cards( Status const & its, TmMapping const & tm, CoprocessorAssociatedInfo const & chips ) {
   auto slots = copied( its.slotInfo() );
   // The door leaves this slot out, so it is dropped on both sides; expectAllAsTold checks its
   // absence on its own.
   slots.erase( "Fabric1" );
   return std::vector{ slots, copied( its.firstSystemPhyPortId() ), copied( its.numSystemPhyPortIds() ),
      copied( its.fapRevision() ), copied( its.fapType() ), copied( its.fapName() ), copied( its.fapNumCores() ),
      copied( its.fapIdToBaseSystemCoreId() ), copied( tm.fapTmMap() ), copied( chips.fapInfo() ) };
}

struct Door : testing::Test {
   // All the kinds of chip that the tests plug in must be supported before a card arrives.
   Door() {
      for( auto const & revision : { Sim::JerichoB0, Sim::Jericho2B0, Sim::Jericho2cA1, Sim::QumranAxB0 } )
         sw.supports( revision );
   }

   // Kept apart from the constructor so that a test chooses what has been told before the door
   // exists. From here on `status`, `tm` and `chips` are the tellers' side, and `its` is what a
   // reader sees.
   void open() {
      its = Vek::make<SettledStatus>( status.get(), tm.get(), chips.get() );
      watch = std::make_unique<Neighbour>( *its );
   }

   // Holds only when nothing is held back. In the middle of a change the door rightly differs from
   // what was told.
   void expectAllAsTold() const {
      EXPECT_FALSE( its->status->slotInfoHas( "Fabric1" ) ) << "it is no linecard";
      EXPECT_EQ( cards( *its->status, *its->tmMapping, *its->chips ), cards( *status, *tm, *chips ) );
      EXPECT_EQ( maps( *its->status, *its->tmMapping ), maps( *status, *tm ) );
      EXPECT_EQ( its->status->portMapVersionNumber(), status->portMapVersionNumber() );
      EXPECT_EQ( its->tmMapping->tmMapVersionNumber(), tm->tmMapVersionNumber() );
   }

   // Somebody behind the door.
   struct Neighbour {
      explicit Neighbour( SettledStatus const & door )
         : door( door ),
           status( door.status, this,
              { { Status::fapRevisionAttr, &Neighbour::handleRevision },
                 { Status::portMapValidAttr, &Neighbour::handleValid },
                 { Status::portMapVersionNumberAttr, &Neighbour::handleNumber } } ),
           chips( door.chips, this, { { CoprocessorAssociatedInfo::fapInfoAttr, &Neighbour::handleInfo } } ) {}

      // The order for a chip that changes: its info has to go first, then the revision may change,
      // and then new info may come.
      void handleRevision( FapId fap ) {
         EXPECT_FALSE( door.chips->fapInfoHas( fap ) ) << fap << " becomes another one while it is in use";
      }

      void handleInfo( FapId fap ) {
         FapInfo const info = door.chips->fapInfo( fap );
         // Empty info or an unknown revision means that the chip is on its way out, so there is
         // nothing to compare.
         if( info == FapInfo() || door.status->fapRevision( fap ).isFapRevUnknown() )
            return;
         // Info comes last. Whoever reacts to it must find the revision, the type and the queue
         // mapping already in agreement with it.
         EXPECT_EQ( info.fapRevision, door.status->fapRevision( fap ) );
         EXPECT_EQ( fapRevToFapType( info.fapRevision ), door.status->fapType( fap ) );
         EXPECT_EQ( info.fapRevision, door.tmMapping->fapTmMap( fap ).fapRevision );
      }

      void handleValid() {
         // Copied inside the reaction, since the door shows valid maps again once it is over.
         if( !door.status->portMapValid() )
            former.push_back( maps( *door.status, *door.tmMapping ) );
      }

      void handleNumber() { ++numbers; }

      SettledStatus const & door;
      std::vector<decltype( maps( Status(), TmMapping() ) )> former; // as they were when they became invalid
      U32 numbers = 0;
      // The watches come after the fields that their handlers fill, so these exist before the
      // first reaction.
      Vek::Watch<Status> const status;
      Vek::Watch<CoprocessorAssociatedInfo> const chips;
   };

   // Declared first because the entities below are taken from it.
   Sim::Switch sw{ 4 };
   Vek::Ptr<Status> const status = sw.status();
   Vek::Ptr<TmMapping> const tm = sw.entity<TmMapping>( "hardware/kora/tm/mapping" );
   Vek::Ptr<CoprocessorAssociatedInfo> const chips =
      sw.entity<CoprocessorAssociatedInfo>( "hardware/kora/system/status/coprocessorInfo" );
   Vek::Ptr<SettledStatus> its;
   std::unique_ptr<Neighbour> watch;
};

TEST_F( Door, letsPortsChangeHandsAtOnce ) {
   sw.card( 3, Sim::Jericho2B0 ).ports( 4 );
   open();
   expectAllAsTold();
   auto const before = maps( *status, *tm );
   SystemPhyPortId const port = status->systemPhyPortId( "Ethernet3/1" ),
                         other = status->systemPhyPortId( "Ethernet3/2" );
   status->portMapValidIs( false );
   // The door becomes invalid for the length of one reaction, in which the former maps can still
   // be read, and is valid again at once although the tellers' side is not.
   EXPECT_EQ( watch->former, std::vector( 1, before ) ) << "whoever reads what the former owners have counted";
   EXPECT_TRUE( its->status->portMapValid() );
   tm->tmMapValidIs( false );
   // Ethernet3/2 takes over the port of Ethernet3/1 and its own is dropped, so a reader who saw
   // this halfway would credit counts to the wrong interface.
   status->intfIdIs( port, "Ethernet3/2" );
   status->intfIdDel( other );
   status->coreMapDelAll();
   EXPECT_EQ( maps( *its->status, *its->tmMapping ), before );
   // A port without a former owner can't be mistaken for another's, so it is let through in the
   // middle of the change.
   status->intfIdIs( 5, "Ethernet3/9" );
   EXPECT_EQ( its->status->intfId( 5 ), "Ethernet3/9" ) << "nobody had it";
   // The queues finish while the ports are still invalid, so their number ends nothing. Nor does
   // validity alone: the old name is still shown until the ports' number is raised.
   tm->tmMapValidIs( true );
   tm->tmMapVersionNumberInc( 1 );
   status->portMapValidIs( true );
   EXPECT_EQ( its->status->intfId( port ), "Ethernet3/1" );
   EXPECT_EQ( watch->numbers, 0 );
   status->portMapVersionNumberInc( 1 );
   expectAllAsTold();
   EXPECT_EQ( watch->numbers, 1 );
   // Invalid queues came while the change was already under way, so they add no second notice.
   EXPECT_EQ( watch->former.size(), 1u );
}

TEST_F( Door, waitsForTheFirstMap ) {
   // Invalid before the door opens, so there are no former maps to hold on to and the first ones
   // have to be taken as they come.
   status->portMapValidIs( false );
   open();
   sw.card( 3, Sim::Jericho2B0 ).ports( 1 );
   EXPECT_TRUE( its->status->portMapValid() );
   expectAllAsTold();
}

// Cards come and go, and of each chip all is told in any order, some of it twice or first as of another chip, while others
// are at work on the ports.
struct AnyOrder : Door, testing::WithParamInterface<U32> {
   // Yields 0 to limit - 1, so below( 3 ) is true two times out of three. The limit must not be
   // zero.
   U32 below( U32 limit ) { return static_cast<U32>( random() % limit ); }

   // Seeded by the parameter, so that a failing run can be repeated step by step.
   std::minstd_rand random{ GetParam() };
};

TEST_P( AnyOrder, endsAsTold ) {
   FapRevision const kinds[] = { Sim::JerichoB0, Sim::Jericho2B0, Sim::Jericho2cA1, Sim::QumranAxB0 };
   sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   open();
   for( U32 step = 0; step != 100 && !HasFailure(); ++step ) {
      // Read anew in each step, as the card may have been replaced at the end of the one before.
      FapId const fap = sw.card( 3 ).fap();
      FapRevision const revision = status->fapRevision( fap );
      FapType const type = status->fapType( fap );
      FapInfo const info = chips->fapInfo( fap );
      auto const name = status->fapName( fap );
      auto const slot = status->slotInfo( "Linecard3" );
      auto const known = cards( *status, *tm, *chips );
      // A copy with a kind drawn at random, which may happen to be the chip's own.
      FapInfo other = info;
      other.fapRevision = kinds[ below( 4 ) ];
      std::vector<std::function<void()>> pieces{ [ & ] { status->fapRevisionIs( fap, revision ); },
         [ & ] { status->fapTypeIs( fap, type ); }, [ & ] { chips->fapInfoIs( info ); },
         [ & ] { status->fapNameIs( fap, name ); }, [ & ] { status->slotInfoIs( "Linecard3", slot ); } };
      std::vector<std::function<void()>> const missing{ [ & ] { status->fapRevisionDel( fap ); },
         [ & ] { status->fapTypeDel( fap ); }, [ & ] { chips->fapInfoDel( fap ); },
         [ & ] { status->fapNameDel( fap ); }, [ & ] { status->slotInfoDel( "Linecard3" ); } };
      bool const sameFamily = fapRevToFapType( other.fapRevision ) == type;
      // About half of the five pieces are withdrawn. Those that stay are told a second time below.
      for( std::size_t piece = 0; piece != missing.size(); ++piece )
         if( below( 2 ) )
            missing[ piece ]();
      EXPECT_EQ( cards( *its->status, *its->tmMapping, *its->chips ), known ) << "nothing is known to have changed";
      // In two of six cases something false is told first, either the revision or the info; the
      // other four go straight to the true pieces.
      if( U32 const teller = below( 6 ); teller == 0 )
         status->fapRevisionIs( fap, other.fapRevision );
      else if( teller == 1 )
         chips->fapInfoIs( other );
      // A chip of another family contradicts the pieces that are still to come, so the door must
      // not believe it. Within the same family no claim is made.
      if( !sameFamily ) {
         EXPECT_EQ( cards( *its->status, *its->tmMapping, *its->chips ), known ) << "one of them is wrong";
      }
      std::shuffle( pieces.begin(), pieces.end(), random );
      for( auto const & tell : pieces )
         tell();
      expectAllAsTold();
      // Two of three steps keep the card; the third replaces it with one of a random kind that has
      // no, one or two ports.
      if( below( 3 ) )
         continue;
      sw.pull( 3 );
      EXPECT_TRUE( its->status->fapRevision( fap ).isFapRevUnknown() );
      EXPECT_EQ( its->chips->fapInfos(), 0 );
      sw.card( 3, kinds[ below( 4 ) ] ).ports( below( 3 ) );
      expectAllAsTold();
   }
}

INSTANTIATE_TEST_SUITE_P( Seeds, AnyOrder, seeds( 4 ) );

// A card that is told while only queues change: nobody raises the ports' number for it.
TEST_F( Door, tellsPortsOfACardThatComesWhileQueuesChange ) {
   sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   open();
   tm->tmMapValidIs( false );
   SlotInfo slot = status->slotInfo( "Linecard3" );
   // The changed time makes it another card in the same slot while all else stays equal.
   slot.cardGenIdTime += 1;
   status->slotInfoIs( "Linecard3", slot );
   tm->tmMapValidIs( true );
   tm->tmMapVersionNumberInc( 1 );
   // Nobody raised the number on the tellers' side, so the notice has to come from the door
   // itself.
   EXPECT_GE( watch->numbers, 1u );
   expectAllAsTold();
}

// A card is pulled before anybody has told of its family.
TEST_F( Door, keepsNoChipOfACardThatWasNeverWhole ) {
   SlotInfo const empty = status->slotInfo( "Linecard3" );
   FapId const fap = sw.card( 3, Sim::Jericho2B0 ).fap();
   SlotInfo card = status->slotInfo( "Linecard3" );
   FapInfo const info = chips->fapInfo( fap );
   // Info and slot are taken away before the door opens, so the door starts without the card.
   chips->fapInfoDel( fap );
   status->slotInfoIs( "Linecard3", empty );
   open();
   // With the family unknown the card never becomes whole. Its info then comes and goes, and no
   // trace of it may stay behind the door.
   card.fapType = fapTypeUnknown_;
   status->slotInfoIs( "Linecard3", card );
   chips->fapInfoIs( info );
   chips->fapInfoDel( fap );
   status->slotInfoIs( "Linecard3", empty );
   EXPECT_FALSE( its->chips->fapInfoHas( fap ) );
}

// Who maps ports begins anew, and comes to the same number with others.
TEST_F( Door, tellsOfEachMapThatWasInvalid ) {
   sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   open();
   U32 const number = status->portMapVersionNumber();
   status->portMapValidIs( false );
   status->portMapVersionNumberIs( 0 );
   status->intfIdDel( status->systemPhyPortId( "Ethernet3/1" ) );
   status->portMapValidIs( true );
   // The number ends where it began although a port has gone in between, so comparing numbers
   // alone would miss the change.
   status->portMapVersionNumberIs( number );
   EXPECT_GE( watch->numbers, 1u );
   expectAllAsTold();
}

// Others change the maps in any order, and the door's rules are followed word by word beside it.
struct AnyChange : AnyOrder {
   using Map = std::map<Vek::String, Vek::String>;

   // Outside a change the model is simply what was told. During one, try_emplace adds keys that
   // are new and leaves the rest: with a as 1 in the model, being told a as 2 and b as 3 gives a
   // as 1 and b as 3, and deletions are ignored.
   void expectAsModelled( char const * step ) {
      auto const now = maps( *status, *tm );
      for( std::size_t i = 0; i != now.size(); ++i )
         if( !changing )
            model[ i ] = now[ i ];
         else
            for( auto const & [ key, value ] : now[ i ] )
               model[ i ].try_emplace( key, value );
      EXPECT_EQ( maps( *its->status, *its->tmMapping ), model ) << step;
   }

   std::vector<Map> model;
   // Set when either side becomes invalid, and cleared when a number is raised while both are
   // valid.
   bool changing = false;
};

TEST_P( AnyChange, followsTheRules ) {
   sw.card( 3, Sim::Jericho2B0 ).ports( 4 );
   sw.card( 1, Sim::JerichoB0 ).ports( 4 );
   open();
   model = maps( *status, *tm );
   // Six names for four ports, and likewise small ranges below, so that changes often hit the same
   // entries and some hit none.
   auto const name = [ & ] { return Nelto::IntfId( Vek::format( "Ethernet3/%u", 1 + below( 6 ) ) ); };
   auto const port = [ & ] { return SystemPhyPortId( 3 * 512 + below( 6 ) ); };
   auto const place = [ & ] { return PortMap{ FapId( 6 + below( 2 ) ), below( 5 ) }; };
   // With the queues still invalid, raising the ports' number leaves the change open; some later
   // number has to end it.
   auto const numbered = [ & ] {
      if( status->portMapValid() && tm->tmMapValid() )
         changing = false;
   };
   // Steps are drawn independently of each other, so validity and numbers also come in orders that
   // no orderly teller would use.
   std::vector<std::pair<char const *, std::function<void()>>> const steps{
      { "invalid ports",
         [ & ] {
            status->portMapValidIs( false );
            changing = true;
         } },
      { "invalid queues",
         [ & ] {
            tm->tmMapValidIs( false );
            changing = true;
         } },
      { "valid ports", [ & ] { status->portMapValidIs( true ); } },
      { "valid queues", [ & ] { tm->tmMapValidIs( true ); } },
      { "ports' number",
         [ & ] {
            status->portMapVersionNumberInc( 1 );
            numbered();
         } },
      { "queues' number",
         [ & ] {
            tm->tmMapVersionNumberInc( 1 );
            numbered();
         } },
      { "intfId", [ & ] { status->intfIdIs( port(), name() ); } },
      { "no intfId", [ & ] { status->intfIdDel( port() ); } },
      { "no intfIds", [ & ] { status->intfIdDelAll(); } },
      { "systemPhyPortId", [ & ] { status->systemPhyPortIdIs( name(), port() ); } },
      { "no systemPhyPortId", [ & ] { status->systemPhyPortIdDel( name() ); } },
      { "portMapToIntfId", [ & ] { status->portMapToIntfIdIs( place(), name() ); } },
      { "no portMapToIntfId", [ & ] { status->portMapToIntfIdDel( place() ); } },
      { "no portMapToIntfIds", [ & ] { status->portMapToIntfIdDelAll(); } },
      { "voqMap",
         [ & ] {
            tm->voqMapIs( 96 + below( 9 ), { name(), static_cast<U8>( below( 8 ) ), true } );
         } },
      { "no voqMap", [ & ] { tm->voqMapDel( 96 + below( 9 ) ); } },
      { "no portTmMaps", [ & ] { tm->portTmMapDelAll(); } },
      { "portTmMap",
         [ & ] {
            KoraTm::PortTmMap its;
            its.intfId = name();
            tm->portTmMapIs( port(), its );
         } },
   };
   // Stops at the first failure, so that the step named in the message is the one that broke the
   // rules.
   for( U32 step = 0; step != 1000 && !HasFailure(); ++step ) {
      auto const & [ what, run ] = steps[ below( steps.size() ) ];
      run();
      expectAsModelled( what );
      // A reader never finds the maps invalid between steps, whatever the tellers' side says.
      EXPECT_TRUE( its->status->portMapValid() && its->tmMapping->tmMapValid() );
   }
}

INSTANTIATE_TEST_SUITE_P( Seeds, AnyChange, seeds( 4 ) );

} // namespace
