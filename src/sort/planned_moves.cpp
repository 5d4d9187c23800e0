/*
 * Finds the file of each plan row and builds its destination, without touching the disk's
 * contents. planned_move reports what stands in the way as a state, and files_to_move keeps the
 * sources of those rows that have nothing against them.
 */
#include "sort/planned_moves.h"

#include "base/text.h"
#include "files/file_paths.h"
#include "files/folder_tests.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// People and models write "\" for "/" in a new name, too. Empty when there is no usable one.
std::string final_name(const SortingPlan& row, const fs::path& source) {
  // A new name "a\b.txt" gives "b.txt", and "a/" gives nothing.
  const std::string name =
      row.rename ? fs::path(with_plain_slashes(*row.rename)).filename() : source.filename();
  // The first two would mean a folder, not a file in it.
  return name == "." || name == ".." || to_valid_utf8(name) != name ? "" : name;
}

}  // namespace

PlannedMove planned_move(const SortingPlan& row, FileNameIndex& files) {
  using State = PlannedMove::State;
  PlannedMove move;
  SourceLookup lookup = resolve_source_path(row.file, row.source_path, files);
  if (!lookup.found) {
    move.state = lookup.ambiguous.empty() ? State::kNotFound : State::kAmbiguous;
    move.ambiguous = std::move(lookup.ambiguous);
    return move;
  }
  move.source = std::move(*lookup.found);
  move.folder = sanitize_target_folder(files.root(), row.target_folder);
  const std::string name = final_name(row, move.source);
  // Filled in before the checks, so a destination alone doesn't mean that the file moves: the
  // state decides.
  move.destination = files.root() / move.folder / name;
  // The first reason wins: a copy set aside is reported as that, even if its name is unusable.
  if (path_inside_duplicates(move.source, files.root())) {
    move.state = State::kIsSetAside;
  } else if (path_is_inside_duplicates_folder(("/" / move.folder).native())) {
    move.state = State::kWouldBeSetAside;
  } else if (name.empty()) {
    move.state = State::kHasNoName;
  }
  return move;
}

std::vector<fs::path> files_to_move(const std::vector<SortingPlan>& plan, FileNameIndex& files) {
  std::vector<fs::path> sources;
  for (const SortingPlan& row : plan) {
    PlannedMove move = planned_move(row, files);
    if (move.state == PlannedMove::State::kMoves) sources.push_back(std::move(move.source));
  }
  return sources;
}

}  // namespace quorva
