#include "history/undo/moved_file_trace.h"

#include <algorithm>
#include <chrono>

#include "base/clock.h"
#include "base/log.h"
#include "base/paths.h"
#include "db/ledger/file_tracing.h"
#include "files/move/move.h"
#include "files/paths/file_names.h"
#include "files/paths/skip_rules.h"
#include "files/read/fingerprint.h"
#include "os/file_facts.h"
#include "os/folders.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using Kind = TraceOutcome::Kind;

constexpr size_t kMostExtraRoots = 6;

bool is_folder(const fs::path& path) {
  const auto facts = file_facts_behind_links(path);
  return facts && facts->kind == FileKind::kFolder;
}

bool lies_in(const fs::path& path, const std::vector<fs::path>& folders) {
  return std::ranges::any_of(
      folders, [&](const fs::path& folder) { return is_within(path.native(), folder.native()); });
}

// --- What History says ---

// Whether the file at this path is, by all recorded moves, the one that this operation moved.
bool leads_to(Database& db, const FileOperation& operation, const fs::path& path) {
  const auto last = operations_into_path(db, path.native());
  if (last && last->created_at == operation.created_at) return true;  // Each row has a time of its own.
  return std::ranges::any_of(file_history_by_path(db, path.native()),
                             [&](const HistoryStep& step) { return step.operation.id == operation.id; });
}

// Beside that place, where an undo puts a file whose place is taken.
bool was_restored_beside(Database& db, const std::string& place, const fs::path& path) {
  return is_restored_name(path, place) && last_operation_type_into_path(db, path.native());
}

// Whether the run has taken the file from there, or the file had been there even before. An earlier undo may
// have put it farther back than the run had found it. From where an undo has taken it was a run's place.
bool is_home(Database& db, const FileOperation& operation, const fs::path& path) {
  const auto is_at = [&](const std::string& place) {
    return same_file_path(path, place) || was_restored_beside(db, place, path);
  };
  return is_at(operation.source_path) ||
         std::ranges::any_of(file_history_by_path(db, operation.source_path, operation.created_at),
                             [&](const HistoryStep& step) {
                               const std::string& type = step.session.session_type;
                               const bool was_put_back = type == "undo" || type == "revert";
                               return !was_put_back && is_at(step.operation.source_path);
                             });
}

// --- Copies that the duplicate finder has set aside: another equal file may lie in their place ---

const std::optional<SetAsideIndex>& set_aside_index(Database& db, UndoContext& context) {
  if (context.has_read_set_aside) return context.set_aside;
  context.has_read_set_aside = true;
  try {
    SetAsideIndex index;
    for (auto& [size, hash] : set_aside_duplicate_fingerprints(db)) {
      index.sizes.insert(size);
      index.fingerprints.emplace(size, std::move(hash));
    }
    context.set_aside = std::move(index);
  } catch (const DatabaseError& error) {
    log_warn("Could not read what Find duplicates set aside: {}", error.what());
  }
  return context.set_aside;
}

bool lies_among_duplicates(const fs::path& file) {
  return path_is_inside_duplicates_folder(file.parent_path().native());
}

// When it can't be told, it counts as set aside.
bool was_set_aside(Database& db, const FileOperation& operation) {
  try {
    return later_moves_of_path(db, operation.target_path, operation.created_at).has_value();
  } catch (const DatabaseError& error) {
    log_warn("Could not check the ledger for a duplicates run: {}", error.what());
    return true;
  }
}

// True when the file at the path must not be taken for the operation's own.
bool other_file_after_set_aside(Database& db, UndoContext& context, const FileOperation& operation,
                                const fs::path& path) {
  if (is_folder_move(operation) || operation.operation_type == "duplicate_move") return false;
  if (operation.file_size) {
    const auto& index = set_aside_index(db, context);
    if (index && !index->sizes.contains(*operation.file_size)) return false;
  }
  if (!was_set_aside(db, operation) || lies_among_duplicates(path)) return false;
  const auto last = operations_into_path(db, path.native());
  if (last && (last->session_type == "undo" || last->session_type == "revert"))
    return false;  // It came back.
  log_info("{} was set aside as a duplicate; the file now at {} is not it, leaving it alone",
           operation.file_name, path.native());
  return true;
}

// --- Recognizing a file by what it holds ---

bool has_recorded_content(const FileOperation& operation, const fs::path& path) {
  if (!operation.file_hash) return false;
  const auto fingerprint = file_content_fingerprint(path);
  return fingerprint && fingerprint->hash == operation.file_hash &&
         static_cast<int64_t>(fingerprint->size) == operation.file_size;
}

bool may_be_it(Database& db, UndoContext& context, const FileOperation& operation, const fs::path& path,
               const std::vector<fs::path>& near) {
  const auto facts = file_facts(path);
  if (path == operation.target_path || !facts || facts->kind != FileKind::kFile) return false;
  const auto size = static_cast<int64_t>(facts->size);
  if (size != operation.file_size) return false;
  // One that nobody has touched since before the run was not moved by anybody: it is another one.
  if (!may_be_touched_since(path, parse_time(operation.created_at).value_or(WallTime()))) return false;

  const bool is_elsewhere = is_cloud_placeholder(path);
  if (operation.file_hash && size > 0) {
    if (!is_elsewhere && !has_recorded_content(operation, path)) return false;
  } else if (!lies_in(path, near)) {
    return false;
  }

  const SetAsideIndex& index = *context.set_aside;
  const bool may_be_set_aside = index.sizes.contains(size) && !lies_among_duplicates(path) &&
                                !same_file_path(path, operation.source_path);
  if (may_be_set_aside) {
    const auto fingerprint = file_content_fingerprint(path);
    if (!fingerprint || index.fingerprints.contains({size, fingerprint->hash})) return false;
  }
  // What a run has put there is its own file, however equal.
  return !operations_into_path(db, path.native()) || leads_to(db, operation, path);
}

std::vector<std::string> search_names(const FileOperation& operation) {
  std::vector<std::string> names;
  for (const std::string& name : {fs::path(operation.target_path).filename().native(),
                                  operation.rename_to.value_or(""), operation.file_name}) {
    if (!name.empty() && std::ranges::count(names, name) == 0) names.push_back(name);
  }
  return names;
}

std::optional<fs::path> search(Database& db, UndoContext& context, const FileOperation& operation,
                               const std::vector<fs::path>& within, const std::vector<fs::path>& near) {
  std::vector<fs::path> found;
  for (const std::string& name : search_names(operation)) {
    for (const fs::path& path : context.locator.files_named(name)) {
      if (lies_in(path, within) && may_be_it(db, context, operation, path, near)) found.push_back(path);
    }
  }
  if (found.empty()) return std::nullopt;
  const bool are_equal = operation.file_hash && operation.file_size > 0;
  if (found.size() > 1 && !are_equal) return std::nullopt;
  // The nearest to where it should be.
  const auto shared_length = [&](const fs::path& path) {
    return std::ranges::mismatch(path.native(), operation.target_path).in1 - path.native().begin();
  };
  return *std::ranges::max_element(found, {}, shared_length);
}

// Where the run's paths lead, outside the folders that are searched anyway.
void add_extra_search_roots(UndoContext& context, const std::vector<FileOperation>& operations) {
  std::vector<fs::path> roots;
  for (const FileOperation& operation : operations) {
    for (const std::string& path : {operation.source_path, operation.target_path}) {
      if (roots.size() == kMostExtraRoots || lies_in(path, context.standing_roots) || lies_in(path, roots))
        continue;
      const auto top = volume_top_folder(path);
      const bool holds_home = top && !context.standing_roots.empty() &&
                              is_within(context.standing_roots.front().native(), top->native());
      if (top && !holds_home) roots.push_back(*top);
    }
  }
  if (!roots.empty()) log_info("Undo: also searching {} folder(s)", roots.size());
  context.extra_roots = std::move(roots);
}

}  // namespace

bool is_folder_move(const FileOperation& operation) {
  return operation.operation_type == "folder_move";
}

size_t count_moved_files(const std::vector<FileOperation>& operations) {
  std::unordered_set<std::string_view> places;
  size_t files = 0;
  for (const FileOperation& operation : operations) {
    if (!places.erase(operation.source_path)) ++files;
    places.insert(operation.target_path);
  }
  return files;
}

bool op_path_exists(const FileOperation& operation, const fs::path& path) {
  if (path.empty()) return false;
  if (!is_folder_move(operation)) {
    const auto facts = file_facts_behind_links(path);
    return facts && facts->kind != FileKind::kFolder;
  }
  const auto facts = file_facts(path);
  return facts && facts->kind == FileKind::kFolder;
}

bool is_deleted_from_duplicates(const FileOperation& operation, const std::optional<std::string>& folder) {
  return operation.operation_type == "duplicate_move" && folder && is_folder(*folder);
}

fs::path restored_name(const fs::path& place, int number) {
  const std::string mark = number == 1 ? "restored" : fmt::format("restored {}", number);
  return place.parent_path() / marked_name(place.filename().native(), mark);
}

bool is_restored_name(const fs::path& path, const fs::path& place) {
  const std::string first = restored_name(place, 1);
  return path.native().starts_with(first.substr(0, first.rfind(')')));
}

std::optional<fs::path> volume_top_folder(const fs::path& path) {
  if (!path.is_absolute()) return std::nullopt;
  std::vector<std::string> names;
  for (const fs::path& name : path.parent_path().relative_path()) names.push_back(name);

  // How many names lead to the volume: "/mnt/disk", "/media/ann/stick", "/run/media/ann/stick".
  size_t root = 0;
  if (!names.empty() && names[0] == "home") root = 1;
  if (!names.empty() && names[0] == "mnt") root = 2;
  if (!names.empty() && names[0] == "media") root = 3;
  if (names.size() > 1 && names[0] == "run" && names[1] == "media") root = 4;
  if (names.size() < root) return std::nullopt;  // Among the volumes, in none of them.

  fs::path folder = path.root_path();
  for (size_t i = 0; i < std::min(root + 1, names.size()); ++i) folder /= names[i];
  return folder;
}

void look_for_files_of(Database& db, UndoContext& context, const std::vector<FileOperation>& operations) {
  add_extra_search_roots(context, operations);
  context.moved_on.reset();
  const bool has_folders = std::ranges::any_of(operations, is_folder_move);
  if (has_folders || operations.empty() || has_operation_after(db, operations.back().created_at)) return;
  context.moved_on.emplace();
  for (const FileOperation& operation : operations) context.moved_on->insert(operation.source_path);
}

TraceOutcome trace_moved_file(Database& db, UndoContext& context, const FileOperation& operation,
                              const std::optional<std::string>& folder) {
  const std::string& source = operation.source_path;
  if (is_folder_move(operation)) {
    return op_path_exists(operation, source) ? TraceOutcome{Kind::kAlreadyHome, source} : TraceOutcome{};
  }
  if (operation.operation_type == "duplicate_move" || was_set_aside(db, operation)) {
    log_info("{} was set aside as a duplicate; not searching for it by content", operation.file_name);
    return {};
  }
  if (!set_aside_index(db, context) || context.run.stopped()) return {};

  std::vector<fs::path> sorted;
  if (folder && is_folder(*folder)) sorted.push_back(*folder);
  std::vector<fs::path> near = sorted;
  near.insert(near.end(), context.extra_roots.begin(), context.extra_roots.end());
  if (!context.standing_roots.empty()) {
    near.insert(near.end(), context.standing_roots.begin() + 1, context.standing_roots.end());
  }

  std::optional<fs::path> found;
  if (!sorted.empty() && operation.file_hash && operation.file_size > 0) {
    context.locator.look_into(sorted.front(), context.run);
    if (context.run.stopped()) return {};
    found = search(db, context, operation, sorted, near);
  }
  if (!found) {
    if (!context.has_searched) emit_undo_progress(context, "searching", 0, 0);
    context.has_searched = true;
    std::vector<fs::path> everywhere = near;
    if (!context.standing_roots.empty()) everywhere.push_back(context.standing_roots.front());
    for (const fs::path& root : everywhere) {
      if (is_folder(root)) context.locator.look_into(root, context.run);
    }
    if (context.run.stopped()) return {};
    found = search(db, context, operation, everywhere, near);
  }
  if (!found) return {};
  if (is_home(db, operation, *found)) return {Kind::kAlreadyHome, *found};
  return {lies_in(*found, near) ? Kind::kFound : Kind::kOutside, *found};
}

TraceOutcome find_moved_file(Database& db, UndoContext& context, const FileOperation& operation,
                             const std::optional<std::string>& folder) {
  const auto is_there = [&](const fs::path& path) {
    return op_path_exists(operation, path) && !other_file_after_set_aside(db, context, operation, path);
  };
  const std::string& target = operation.target_path;
  const bool is_untouched = context.moved_on && !context.moved_on->contains(target);
  if (is_untouched && op_path_exists(operation, target)) return {Kind::kAtTarget, target};

  // Where recorded moves have left it; and, if it isn't there, where they have but for those that were
  // undone: then the person has moved it back.
  std::optional<std::string> last_known;
  for (const UndoneMoves undone : {UndoneMoves::kFollowed, UndoneMoves::kPassedOver}) {
    const auto place = trace_file_current_location(db, target, operation.created_at, undone);
    if (!place) break;
    last_known = place;
    if (!is_there(*place) || !leads_to(db, operation, *place)) continue;
    return {is_home(db, operation, *place) ? Kind::kAlreadyHome : Kind::kMovedOn, *place};
  }

  if (is_there(target)) {
    const bool is_its_own = !last_known && leads_to(db, operation, target);
    if (is_its_own || has_recorded_content(operation, target)) return {Kind::kAtTarget, target};
  }
  TraceOutcome outcome = trace_moved_file(db, context, operation, folder);
  if (outcome.kind == Kind::kNotFound) outcome.path = last_known.value_or("");
  return outcome;
}

}  // namespace quorva
