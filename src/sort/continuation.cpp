/*
 * Points the rows of a plan at the places where a session's recorded moves have left the files. A
 * row is looked up by its path first, then by its name, and the number of rows changed is
 * returned. If the moves cannot be loaded, the plan stays untouched and the answer is 0.
 */
#include "sort/continuation.h"

#include <filesystem>
#include <map>
#include <optional>
#include <utility>

#include "base/log.h"
#include "base/paths.h"
#include "db/file_operations.h"

namespace quorva {
namespace {

// Where each file lay before the run, and where it lies now. A file may have moved more than once, and
// another may have taken its old place meanwhile.
std::map<std::string, std::string> places_now(const std::vector<FileOperation>& operations) {
  std::map<std::string, std::string> first_of;  // By the place now.
  for (const FileOperation& operation : operations) {
    if (operation.undone || operation.operation_type == "duplicate_move") continue;
    // Relies on the oldest move coming first: A to B stores B with first place A, then B to C
    // takes that entry out and stores C with A.
    auto moved = first_of.extract(operation.source_path);
    first_of[operation.target_path] = moved ? std::move(moved.mapped()) : operation.source_path;
  }
  std::map<std::string, std::string> now;
  for (auto& [place, first] : first_of) now.emplace(std::move(first), place);
  return now;
}

bool is_gone(const std::string& path) {
  std::error_code unknown;
  // A link whose target is missing still counts as there, and so does a path that cannot be
  // examined.
  return std::filesystem::symlink_status(path, unknown).type() == std::filesystem::file_type::not_found;
}

}  // namespace

size_t remap_plan_for_continuation(std::vector<SortingPlan>& plan, Database& db,
                                   const std::string& session_id) {
  std::map<std::string, std::string> now;
  try {
    now = places_now(list_session_operations(db, session_id));
  } catch (const Error& error) {
    log_warn("Could not load prior operations for session {}: {}", session_id, error.what());
    return 0;
  }
  std::multimap<std::string_view, const std::string*> by_name;
  // The pointers lead into now, which must not change while by_name is in use.
  for (const auto& [first, place] : now) by_name.emplace(search_name(first), &place);

  size_t changed = 0;
  for (SortingPlan& row : plan) {
    const auto moved = row.source_path ? now.find(*row.source_path) : now.end();
    if (moved != now.end()) {
      row.source_path = moved->second;
      ++changed;
    } else if (by_name.count(row.file) == 1 && (!row.source_path || is_gone(*row.source_path))) {
      // Two moved files of the same name leave the row as it is.
      row.source_path = *by_name.find(row.file)->second;
      ++changed;
    }
  }
  return changed;
}

}  // namespace quorva
