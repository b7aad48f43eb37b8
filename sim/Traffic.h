#pragma once
// What crosses a simulated switch, one kind of counted things a class, and what people must be shown of it at any quiet
// moment. The show and the seeded lives take whatever kinds there are, side by side:
//
//    Sim::Vlans vlans( sw, seed );
//    vlans.add( "100" );
//    vlans.countingIs( true );
//    vlans.send( 50 );               // some packets, in and out, through any chip that is there
//    sw.pull( 3 );
//    sw.run( Sim::Traffic::quiet );  // all is counted and published
//    vlans.shown();                  // exactly this
//
// Nothing of it comes from the agent's counts. A kind of its own derives from Traffic, or, if counter engines count it,
// from FlexTraffic, which knows all but what an object is called, where it is configured and how it is cleared.

#include "kora/CounterEngineUtils.h"
#include "sim/Switch.h"

#include <random>
#include <unordered_map>

namespace Sim {

using Numbers = std::vector<U64>;             // one a column
using Shown = std::map<Vek::String, Numbers>; // by object

class Traffic {
 public:
   // A poll of the chips, up to five more while one of them waits for others, and one of those who publish after it.
   static constexpr Vek::Seconds quiet = 12;

   Traffic( Switch & itsSwitch, U32 seed );
   virtual ~Traffic();

   Traffic( Traffic const & ) = delete;

   virtual Vek::String kind() const = 0;                 // "VLAN"
   virtual std::vector<Vek::String> columns() const = 0; // "packets in"

   virtual void countingIs( bool wanted ) = 0;              // by configuration
   virtual void send( U32 bursts, U32 packets = 1000 ) = 0; // each burst of up to so many
   virtual void clear( Vek::String const & what ) = 0;      // "all", or an object
   virtual Vek::String change() = 0;                        // something happens to it, by chance: tells what
   virtual Shown shown() const = 0;                         // none while nobody counts them

   virtual void addSome() {}            // things of this kind, where they don't come by themselves
   virtual void handleClear() {}        // of all that the agent counts, for whichever kind
   virtual void handleGone() {}         // chips are gone, and what nobody had read goes with them
   virtual void handleReset( FapId ) {} // the chip begins anew in its place; before that, it was gone
   virtual void handleStart() {}        // another agent takes up what the last one has left
   virtual void handleOthers() {}       // the agents that know these things have begun anew
   virtual void handleKilled() {}       // the agent is gone; nobody was told of its last change

   // What people see at a quiet moment. An agent that was killed has taken along what it had in hand, or some of it: the
   // part that they miss is lost.
   virtual void handleSeen( Shown const & ) {}

   Counts const & sent() const { return sent_; } // of this kind, ever
   Counts const & lost() const { return lost_; } // with the cards and the agents

 protected:
   U32 below( U32 limit ) { return static_cast<U32>( random_() % limit ); }
   Counts burst( U32 packets ); // some frames of any size

   Switch & switch_;
   Counts sent_;
   Counts lost_;

 private:
   std::minstd_rand random_;
};

class FlexTraffic : public Traffic {
 public:
   using FeatureId = FlexCounters::FeatureId;

   // A name for each column, such as "in", and all features that count something of them. Others may bring their tables
   // up, too.
   FlexTraffic( Switch & itsSwitch, U32 seed, std::vector<char const *> columns, std::vector<FeatureId> features,
      std::vector<FeatureId> const & others = {} );

   void add( Vek::String const & object );
   void remove( Vek::String const & object );
   std::set<Vek::String> const & objects() const { return objects_; }

   // The agents that know its objects tell of all, or of none: they have begun anew, and nothing is left of what they told.
   // What goes on meanwhile is counted.
   void toldIs( bool told );

   std::vector<Vek::String> columns() const override; // packets and bytes of each column
   void countingIs( bool wanted ) override;
   void countingIs( FeatureId feature, bool wanted );
   void send( U32 bursts, U32 packets = 1000 ) override;
   void clear( Vek::String const & what ) override;
   Vek::String change() override;
   Shown shown() const override;
   void addSome() override;
   void handleGone() override;
   void handleStart() override;
   void handleOthers() override;
   void handleKilled() override;
   void handleSeen( Shown const & seen ) override;

 protected:
   virtual Vek::String someObject() = 0; // that may be there or not, by chance; "": they come by themselves

   void beginAnew( Vek::String const & what ); // "all", or an object: it shows 0 now
   Vek::String toggle();                       // one of the features goes on or off
   void lose( Vek::String const & object );    // nobody knows any more whose counts these are that chips still hold

   // Whether a record tells of all since its engine was programmed. Then nothing is lost with an agent: the next record
   // makes up for it.
   virtual bool runsOn() const { return false; }

   U64 packetsInHand() const; // of agents that were killed
   void handleMadeUp() { inHand_.clear(); }

   // Other agents tell of an object that is there all the time once more, piece by piece, and some time passes between the
   // pieces. All that it counts goes on.
   virtual void tellAnew( Vek::String const & ) {}
   void passTime();

   // Where the object is configured, and how the command line asks for a clear.
   virtual void configure( Vek::String const & object, bool there ) = 0;
   virtual void requestClear( Vek::String const & what ) = 0;

   // The number that other agents have chosen for what the chips count.
   U32 numberOf( Vek::String const & object ) const { return switch_.numberOf( object ); }

   // And how they tell what it stands for.
   template<class Table, class Object>
   void keyIs( char const * path, decltype( Table::Entry::key ) const & key, Object const & object, bool there ) {
      auto const table = switch_.table<Table>( path );
      table->entryDel( key );
      if( there )
         table->entryIs( { key, object } );
   }

   // Under which number that core counts it; none where it doesn't.
   virtual std::optional<U32> address( Vek::String const & object, U32 column, FapId fap, U32 core ) const = 0;

   // Which feature that is: the column's, unless there is only one.
   virtual FeatureId feature( Vek::String const &, U32 column ) const {
      return features_[ column % features_.size() ];
   }

   // What objects show of a feature that is switched off while others are on: what they had, or nothing.
   virtual bool keepsLast( FeatureId ) const { return true; }

   // Whether people have tables to read, after that feature came or went.
   virtual bool hasTables( FeatureId ) const { return isAnyEnabled( features_ ) || isAnyEnabled( others_ ); }

   virtual bool isCounted( FeatureId feature ) const; // for somebody, as things are now
   bool isAnyEnabled( std::vector<FeatureId> const & features ) const;

 private:
   using FeatureIdList = Hardware::Kora::Counters::FeatureIdList;
   using Key = std::pair<Vek::String, U32>; // object and column
   using Ledger = std::map<Key, Counts>;

   void tablesAre( bool there );
   bool isSettled() const; // each feature that is wanted is counted or refused, and no other is counted
   void handleEnabled( FeatureId feature );
   bool isTaken( Key const & key ) const { return taken_.contains( feature( key.first, key.second ) ); }
   Ledger ledger( Vek::Ptr<Chip> const & chip, std::map<CountedAt, Counts> const & counts ) const;
   Ledger untaken( Vek::Ptr<Chip> const & chip ) const { return ledger( chip, chip->untaken() ); }
   Ledger untaken() const; // by all that are there
   Ledger tooLate() const;
   template<class F>
   void forEachKey( F const & f ) const; // f( key )
   Counts shown( Key const & key ) const;
   void beginWith( Key const & key, Counts const & shown, Ledger const & untaken );

   std::vector<char const *> const columns_;
   std::vector<FeatureId> const features_;
   std::vector<FeatureId> const others_; // that share their tables
   std::set<FeatureId> wanted_;
   std::set<FeatureId> taken_; // what chips count of them is shown
   bool tables_ = false;       // that people read
   std::set<Vek::String> objects_;
   std::unordered_map<Vek::Ptr<Chip>, std::unordered_map<CountedAt, Key>> places_; // what was counted there last
   Ledger counted_;                    // by the chips, without what went with their cards
   Ledger before_;                     // what counted_ held when counting began
   Ledger last_;                       // shown while the column isn't taken
   Ledger inHand_;                     // of that, what an agent had in hand when it was killed
   Vek::Watch<FeatureIdList> enabled_; // of all kinds, as published
   Vek::Ptr<Hardware::Kora::CounterEngineStatusHandlerSm> statusHandler_;
};

} // namespace Sim
