// Tells pages how far a search or a move of duplicates is. Any thread may count.
#pragma once

#include <atomic>
#include <cstdint>

#include "base/task.h"
#include "duplicates/records.h"

namespace quorva {

class DuplicatesMeter {
 public:
  // Without totals while nobody knows how much there is.
  DuplicatesMeter(const Run& run, DuplicatesPhase phase, uint64_t files = 0, uint64_t bytes = 0);

  void add(uint64_t files, uint64_t bytes);
  void end_phase();  // Always reaches the pages; of the others only some do.

 private:
  DuplicatesProgress now() const;

  const Run run_;
  const DuplicatesPhase phase_;
  const uint64_t files_total_;
  const uint64_t bytes_total_;
  std::atomic<uint64_t> files_ = 0;
  std::atomic<uint64_t> bytes_ = 0;
};

}  // namespace quorva
