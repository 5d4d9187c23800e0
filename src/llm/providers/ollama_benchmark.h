// How fast a model of Ollama answers on this computer, and whether that is fast enough to work with.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "json/record.h"
#include "json/sentence.h"

namespace quorva {

inline constexpr Phrase kRunsGreat{"benchmark.great",
                                   "Excellent performance. This model runs great on your machine."};
inline constexpr Phrase kRunsWell{"benchmark.good", "Good performance. This model will work well."};
inline constexpr Phrase kRunsFairly{"benchmark.fair",
                                    "Usable but may feel slow with large batches of files."};
inline constexpr Phrase kRunsSlowly{"benchmark.slow",
                                    "Very slow. Consider a smaller model or using Quorva Cloud."};
inline constexpr Phrase kRunsTooSlowly{"benchmark.too_slow",
                                       "Too slow for practical use. Try a smaller model."};
inline constexpr Phrase kRunsNot{"benchmark.failed", "All tests failed. This model may not be compatible."};

struct BenchmarkTest {
  uint64_t duration_ms = 0;  // Until the answer began to arrive.
  std::optional<std::string> error;
  std::string name;
  bool passed = false;
  std::optional<uint64_t> tokens;
  std::optional<double> tokens_per_sec;
  static const json::Record record;
};

struct OllamaBenchmark {
  double avg_tokens_per_sec = 0;
  bool can_run_locally = false;
  std::string model;
  std::string rating;  // "excellent", "good", "fair", "poor" or "inadequate".
  Sentence recommendation;
  std::vector<BenchmarkTest> tests;
  uint64_t tests_passed = 0;
  uint64_t tests_total = 0;
  static const json::Record record;
};

// Asks three questions, one after another. What goes wrong stands in the result.
OllamaBenchmark benchmark_ollama_model(const std::string& model, const std::optional<std::string>& host,
                                       const Run& run);

}  // namespace quorva
