// Loop protection: two automations that disagree would pass a file back and forth for ever. This counts how
// often each file was moved or renamed, and after three passes within an hour says to leave it alone for
// good. For one thread at a time.
#pragma once

#include <chrono>
#include <cstdint>
#include <map>

#include "base/clock.h"
#include "files/move/placed_paths.h"

namespace quorva::spaces {

inline constexpr uint32_t kMostPasses = 3;
inline constexpr std::chrono::minutes kLoopWindow{60};

struct LoopVerdict {
  bool stop = false;
  bool newly_stopped = false;  // Only in the check that has decided it.
  uint32_t passes = 0;
  bool operator==(const LoopVerdict&) const = default;
};

class AutomationLoopTable {
 public:
  LoopVerdict automation_loop_check(const PlacedFileIdentity& file, SteadyTime now);
  // Answers the passes in the file's window, with this one.
  uint32_t automation_pass_record(const PlacedFileIdentity& file, SteadyTime now);

  size_t size() const { return entries_.size(); }

 private:
  struct LoopEntry {
    SteadyTime window_start;
    uint32_t passes = 0;
    bool stopped = false;

    bool is_over(SteadyTime now) const { return now - window_start > kLoopWindow; }
  };
  void prune(SteadyTime now);

  std::map<PlacedFileIdentity, LoopEntry> entries_;
  SteadyTime nothing_to_prune_until_;  // Spares a large burst a look at all entries for each of its files.
};

}  // namespace quorva::spaces
