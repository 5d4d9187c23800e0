// A plan: which file goes into which folder, and under which name. A model writes it or the program does,
// pages show it and send it back, and applying it moves the files.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"
#include "json/sentence.h"

namespace quorva {

// The facts stand in the text.
inline bool operator==(const Sentence& one, const Sentence& other) {
  return one.code == other.code && one.text == other.text;
}

// How a scan saw a file. Whoever edits or replaces it changes one of the two.
struct FileStamp {
  uint64_t size = 0;
  std::string modified_at;  // As FileMetadata has it.
  bool operator==(const FileStamp&) const = default;
  static const json::Record record;
};

// One file that moves.
struct SortingPlan {
  std::string file;           // A path below the sorted folder or a bare name, as the plan's writer put it.
  std::string target_folder;  // Below the sorted folder, its names separated by "/". Empty for that itself.
  std::optional<std::string> rename;
  std::optional<Sentence> reason;            // A phrase of sort/plan/reasons.h, or a model's own words.
  std::optional<bool> fallback_routed;       // It goes to the folder for all that fits no other.
  std::optional<std::string> source_path;    // The whole path, once `file` is known to mean exactly one file.
  std::optional<FileStamp> file_stamp = {};  // What was planned for another file moves none.
  bool operator==(const SortingPlan&) const = default;
  static const json::Record record;
};

struct LeftInPlaceItem {
  std::string file;
  std::optional<Sentence> reason;  // A phrase of sort/plan/reasons.h, or a model's own words.
  std::optional<std::string> source_path;
  std::optional<std::string> target_folder = {};  // Where the plan had placed it, for whoever takes it in.
  bool operator==(const LeftInPlaceItem&) const = default;
  static const json::Record record;
};

// A row or an item for whoever gets no phrases: models, and the checkpoint of a sort.
template <class Row>
Row with_plain_reason(Row row) {
  if (row.reason) row.reason = Sentence(std::move(row.reason->text));
  return row;
}

// By their paths, and why no row places them.
using UnclearFiles = std::map<std::string, Sentence, std::less<>>;

// A plan while it is made.
struct PreviewRunState {
  std::vector<SortingPlan> rows = {};
  std::vector<LeftInPlaceItem> left_in_place = {};
  uint64_t files_done = 0;  // So many of the sort's first files are through, whatever became of them.
  uint64_t batches_done = 0;
  uint64_t skipped = 0;                  // Files for which no usable answer came.
  std::optional<Sentence> message = {};  // Tells the person that some of it was planned without a model.
  UnclearFiles unclear = {};
  bool operator==(const PreviewRunState&) const = default;
};

struct SortingResult {
  std::vector<std::string> new_folders;
  std::vector<SortingPlan> sorting_plan;
  std::vector<LeftInPlaceItem> left_in_place;
  std::optional<std::string> error;  // Always none: a failure is thrown.
  std::optional<Sentence> message;
  static const json::Record record;
};

// The plan as a page shows it, when the person wants it changed.
struct ExistingPlan {
  std::vector<std::string> new_folders;
  std::vector<SortingPlan> sorting_plan;
  std::vector<LeftInPlaceItem> left_in_place = {};
  static const json::Record record;
};

}  // namespace quorva
