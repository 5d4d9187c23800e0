// Tells when reading more files with the model is of no use: after three different failures in a row. The
// files of one call to the model fail together, and count as one.
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>

#include "knowledge/reading/outcome.h"

namespace quorva {

class FailureStreak {
 public:
  static constexpr int kLimit = 3;

  bool stops_at(const IngestFileOutcome& outcome);  // True once at most.

  // Of the failures in the row: "auth", "rate_limit", "network", "provider_5xx", "parse", "consent", "io" or
  // "other".
  const std::string& first_class() const { return first_; }
  const std::string& last_class() const { return last_; }

 private:
  std::set<uint64_t> seen_batches_;
  int count_ = 0;
  std::string first_;
  std::string last_;
};

}  // namespace quorva
