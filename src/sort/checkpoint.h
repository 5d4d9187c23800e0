// What is planned of a long sort, kept in ~/.quorva while the planning goes on. Asked for the same sort
// within a day, the program goes on from there. Whatever is wrong with such a file, the sort then begins
// anew.
//
//   const std::string key = sort_checkpoint_key(prompt, renames, folders, paths);
//   if (auto checkpoint = load_sort_checkpoint(key, paths.size())) plan = std::move(checkpoint->plan);
//   SortCheckpointWriter checkpoint(key, paths.size());
//   ... after some batches: checkpoint.save(files_done, batches_done, plan, new_folders);
//   delete_sort_checkpoint(key);
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "json/record.h"
#include "sort/plan.h"

namespace quorva {

struct SortCheckpoint {
  uint32_t version = 1;
  std::string key;
  uint64_t total_files = 0;
  uint64_t files_done = 0;
  uint64_t batches_done = 0;
  std::vector<SortingPlan> plan;
  std::vector<std::string> new_folders;
  std::string app_version;
  uint64_t created_at_unix = 0;
  static const json::Record record;
};

// Names the sort: other words, folders or files, or the same files in another order, are another one.
std::string sort_checkpoint_key(std::string_view prompt, bool rename,
                                std::span<const std::string> allowed_folders,
                                std::span<const std::string> file_paths);

std::optional<SortCheckpoint> load_sort_checkpoint(const std::string& key, uint64_t total_files);
void delete_sort_checkpoint(const std::string& key);

class SortCheckpointWriter {
 public:
  SortCheckpointWriter(std::string key, uint64_t total_files);

  // The plan only grows: rows that were saved once are not looked at again. A failure is logged, and the sort
  // goes on.
  void save(uint64_t files_done, uint64_t batches_done, std::span<const SortingPlan> plan,
            const std::vector<std::string>& new_folders);

 private:
  SortCheckpoint head_;  // Without the plan,
  std::string rows_;     // whose rows are here as JSON.
  size_t rows_written_ = 0;
};

}  // namespace quorva
