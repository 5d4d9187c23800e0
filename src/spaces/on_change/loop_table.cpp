/*
 * Counts the passes of a file in a window that begins with its first one. Checking adds nothing to
 * the count; that is left to recording.
 */
#include "spaces/on_change/loop_table.h"

#include <algorithm>
#include <utility>

namespace quorva::spaces {
namespace {

constexpr size_t kPrunedFrom = 10'000;

}  // namespace

LoopVerdict AutomationLoopTable::automation_loop_check(const PlacedFileIdentity& file, SteadyTime now) {
  const auto found = entries_.find(file);
  if (found == entries_.end()) return {};
  LoopEntry& entry = found->second;
  if (!entry.stopped && entry.is_over(now)) {
    entries_.erase(found);
    return {};
  }
  if (entry.passes < kMostPasses) return {.passes = entry.passes};
  // The exchange sets the mark and answers the old one, so a second check of the same entry no
  // longer says `newly_stopped`.
  return {.stop = true, .newly_stopped = !std::exchange(entry.stopped, true), .passes = entry.passes};
}

uint32_t AutomationLoopTable::automation_pass_record(const PlacedFileIdentity& file, SteadyTime now) {
  if (entries_.size() >= kPrunedFrom && now > nothing_to_prune_until_) prune(now);
  LoopEntry& entry = entries_.try_emplace(file, LoopEntry{now}).first->second;
  if (entry.is_over(now)) entry = {now};
  return ++entry.passes;
}

void AutomationLoopTable::prune(SteadyTime now) {
  std::erase_if(entries_, [&](const auto& one) { return !one.second.stopped && one.second.is_over(now); });
  // No window can run out before the oldest: if that began at 10:00, the next prune waits until
  // after 11:00.
  SteadyTime oldest = now;
  for (const auto& [file, entry] : entries_) {
    if (!entry.stopped) oldest = std::min(oldest, entry.window_start);
  }
  nothing_to_prune_until_ = oldest + kLoopWindow;
}

}  // namespace quorva::spaces
