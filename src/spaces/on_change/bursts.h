// Files that arrive close together are one piece of work to a person. What a rule does to them goes on in one
// entry of History, until 25 seconds have passed without a file or somebody undoes something, or looks what
// an undo would do. For one thread.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <unordered_set>
#include <vector>

#include "base/clock.h"
#include "db/engine/database.h"
#include "rules/run/results.h"
#include "spaces/list/space.h"

namespace quorva::spaces {

class Bursts {
 public:
  explicit Bursts(Database& db) : db_(db) {}

  struct Burst {
    uint64_t undo_checks = 0;  // That were made before it began.
    std::string folder = {};
    std::map<std::string, std::string> entries = {};  // By the ids of their rules.
    std::vector<std::string> session_ids = {};        // The same entries, oldest first.
    int32_t files = 0;                                // That an undo of all these takes back.
    bool are_only_renamed = true;

    SteadyTime last_file = {};
    std::string last_file_stored = {};  // In the time of History.
    std::unordered_set<std::string> places = {};
  };

  // The burst that the next file joins, or an empty one. For a caller who keeps undos from beginning.
  const Burst& open(const Space& space);
  // Behind a run that went on with the entries of the open one.
  const Burst& add(const Space& space, const rules::RulesRunResult& ran);

 private:
  bool is_over(const Burst& burst, const Space& space) const;

  Database& db_;
  std::map<std::string, Burst> bursts_;  // By the ids of their Spaces.
};

}  // namespace quorva::spaces
