#include "rules/run/execution.h"

#include <deque>

#include "base/log.h"
#include "files/backup/backups.h"
#include "files/backup/rule_backup.h"
#include "rules/run/file_actions.h"
#include "rules/run/run_progress.h"

namespace quorva::rules {
namespace {

LedgerRun open_history(Database& db, const LedgerRun::Entry& entry) {
  try {
    return LedgerRun(db, entry);
  } catch (const Error& error) {
    throw Error(kNotRecorded, {{"cause", error.sentence()}});
  }
}

// History can undo the run without it, so a failure doesn't stop the run.
std::optional<std::filesystem::path> try_backup(const std::string& session_id,
                                                const std::vector<std::filesystem::path>& files,
                                                const Run& run) {
  report_progress(run, RunPhase::kBackup, 0, files.size());
  try {
    return create_rule_run_backup(session_id, files, run);
  } catch (const Error& error) {
    log_warn("Rule execution backup failed (proceeding): {}", error.what());
    return std::nullopt;
  }
}

// Each round makes all moves that are wanted. There is another only for files whose rule lets a failure pass.
void act_on_all(std::deque<FileActions>& files, LedgerRun* history, const Run& run) {
  size_t done = 0;
  const auto count_if_done = [&](const FileActions& file) {
    if (file.is_done()) report_progress(run, RunPhase::kChanging, ++done, files.size());
  };
  while (!run.stopped()) {
    std::vector<LedgerMove> moves;
    std::vector<FileActions*> movers;
    for (FileActions& file : files) {
      if (file.is_done() || run.stopped()) continue;
      if (auto move = file.wanted_move()) {
        moves.push_back(std::move(*move));
        movers.push_back(&file);
      } else {
        file.finish_in_place();
        count_if_done(file);
      }
    }
    if (moves.empty()) return;
    history->move_all(moves, run, [&](size_t i, const auto& moved) {
      movers[i]->take_result(moved);
      count_if_done(*movers[i]);
    });
  }
}

}  // namespace

void execute_plan(Database& db, const RulePlan& plan, const LedgerRun::Entry& entry, const Run& run,
                  RuleRunResult& result) {
  std::deque<FileActions> files;
  std::vector<std::filesystem::path> moving;
  const FileActions* owner = nullptr;  // Of those behind it.
  for (const PlannedFile& file : plan.files) {
    if (!file.is_acted_on()) continue;
    const FileActions& added = files.emplace_back(plan, file, file.with.empty() ? nullptr : owner);
    if (file.with.empty()) owner = &added;
    if (file.target != file.path || !file.impossible.empty()) moving.emplace_back(file.path);
  }

  if (moving.empty()) {
    act_on_all(files, nullptr, run);
  } else {
    LedgerRun history = open_history(db, entry);
    const auto backup = try_backup(entry.id, std::exchange(moving, {}), run);
    act_on_all(files, &history, run);
    const bool has_moved = history.close().moved > 0;
    if (has_moved) result.session_id = entry.id;
    if (backup) has_moved ? prune_rule_backups(*backup) : drop_rule_run_backup(*backup);
  }
  for (FileActions& file : files) file.add_to(result);
}

}  // namespace quorva::rules
