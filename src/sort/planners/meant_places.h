// The folders and names that a model means when it writes them a little wrong: "Finance/" and "finance" for
// the "Finance" that is there, "Letters/a.txt" for a.txt itself, "Photos/YEAR" out of our own question,
// ".pdf". One rule for every plan, however it was asked for.
//
//   MeantPlaces places(sort);
//   places.tidy(plan.rows, plan.left_in_place);   // Each batch, so that the next one joins its folders.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "sort/plan/allowed_folders.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/input_file.h"
#include "sort/plan/known_folders.h"
#include "sort/plan/plan.h"
#include "sort/planners/planner.h"

namespace quorva {

class MeantPlaces {
 public:
  // Keeps the sort and its files by reference.
  explicit MeantPlaces(const SortToPlan& sort) : MeantPlaces(sort, sort.files, {}) {}
  // For some files of the sort, and the folders of a tree that was designed for it.
  MeantPlaces(const SortToPlan& sort, std::span<const InputFile> files, std::span<const std::string> tree);

  // A file whose folder would lie outside of the sorted one stays; a row out of our own example is none.
  void tidy(std::vector<SortingPlan>& rows, std::vector<LeftInPlaceItem>& left_in_place);

  // Where the file goes when its folder was written so; "" is the sorted folder itself. Nothing for what can
  // be no folder, as "../x", and for the names out of our own example.
  std::optional<std::string> folder_of(std::string_view written, const InputFile& file) const;

 private:
  std::string dated(std::string folder, const InputFile& file) const;
  std::string listed(std::string folder, const InputFile& file) const;

  std::filesystem::path root_;
  std::unordered_map<std::string_view, const InputFile*> files_;  // By their paths.
  KnownFolders known_;
  FoldersThere there_;
  // Of a sort that may use certain folders only:
  const FolderConstraint* list_ = nullptr;
  AllowedFolders allowed_{std::vector<std::string>()};
  ListedFolders listed_;
};

// The new name that a model gives a file. It keeps its extension: "Letter.docx" is "Letter.pdf" for a PDF.
// Nothing when it is none, or the one that the file has: then no character of that changes, also where a new
// name couldn't have it.
std::optional<std::string> meant_file_name(std::string_view written, std::string_view current,
                                           std::string_view target_folder);

}  // namespace quorva
