// Finds files by their names, wherever they lie in some folders. For the undo, which looks for what a person
// has moved. What systems, tools and photo collections keep for themselves isn't looked into.
#pragma once

#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/task.h"

namespace quorva {

class FileLocator {
 public:
  // Reads the folder and all below it, unless that has been done. A stopped run leaves it half read.
  void look_into(const std::filesystem::path& path, const Run& run);

  // What a file in this folder, which has been read, is called by now. See ledger/identity.h.
  std::optional<std::string> name_of(const std::string& identity, const std::filesystem::path& folder);

  std::optional<std::filesystem::path> folder_with(const std::string& identity);

  // In the order in which they were met.
  const std::vector<std::filesystem::path>& files_named(const std::string& name) const;

 private:
  std::vector<std::filesystem::path> folders_;
  std::unordered_map<std::string, std::vector<std::filesystem::path>> files_;
  std::set<std::filesystem::path> identified_;  // Folders of whose files the next one tells.
  std::unordered_map<std::string, std::string> names_;
  std::vector<std::filesystem::path> met_;  // Folders of which the next one doesn't tell yet.
  std::unordered_map<std::string, std::filesystem::path> folders_by_identity_;
  size_t count_ = 0;
};

}  // namespace quorva
