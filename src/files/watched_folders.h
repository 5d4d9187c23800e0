// The folders that Spaces look after. What moves files asks for them: a watched folder stays where it is, and
// an undo also looks there for files. The room that has them comes later, so `app/` connects the two.
#pragma once

#include <filesystem>
#include <functional>
#include <vector>

namespace quorva {

struct WatchedFolders {
  std::function<std::vector<std::filesystem::path>()> list = [] {
    return std::vector<std::filesystem::path>();
  };
};

}  // namespace quorva
