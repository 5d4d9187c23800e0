#include "sort/apply/final_names.h"

#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "files/move/move.h"
#include "history/ledger/ledger_run.h"
#include "os/file_facts.h"
#include "sort/apply/plan_moves.h"

namespace quorva {
namespace fs = std::filesystem;

const json::Record FinalName::record{
    "FinalName",
    json::field("file", &FinalName::file),
    json::field("name", &FinalName::name),
    json::field("isNumbered", &FinalName::is_numbered),
};

namespace {

using Paths = std::unordered_set<std::string>;

// The disk while a LedgerRun works. It finds the names of many files together, before the first of them
// moves: so a name that one of these leaves is free for the next group only.
class DiskDuringRun {
 public:
  explicit DiskDuringRun(const std::vector<std::string>& leaving) : left_(leaving.begin(), leaving.end()) {}

  // Nothing when the file stays, because it lies there already or no name is free.
  std::optional<fs::path> move(const fs::path& from, const fs::path& to) {
    if (sources_.size() >= LedgerRun::kMovesAtOnce || taken_.contains(from) || sources_.contains(to)) {
      left_.merge(sources_);
      sources_.clear();
      last_numbers_.clear();
    }
    const auto is_free = [&](const fs::path& place) {
      return !taken_.contains(place) && (left_.contains(place) || !file_facts(place));
    };
    try {
      auto place = find_free_name(from, to, is_free, &last_numbers_[to]);
      if (!place) return place;
      sources_.insert(from);
      taken_.insert(*place);
      return place;
    } catch (const Error&) {  // The run will tell why.
      return std::nullopt;
    }
  }

 private:
  Paths left_, taken_;  // Places that files have left, and those that they have got.
  Paths sources_;       // Of the files whose names are found together.
  std::unordered_map<std::string, int> last_numbers_;  // By the paths that these want.
};

}  // namespace

std::vector<FinalName> final_names(const std::vector<SortingPlan>& plan, const fs::path& folder,
                                   const std::vector<std::string>& leaving) {
  DiskDuringRun disk(leaving);
  std::vector<FinalName> names;
  PlanMoves moves(folder);
  for (const SortingPlan& row : plan) {
    const PlannedMove move = moves.plan_row_move_pair(row);
    if (move.state != PlannedMove::State::kMoves) continue;
    const auto place = disk.move(move.from, move.to);
    if (!place || place->filename() == move.from.filename()) continue;
    names.push_back({row.source_path.value_or(row.file), place->filename(), *place != move.to});
  }
  return names;
}

}  // namespace quorva
