/*
 * Works out for one row of a plan after the other which file goes where, or why it stays; nothing
 * is moved here. A row must pass in turn the search for its file, the look at its target folder
 * and the choice of a name, and the first objection ends it with a state and a text. The object
 * remembers the files already planned and its verdict on each folder, so the order of the rows
 * counts.
 */
#include "sort/plan_moves.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/paths.h"
#include "files/file_paths.h"
#include "files/folder_tests.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using State = PlannedMove::State;

// Of a new name only the last part counts. Without one the file keeps its own.
fs::path name_in_target(const SortingPlan& row, const fs::path& file) {
  const bool has_new_name = row.rename && !row.rename->empty();
  return has_new_name ? plain_target_folder(*row.rename).filename() : file.filename();
}

std::string ambiguity(const SortingPlan& row, const std::vector<fs::path>& files) {
  std::vector<std::string_view> paths;
  for (const fs::path& file : files) paths.push_back(file.native());
  return fmt::format(
      "Ambiguous source file '{}': {} candidates ({}), skipping to avoid moving the wrong copy", row.file,
      files.size(), fmt::join(paths, ", "));
}

}  // namespace

// The links are resolved on both sides of the later comparison. Were the sorted folder itself
// reached by a link, its targets would otherwise seem to lie outside.
PlanMoves::PlanMoves(const fs::path& folder) : files_(folder), real_folder_(resolve_links(folder)) {}

PlannedMove PlanMoves::plan_row_move_pair(const SortingPlan& row) {
  PlannedMove move = find_file(row);
  // Keeps what is known of the move so far, such as the file it is about.
  const auto stays = [&](State state, std::string problem) {
    move.state = state;
    move.problem = std::move(problem);
    return move;
  };
  if (move.state != State::kMoves) return move;
  if (path_inside_duplicates(move.from, files_.root())) {
    return stays(State::kSetAside,
                 fmt::format("Not moving {}: it is a copy set aside in _Duplicates", move.from.native()));
  }

  move.folder = sanitize_target_folder(files_.root(), row.target_folder);
  const fs::path folder = files_.root() / move.folder;
  const State target = look_at_target(move.folder);
  if (target == State::kIntoDuplicates) {
    return stays(target, fmt::format("Not moving {} into {}: _Duplicates holds set-aside copies only",
                                     move.from.native(), folder.native()));
  }
  if (target == State::kOutside) {
    return stays(target, fmt::format("Refusing to move {} to {}: outside the sorted folder",
                                     move.from.native(), folder.native()));
  }

  const fs::path name = name_in_target(row, move.from);
  if (name.empty()) {
    return stays(State::kUnknown,
                 fmt::format("Plan entry has no usable file name ({}), skipping", row.rename.value_or("")));
  }
  move.to = folder / name;
  // Noted only now: a row that was refused leaves its file to a later row.
  planned_files_.insert(move.from.native());
  return move;
}

PlannedMove PlanMoves::find_file(const SortingPlan& row) {
  const SourceLookup lookup = resolve_source_path(row.file, row.source_path, files_);
  // A file that an earlier row has taken counts as not found, so it can't be planned twice.
  if (lookup.found && !planned_files_.contains(lookup.found->native())) return {.from = *lookup.found};
  return {.state = State::kUnknown,
          .problem = lookup.ambiguous.empty() ? fmt::format("Source file not found, skipping: {}", row.file)
                                              : ambiguity(row, lookup.ambiguous)};
}

State PlanMoves::look_at_target(const fs::path& folder) {
  // The entry says kMoves until a check below changes it. Links are thus resolved once for each
  // folder, however many rows go there.
  const auto [known, is_new] = targets_.try_emplace(folder, State::kMoves);
  if (!is_new) return known->second;
  const fs::path real = resolve_links(files_.root() / folder);
  const bool is_inside = is_within(real.native(), real_folder_.native());
  // Both the path as written and the real one are tested, since a link "Docs" may lead into
  // _Duplicates.
  if (!is_inside) {
    known->second = State::kOutside;
  } else if (path_is_inside_duplicates_folder(("/" / folder).native()) ||
             path_is_inside_duplicates_folder(("/" / real.lexically_relative(real_folder_)).native())) {
    known->second = State::kIntoDuplicates;
  }
  return known->second;
}

}  // namespace quorva
