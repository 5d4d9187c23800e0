// Finds files by their names or identities, wherever they lie in some folders. For the undo, which looks for
// what a person has moved. What systems, tools and photo collections keep for themselves isn't looked into.
// See ledger/identity.h.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/task.h"

namespace quorva {

class FileLocator {
 public:
  // Reads the folder and all below it, unless that has been done. A stopped run leaves it half read.
  void look_into(const std::filesystem::path& path, const Run& run);

  std::optional<std::filesystem::path> file_with(const std::string& identity);
  std::optional<std::filesystem::path> folder_with(const std::string& identity);

  // In the order in which they were met.
  const std::vector<std::filesystem::path>& files_named(const std::string& name) const;

 private:
  std::vector<std::filesystem::path> folders_;
  std::unordered_map<std::string, std::vector<std::filesystem::path>> files_;
  size_t identified_ = 0;  // So many of these files are in the next one.
  std::unordered_map<std::string, std::filesystem::path> files_by_identity_;
  std::vector<std::filesystem::path> met_;  // Folders of which the next one doesn't tell yet.
  std::unordered_map<std::string, std::filesystem::path> folders_by_identity_;
  size_t count_ = 0;
};

}  // namespace quorva
