// How long something takes beside a rival in the same run. Other than a time, such a ratio says the same on
// every computer.
#pragma once

#include <benchmark/benchmark.h>
#include <fmt/format.h>

#include <chrono>
#include <string_view>

namespace quorva {

template <class Work>
std::chrono::steady_clock::duration time_of(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::steady_clock::now() - start;
}

// "sends 1.02 times as much as for fewer files (limit: 1.5)". Above that the benchmark fails.
inline void tell_ratio(benchmark::State& state, std::string_view what, double ratio, std::string_view rival,
                       double limit) {
  const std::string text = fmt::format("{} {:.2f} times as {} (limit: {})", what, ratio, rival, limit);
  if (ratio > limit) return state.SkipWithError(text.c_str());
  state.SetLabel(text);
}

// "takes 1.95 times as long as a bare pipe echo (limit: 5)"
inline void tell_ratio(benchmark::State& state, std::chrono::steady_clock::duration ours,
                       std::string_view rival, std::chrono::steady_clock::duration theirs, double limit) {
  tell_ratio(state, "takes", std::chrono::duration<double>(ours) / theirs, fmt::format("long as {}", rival),
             limit);
}

}  // namespace quorva
