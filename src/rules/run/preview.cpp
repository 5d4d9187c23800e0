#include "rules/run/preview.h"

#include <span>

#include "base/text.h"
#include "rules/language/canonical.h"
#include "rules/language/checks.h"
#include "rules/language/folders.h"
#include "rules/language/problems.h"
#include "rules/run/condition_stats.h"
#include "rules/run/preview_phrases.h"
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

Sentence skipped_because(Sentence reason) {
  return {kSkipped, {{"reason", std::move(reason)}}};
}

ActionDescription row_for(const ReadyAction& action) {
  return {action.action.action_type, {}, action.action.params};
}

Sentence describe_tags(const TagSpec& change, std::string_view name) {
  if (change.tags.empty()) return {kWouldDropTags, {{"name", name}}};  // The others have some.
  Sentence tags(change.tags.front());
  for (const std::string& tag : std::span(change.tags).subspan(1))
    tags = {kMoreTags, {{"tags", std::move(tags)}, {"tag", tag}}};
  const Phrase& phrase = change.mode == TagMode::kAdd      ? kWouldAddTags
                         : change.mode == TagMode::kRemove ? kWouldRemoveTags
                                                           : kWouldReplaceTags;
  return {phrase, {{"count", change.tags.size()}, {"tags", std::move(tags)}, {"name", name}}};
}

ActionDescription describe_action(const ReadyAction& action, const PreparedAction& prepared,
                                  std::string_view name) {
  ActionDescription row = row_for(action);
  if (!action.kind) return skipped(row, skipped_because(*action.problem));
  if (action.kind == ActionKind::kTag) {
    row.description = describe_tags(action.tags, name);
    return row;
  }
  (*row.details.get<json::Value::Object>())[action.kind == ActionKind::kMove ? "destination" : "pattern"] =
      prepared.text;
  if (action.kind == ActionKind::kMove) {
    if (const auto obstacle = file_in_the_way(prepared.folder))
      return skipped(row, skipped_because(*obstacle));
    row.description = {kWouldMove, {{"name", name}, {"folder", prepared.folder}}};
    row.target_path = prepared.folder;
    return row;
  }
  if (prepared.finds_nothing) return skipped(row, kSkippedNothingFound);
  if (prepared.text == name) return skipped(row, kSkippedSameName);
  row.description = {kWouldRename, {{"name", name}, {"new_name", prepared.text}}};
  return row;
}

bool keeps_its_name(const RulePlan& plan, const PlannedFile& file) {
  return name_of(plan.target_of(file)) == name_of(file.path);
}

FileActionPreview describe_file(const RulePlan& plan, const PlannedFile& file) {
  FileActionPreview preview{file.path, {}};
  std::string path = file.path;  // Where the actions so far leave it.
  for (size_t i = 0; i < plan.actions.size(); ++i) {
    const ReadyAction& action = plan.actions[i];
    if (file.is_own_output) {
      preview.actions.push_back(skipped(row_for(action), kSkippedOwnOutput));
    } else if (file.actions.failure) {
      preview.actions.push_back(skipped(row_for(action), skipped_because(file.actions.failure->reason)));
    } else {
      const PreparedAction& prepared = file.actions.prepared[i];
      const bool renames = action.kind == ActionKind::kRename && !prepared.finds_nothing;
      preview.actions.push_back(renames && keeps_its_name(plan, file)
                                    ? skipped(row_for(action), kSkippedSameName)
                                    : describe_action(action, prepared, name_of(path)));
      path = path_after_action(action, prepared, path);
    }
  }
  return preview;
}

// --- Notes ---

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
    notes.push_back({kOutOfPattern,
                     {{"files", choice.out_of_scope},
                      {"total", choice.given},
                      {"pattern", trim(*rule.scope_glob_pattern)}}});
  }
}

void note_entities(const RulePlan& plan, Notes& notes) {
  if (plan.without_entities == 0) return;
  notes.insert(notes.begin(),
               {kWithoutEntities, {{"files", plan.without_entities}, {"total", plan.files.size()}}});
}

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

void note_renames(const RulePlan& plan, Notes& notes) {
  int renames = 0;
  int misses = 0;
  int unchanged = 0;  // With the misses.
  for (const PlannedFile& file : plan.files) {
    for (size_t i = 0; i < file.actions.prepared.size(); ++i) {
      if (plan.actions[i].kind != ActionKind::kRename) continue;
      ++renames;
      misses += file.actions.prepared[i].finds_nothing;
      unchanged += keeps_its_name(plan, file);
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

}  // namespace

RuleDryRunResult preview_automation(Database& db, const Rule& rule, const RuleInput& input,
                                    std::vector<Sentence> first_notes, const Run& run) {
  refuse_protected_files(input.paths, kPreviewRefused);
  ConditionStats stats(rule.conditions);
  const RulePlan plan = plan_rule(db, rule, input, run, std::bind_front(&ConditionStats::record, &stats));

  RuleDryRunResult result{.rule_id = rule.id.value_or(""),
                          .rule_name = rule.name,
                          .files_evaluated = plan.choice.evaluated,
                          .files_matched = static_cast<int32_t>(plan.files.size()),
                          .actions_preview = {},
                          .warnings = std::move(first_notes),
                          .condition_stats = stats.take()};
  for (const PlannedFile& file : plan.files) result.actions_preview.push_back(describe_file(plan, file));
  note_rule(rule, result.warnings);
  note_choice(rule, plan.choice, result.warnings);
  note_entities(plan, result.warnings);
  note_failures(plan, result.warnings);
  note_renames(plan, result.warnings);
  return result;
}

RuleDryRunResult dry_run_rule_by_id(Database& db, const std::string& rule_id, const RuleInput& input,
                                    const Run& run) {
  return preview_automation(db, load_rule(db, rule_id), input, {}, run);
}

RuleDryRunResult dry_run_draft(Database& db, Rule draft, const RuleInput& input, const Run& run) {
  canonicalize_rule(draft);
  std::vector<Sentence> warnings = rule_warnings(draft);
  // Of these very files, note_entities() tells whether they were read.
  std::erase_if(warnings, [](const Sentence& warning) { return warning.code == kUsesEntities.code; });
  return preview_automation(db, draft, input, std::move(warnings), run);
}

}  // namespace quorva::rules
