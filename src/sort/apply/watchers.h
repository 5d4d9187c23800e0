// Folders that something in the program watches where they lie: a Space, or an automation.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "db/engine/database.h"
#include "files/paths/watched_folders.h"

namespace quorva {

struct Watcher {
  std::filesystem::path folder;  // Where it really lies, if it is there.
  std::string name;
  bool is_space = false;
};

std::vector<Watcher> watchers_of(Database& db, const WatchedFolders& spaces);

// Why a folder that is watched, or holds one that is, keeps its place and its name. What a Space watches is
// told before all automations.
std::optional<Sentence> watched_reason(const std::vector<Watcher>& watchers,
                                       const std::filesystem::path& item);

}  // namespace quorva
