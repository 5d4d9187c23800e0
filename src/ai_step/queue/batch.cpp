/*
 * Picks queued files for the model in two passes. The first, next_batch(), drops rows that have
 * become pointless and holds back files that are being written; the second, take_files_of_rules(),
 * dry-runs the current rules and splits off what they would now handle. The first closes rows in
 * the database, while the second changes just the list it is given and returns the rest to its
 * caller.
 */
#include "ai_step/queue/batch.h"

#include <algorithm>
#include <utility>

#include "ai_step/folders/folder_keys.h"
#include "ai_step/plan/leftover_sort.h"
#include "ai_step/plan/rule_matches.h"
#include "ai_step/store/own_output.h"
#include "files/move/placed_paths.h"
#include "os/read_lease.h"
#include "rules/run/own_output.h"

namespace quorva::ai_step {
namespace {

bool is_still_left_over(PlacedBy& past, const std::string& path,
                        const std::vector<std::string>& filed_folders) {
  if (is_inside_any_folder(path, filed_folders)) return false;
  // A file that the app has placed is no leftover, with one exception: a rule that merely renamed
  // it has not decided where it belongs.
  return !was_placed_by_app(path) || rules::was_only_renamed_by_rule(past, path);
}

bool keeps_returning(const std::string& path, spaces::AutomationLoopTable& loops) {
  // Without an identity the file can't be followed through the loop table, so it is not held to be
  // looping.
  const std::optional<PlacedFileIdentity> file = placed_file_identity(path);
  return file && loops.automation_loop_check(*file, steady_now()).stop;
}

}  // namespace

std::vector<LeftoverEntry> next_batch(Database& db, const spaces::Space& space, const AiStepConfig& config,
                                      const std::vector<std::string>& filed_folders, size_t budget,
                                      spaces::AutomationLoopTable& loops) {
  PlacedBy past(db);
  // The loop check stands last, so a file that fails an earlier test never reaches the loop table.
  // Files with a rule folder skip the leftover test, since lying in a filed folder is normal for
  // them.
  const auto needs_model = [&](const LeftoverEntry& file) {
    return can_be_moved(file.path, space.folder_path) &&
           (file.rule_folder ? config.refine_rule_folders
                             : is_still_left_over(past, file.path, filed_folders)) &&
           !placed_by_ai_step(past, file.path) && !keeps_returning(file.path, loops);
  };
  std::vector<LeftoverEntry> batch, passed_over;
  // A budget of 10 looks at 90 rows at most.
  const size_t most_rows = 4 * budget + 50;  // So that a long queue of stale rows is no long look.
  for (LeftoverEntry& file : load_ai_step_batch(db, space.id, most_rows)) {
    if (batch.size() == budget) break;
    if (!needs_model(file)) {
      passed_over.push_back(std::move(file));
    } else if (look_for_writers(file.path) != Writers::kSome) {
      // A file with a writer lands in neither list, so its row stays open for a later batch.
      batch.push_back(std::move(file));
    }
  }
  mark_queue_flushed(db, space.id, passed_over);
  return batch;
}

std::vector<LeftoverEntry> take_files_of_rules(Database& db, std::vector<LeftoverEntry>& batch,
                                               const std::string& root, const std::vector<rules::Rule>& rules,
                                               const Run& run) {
  rules::RuleInput input{.paths = {}, .root = root, .is_unattended = true};
  for (const LeftoverEntry& file : batch) {
    // Files with a rule folder are left out of the dry run. They get no match, and so stay in the
    // batch below.
    if (!file.rule_folder) input.paths.push_back(file.path);
  }
  std::vector<Sentence> warnings;  // Who runs the rules is told of them.
  const RuleMatches matches = match_rules(db, rules, std::move(input), warnings, run);
  // Stable, so both parts keep the order of the queue. Files that the rules would merely rename or
  // tag stay in the batch.
  const auto of_rules = std::ranges::stable_partition(batch, [&](const LeftoverEntry& file) {
    const auto match = matches.find(file.path);
    return match == matches.end() || !match->second.is_filed();
  });
  // Copied out before the erase, which would end the range.
  std::vector<LeftoverEntry> taken(of_rules.begin(), of_rules.end());
  batch.erase(of_rules.begin(), of_rules.end());
  return taken;
}

}  // namespace quorva::ai_step
