// The folder that is sorted: its name, and what lies below it.
#pragma once

#include <optional>
#include <set>
#include <span>
#include <string>

#include "sort/planners/planner.h"
#include "sort/planners/without_model/file_to_place.h"
#include "sort/prepare/plain_wish.h"

namespace quorva::without_model {

struct SortedFolder {
  SortedFolder(const SortToPlan& sort, std::span<const FileToPlace> files);

  std::string name;
  std::optional<FileKind> kind;  // Of all files that are sorted, if they have one.
  SettledOptions settled;
  // In the order of their names, so that a plan doesn't depend on the order of the files.
  std::set<std::string, std::less<>> folders;
};

}  // namespace quorva::without_model
