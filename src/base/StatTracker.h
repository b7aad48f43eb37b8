#pragma once
// Timing statistics of the polling work. A tracker keeps count, extremes, mean and deviation of a stream of values
// in constant time and memory. The time trackers record ticks of the processor's counter, one read a time stamp,
// and convert to nanoseconds only when somebody looks; while the counter's rate isn't known yet they report 0 ns.

#include "vek/Entity.h"

namespace KoraCounters {

class StatTracker : public Vek::Entity {
 public:
   void recordEvent( U64 value );
   virtual void reset();

   U64 numEvents() const { return numEvents_; }

   U64 minValue() const { return minValue_; } // all ones while there is none

   U64 maxValue() const { return maxValue_; }

   F64 mean() const { return meanValue_; }

   F64 standardDeviation() const; // of the whole population
   F64 relativeStandardDeviation() const;
   virtual Vek::String pretty() const;

 private:
   U64 minValue_ = ~0ull;
   U64 maxValue_ = 0;
   F64 meanValue_ = 0;
   F64 sdSTerm_ = 0; // sum of the squared deviations from the mean
   U64 numEvents_ = 0;
};

class TscStatTracker : public StatTracker {
 public:
   U64 minNs() const;
   U64 maxNs() const;
   U64 meanNs() const;
   U64 standardDeviationNs() const;
   Vek::String pretty() const override;
};

class DurationStatTracker : public TscStatTracker {
 public:
   void recordBegin();
   void recordEnd(); // of what has begun
   void reset() override;

 private:
   U64 eventBeginTime_ = 0; // 0: none yet
};

class SinceLastStatTracker : public TscStatTracker { // the time between successive calls
 public:
   void recordNow();
   void reset() override;

 private:
   U64 lastEventTime_ = 0; // 0: none yet
};

class RaiiDurationStatTracker { // records its own lifetime
 public:
   explicit RaiiDurationStatTracker( Vek::Ptr<DurationStatTracker> const & tracker ) : tracker_( tracker ) {
      tracker_->recordBegin();
   }

   ~RaiiDurationStatTracker() { tracker_->recordEnd(); }

   RaiiDurationStatTracker( RaiiDurationStatTracker const & ) = delete;
   RaiiDurationStatTracker & operator=( RaiiDurationStatTracker const & ) = delete;

 private:
   Vek::Ptr<DurationStatTracker> const tracker_;
};

} // namespace KoraCounters
