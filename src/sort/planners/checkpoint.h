// What is planned of a long sort, kept in ~/.quorva while the planning goes on. Asked for the same sort
// within a day, the program goes on from there. Whatever is wrong with such a file, the sort then begins
// anew.
//
//   const std::string key = sort_checkpoint_key(prompt, renames, folders, paths);
//   if (auto saved = load_sort_checkpoint(key, paths.size())) state = std::move(*saved);
//   SortCheckpointWriter checkpoint(key, paths.size());
//   ... after some batches: checkpoint.save(state);
//   delete_sort_checkpoint(key);
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>

#include "sort/plan/plan.h"

namespace quorva {

// Names the sort: other words, folders or files, or the same files in another order, are another one. So is
// another model, or whatever else stands in `circumstances`.
std::string sort_checkpoint_key(std::string_view prompt, bool rename,
                                std::span<const std::string> allowed_folders,
                                std::span<const std::string> file_paths,
                                std::span<const std::string> circumstances = {});

// Also removes those that are too old for anybody.
std::optional<PreviewRunState> load_sort_checkpoint(const std::string& key, uint64_t total_files);
void delete_sort_checkpoint(const std::string& key);

class SortCheckpointWriter {
 public:
  SortCheckpointWriter(std::string key, uint64_t total_files);

  // The rows only become more: those that were saved once are not looked at again. A failure is logged, and
  // the sort goes on. What was planned without a language model isn't saved: it is made anew in no time, and
  // by then there may be a model.
  void save(const PreviewRunState& state);

 private:
  const std::string key_;
  const uint64_t total_files_;
  std::string rows_;  // As JSON.
  size_t rows_written_ = 0;
  std::set<std::string> folders_;  // That the rows use.
};

}  // namespace quorva
