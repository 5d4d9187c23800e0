/*
 * Plans what a rule would do to the given files and puts the plan into sentences: a row for each
 * file and action, and notes about the rule as a whole. Both entry points go through
 * preview_rule(), which plans, describes the files, gathers the notes and then hands the plan to
 * follow_plan(). The RuleInput and the PlannedDisk are carried from one call to the next, so that
 * a later draft starts from what an earlier one would have left.
 */
#include "rules/run/preview.h"

#include <algorithm>
#include <span>
#include <tuple>
#include <unordered_map>

#include "base/paths.h"
#include "base/text.h"
#include "knowledge/reading/begun_readings.h"
#include "rules/language/canonical.h"
#include "rules/language/checks.h"
#include "rules/language/folders.h"
#include "rules/language/problems.h"
#include "rules/run/condition_stats.h"
#include "rules/run/preview_phrases.h"
#include "rules/run/rules_in_order.h"
#include "rules/run/run_phrases.h"
#include "rules/run/safe_folders.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

using Notes = std::vector<Sentence>;

// --- The rows of one file ---

ActionDescription skipped(ActionDescription row, Sentence description) {
  row.description = std::move(description);
  row.skipped = true;
  return row;
}

// For reasons that come as sentences of their own. Those known beforehand have a phrase each, such
// as kSkippedSameName.
Sentence skipped_because(Sentence reason) {
  return {kSkipped, {{"reason", std::move(reason)}}};
}

ActionDescription row_for(const ReadyAction& action) {
  return {action.action.action_type, {}, action.action.params};
}

// A phrase has a fixed set of slots, so the tags are nested one by one: for a, b and c, `tags` is
// first "a", then "a, b", then "a, b, c", the list so far going into {tags} each time.
Sentence describe_tags(const TagSpec& change, std::string_view name) {
  if (change.tags.empty()) return {kWouldDropTags, {{"name", name}}};  // The others have some.
  // front() and subspan(1) need at least one tag, which the return above ensures.
  Sentence tags(change.tags.front());
  for (const std::string& tag : std::span(change.tags).subspan(1))
    tags = {kMoreTags, {{"tags", std::move(tags)}, {"tag", tag}}};
  const Phrase& phrase = change.mode == TagMode::kAdd      ? kWouldAddTags
                         : change.mode == TagMode::kRemove ? kWouldRemoveTags
                                                           : kWouldReplaceTags;
  // None of these texts shows {count}; it serves the choice between "the tag" and "the tags".
  return {phrase, {{"count", change.tags.size()}, {"tags", std::move(tags)}, {"name", name}}};
}

// For a move or a rename that has a step. The first reason that fits is the one told: a name that
// has to stay, then a text that isn't found, then a step that ends where it began.
ActionDescription describe_step(const ReadyAction& action, const PlannedFile& file, const PlannedStep& step) {
  ActionDescription row = row_for(action);
  const PreparedAction& prepared = file.actions.prepared[step.action];
  const bool is_move = action.kind == ActionKind::kMove;
  json::Value::Object& details = *row.details.get<json::Value::Object>();
  // Replaces whatever the rule's parameters hold under this key by the text filled in for this
  // file.
  details[is_move ? "destination" : "pattern"] = prepared.text;
  details.merge(step_details(action, step));
  // If a move also changes the name, the whole new path is told instead of the folder: a.pdf that
  // would become "a 2.pdf" in /x is moved to "/x/a 2.pdf", not to "/x".
  const std::string_view folder = folder_of(step.to), name = name_of(step.from), new_name = name_of(step.to);
  if (is_move) row.target_path = folder;
  // Either this step changes nothing, or the file ends where it started, as after a rename that a
  // later one takes back.
  const bool stays = step.from == step.to || file.target == file.path;
  // A move into the folder where the file already is falls through to the plainer reasons below,
  // as it isn't the name that holds it back.
  if (stays && file.name_stays && !(is_move && step.from == step.to))
    return skipped(row, skipped_because(*file.name_stays));
  // Has to come before the check for an equal path: a name without the text may stay the same too,
  // and then the missing text is what explains it.
  if (prepared.finds_nothing) return skipped(row, kSkippedNothingFound);
  if (step.from == step.to) return skipped(row, is_move ? kSkippedSameFolder : kSkippedSameName);
  // The name is told with the folder where it gets a number there.
  row.description =
      is_move ? Sentence(kWouldMove, {{"name", name}, {"folder", name == new_name ? folder : step.to}})
              : Sentence(kWouldRename, {{"name", name}, {"new_name", new_name}});
  return row;
}

// Why nothing comes of an action, if that is so.
std::optional<Sentence> reason_to_skip(const ReadyAction& action, const PlannedFile& file, size_t place) {
  // The order decides which reason is told. The first two concern the whole file, so one failed
  // action gives all rows of the file the same reason; the last two concern a single action.
  if (file.is_own_output) return kSkippedOwnOutput;
  if (file.actions.failure) return skipped_because(file.actions.failure->reason);
  // An action without a kind must have its problem set, since it is read here unasked.
  if (!action.kind) return skipped_because(*action.problem);
  const auto obstacle = file.impossible.find(place);
  return obstacle == file.impossible.end() ? std::nullopt : std::optional(skipped_because(obstacle->second));
}

}  // namespace

// Walks the actions and, beside them, the steps. Each move or rename that reason_to_skip() lets
// through takes the next step, so steps_of() has to yield exactly one for it, in the same order.
// Otherwise a step would be told with the wrong action, or the iterator would run past the end.
FileActionPreview describe_file(const RulePlan& plan, const PlannedFile& file) {
  FileActionPreview preview{file.path, {}};
  std::vector<PlannedStep> steps;
  if (file.is_acted_on()) {
    // Asks the same map as reason_to_skip(), so that an action skipped as impossible has no step
    // either.
    const auto is_impossible = [&](size_t action) { return file.impossible.contains(action); };
    steps = steps_of(plan.actions, file, file.path, is_impossible,
                     file.target == file.path ? std::nullopt : std::optional(file.target));
  }
  auto step = steps.begin();
  for (size_t i = 0; i < plan.actions.size(); ++i) {
    const ReadyAction& action = plan.actions[i];
    // Comes before `prepared` is indexed below, so actions of a failed file never get that far.
    if (auto reason = reason_to_skip(action, file, i)) {
      preview.actions.push_back(skipped(row_for(action), std::move(*reason)));
      // The rule has already dealt with this file, so the folder in which it lies is told as that
      // of the move.
      if (file.is_own_output && action.kind == ActionKind::kMove)
        preview.actions.back().target_path = folder_of(file.path);
    } else if (action.kind == ActionKind::kTag) {
      // The tags are told with the name that the file has by then: after a rename from a.txt to
      // b.txt the row says b.txt, before it a.txt. `step` points behind the last step taken, hence
      // std::prev().
      const bool has_moved = step != steps.begin();
      ActionDescription& row = preview.actions.emplace_back(row_for(action));
      row.description = describe_tags(action.tags, name_of(has_moved ? std::prev(step)->to : file.path));
      if (!file.actions.prepared[i].changes_tags) row = skipped(row, kSkippedSameTags);
    } else {
      preview.actions.push_back(describe_step(action, file, *step++));
    }
  }
  return preview;
}

// --- Notes ---

namespace {

void note_rule(const Rule& rule, Notes& notes) {
  if (!rule.enabled) notes.emplace_back(kPreviewOfTurnedOff);
  if (rule.conditions.is_empty()) notes.emplace_back(kTakesEveryFile);
}

void note_choice(const Rule& rule, const FileChoice& choice, Notes& notes) {
  for (const FileChoice::Untaken& file : choice.untaken)
    notes.push_back(
        {kFileNotRead, {{"file", file.path}, {"name", name_of(file.path)}, {"reason", file.reason}}});
  if (choice.without_text > 0)
    notes.push_back({kWithoutText, {{"files", choice.without_text}, {"total", choice.read_for_text}}});
  if (choice.out_of_scope > 0) {
    // Relies on files being out of scope only where the rule has a pattern.
    notes.push_back({kOutOfPattern,
                     {{"files", choice.out_of_scope},
                      {"total", choice.given},
                      {"pattern", trim(*rule.scope_glob_pattern)}}});
  }
}

// A single planned file in a folder that is being read is enough for kStillReading, though the
// count covers all files without entities.
void note_entities(Database& db, const RulePlan& plan, Notes& notes) {
  if (plan.without_entities == 0) return;
  const bool is_being_read = std::ranges::any_of(begun_readings(db), [&](const std::string& folder) {
    return std::ranges::any_of(plan.files,
                               [&](const PlannedFile& file) { return is_within(file.path, folder); });
  });
  notes.insert(notes.begin(), {is_being_read ? kStillReading : kWithoutEntities,
                               {{"files", plan.without_entities}, {"total", plan.files.size()}}});
}

// An invalid action is told again for each file: two of them and three files give six notes. A
// failure adds at most one note to a file.
void note_failures(const RulePlan& plan, Notes& notes) {
  for (const PlannedFile& file : plan.files) {
    const auto note = [&](const Phrase& phrase, const ReadyAction& action, Sentence reason) {
      notes.push_back({phrase,
                       {{"action", action.action.action_type},
                        {"file", file.path},
                        {"name", name_of(file.path)},
                        {"reason", std::move(reason)}}});
    };
    for (const ReadyAction& action : plan.actions) {
      if (!action.kind && !file.is_own_output) note(kInvalidAction, action, *action.problem);
    }
    if (const auto& failure = file.actions.failure) {
      note(failure->is_unfilled ? kUnfilledAction : kInvalidAction, plan.actions[failure->action],
           failure->reason);
    }
  }
}

// At most one of the three counts becomes a note. Of five renames, five misses give
// kNoNameHasText, two misses and three names that come out the same give kNoNameChanges, and two
// misses and three new names give kSomeNamesLackText with "2 of 5".
void note_renames(const RulePlan& plan, Notes& notes) {
  int renames = 0;
  int misses = 0;
  int unchanged = 0;  // With the misses.
  for (const PlannedFile& file : plan.files) {
    for (size_t i = 0; file.is_acted_on() && i < file.actions.prepared.size(); ++i) {
      if (plan.actions[i].kind != ActionKind::kRename) continue;
      ++renames;
      misses += file.actions.prepared[i].finds_nothing;
      // A name that stays for a reason of its own doesn't count, because describe_step() tells
      // that reason in the row.
      unchanged += !file.name_stays && name_of(file.target) == name_of(file.path);
    }
  }
  if (renames > 0 && misses == renames) {
    notes.insert(notes.begin(), Sentence(kNoNameHasText, {{"files", renames}}));
  } else if (renames > 0 && unchanged == renames) {
    notes.insert(notes.begin(), Sentence(kNoNameChanges, {{"files", renames}}));
  } else if (misses > 0) {
    notes.push_back({kSomeNamesLackText, {{"files", misses}, {"total", renames}}});
  }
  if (const auto collision = find_rename_collision(plan)) notes.insert(notes.begin(), *collision);
}

// Leaves in `input` and `disk` what the next rule gets.
RuleDryRunResult preview_rule(Database& db, const Rule& rule, Notes first_notes, const Run& run,
                              RuleInput& input, PlannedDisk& disk) {
  refuse_protected_files(input.paths, kPreviewRefused);
  ConditionStats stats(rule.conditions);
  // The plan reports to `stats` through this callback, so take() has to wait until plan_rule() has
  // returned.
  RulePlan plan = plan_rule(db, rule, input, run, std::bind_front(&ConditionStats::record, &stats), disk);

  RuleDryRunResult result{.rule_id = rule.id.value_or(""),
                          .rule_name = rule.name,
                          .files_evaluated = plan.choice.evaluated,
                          .files_matched = static_cast<int32_t>(plan.files.size()),
                          .actions_preview = {},
                          .warnings = std::move(first_notes),
                          .condition_stats = stats.take()};
  // A collision between a few files holds back all of them: every row that would do something
  // becomes a skipped one.
  const bool is_refused = find_rename_collision(plan).has_value();
  for (const PlannedFile& file : plan.files) {
    FileActionPreview& rows = result.actions_preview.emplace_back(describe_file(plan, file));
    for (ActionDescription& row : rows.actions) {
      // Built anew from the type and the details, which drops the target folder of a move that
      // won't happen.
      if (is_refused && !row.skipped) row = skipped({row.action_type, {}, row.details}, kSkippedWithAll);
    }
  }
  // note_renames() has to be the last of these: it inserts a collision at the front, where it then
  // stands before all other notes.
  note_rule(rule, result.warnings);
  note_choice(rule, plan.choice, result.warnings);
  note_entities(db, plan, result.warnings);
  note_failures(plan, result.warnings);
  note_renames(plan, result.warnings);
  // Gives the plan away, so it must follow everything that reads it.
  follow_plan(rule, std::move(plan), input, disk);
  return result;
}

// As load_rules_in_order() will, once they are saved.
void put_in_order(Database& db, std::vector<Rule>& drafts) {
  // The time of creation is looked up by id in the database, not taken from the draft.
  std::unordered_map<std::string, std::string> created_at;
  for (const Rule& rule : list_rules(db)) created_at.emplace(*rule.id, rule.created_at.value_or(""));
  // By priority, then stored rules before new ones (false sorts before true), then by creation. A
  // new rule of priority 1, a stored one of 1 and one of 0 become 0, stored 1, new 1. The sort is
  // stable, so new drafts of equal priority keep the order given.
  std::ranges::stable_sort(drafts, {}, [&](const Rule& draft) {
    const auto stored = created_at.find(draft.id.value_or(""));
    return std::tuple(draft.priority, stored == created_at.end(),
                      stored == created_at.end() ? "" : stored->second);
  });
}

}  // namespace

// `input` is taken by value because preview_rule() changes it; what it leaves there and on the
// disk ends with this call.
RuleDryRunResult dry_run_rule_by_id(Database& db, const std::string& rule_id, RuleInput input,
                                    const Run& run) {
  PlannedDisk disk;
  return preview_rule(db, load_rule(db, rule_id), {}, run, input, disk);
}

std::vector<RuleDryRunResult> dry_run_drafts(Database& db, std::vector<Rule> drafts, RuleInput input,
                                             const Run& run) {
  put_in_order(db, drafts);
  // Has to precede the loop, in which preview_rule() already changes `input` for the next draft.
  if (drafts.size() > 1) input.guess_missing_root();
  // Shared by all drafts: a file that the first one would move to /x is found there by the second.
  PlannedDisk disk;
  std::vector<RuleDryRunResult> previews;
  for (Rule& draft : drafts) {
    // Before rule_warnings(), so that the warnings concern the rule in the form in which it is
    // planned.
    canonicalize_rule(draft);
    Notes warnings = rule_warnings(draft);
    // Of these very files, note_entities() tells whether they were read.
    std::erase_if(warnings, [](const Sentence& warning) { return warning.code == kUsesEntities.code; });
    previews.push_back(preview_rule(db, draft, std::move(warnings), run, input, disk));
  }
  return previews;
}

}  // namespace quorva::rules
