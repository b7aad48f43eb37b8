#pragma once
// What the interface counters know of one Ethernet interface: where its port is, the registers that hold its counts, and
// what each counter has counted since the poll before.
//
//  - Registers and counters are resolved when the port comes to its place. A poll only walks them, in their order.
//  - What a register held after it was read last is known as long as the port stays there, on a chip that wasn't reset.
//    Before that, its first answer counts nothing, unless all that it holds is known to be new.
//  - A register that could not be read has counted nothing in this poll. It keeps its count for the next one.
//  - An answer belongs to the poll that asked for it: readsAsked() says that there are some, readResponses() ends them.

#include "hardware/ChipRules.h"
#include "interface/Interfaces.h"
#include "intf/CountedPorts.h"
#include "intf/PortRates.h"
#include "kora/Ids.h"
#include "kora/IntfRegisters.h"
#include "kora/SchanAccess.h"
#include "koracounters/Serdes.h"
#include "uxo/FapInfo.h"
#include "uxo/Helpers.h"
#include "uxo/Uxo.h"
#include "vek/Loop.h"

#include <bitset>
#include <span>
#include <vector>

namespace KoraCounters {

VEK_ENUM( IntfCounterState, intfCounterInit_ = 0, intfCounterMibConfigure_ = 1, intfCounterWaitForMibConfigure_ = 2,
   intfCounterPopulateCounterAndSchanReadCmds_ = 3, intfCounterScrubRead_ = 4, intfCounterWaitForScrubRead_ = 5,
   intfCounterQualify_ = 6, intfCounterCounting_ = 7 );

VEK_ENUM( IntfCounterConfigState, intfCounterConfigInit_ = 0, intfCounterConfigRequested_ = 1,
   intfCounterConfigInProgress_ = 2, intfCounterConfigCompleted_ = 3 );

struct PortPlacement {
   Hardware::Kora::FapId fapId;
   Hardware::Kora::FapRevision fapRevision;
   Hardware::Kora::AradNifSerdesId serdesId;
   Hardware::Kora::AradNifPortId nifPortId;
   bool nifIsQsgmii = false;
   Hardware::Kora::LocalCoreId localCoreId;
   U16 outTmPort = 0;
   U16 numQPairs = 0;
   Vek::Seconds portGenTime = 0;
   Uxo::HwOperationalMode operationalMode = Uxo::normal_;
   U32 frameSize = 0;             // above which frames are too long
   Uxo::Counters::FapInfo chip{}; // that is there

   VEK_VALUE( PortPlacement, fapId, fapRevision, serdesId, nifPortId, nifIsQsgmii, localCoreId, outTmPort, numQPairs,
      portGenTime, operationalMode, frameSize, chip );

   bool isSamePort( PortPlacement other ) const { // though it may be told to count in another way
      other.operationalMode = operationalMode;
      other.frameSize = frameSize;
      return *this == other;
   }

   PortPlace place() const { return { fapId, static_cast<U32>( nifPortId ) }; }

   Hardware::Kora::FapRevMajor majorRev() const { return fapRevision.majorRev; }
   U32 hver() const { return Hardware::Kora::schanHeaderVersion( fapRevision.chipType() ); } // of its commands
   bool isBlackhawk() const { return isBlackhawkSerdes( majorRev(), serdesId ); }

   bool clearOnReadEnabled() const { return !nifIsQsgmii; }

   // Chips of the newest family are told how their ports are to count.
   bool hasMibConfig() const { return majorRev() >= Hardware::Kora::majorJericho2_; }
};

struct LocalDescCounter {         // a register, or a row of a memory
   std::array<U32, 2> schanCmd{}; // reads it
   U32 const * response = nullptr;
   U16 descEnum = 0;
   U8 words = 0;       // of data
   U8 counters = 0;    // that it holds: the next ones of the port
   bool begun = false; // it has been read here before, or all that it holds is new
};

struct LocalCounter {                   // some bits of a register
   U64 counterReadValIs( U64 newVal ) { // what was counted since the read before
      return clearOnRead ? newVal : Uxo::rise( std::exchange( prevCounterVal, newVal ), newVal, width() );
   }

   U32 width() const { return highestBit - lowestBit + 1u; }

   U64 valueIn( LocalDescCounter const & reg ) const { // as the answer has it
      if( reg.words != 2 ) [[unlikely]]
         return wideValueIn( reg );
      U64 word;
      std::memcpy( &word, reg.response + 1, sizeof word );
      return word << ( 63 - highestBit ) >> ( 64 - width() );
   }

   [[gnu::cold]] U64 wideValueIn( LocalDescCounter const & reg ) const;

   U16 counterEnum;
   bool clearOnRead;
   U16 lowestBit;
   U16 highestBit;
   U64 prevCounterVal = 0; // of one that doesn't clear
};

// Packets that came in and were dropped. They are told one poll late, when what was wrongly counted among them is known.
struct InDiscards {
   U64 told( U64 counted, U64 wrongly ) {
      residual += wrongly;
      U64 const taken = std::min( previous, residual );
      residual -= taken;
      return std::exchange( previous, counted ) - taken;
   }

   U64 previous = 0;
   U64 residual = 0; // still to be taken off
};

class LocalIntfCounterDir {
 public:
   static constexpr U32 counterEnums = Hardware::Kora::lastPortMib_ + 1;

   explicit LocalIntfCounterDir( Nelto::IntfId const & intfId ) : intfId( intfId ) {}

   LocalIntfCounterDir( LocalIntfCounterDir const & ) = delete;

   bool initializing() const { return state == intfCounterInit_; }
   bool readyToPoll() const { return state >= intfCounterWaitForScrubRead_; }
   bool readyToCount() const { return state == intfCounterCounting_; }

   U64 val( U32 counterEnum ) const {
      return val_[ counterEnum ];
   } // counted in this poll; 0 where there is no counter

   // A lost answer doesn't say that nothing was counted in this poll, nor does a first one.
   bool isAnswered( U32 counterEnum ) const { return !lost_[ counterEnum ]; }
   bool isKnown( U32 counterEnum ) const { return !unknown_[ counterEnum ]; }

   // The registers of a port at this place, from their descriptions. What they hold is known to be new, or isn't.
   void populateCounter( Hardware::Kora::FapIntfCounterRegInfo const & fapRegInfo, bool isNew );
   void counterDelAll();

   // Asks for all registers: `enqmsg` gives the place of each answer.
   template<class F>
   void readsAskedIs( F const & enqmsg ) {
      for( LocalDescCounter & reg : descCounter_ )
         reg.response = enqmsg( reg );
      readsAsked_ = true;
   }

   bool readsAsked() const { return readsAsked_; }
   std::vector<LocalDescCounter> const & descCounter() const { return descCounter_; }

   enum Told { nothing, firstReads, counts }; // firstReads: and nothing else

   Told readResponses();
   bool begins() const { return unknown_ != lost_; } // some registers, with this poll
   bool begun() const;                               // nothing is left to be read for the first time
   bool pausesKnown() const;
   IntfCounterConfigState scrubReadState() const; // as traces call it

   U64 doLookupInDiscardForIntf(); // once a poll
   U64 lastInDiscards() { return std::exchange( inDiscards_, {} ).told( 0, 0 ); } // that no poll will tell

   Nelto::IntfId const intfId;
   PortPlacement placement;
   IntfCounterState state = intfCounterInit_;
   IntfCounterConfigState mibConfigState = intfCounterConfigInit_;
   U32 genId = 0;                        // of its set-up
   Interface::LoadInterval loadInterval; // as of the poll under way
   std::array<U64, 2> oversizeCounted{}; // in, out: frames counted as large that aren't
   PortRates rates;
   Plinx::Hint published; // where its counts are

 private:
   struct Field {
      U32 counterEnum;
      std::vector<U32> fieldEnums; // side by side
   };

   void addRegister( U32 descEnum, Hardware::Kora::RegisterPtr const & asicReg, U32 row, bool clearOnRead,
      std::vector<Field> const & fields );
   void addInDiscard( Hardware::Kora::FapIntfCounterRegInfo const & fapRegInfo, U32 counterEnum, U8 instance );
   void populateInDiscardCounter( Hardware::Kora::FapIntfCounterRegInfo const & fapRegInfo );
   Hardware::Kora::SchanInfo selectorOf( U32 counterEnum, U32 row ) const;
   [[gnu::cold]] void unknownAre( std::span<LocalCounter const> its ); // in this poll
   [[gnu::cold]] void traceError( LocalDescCounter const & reg ) const;

   Vek::String const traceName_ = "doProcessResults[ intfId:" + intfId.stringValue() + ", reg:";
   bool readsAsked_ = false;
   std::vector<LocalDescCounter> descCounter_;
   std::vector<LocalCounter> counter_;
   std::array<U64, counterEnums> val_{};
   std::bitset<counterEnums> lost_;
   std::bitset<counterEnums> unknown_; // the lost ones among them
   SerdesSpecificInfo serdes_;
   InDiscards inDiscards_;
};

} // namespace KoraCounters
