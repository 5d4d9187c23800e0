// The folders that Spaces look after. What moves files asks for them: a watched folder stays where it is, and
// an undo also looks there for files. The room that has them comes later, so `app/` connects the two.
#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace quorva {

struct WatchedFolder {
  std::filesystem::path path;
  std::string name;  // That the person gave it.
};

struct WatchedFolders {
  std::function<std::vector<WatchedFolder>()> list = [] { return std::vector<WatchedFolder>(); };
};

}  // namespace quorva
