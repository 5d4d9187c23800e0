// How models are asked for a tree of folders, before any file gets its place.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "sort/plan/input_file.h"
#include "sort/planners/planner.h"

namespace quorva {

// For one tree, or for several `options` among which the person chooses. The existing folders come from
// existing_subfolders() (sort/plan/input_files.h).
std::string taxonomy_design_prompt(const SortToPlan& sort, std::span<const std::string> existing_folders,
                                   uint32_t options = 1);

struct CorpusMeasure {
  uint64_t file_count = 0;
  uint64_t media_count = 0;     // Photos and videos.
  uint64_t weighted_count = 0;  // A photo needs less room in a tree than a document.

  bool is_mostly_photos() const { return 2 * media_count > file_count; }
};
CorpusMeasure measure_corpus(std::span<const InputFile> files);

// In how many years the files were last changed; 1 when none tells.
uint64_t file_date_span(std::span<const InputFile> files);

}  // namespace quorva
