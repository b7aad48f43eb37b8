#pragma once
// The counter engines of a simulated chip. They add up what is counted at an address until its record fits into the
// host's ring, and remember exactly what has been sent: the truth to hold the agent's counts against.

#include "kora/Allocation.h"
#include "sim/CounterFifo.h"

#include <deque>
#include <functional>
#include <map>
#include <unordered_map>

namespace Sim {

struct Counts {
   U64 packets = 0;
   U64 bytes = 0;

   VEK_VALUE( Counts, packets, bytes );

   Counts & operator+=( Counts const & more ) {
      packets += more.packets;
      bytes += more.bytes;
      return *this;
   }

   friend Counts operator-( Counts const & a, Counts const & b ) {
      return { a.packets - b.packets, a.bytes - b.bytes };
   }
};

struct CountedAt {
   Hardware::Kora::Counters::CrpsSource source;
   Hardware::Kora::Counters::CoreCrpsInfo engine;
   U32 address = 0;

   VEK_VALUE( CountedAt, source, engine, address );
};

class CounterProcessor {
 public:
   enum Storage { single = 1, packetsOnly, packetsAndBytes, maximum };

   explicit CounterProcessor( Hardware::Kora::FapRevMajor major );

   // How the engines of a source count. At first: maximum for queue sizes (1.0), packetsOnly for samples (6.n), whose
   // counts run on instead of starting anew with each record, packetsAndBytes for all others.
   void storageIs( Hardware::Kora::Counters::CrpsSource const & source, Storage storage );

   // Some packets with so many bytes in all; where a maximum is kept, one value.
   void count( CountedAt const & at, U64 bytes, U64 packets );

   U32 fifoOf( Hardware::Kora::Counters::CoreCrpsInfo const & engine ) const;

   // Sends records until nothing is left in the engines of that FIFO or `send` refuses one.
   void flush( U32 fifo, std::function<bool( CounterRecord const & )> const & send );

   U32 ringsToCome() const; // that the FIFO with the most to send will fill

   void reset(); // forgets what hasn't been sent

   void engineIsProgrammed( Hardware::Kora::Counters::CoreCrpsInfo const & engine ); // running counts begin anew

   std::map<CountedAt, Counts> sent() const;    // sums, or the largest value where a maximum is kept
   std::map<CountedAt, Counts> pending() const; // counted, but not sent

   struct Written {
      CounterRecord record;
      std::array<std::pair<CountedAt, Counts>, 2> counts; // what it tells: of one counter, or of two neighbours
   };

   // The records of a FIFO, newest first, as many as a ring can hold.
   std::deque<Written> const & written( U32 fifo ) const;

 private:
   struct Counter {
      CountedAt at;
      Storage storage = packetsAndBytes;
      bool queued = false;
      Counts pending;
      Counts sent;
      U64 running = 0; // since its engine was programmed
   };

   Storage storageOf( Hardware::Kora::Counters::CrpsSource const & source ) const;
   CounterRecord record( Counter const & counter, U64 first, U64 second ) const;
   void writtenIs( Written const & written );
   bool sendOne( Counter & counter, std::function<bool( CounterRecord const & )> const & send );
   bool sendPair( Counter & counter, std::function<bool( CounterRecord const & )> const & send );

   Hardware::Kora::FapRevMajor const major_;
   std::map<Hardware::Kora::Counters::CrpsSource, Storage> storage_;
   std::unordered_map<CountedAt, Counter> counters_;
   std::map<U32, std::deque<Counter *>> queues_; // by FIFO: who has something to send
   std::map<U32, std::deque<Written>> written_;
};

} // namespace Sim
