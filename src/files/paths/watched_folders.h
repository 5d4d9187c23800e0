// The folders that Spaces look after. What moves files asks for them: a watched folder stays where it is, and
// an undo also looks there for files. The room that has them comes later, so `app/` connects the two.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace quorva {

struct WatchedFolder {
  std::filesystem::path path;
  std::string name;  // That the person gave it.
  std::optional<std::string> extraction_hints =
      std::nullopt;  // What else to look for when its files are read.
};

struct WatchedFolders {
  std::function<std::vector<WatchedFolder>()> list = [] { return std::vector<WatchedFolder>(); };
};

}  // namespace quorva
