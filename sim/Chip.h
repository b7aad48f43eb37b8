#pragma once
// A simulated switch chip: registers over PCI and over the S-channel, counter engines with their DMA, interrupts.
// The same calls with the same seed give the same run.
//
// Its card can be pulled between any two register accesses, chosen by their number (PCI and S-channel count alike):
//
//    chip->goneIs( chip->accesses() + 7, 1, Sim::Chip::allOnes );   // the eighth access from now misses it
//
// While it is gone, PCI reads give 0xffffffff or raise a real SIGBUS, writes are lost or raise it too, S-channel
// commands have no answer, and nothing is counted or sent. It comes back as it was; reset() makes it a new one.

#include "fru/Fru.h"
#include "schan/Coprocessor.h"
#include "sim/CounterProcessor.h"

#include <chrono>
#include <random>

namespace Sim {

// Adds up how long simulated hardware is at work, for who measures the agent alone.
class Busy {
 public:
   using Clock = std::chrono::steady_clock;

   Busy() {
      if( !depth_++ && isMeasured )
         begin_ = Clock::now();
   }

   ~Busy() {
      if( !--depth_ && isMeasured )
         total += Clock::now() - begin_;
   }

   Busy( Busy const & ) = delete;

   static inline bool isMeasured = false; // to read the clock takes longer than most accesses
   static inline Clock::duration total{};

 private:
   static inline U32 depth_ = 0;
   static inline Clock::time_point begin_;
};

class Chip : public Fru::PciHamImpl, public SchanAccel::CopPort {
 public:
   // Seed 0: records are written by flush() only. Else also now and then while packets are counted.
   explicit Chip( Hardware::Kora::FapRevision revision, U32 seed = 0 );

   Hardware::Kora::FapRevision revision() const { return revision_; }

   // Register access, as software sees it.
   void read32( U32 address, U32 * value ) override;
   void write32( U32 address, U32 value ) override;
   bool hardwarePresent() const override { return hardwarePresent_; }
   bool execute( SchanAccel::FapId fap, U32 const * command, U32 words, U32 * response, U32 responseWords ) override;

   // Absence. What hardwarePresent() says is another matter: it may notice late, or not at all.
   enum Absence { allOnes, busError };
   static constexpr U64 forever = ~0ull;

   U64 accesses() const { return accesses_; } // also the number of the next one
   void goneIs( U64 firstAccess, U64 count = forever, Absence absence = busError );
   bool gone() const { return accesses_ >= goneFrom_ && accesses_ - goneFrom_ < goneFor_; }
   bool goneForGood() const { return gone() && goneFor_ == forever; }
   void hardwarePresentIs( bool present ) { hardwarePresent_ = present; }
   void reset(); // as powered on; what has been sent stays on record

   std::function<void()> accessHandler; // runs before each access

   // Counting. A maximum takes the value in `bytes`.
   void count( CountedAt const & at, U64 bytes, U64 packets = 1 );
   // The same for packets on their way through a core: the engines that count them are those that software has
   // programmed and enabled for the feature. None: there are none.
   std::optional<CountedAt> count( FlexCounters::FeatureId feature, U32 core, U32 address, U64 bytes, U64 packets );
   // Whether the same engines count both, so that no record tells which of them it is about.
   bool countsAsOne( FlexCounters::FeatureId one, FlexCounters::FeatureId other ) const;
   void flush();               // the engines' regular round: all that the rings have room for is written
   void holdsIs( bool holds ); // a round takes its time, at most a second: nothing is written meanwhile

   // What was counted and the host hasn't taken: it would go with the card. A record is taken once the host has written
   // over it in the ring, whether or not the chip has heard of it.
   std::map<CountedAt, Counts> untaken() const;

   // What the host has taken and the chip hasn't heard of: a host that dies now may take it along.
   std::map<CountedAt, Counts> inHand() const { return announced( true ); }

   CounterProcessor & counters() { return counters_; }
   CounterFifo & fifo( U32 channel ) { return fifos_.at( channel ); }

   // Registers and memories behind the S-channel. They read 0 until set. One that counts is cleared by reading it;
   // the counters of a port are cleared if the port's mode says so.
   struct Place {
      U8 block = 0;
      U8 accessType = 0;
      U32 address = 0;
      bool isTable = false;

      VEK_VALUE( Place, block, accessType, address, isTable );
   };

   static Place place( AsicUtils::ChipAsicBase const & description, U32 instance, U32 index = 0, U32 arrayIndex = 0 );

   std::vector<U32> words( Place const & place ) const;
   void wordsIs( Place const & place, std::vector<U32> const & words );
   void countInc( Place const & place, U64 amount );

   // Commands for it fail with that code, the next ones or all; 0: no more. AccelErrorState::noAnswer gives none.
   void errorIs( Place const & place, U32 code, U32 commands = ~0u );

   std::function<void( Place const & place, U64 count )> readHandler; // what each answer to a read has told

   // Interrupts go to whoever the chip's host connects.
   std::function<void( U32 interrupt )> interruptHandler;
   void interrupt( U32 id );

 private:
   struct Cell {
      std::vector<U32> words;
      bool counts = false;
      U32 error = 0;
      U32 errors = 0; // still to come
   };

   std::map<CountedAt, Counts> announced( bool taken ) const; // by the host, of what lies in its rings

   bool access();
   bool pciAccess();
   CounterFifo * fifoAt( U32 address, U32 & offset );
   bool isClearedByReading( Place const & place, Cell const & cell ) const;
   Cell const & cell( Place const & place ) const;
   U32 entry( AsicUtils::ChipAsicBase const & table, U32 core, U32 index ) const; // its first word

   Hardware::Kora::FapRevision const revision_;
   U32 const format_;
   U32 volatile * const vanished_; // touching it is a bus error

   U64 accesses_ = 0;
   U64 goneFrom_ = 0;
   U64 goneFor_ = 0;
   Absence absence_ = busError;
   bool hardwarePresent_ = true;
   Vek::Seconds heldUntil_ = 0;

   std::array<CounterFifo, 16> fifos_;
   CounterProcessor counters_;
   bool const early_;
   std::minstd_rand random_;

   std::unordered_map<U32, U32> registers_;                                    // PCI
   std::unordered_map<Place, Cell> cells_;                                     // S-channel
   std::unordered_map<Place, Hardware::Kora::Counters::CoreCrpsInfo> engines_; // where each is programmed
};

} // namespace Sim
