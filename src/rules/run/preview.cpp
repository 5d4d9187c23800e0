#include "rules/run/preview.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/text.h"
#include "rules/language/canonical.h"
#include "rules/language/checks.h"
#include "rules/language/folders.h"
#include "rules/run/condition_stats.h"
#include "rules/run/safe_folders.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

using Notes = std::vector<std::string>;

// --- The rows of one file ---

ActionDescription skipped(ActionDescription row, std::string_view reason) {
  row.description = fmt::format("Skipped: {}", reason);
  row.skipped = true;
  return row;
}

ActionDescription row_for(const ReadyAction& action) {
  return {action.action.action_type, "", action.action.params};
}

std::string describe_tags(const TagSpec& change, std::string_view name) {
  const size_t count = change.tags.size();
  const std::string_view label = change.mode == TagMode::kAdd ? plural(count, "Add tag", "Add tags")
                                 : change.mode == TagMode::kRemove
                                     ? plural(count, "Remove tag", "Remove tags")
                                     : "Replace tags with";
  return fmt::format("{}{}{} on {}", label, count == 0 ? "" : " ", fmt::join(change.tags, ", "), name);
}

ActionDescription describe_action(const ReadyAction& action, const PreparedAction& prepared,
                                  std::string_view name) {
  ActionDescription row = row_for(action);
  if (!action.kind) return skipped(row, *action.problem);
  if (action.kind == ActionKind::kTag) {
    row.description = describe_tags(action.tags, name);
    return row;
  }
  (*row.details.get<json::Value::Object>())[action.kind == ActionKind::kMove ? "destination" : "pattern"] =
      prepared.text;
  if (action.kind == ActionKind::kMove) {
    if (const auto obstacle = file_in_the_way(prepared.folder)) return skipped(row, obstacle->text);
    row.description = fmt::format("Move {} to {}", name, prepared.folder);
    row.target_path = prepared.folder;
    return row;
  }
  if (prepared.finds_nothing) return skipped(row, "the text to find is not in this name");
  if (prepared.text == name) return skipped(row, "the new name is the same as the current one");
  row.description = fmt::format("Rename {} to {}", name, prepared.text);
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
      preview.actions.push_back(skipped(row_for(action), "this automation already processed this file"));
    } else if (file.actions.failure) {
      preview.actions.push_back(skipped(row_for(action), file.actions.failure->reason.text));
    } else {
      const PreparedAction& prepared = file.actions.prepared[i];
      const bool renames = action.kind == ActionKind::kRename && !prepared.finds_nothing;
      preview.actions.push_back(renames && keeps_its_name(plan, file)
                                    ? skipped(row_for(action), "the new name is the same as the current one")
                                    : describe_action(action, prepared, name_of(path)));
      path = path_after_action(action, prepared, path);
    }
  }
  return preview;
}

// --- Notes ---

void note_rule(const Rule& rule, Notes& notes) {
  if (!rule.enabled) {
    notes.push_back(
        "This automation is turned off. The preview shows what it would do once it is turned on; it will not "
        "run "
        "until then.");
  }
  if (rule.conditions.is_empty()) {
    notes.push_back("This automation has no conditions, so it applies to every file in the folder.");
  }
}

void note_choice(const Rule& rule, const FileChoice& choice, Notes& notes) {
  for (const FileChoice::Untaken& file : choice.untaken) {
    notes.push_back(fmt::format("Could not read {}: {}", file.path, file.reason));
  }
  if (choice.without_text > 0) {
    notes.push_back(
        fmt::format("{} of {} files have no readable text (scanned PDFs, images and legacy Office formats "
                    "are not read), so "
                    "content conditions cannot match them.",
                    choice.without_text, choice.read_for_text));
  }
  if (choice.out_of_scope > 0) {
    notes.push_back(
        fmt::format("{} of {} files are outside this automation's file pattern ({}) and were not considered.",
                    choice.out_of_scope, choice.given, trim(*rule.scope_glob_pattern)));
  }
}

void note_entities(const RulePlan& plan, Notes& notes) {
  if (plan.without_entities == 0) return;
  notes.insert(
      notes.begin(),
      fmt::format("{} of {} files have no Knowledge Graph data. Entity template variables ({{entity.*}}) "
                  "will not resolve for these files. Index the files in a Space with KG enabled to use "
                  "content-based sorting.",
                  plan.without_entities, plan.files.size()));
}

void note_failures(const RulePlan& plan, Notes& notes) {
  for (const PlannedFile& file : plan.files) {
    const auto note_invalid = [&](const ReadyAction& action, const std::string& reason) {
      notes.push_back(
          fmt::format("INVALID action {} on {}: {}", action.action.action_type, file.path, reason));
    };
    for (const ReadyAction& action : plan.actions) {
      if (!action.kind && !file.is_own_output) note_invalid(action, *action.problem);
    }
    const auto& failure = file.actions.failure;
    if (failure && failure->is_unfilled) {
      notes.push_back(fmt::format("Template resolution failed for {} action on {}: {}",
                                  plan.actions[failure->action].action.action_type, file.path,
                                  failure->reason.text));
    } else if (failure) {
      note_invalid(plan.actions[failure->action], failure->reason.text);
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
    notes.insert(notes.begin(),
                 fmt::format("This rename would not change any file names: none of the {} matched "
                             "files contain the text it looks for.",
                             renames));
  } else if (renames > 0 && unchanged == renames) {
    notes.insert(notes.begin(),
                 fmt::format("This rename would not change any file names: each of the {} matched "
                             "files would keep the name it has. Check the rename pattern and the "
                             "text to find.",
                             renames));
  } else if (misses > 0) {
    notes.push_back(
        fmt::format("{} of {} files do not contain the text this rename looks for and keep their names.",
                    misses, renames));
  }
  if (const auto collision = find_rename_collision(plan)) notes.insert(notes.begin(), *collision);
}

}  // namespace

RuleDryRunResult preview_automation(Database& db, const Rule& rule, const RuleInput& input,
                                    std::vector<std::string> first_notes, const Run& run) {
  refuse_protected_files(input.paths, "preview");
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
  return preview_automation(db, draft, input, rule_warnings(draft), run);
}

}  // namespace quorva::rules
