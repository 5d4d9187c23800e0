#include "sort/apply/continuation.h"

#include <map>
#include <utility>

#include "base/log.h"
#include "db/ledger/file_operations.h"

namespace quorva {
namespace {

// Where each file lay before the run, and where it lies now. A file may have moved more than once, and
// another may have taken its old place meanwhile.
std::map<std::string, std::string> places_now(const std::vector<FileOperation>& operations) {
  std::map<std::string, std::string> first_of;  // By the place now.
  for (const FileOperation& operation : operations) {
    if (operation.undone || operation.operation_type == "duplicate_move") continue;
    auto moved = first_of.extract(operation.source_path);
    first_of[operation.target_path] = moved ? moved.mapped() : operation.source_path;
  }
  std::map<std::string, std::string> now;
  for (auto& [place, first] : first_of) now.emplace(std::move(first), place);
  return now;
}

}  // namespace

std::unordered_set<std::string> remap_plan_for_continuation(std::vector<SortingPlan>& plan, Database& db,
                                                            const std::string& session_id) {
  std::map<std::string, std::string> now;
  try {
    now = places_now(list_session_operations(db, session_id));
  } catch (const Error& error) {
    log_warn("Could not load prior operations for session {}: {}", session_id, error.what());
    return {};
  }
  std::unordered_set<std::string> places;
  for (SortingPlan& row : plan) {
    const auto moved = row.source_path ? now.find(*row.source_path) : now.end();
    if (moved == now.end()) continue;
    row.source_path = moved->second;
    places.insert(moved->second);
  }
  return places;
}

}  // namespace quorva
