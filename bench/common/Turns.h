#pragma once

#include <benchmark/benchmark.h>

#include <vector>

namespace bench {

// A small body that is worked on again and again stays in the caches of the processor, which a large one cannot. So
// the rows by faces come twice: with one body, and with as many bodies in turn as have 50 000 faces together. Only the
// latter compare the sizes under equal conditions; the former also show what the caches are worth.
inline void ByFacesAndBodies(benchmark::internal::Benchmark* rows) {
  rows->ArgNames({"faces", "bodies"})->Unit(benchmark::kMillisecond);
  rows->Args({500, 1})->Args({5'000, 1})->Args({500, 100})->Args({5'000, 10})->Args({50'000, 1});
}

// The inputs of such a row, as many as its second argument says.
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
