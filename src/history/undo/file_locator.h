// Finds files by their names or identities, wherever they lie in some folders. For the undo, which looks for
// what a person has moved. What systems, tools and photo collections keep for themselves isn't looked into.
// See ledger/identity.h.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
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

  // With all names that it has.
  std::vector<std::filesystem::path> files_with(const std::string& identity) {
    return files_by_identity_.find(identity);
  }
  std::optional<std::filesystem::path> file_with(const std::string& identity) {
    return first_of(files_with(identity));
  }
  std::vector<std::pair<std::string, std::filesystem::path>> files_born_after(const std::string& time);
  std::optional<std::filesystem::path> folder_with(const std::string& identity) {
    return first_of(folders_by_identity_.find(identity));
  }

  // In the order in which they were met.
  const std::vector<std::filesystem::path>& files_named(const std::string& name) const;
  // The same of one size, without those of which `is_known` tells what they are. Each is asked for once, as
  // scanners call thousands of files "scan.pdf".
  std::vector<std::filesystem::path> files_like(
      const std::string& name, int64_t size,
      const std::function<bool(const std::filesystem::path&)>& is_known);

 private:
  std::vector<std::filesystem::path> folders_;
  std::unordered_map<std::string, std::vector<std::filesystem::path>> files_;
  struct Unknown {
    size_t looked_at = 0;  // So many of those with that name.
    std::multimap<int64_t, std::filesystem::path> by_size;
  };
  std::unordered_map<std::string, Unknown> unknown_;
  struct Identified {
    std::vector<std::filesystem::path> met = {};  // Nobody has asked the disk for their identities yet.
    std::unordered_multimap<std::string, std::filesystem::path> known = {};
    void look();  // At those that were met.
    std::vector<std::filesystem::path> find(const std::string& identity);
  };
  static std::optional<std::filesystem::path> first_of(const std::vector<std::filesystem::path>& paths) {
    return paths.empty() ? std::nullopt : std::optional(paths.front());
  }
  Identified files_by_identity_, folders_by_identity_;
  size_t count_ = 0;
};

}  // namespace quorva
