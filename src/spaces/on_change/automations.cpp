/*
 * Takes one changed file at a time through the rules of its Space. A file that was already handled
 * in this state ends at once, and one that has changed since its turn came is put off. Then come
 * the Space's switches, the depth, reserved folders and earlier moves by the program, then the
 * check for loops, and only then do the rules run, under a guard. The outcome feeds the loop
 * table, the burst, the reports and the first notice, and what the rules left over goes to the AI
 * step if that is active.
 */
#include "spaces/on_change/automations.h"

#include <algorithm>

#include "base/log.h"
#include "db/ledger/file_operations.h"
#include "db/ledger/recent_moves.h"
#include "db/settings.h"
#include "files/paths/drives.h"
#include "files/paths/file_paths.h"
#include "files/paths/skip_rules.h"
#include "history/ledger/identity.h"
#include "history/undo/file_revert.h"
#include "rules/language/checks.h"
#include "rules/run/rules_in_order.h"
#include "rules/run/stored_rules.h"
#include "spaces/on_change/run_outcome.h"

namespace quorva::spaces {
namespace {

constexpr std::ptrdiff_t kDeepestWithSubfolders = 10;  // 1 is a file in the Space's own folder.

bool within_automation_depth(Database& db, const ChangedFile& file) {
  const auto way = relative_path_under(file.path, file.space.folder_path);
  // With the Space on /in, /in/a.txt has depth 1 and /in/x/y/a.txt depth 3. The second passes only
  // with the setting on, and a file at depth 11 does not pass at all.
  const std::ptrdiff_t depth = way ? std::distance(way->begin(), way->end()) : 1;
  if (depth <= 1) return true;
  const auto subfolders = read_setting_if_readable(db, "automation_include_subfolders");
  return (subfolders == "1" || subfolders == "true") && depth <= kDeepestWithSubfolders;
}

// A date also stands in the text, but the first one there may be that of an order.
bool goes_by_content(const rules::Rule& rule) {
  return rules::uses_entity_variables(rule.actions) || rules::uses_written_dates(rule.actions);
}

// A rule that fails to load is only logged and the others still run, so the answer may be shorter
// than the Space's own list, or empty.
std::vector<std::string> enabled_on_change_rules(Database& db, const Space& space) {
  const rules::RulesInOrder loaded = rules::load_rules_in_order(db, space.rule_ids);
  for (const Sentence& error : loaded.load_errors) {
    log_debug("Watcher: skipping an on-change rule (load failed: {})", error.text);
  }
  std::vector<std::string> ids;
  for (const rules::Rule& rule : loaded.rules) ids.push_back(*rule.id);
  return ids;
}

}  // namespace

bool is_own_placing(const std::string& path, const FileFacts& facts) {
  return was_placed_by_app(path, facts) || was_placed_by_app(resolve_links(path), facts);
}

bool was_put_back(Database& db, const std::string& path) {
  const auto facts = file_facts(path);
  if (!facts) return false;
  try {
    const auto identity = identity_of(path);
    if (identity && was_moved_from(db, path, *identity)) return true;
    const std::optional<LastMoveInto> move = operations_into_path(db, path);
    // With no recorded move into this path, or a file that no longer matches that move, there is
    // nothing that could have been put back.
    if (!move || check_file_unchanged(*move, path)) return false;
    // An equal file that came later is another one. Only from another disk does one come back as a new file.
    std::filesystem::path before = move->source_path;
    while (!file_facts(before) && before.has_relative_path()) before = before.parent_path();
    // Without an identity, the match with the last move is enough, and the file is left alone.
    return !identity || was_moved_to(db, path, *identity) || file_facts(before)->volume != facts->volume;
  } catch (const DatabaseError&) {
    return false;  // Without History no rule runs anyway.
  }
}

OnChangeAutomations::OnChangeAutomations(Database& db, OcrService& ocr, const SpaceState& spaces,
                                         rules::AutomationGuards& guards, Events& events,
                                         WatcherNotices& notices)
    : db_(db),
      ocr_(ocr),
      spaces_(spaces),
      guards_(guards),
      notices_(notices),
      reports_(events),
      bursts_(db) {}

OnChangeAutomations::Outcome OnChangeAutomations::automations_after_event(ChangedFile& file, const Run& run) {
  // The facts are part of the question, not just the path, so a file that is changed later can
  // have its turn again.
  if (rules_ran_.rules_already_ran(file.space.id, file.path, file.facts)) return Outcome::kDone;
  if (!is_as_it_was(file, run)) return Outcome::kPutOff;  // Reading it may have taken minutes.
  // The run changes file.path when a rule moves the file, but the memo must know it by the path it
  // came with.
  const std::string path = file.path;
  const Outcome outcome = run_on_change_automations(file, run);
  // The other outcomes are not noted, or the file would be turned away when it comes again
  // unchanged.
  if (outcome == Outcome::kDone) rules_ran_.note(file.space.id, path, file.facts);
  return outcome;
}

bool OnChangeAutomations::need_reading(const ChangedFile& file, const Run& run) {
  const std::vector<rules::Rule> rules = rules::load_rules_in_order(db_, file.space.rule_ids).rules;
  // Planning is spared when no rule goes by content.
  if (std::ranges::none_of(rules, goes_by_content)) return false;
  bool is_needed = false;
  std::vector<Sentence> errors;  // The run tells them.
  rules::plan_rules_in_order(db_, rules,
                             {.paths = {file.path},
                              .root = file.space.folder_path,
                              .is_unattended = true,
                              .ocr = &ocr_,
                              .listings = &listings_},
                             run, errors, [&](const rules::Rule& rule, const rules::RulePlan& plan, bool) {
                               // A rule counts only if its plan takes this file: one that goes by
                               // content but matches other files needs no reading here.
                               is_needed = is_needed || (!plan.files.empty() && goes_by_content(rule));
                             });
  return is_needed;
}

OnChangeAutomations::Outcome OnChangeAutomations::run_on_change_automations(ChangedFile& file,
                                                                            const Run& run) {
  const SteadyTime begin = steady_now();
  // Asked once, so that the tests below and the handover after the run go by the same answer.
  const bool has_ai_step = ai_step_.is_active(file.space.id);
  std::optional<SkipReason> skip = reason_to_skip(file, has_ai_step);
  std::vector<std::string> rule_ids;
  if (!skip) rule_ids = enabled_on_change_rules(db_, file.space);
  if (!skip && rule_ids.empty() && !has_ai_step) skip = SkipReason::kNoEnabledRules;
  // A skip counts as done, so the caller notes it and the same file is not tested again.
  if (skip) {
    reports_.skipped(file.space, *skip, run);
    return Outcome::kDone;
  }

  // Taken before the run, while the file still lies at this path. Without an identity there is
  // neither a check for loops nor a count of passes.
  const auto identity = placed_file_identity(file.path);
  if (identity && keeps_returning(file, *identity, run)) return Outcome::kDone;
  // An empty list gets this far only with an active AI step, which then takes the file as it lies.
  if (rule_ids.empty()) {
    ai_step_.take(file.space, {file.path, std::nullopt});
    return Outcome::kDone;
  }

  const auto ran = run_guarded(file, rule_ids, run);
  if (!ran) return Outcome::kPutOff;
  const uint32_t passes = note_moves(*ran, identity);
  // A pause is no failure, nor is a drive that was pulled meanwhile.
  const bool was_pulled = !file_facts(file.path) && is_drive_away(db_, file.space.folder_path);
  // Once something was processed the file is not put off, even when the run was stopped: the moves
  // have happened and must be reported.
  if (ran->files.processed == 0 && (run.stopped() || was_pulled)) return Outcome::kPutOff;
  if (has_ai_step && !run.stopped()) {
    if (const auto leftover = leftover_of(db_, file.space, file.path, *ran))
      ai_step_.take(file.space, *leftover);
  }
  reports_.ran(file.space, file.path, *ran, bursts_.add(file.space, *ran), {begin, passes}, run);
  give_first_notice(file, *ran, run);
  // Comes after the reports and the notice, which name the file by its old path. Where no new
  // place is known, the old path stays.
  file.path = rules::leftover_paths({file.path}, *ran).at(file.path).value_or(file.path);
  return is_target_away(*ran) ? Outcome::kTargetAway : Outcome::kDone;
}

// The order matters, as the first reason found is the one reported. The question to History stands
// last, and is spared for a new file, which can't be one that was put back.
std::optional<SkipReason> OnChangeAutomations::reason_to_skip(const ChangedFile& file,
                                                              bool has_ai_step) const {
  if (!file.space.auto_run_on_change) return SkipReason::kSpaceNotOnChange;
  if (file.space.rule_ids.empty() && !has_ai_step) return SkipReason::kNoRules;
  if (!within_automation_depth(db_, file)) return SkipReason::kSubfoldersOff;
  if (lies_in_reserved_folder(file.path, file.space.folder_path)) return SkipReason::kReservedFolder;
  if (is_own_placing(file.path, file.facts) || (!file.is_new && was_put_back(db_, file.path)))
    return SkipReason::kPlacedByQuorva;
  return std::nullopt;
}

bool OnChangeAutomations::keeps_returning(const ChangedFile& file, const PlacedFileIdentity& identity,
                                          const Run& run) {
  const LoopVerdict verdict = loops_.automation_loop_check(identity, steady_now());
  // Only the verdict that first stops the file is reported; later ones stop it silently.
  if (verdict.newly_stopped) reports_.loop_stopped(file.space, file.path, identity, verdict.passes, run);
  return verdict.stop;
}

// Nothing when the file or its Space is no longer as before the wait. The guard is gone before anybody hears
// of the run, or an Undo that is pressed at once would be refused.
std::optional<rules::RulesRunResult> OnChangeAutomations::run_guarded(
    const ChangedFile& file, const std::vector<std::string>& rule_ids, const Run& run) {
  const auto [guard, waited] = guards_.wait_for_undo_then_guard(db_, rule_ids, file.space.folder_path, run);
  if (!guard) return std::nullopt;
  if (waited.count() > 0) reports_.waited(waited, run);
  // The wait may have been for an undo that put this very file here, so that test is repeated
  // along with the others.
  if (!is_as_it_was(file, run) || is_own_placing(file.path, file.facts)) return std::nullopt;
  // The guard lives until this returns. Asking for the open burst also starts a fresh one when the
  // last is over, and the moves of this run are later added to that same burst.
  return rules::run_rules_in_order(db_, rule_ids,
                                   {.paths = {file.path},
                                    .root = file.space.folder_path,
                                    .is_unattended = true,
                                    .lasting_folders = spaces_.folders(),
                                    .continued_entries = bursts_.open(file.space).entries,
                                    .ocr = &ocr_,
                                    .listings = &listings_},
                                   run);
}

// The Space is compared as a whole, so any edit, even of its name, holds the file back. A removed
// Space is found as nothing, which equals no Space.
bool OnChangeAutomations::is_as_it_was(const ChangedFile& file, const Run& run) {
  return !unfinished_.is_unfinished(file.path, file.facts) && spaces_.find(file.space.id) == file.space &&
         !run.stopped();
}

// Answers the file's passes within the hour; 0 when it has stayed.
uint32_t OnChangeAutomations::note_moves(const rules::RulesRunResult& ran,
                                         const std::optional<PlacedFileIdentity>& identity) {
  // However many rules have moved the file, one run counts as one pass.
  bool has_moved = false;
  for (const rules::RuleRunResult& result : ran.results) {
    has_moved |= !result.moves.empty();
  }
  return has_moved && identity ? loops_.automation_pass_record(*identity, steady_now()) : 0;
}

void OnChangeAutomations::give_first_notice(const ChangedFile& file, const rules::RulesRunResult& ran,
                                            const Run& run) {
  for (const rules::RuleRunResult& result : ran.results) {
    // The first rule with a successful move gives the notice and ends the search. If it moved the
    // file from a to b to c, the notice names c.
    if (!has_succeeded(result, "MOVE") || result.moves.empty()) continue;
    return notices_.first_fire_notice(file.path, result.moves.back().to, run);
  }
}

}  // namespace quorva::spaces
