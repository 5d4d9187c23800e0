// Finds files by their names, wherever they lie in some folders. For the undo, which looks for what a person
// has moved. What systems, tools and photo collections keep for themselves isn't looked into.
#pragma once

#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/task.h"

namespace quorva {

class FileLocator {
 public:
  // Reads the folder and all below it, unless that has been done. A stopped run leaves it half read.
  void look_into(const std::filesystem::path& path, const Run& run);

  // What was read of it lies elsewhere now.
  void has_moved(const std::filesystem::path& from, const std::filesystem::path& to, bool is_folder);

  // What a file in this folder, which has been read, is called by now. See ledger/identity.h.
  std::optional<std::string> name_of(const std::string& identity, const std::filesystem::path& folder);

  // In the order in which they were met.
  const std::vector<std::filesystem::path>& files_named(const std::string& name);

 private:
  struct Named {
    std::vector<std::filesystem::path> files;
    size_t followed = 0;  // So many of the moved folders.
  };
  std::vector<std::filesystem::path>& follow(Named& named) const;

  std::vector<std::filesystem::path> folders_;
  std::unordered_map<std::string, Named> files_;
  std::set<std::filesystem::path> identified_;  // Folders of whose files the next one tells.
  std::unordered_map<std::string, std::string> names_;
  std::vector<std::pair<std::string, std::string>> moved_folders_;  // Thousands may move among many files.
  size_t count_ = 0;
};

}  // namespace quorva
