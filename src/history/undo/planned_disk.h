// The disk as it will be after moves that are only planned, for the check before an undo. Without any it is
// the disk itself.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

namespace quorva {

class PlannedDisk {
 public:
  void move(const std::filesystem::path& from, const std::filesystem::path& to, bool is_folder);

  // Where it lies now, what will have that path. Nothing when it will have moved away.
  std::optional<std::filesystem::path> real(const std::filesystem::path& path) const;
  std::filesystem::path planned(const std::filesystem::path& real) const;  // The way round.
  // Whatever comes to lie in `without`.
  bool will_be_filled(const std::filesystem::path& folder, const std::filesystem::path& without = {}) const;

 private:
  std::unordered_map<std::string, std::optional<std::string>> files_;
  std::vector<std::pair<std::string, std::string>> folders_;
};

}  // namespace quorva
