#pragma once
// A simulated switch to run the agent on, from a short description to a consistent state:
//
//    Sim::Switch sw;
//    sw.card( 3, Sim::Jericho2B0 ).ports( 8 );   // Ethernet3/1 to Ethernet3/8
//    sw.start( KoraCounters::agentFactory );
//    sw.run( 60 );                               // a minute, in no time
//    sw.clear( "all" );
//    sw.pull( 3 );
//
// It plays everybody but the agent: the cards and their chips, the platform that announces them, the agents that map
// the ports, the command line. Cards, ports and features may come and go while the agent runs.
//
//  - One switch at a time. Its clock is driven by hand and starts at the same moment, so that runs repeat.
//  - The state database outlives the agents; so do the shared files, which go with the switch. It gives an agent only
//    what that has mounted, in the mode in which it has; asking for anything else ends the process.
//  - What status() calls fixed may be set until the first start. So it is with the majors that cards may bring: those
//    of the cards that are there by then, and those named to supports().
//  - entity() gives all that has no call of its own here.

#include "agent/Agent.h"
#include "flexcounters/FlexCounters.h"
#include "kora/SchanAccess.h"
#include "kora/SliceConfig.h"
#include "kora/Status.h"
#include "koratm/TmMapping.h"
#include "plinx/Mount.h"
#include "sim/Chip.h"
#include "sim/Root.h"

namespace Sim {

using Hardware::Kora::FapId;
using Hardware::Kora::FapRevision;

// A stepping of each major.
constexpr FapRevision AradB1 = FapRevision::fapRevAradB1();
constexpr FapRevision AradPlusA0 = FapRevision::fapRevAradPlusA0();
constexpr FapRevision JerichoB0 = FapRevision::fapRevJerichoB0();
constexpr FapRevision JerichoPlusA1 = FapRevision::fapRevJerichoPlusA1();
constexpr FapRevision QumranAxB0 = FapRevision::fapRevQumranAxB0();
constexpr FapRevision Jericho2B0 = FapRevision::fapRevJericho2B0();
constexpr FapRevision Jericho2cA1 = FapRevision::fapRevJericho2cA1();
constexpr FapRevision Jericho2cPlusA0 = FapRevision::fapRevJericho2cPlusA0();
constexpr FapRevision Qumran2aB1 = FapRevision::fapRevQumran2aB1();

class Switch;
class Traffic;

class Card {
 public:
   // The next ports, dealt to the cores of all chips in turn.
   Card & ports( U32 count );

   Vek::Ptr<Chip> const & chip( U32 number = 0 ) const { return chips_.at( number ); }

   FapId fap( U32 number = 0 ) const { return firstFap_ + number; }

   Vek::String fapName( U32 number = 0 ) const; // "Fap3/0"
   Vek::String slotName() const;                // "Linecard3"

 private:
   friend class Switch;

   Card( Switch & itsSwitch, U32 slot, FapRevision revision, U32 firstFap )
      : switch_( itsSwitch ),
        slot_( slot ),
        revision_( revision ),
        firstFap_( firstFap ) {}

   Switch & switch_;
   U32 const slot_;
   FapRevision const revision_;
   U32 const firstFap_;
   std::vector<Vek::Ptr<Chip>> chips_;
   Vek::Seconds time_ = 0; // when it came
   U32 ports_ = 0;
   U32 subIntfs_ = 0;
};

class Switch : private SchanAccel::CopPort {
 public:
   static constexpr char const * cellPath = "cell/1";

   // In place of slots: all chips are on one board, card 0, with ports such as "Ethernet1/1" and "Ethernet2".
   static constexpr U32 fixed = 0;

   explicit Switch( U32 slots = 8, U32 fapsPerSlot = 2 ); // slots 0 to slots - 1
   ~Switch() override;

   // Cards.
   Card & card( U32 slot, FapRevision revision, U32 chips = 1 );
   Card & card( U32 slot ) { return cards_.at( slot ); }
   Vek::Ptr<Chip> chip( FapId fap ) const;                    // null: it isn't there
   std::map<FapId, Vek::Ptr<Chip>> chips() const;             // that are there, whatever is told of them
   Hardware::Kora::FapType family( FapId fap ) const;         // unknown: it isn't there
   Vek::String fapName( FapId fap ) const;                    // of one that is there
   Vek::Seconds cardTime( Nelto::IntfId const & port ) const; // when the port's card came; never: there is none
   void pull( U32 slot );                                     // the card is gone, and then everybody is told
   void supports( FapRevision revision );
   void coprocessorIs( U32 slot, bool there ); // that serves the card's chips; each card comes with one
   bool isServed( FapId fap ) const;           // the agent can read it by command rings, as far as others tell
   void configuredIs( FapId fap, bool there ); // how the chip is reached over PCI
   void reset( FapId fap );                    // the chip, in its place: it has forgotten all, and everybody is told

   // Ports. Where one is: its FAP, core and queues, under whose numbers the chips count.
   KoraTm::PortTmMap port( Nelto::IntfId const & intf ) const;
   bool hasPort( Nelto::IntfId const & intf ) const;  // on a card that is there
   void subIntf( Nelto::IntfId const & intf );        // "Ethernet3/1.10", on a port that is there
   void removeSubIntf( Nelto::IntfId const & intf );  // one that is there
   void move( Nelto::IntfId const & intf );           // to another port of its card
   void split( Nelto::IntfId const & intf );          // into "Ethernet3/1/1", in its place, and "Ethernet3/1/2"
   void merge( Nelto::IntfId const & intf );          // the same backwards
   void change( std::function<void()> const & body ); // the maps, at which nobody may look meanwhile

   // Frames on their way through a core, which a feature counts at that address. None: no engine is programmed for
   // it, and they go uncounted.
   std::optional<CountedAt> count( FlexCounters::FeatureId feature, FapId fap, Hardware::Kora::LocalCoreId core,
      U32 address, Counts const & frames );

   // What a chip's counts of a feature mean: some count frames with more or less around them.
   static Counts onWire( FlexCounters::FeatureId feature, Chip const & chip, Counts const & counted );

   // A number of its own for each name that somebody asks for.
   U32 numberOf( Vek::String const & object ) {
      return numbers_.try_emplace( object, static_cast<U32>( numbers_.size() ) + 1 ).first->second;
   }

   std::vector<Traffic *> & traffic() { return traffic_; } // is told when chips go

   // Other agents and the command line.
   void enable( FlexCounters::FeatureId feature );
   void disable( FlexCounters::FeatureId feature );
   void clear( Vek::String const & what ); // "all", or an interface
   void restartOthers();                   // they take over their tables, and write all that they know once more

   // The agent.
   using AgentFactory = std::function<Vek::Ptr<AgentBase::CAgent>( Vek::String name )>;

   Vek::Ptr<AgentBase::CAgent> const & start(
      AgentFactory const & factory, Vek::String const & name = "KoraCounters" );
   Vek::Ptr<AgentBase::CAgent> const & agent() const { return agent_; }
   void stop();                      // nobody else may hold the agent
   void flushesAreHeld( bool held ); // what agents write stays in their process for now, and they are told so

   // The agent, or the next one, dies in the midst of its work, after so many steps of a kind from now on: before its
   // next access to a register, or right after its next write to the state database or to shared memory. What it has
   // written by then stays, and nothing more is done: run() or start() ends at once, and agent() is null.
   enum Step : U32 { accesses, writes };
   static constexpr U64 never = ~0ull;
   void killAfter( U64 steps, Step kind = accesses );
   bool kill( U64 accesses, Vek::Seconds duration = 60 ); // false, and it lives, when the time runs out before

   // What a killed agent may have taken along of a chip's counts. Before it accesses a chip, it has handed over all.
   std::map<CountedAt, Counts> inHand( Chip const & chip ) const {
      return stepKind_ == writes ? chip.inHand() : std::map<CountedAt, Counts>();
   }

   void run( Vek::Seconds duration );
   void settle(); // until all is counted and published, also of a chip that was away for long
   void live( std::function<void()> const & write ); // somebody else's, which the agent reacts to, and may die over
   Vek::Seconds moment(); // a little time passes, so that every card, port and request has a time of its own

   // The state database.
   Vek::Ptr<Keldo::EntityManager> const & state() const { return state_; }
   Vek::Ptr<Hardware::Kora::Status> const & status() const { return status_; }

   template<class T>
   Vek::Ptr<T> entity( Vek::String const & path ) const {
      return state_->entityIs<T>( path );
   }

   // The agent finds an entity of another type there, and everybody else the right one. Until it starts.
   void hide( Vek::String const & path ) { hidden_.insert( path ); }

   template<class T>
   Vek::Ptr<T> table( Vek::String const & path ) const { // in shared memory, as another agent writes it
      return mountTable<T>( others_, path, VekPlinx::writer );
   }

 private:
   friend class Card;

   // Some slots keep the places of ports in the maps: those of a pulled card until the next one comes, and that of a port
   // that moves.
   static bool keepsPlaces( U32 slot ) { return slot % 2 == 0; }

   static constexpr U32 firstPortVoq = 96;
   static constexpr U32 voqsPerPort = 8;

   bool execute( SchanAccel::FapId fap, U32 const * command, U32 words, U32 * response, U32 responseWords ) override;

   void handleLookUp( Vek::String const & path, bool writes, Vek::Ptr<Vek::Entity> & entity ) const;
   void makeSlot( U32 slot );
   void work( std::function<void()> const & body ); // the agent's
   void handleStep( Step kind );
   U16 takeVoqs( U32 count );
   void addPort( Hardware::Kora::SystemPhyPortId id, KoraTm::PortTmMap port );
   void addPort( Card & card, Nelto::IntfId const & intf = {} ); // named after its place
   void addPort( Card & card, Nelto::IntfId const & intf, U32 index, std::optional<U16> baseQPair = {} );
   void addPort( Card & card, Nelto::IntfId const & intf, Nelto::IntfId const & former ); // in its place
   void addLocalPort( Nelto::IntfId const & intf );
   void removePort( Nelto::IntfId const & intf );
   void removePort( Hardware::Kora::SystemPhyPortId id );
   void removePorts( U32 slot );
   void announceInterfaces();
   void handleTold();
   void handleTimer();

   Root const root_;
   Vek::Ptr<Keldo::EntityManager> const state_ = Vek::make<Keldo::EntityManager>( "state" );
   Vek::Ptr<Keldo::EntityManager> others_ = Vek::make<Keldo::EntityManager>( "others" ); // whose tables these are
   Vek::Ptr<Hardware::Kora::Status> const status_;
   Vek::Ptr<KoraTm::TmMapping> const tmMapping_;
   Vek::Ptr<Hardware::Kora::SliceConfig> const sliceConfig_;
   Vek::Ptr<Hardware::Kora::CoprocessorAssociatedInfo> const copInfo_;
   Vek::Ptr<SchanAccel::CoprocessorStatusAttrLog> const cops_;
   std::set<Vek::String> hidden_;
   std::set<FapId> told_; // chips, with their slots, since the agent began
   std::map<U32, Card> cards_;
   std::vector<Traffic *> traffic_;
   std::map<Vek::String, U32> numbers_;
   std::vector<bool> voqs_; // taken, eight at a time
   U32 localPorts_ = 0;
   U64 genId_ = 0;
   bool started_ = false;
   U64 stepsLeft_ = never;
   Step stepKind_ = accesses;
   bool flushesHeld_ = false;
   bool live_ = false;      // the agent is at work
   bool notItsOwn_ = false; // the next write
   Root::Files leftBehind_;
   Vek::Ptr<AgentBase::CAgent> agent_;
   Vek::Watch<Hardware::Kora::Status const> const chips_;
   Vek::Watch<SchanAccel::CoprocessorStatusAttrLog const> const coprocessors_;
   Vek::Timer timer_;
};

} // namespace Sim
