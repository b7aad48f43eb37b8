#pragma once
// The Ethernet ports of a simulated switch, and what each has received and sent.
//
// A port counts in its chip's registers, and what stands there goes with the chip, when the port moves, and when software
// reads it for the first time in order to begin at 0: on newer chips, and where another port has been, which may have left
// some of it. What an agent has read and not yet published dies with it. A register that the first read has missed begins
// with the next one; so do all registers of its port if another agent takes over before.
//
// Its rates are those that an observer of the same polls would tell, over five minutes or as configured. They leave out
// the time before the first read. Each register adds to them by the time since it was read last, and nothing once it
// couldn't be read for five minutes.

#include "interface/Interfaces.h"
#include "kora/Config.h"
#include "sim/Traffic.h"

namespace Sim {

class Ports : public Traffic {
 public:
   Ports( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "interface"; }
   std::vector<Vek::String> columns() const override;

   void countingIs( bool ) override {} // ports always count
   void send( U32 bursts, U32 packets = 1000 ) override;
   void clear( Vek::String const & ) override {} // is left to those who read
   Vek::String change() override;
   Shown shown() const override;
   void handleGone() override;
   void handleStart() override;
   void handleKilled() override;

 private:
   enum Column : U32 { packetsIn, bytesIn, errorsIn, discardsIn, packetsOut, bytesOut, errorsOut, numColumns };
   using Row = std::array<U64, numColumns>;

   struct Rate { // a second, of a register
      F64 rate = 0;
      F64 since = 0;
      U64 taken = 0;
      bool read = false;      // in the poll under way
      bool untouched = false; // software has still to read it for the first time
   };

   struct Port {
      bool any( bool Rate::*its ) const {
         return std::any_of( rates.begin(), rates.end(), [ its ]( auto const & rate ) { return rate.second.*its; } );
      }

      Vek::Ptr<Chip> chip;
      U32 number = 0; // on its chip
      F64 genTime = 0;
      bool begun = false;        // software has read it since it was set up
      bool next = false;         // it begins anew after the poll under way
      Row counted{};             // since the interface came, without what was lost
      Row taken{};               // read, and not yet published
      U64 discards = 0;          // read, and published by the next poll
      F64 published = 0;         // last time
      F64 missed = 0;            // the first poll since then that couldn't read it
      U32 loadInterval = 0;      // of its rates, as of the poll under way
      std::map<U32, Rate> rates; // by counter
   };

   struct Register {
      Nelto::IntfId intf;
      Column column;
      U32 counter;
   };

   void handlePortMap();
   void begin( Port & port, Nelto::IntfId const & intf );           // with the next poll
   void handlePublished( Port & port, Nelto::IntfId const & intf ); // what was read of it
   void handlePollCount();
   void handleFetchCount();
   void handleRead( Chip const * chip, Chip::Place const & place, U64 count );
   void count( Port & port, Column column, U32 counter, U64 amount );
   U64 discardsOut( Nelto::IntfId const & intf ) const;
   bool hasSubIntfs( Vek::String const & port ) const;
   Vek::String breakOut( Vek::String port ); // it is split, or merged again
   static bool isQuiet( Port const & port ); // all has been read
   static Row left( Port const & port );     // what is still on the chip
   void lose( Port & port );                 // the same
   static Chip::Place place( Port const & port, U32 counter );
   static std::vector<U32> registersOf( Port const & port, Column column );
   static F64 rate( Port const & port, Column column );

   std::map<Nelto::IntfId, Port> ports_;
   std::unordered_map<Chip const *, std::unordered_map<U32, Register>> registers_; // by address
   std::unordered_map<Vek::Ptr<Chip>, std::set<U32>> known_; // ports that software has read since the chip began
   Vek::Ptr<Interface::AllEthPhyIntfConfigDir> const configs_ =
      switch_.entity<Interface::AllEthPhyIntfConfigDir>( "interface/config/eth/phy/all" );
   Vek::Watch<Hardware::Kora::Status const> const status_;
   Vek::Watch<Hardware::Kora::Counters::Status const> const polls_;
};

} // namespace Sim
