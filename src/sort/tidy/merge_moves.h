// Where each file goes when look-alike folders become one.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "history/ledger/ledger_run.h"
#include "sort/tidy/folder_merge.h"

namespace quorva {

class MergeMoves {
 public:
  explicit MergeMoves(const std::filesystem::path& root);  // Nothing outside it is touched.

  // Passes over clusters that name folders which have to stay as they are, and tells the log why.
  void add(const FolderCluster& cluster);

  // After all clusters. Repositories and packages stay whole where they are, and so does what History can't
  // name.
  std::vector<LedgerMove> plan();

  uint32_t clusters() const { return clusters_; }
  // What may be empty after the moves.
  const std::vector<std::filesystem::path>& left_folders() const { return left_; }

 private:
  std::optional<std::string> reason_to_skip(const std::vector<std::string>& folders, uint64_t kept) const;
  std::optional<std::string_view> reason_to_leave(const std::filesystem::path& folder) const;
  bool stays_whole(const std::filesystem::path& folder) const;
  std::filesystem::path last_place(const std::filesystem::path& path) const;

  const std::filesystem::path root_;
  const std::filesystem::path real_root_;
  std::unordered_map<std::string, std::string> goes_into_;
  std::vector<std::string> merged_;  // In the order of the clusters.
  std::vector<std::filesystem::path> left_;
  uint32_t clusters_ = 0;
};

}  // namespace quorva
