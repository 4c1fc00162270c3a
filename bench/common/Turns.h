#pragma once

#include <benchmark/benchmark.h>

#include <vector>

namespace bench {

// Sets up the rows by faces. A small body that is processed again and again stays in the processor's caches, which a
// large one can't. So there are rows with one body, and rows with several bodies in turn that have 50 000 faces
// together. Only the latter compare the sizes under equal conditions; the former also show the effect of the caches.
inline void ByFacesAndBodies(benchmark::internal::Benchmark* rows) {
  rows->ArgNames({"faces", "bodies"})->Unit(benchmark::kMillisecond);
  rows->Args({500, 1})->Args({5'000, 1})->Args({500, 100})->Args({5'000, 10})->Args({50'000, 1});
}

// The inputs of such a row. Their number is the second argument of the row.
template <class Input>
class Turns {
 public:
  template <class Make>
  Turns(const benchmark::State& state, Make make) {
    for (int k = 0; k < state.range(1); ++k) _inputs.push_back(make());
  }
  const Input& Next() { return _inputs[_nbTurns++ % _inputs.size()]; }

 private:
  std::vector<Input> _inputs;
  std::size_t _nbTurns = 0;
};

}  // namespace bench
