#pragma once

#include "vek/Types.h"

#include <benchmark/benchmark.h>

#include <chrono>

template<class Work>
F64 secondsOf( Work const & work ) {
   auto const start = std::chrono::steady_clock::now();
   work();
   benchmark::ClobberMemory();
   return std::chrono::duration<F64>( std::chrono::steady_clock::now() - start ).count();
}

// The first runs find everything still cold, and say nothing of how long a poll takes.
inline bool isWarm( benchmark::State const & state ) { return state.iterations() > 50; }
