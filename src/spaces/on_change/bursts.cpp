#include "spaces/on_change/bursts.h"

#include <algorithm>

#include "db/ledger/recent_moves.h"
#include "files/move/running_operations.h"
#include "rules/language/folders.h"

namespace quorva::spaces {
namespace {

// As long as the notice of the files before is still to be seen (ui/spaces/notices): its Undo takes back
// the whole entry.
constexpr std::chrono::seconds kLongestPause{25};

}  // namespace

const Bursts::Burst& Bursts::open(const Space& space) {
  Burst& burst = bursts_[space.id];
  const uint64_t checks = count_undo_checks(db_);
  if (burst.undo_checks != checks || is_over(burst, space)) burst = {.undo_checks = checks};
  burst.folder = space.folder_path;
  return burst;
}

const Bursts::Burst& Bursts::add(const Space& space, const rules::RulesRunResult& ran) {
  Burst& burst = bursts_[space.id];
  for (const rules::RuleRunResult& result : ran.results) {
    if (result.moves.empty()) continue;
    if (burst.entries.emplace(result.rule_id, result.session_id).second) {
      burst.session_ids.push_back(result.session_id);
    }
    for (const auto& [from, to] : result.moves) {
      if (burst.places.erase(from) == 0) ++burst.files;  // Else another rule has moved it before.
      burst.places.insert(to);
      burst.are_only_renamed &= rules::folder_of(from) == rules::folder_of(to);
    }
    burst.last_file = steady_now();
    burst.last_file_stored = stored_now();
  }
  return burst;
}

bool Bursts::is_over(const Burst& burst, const Space& space) const {
  return burst.folder != space.folder_path || steady_now() - burst.last_file >= kLongestPause ||
         !std::ranges::all_of(burst.session_ids, [&](const std::string& id) {
           return may_go_on_with(db_, id, burst.last_file_stored);
         });
}

}  // namespace quorva::spaces
