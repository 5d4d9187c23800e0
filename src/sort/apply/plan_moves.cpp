/*
 * Turns a plan row into one file and one destination, or into the state that keeps it from moving.
 * The source and the new name are settled first, and only then the target. A PlanMoves object
 * remembers which files it has given out and which targets it has looked at, so the same object
 * has to serve all rows of a plan.
 */
#include "sort/apply/plan_moves.h"

#include <utility>

#include "base/paths.h"
#include "files/paths/file_paths.h"
#include "files/paths/skip_rules.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using State = PlannedMove::State;

}  // namespace

bool stays_in_folder(const SortingPlan& row, const fs::path& sorted_folder) {
  const fs::path file = row.source_path.value_or("");
  return row.source_path && file == sorted_folder / row.target_folder / file.filename();
}

PlanMoves::PlanMoves(const fs::path& folder) : files_(folder), real_folder_(resolve_links(folder)) {}

PlannedMove PlanMoves::plan_row_move_pair(const SortingPlan& row) {
  SourceLookup file = resolve_source_path(row.file, row.source_path, files_);
  if (!file.found) return {.state = file.ambiguous.empty() ? State::kGone : State::kUnknown};
  // Only a row that really moves claims its file. One that failed leaves it to a later row.
  if (planned_files_.contains(file.found->native())) return {.state = State::kUnknown};
  if (lies_in_reserved_folder(*file.found, files_.root())) return {.state = State::kSetAside};
  const std::string name = planned_name(row.rename, file.found->filename());
  if (name.empty()) return {.state = State::kUnknown};

  PlannedMove move{.from = std::move(*file.found)};
  const Target& target = look_at_target(row.target_folder, stays_in_folder(row, files_.root()));
  move.folder = target.folder;
  move.state = target.state;
  move.to = files_.root() / move.folder;
  move.to /= name;
  if (move.state == State::kMoves) planned_files_.insert(move.from);
  return move;
}

const PlanMoves::Target& PlanMoves::look_at_target(const std::string& written, bool is_own_folder) {
  const auto [known, is_new] = targets_.try_emplace({written, is_own_folder});
  auto& [folder, state] = known->second;
  if (!is_new) return known->second;
  // The file's own folder is taken as written, since a sanitized name could differ and lead the
  // file elsewhere.
  folder = way_as_spelled_there(
      files_.root(), is_own_folder ? fs::path(written) : sanitize_target_folder(files_.root(), written));
  // Links are followed on both sides, so a link below the root that points elsewhere counts as
  // outside. The reserved folders are looked for in the written way and in the resolved one.
  const fs::path real = resolve_links(files_.root() / folder);
  const bool is_inside = is_within(real.native(), real_folder_.native());
  if (!is_inside) {
    state = State::kOutside;
  } else if (path_is_in_reserved_folder(("/" / folder).native()) ||
             path_is_in_reserved_folder(("/" / real.lexically_relative(real_folder_)).native())) {
    state = State::kIntoReserved;
  }
  return known->second;
}

}  // namespace quorva
