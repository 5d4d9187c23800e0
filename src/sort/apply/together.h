// Keeps files together that are of little use apart, such as a film and its subtitles. When one of them has
// to stay, those that would go to the same folder stay with it.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "history/ledger/ledger_run.h"

namespace quorva {

class Together {
 public:
  // From now on their `may_move` asks for the whole group.
  void keep(std::vector<LedgerMove>& moves);

  // This one stays, whatever its `may_move` says.
  void hold(const std::filesystem::path& file);

  // The file because of which this one had to stay, if it was another.
  std::optional<std::filesystem::path> held_by(const std::filesystem::path& file) const;

 private:
  struct Group;
  std::unordered_map<std::string, std::shared_ptr<Group>> groups_;  // By the path of each file.
};

}  // namespace quorva
