// Brings the copy of the firm's open matters and document categories up to date. A run that has read all
// pages also removes what it did not see; one that fails keeps what it had written. Runs wait for each other.
#pragma once

#include <cstdint>
#include <mutex>

#include "base/task.h"
#include "clio/api/keeper.h"
#include "db/engine/database.h"

namespace quorva::clio {

class IndexRefresh {
 public:
  IndexRefresh(Database& db, Keeper& keeper) : db_(db), keeper_(keeper) {}

  // Answers how many matters the index holds then. Throws Error, or Stopped.
  int64_t refresh_clio_matter_index(const Run& run);
  // The same soon after the start, if an account is connected. It only logs how it went.
  void refresh_on_launch(const Run& run);

 private:
  Database& db_;
  Keeper& keeper_;
  std::mutex running_;
};

}  // namespace quorva::clio
