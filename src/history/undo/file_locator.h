// Finds files by their names, wherever they lie in some folders. For the undo, which looks for what a person
// has moved. What systems, tools and photo collections keep for themselves isn't looked into.
#pragma once

#include <filesystem>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/task.h"

namespace quorva {

class FileLocator {
 public:
  // Reads the folder and all below it, unless that has been done. A stopped run leaves it half read.
  void look_into(const std::filesystem::path& path, const Run& run);

  // What was read of it lies elsewhere now.
  void has_moved(const std::filesystem::path& from, const std::filesystem::path& to, bool is_folder);

  // In the order in which they were met.
  const std::vector<std::filesystem::path>& files_named(const std::string& name) const;

 private:
  std::vector<std::filesystem::path> folders_;
  std::unordered_map<std::string, std::vector<std::filesystem::path>> files_;
  size_t count_ = 0;
};

}  // namespace quorva
