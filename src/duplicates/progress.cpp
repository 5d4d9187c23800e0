/*
 * Adds up files and bytes and reports them under the run's task id.
 */
#include "duplicates/progress.h"

#include <chrono>

namespace quorva {
namespace {

// Calls of add() that come faster than this are counted, but not each is reported.
constexpr std::chrono::milliseconds kAtMostEvery{150};

}  // namespace

DuplicatesMeter::DuplicatesMeter(const Run& run, DuplicatesPhase phase, uint64_t files, uint64_t bytes)
    : run_(run), phase_(phase), files_total_(files), bytes_total_(bytes) {}

void DuplicatesMeter::add(uint64_t files, uint64_t bytes) {
  files_ += files;
  bytes_ += bytes;
  report(run_, kDuplicatesProgress, now(), kAtMostEvery);
}

void DuplicatesMeter::end_phase() {
  report(run_, kDuplicatesProgress, now());
}

// The two counts are read one after the other, so while other threads add, they may be a moment
// apart.
DuplicatesProgress DuplicatesMeter::now() const {
  return {run_.task_id(), {phase_, files_, files_total_, bytes_, bytes_total_}};
}

}  // namespace quorva
