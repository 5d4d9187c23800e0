/*
 * Builds one combined answer for a list of paths: a dry run of the rules first, then a question to
 * the model about what they leave. Preview holds the state of a single run and make() drives it:
 * classify() spreads the matched files over rule rows, leftovers_, to_refine_ and only_changed_,
 * and the model's answers then add leftover rows or change rule rows that already stand. The order
 * is fixed, since later stages read what earlier ones have filled. The free function at the end
 * refuses protected files before this work and stores the result after it.
 */
#include "ai_step/plan/preview.h"

#include <algorithm>
#include <unordered_set>

#include "ai_step/folders/filed_folders.h"
#include "ai_step/folders/folder_keys.h"
#include "ai_step/plan/rule_matches.h"
#include "ai_step/plan/run_draft.h"
#include "ai_step/store/config.h"
#include "ai_step/store/own_output.h"
#include "ai_step/store/stored_runs.h"
#include "base/text.h"
#include "rules/language/folders.h"
#include "rules/run/preview_phrases.h"
#include "rules/run/run_phrases.h"
#include "rules/run/safe_folders.h"
#include "rules/run/stored_rules.h"

namespace quorva::ai_step {
namespace {

using Skip = AiStepSkipReason;

// What its rules would do has been done.
bool is_in_place(const std::string& path, const RuleMatchSummary& match) {
  // Either skipped, or a move into the folder where the file lies already: for /s/Bills/a.pdf a
  // target of /s/Bills changes nothing.
  const auto changes_nothing = [&](const rules::ActionDescription& action) {
    return action.skipped || (action.target_path && same_path(rules::folder_of(path), *action.target_path));
  };
  // Of the skips, these two count as a sign that the work was done. A skip for another reason does
  // not.
  const auto was_done = [](const rules::ActionDescription& action) {
    return action.description.code == rules::kSkippedOwnOutput.code ||
           action.description.code == rules::kSkippedSameTags.code;
  };
  // The first test also holds for an empty list, so the second is needed: without it, a file that
  // a rule claims but does nothing with would count as filed and get no row.
  return std::ranges::all_of(match.rule_actions, changes_nothing) &&
         (match.rule_folder || std::ranges::any_of(match.rule_actions, was_done));
}

// Good for one call of make(), which moves the leftovers and the finished preview out of it.
class Preview {
 public:
  Preview(Database& db, LLMService& models, const spaces::Space& space, const Run& run)
      : db_(db),
        past_(db),
        models_(models),
        run_(run),
        root_(space.folder_path),
        config_(config_or_default(db, space.id)),
        rules_(rules::load_rules_in_order(db, space.rule_ids)),
        preview_(new_pending_run(space, config_, AiStepTrigger::kManual)) {}

  CombinedPreview make(const std::vector<std::string>& paths) {
    preview_.warnings = rules_.load_errors;
    preview_.rules_stamp = stamp_of(rules_);
    // Has to come before classify(), which tells filed files from leftovers by these matches.
    matches_ = match_rules(db_, rules_.rules, {paths, root_}, preview_.warnings, run_);
    classify(paths);
    std::vector<LeftoverEntry> files = std::move(leftovers_);
    // Leftovers stand first. The limits cut the list at its end, so refinements, which have a
    // rule's folder to go to anyway, are dropped before them.
    files.insert(files.end(), to_refine_.begin(), to_refine_.end());
    preview_.ai_step.skipped_reason = keep_what_may_be_sent(files);
    if (!preview_.ai_step.skipped_reason) ask_about(std::move(files));
    // Waits for the model, because a file that it has placed is taken off this list and carries
    // its rule actions in its own row. Added earlier, such a file would have two rows.
    for (const std::string& path : only_changed_) add_rule_row(path, matches_.at(path));
    return std::move(preview_);
  }

 private:
  void classify(const std::vector<std::string>& paths) {
    const std::vector<std::string> filed = filed_folders(root_, config_, rules_.rules);
    // The views point into `paths`, which outlives the set. A path that is given twice is handled
    // and counted once.
    std::unordered_set<std::string_view> seen;
    for (const std::string& path : paths) {
      if (!seen.insert(path).second) continue;
      const auto match = matches_.find(path);
      if (match != matches_.end() && match->second.is_filed()) {
        add_rule_row(path, match->second);
      } else {
        add_leftover(path, match == matches_.end() ? nullptr : &match->second, filed);
      }
    }
    preview_.counts.files = seen.size();
  }

  // Needs a match with at least one rule name, which add_match() sees to. The row has to exist
  // before the file goes to to_refine_, as refine_rule_row() looks it up later.
  void add_rule_row(const std::string& path, const RuleMatchSummary& match) {
    if (is_in_place(path, match)) return void(++preview_.counts.skipped_already_filed);
    PreviewRow& row = add_row(preview_, path, PreviewRowKind::kRule);
    row.label = match.rule_names.back();
    show_rules(row);
    // When nothing is left to do but the file still gets a row, the first action's description
    // explains why.
    if (!row.rules_pending && !match.rule_actions.empty())
      row.reason = match.rule_actions.front().description;
    // Adds one for a row with work to do and nothing for a row whose actions are all skipped.
    preview_.counts.rule_rows += row.rules_pending;
    if (!match.rule_folder) return;
    row.target_folder = match.rule_folder;
    row.target_relative = relative_path_under(root_, *match.rule_folder);
    row.moves = !same_path(rules::folder_of(path), *match.rule_folder);
    // A file that stays where it is isn't refined, nor is one whose rule folder is the root or has
    // no path below it: there is no rule folder under the root to go deeper into.
    if (row.moves && config_.refine_rule_folders && !row.target_relative.value_or("").empty()) {
      to_refine_.push_back({.path = path, .rule_folder = row.target_relative, .new_name = match.name});
    }
  }

  // `match` is of rules that only rename or tag it.
  void add_leftover(const std::string& path, const RuleMatchSummary* match,
                    const std::vector<std::string>& filed) {
    ++preview_.counts.leftovers;
    // At least one action would really rename or tag the file, so it needs a row even if the model
    // never sees it.
    const bool is_changed =
        match && !std::ranges::all_of(match->rule_actions, &rules::ActionDescription::skipped);
    if (is_changed) only_changed_.push_back(path);
    if (is_inside_any_folder(path, filed)) {
      // A changed file is not counted as skipped, since it gets a row of its own.
      preview_.counts.skipped_already_filed += !is_changed;
    } else if (placed_by_ai_step(past_, path)) {
      preview_.counts.skipped_ai_output += !is_changed;
    } else if (can_be_moved(path, root_)) {
      // A file that fails this last test adds to the count of leftovers but is not sent. The model
      // is told the name that the rules would give the file.
      leftovers_.push_back({.path = path, .new_name = match ? std::optional(match->name) : std::nullopt});
    }
  }

  void show_rules(PreviewRow& row) const {
    const auto match = matches_.find(row.source_path);
    if (match == matches_.end()) return;
    row.rule_names = match->second.rule_names;
    row.rule_actions = match->second.rule_actions;
    // An empty list of actions leaves nothing pending.
    row.rules_pending = !std::ranges::all_of(row.rule_actions, &rules::ActionDescription::skipped);
  }

  // Answers why the model is not asked at all.
  std::optional<Skip> keep_what_may_be_sent(std::vector<LeftoverEntry>& files) {
    if (!config_.enabled) return Skip::kDisabled;
    if (trim(config_.prompt).empty()) return Skip::kNoPrompt;
    if (files.empty()) return Skip::kNoLeftovers;

    const RoomToday room = room_today(db_, config_);
    const size_t sent = std::min({files.size(), room.files, kMostFilesInRun});
    // The files cut off are counted under the limit that was the tighter one. If a run could take
    // 100 files, 120 files with room for 150 today would carry 20 over, while room for 30 would
    // put 90 under the daily cap.
    PreviewCounts& counts = preview_.counts;
    (room.files >= kMostFilesInRun ? counts.carried_over : counts.capped_by_daily) = files.size() - sent;
    files.resize(sent);
    if (!room.reached) return std::nullopt;
    return room.reached == DailyCap::kTokens ? Skip::kDailyCapTokens : Skip::kDailyCapFiles;
  }

  void ask_about(std::vector<LeftoverEntry> files) {
    const Leftovers leftovers{root_, reserved_rule_folders(root_, rules_.rules), std::move(files)};
    // A failed model gives no rows here. The rule rows then stand as they are, and only_changed_
    // keeps its files for make() to add.
    for (const AiSortRow& sorted : ask_model(db_, models_, leftovers, config_, preview_, run_)) {
      if (sorted.file.rule_folder) {
        refine_rule_row(sorted);
      } else {
        show_rules(add_leftover_row(preview_, sorted));
        std::erase(only_changed_, sorted.file.path);
      }
    }
    if (const auto& error = preview_.ai_step.error)
      preview_.warnings.push_back({kModelDidNotRun, {{"cause", *error}}});
  }

  void refine_rule_row(const AiSortRow& sorted) {
    // The search can't miss: files with a rule folder come from to_refine_, which is filled after
    // their row was added.
    PreviewRow& row = *std::ranges::find(preview_.rows, sorted.file.path, &PreviewRow::source_path);
    row.rule_folder = sorted.file.rule_folder;
    // The model may answer with the rule's own folder. Then the row keeps the target and reason
    // that the rule gave it.
    row.ai_refined = !same_path(sorted.target, *row.rule_folder);
    if (!row.ai_refined) return;
    set_target(row, root_, sorted);
    ++preview_.counts.refined_rows;
  }

  // Members are initialised in the order of their declaration, and preview_ is built from config_,
  // so config_ has to stay above it.
  Database& db_;
  PlacedBy past_;
  LLMService& models_;
  const Run& run_;
  const std::string root_;
  const AiStepConfig config_;
  const rules::RulesInOrder rules_;

  CombinedPreview preview_;
  RuleMatches matches_;
  std::vector<LeftoverEntry> leftovers_;
  std::vector<LeftoverEntry> to_refine_;
  std::vector<std::string> only_changed_;  // Renamed or tagged, but not filed, neither by the model.
};

}  // namespace

CombinedPreview preview_rules_then_ai_run(Database& db, LLMService& models, const spaces::Space& space,
                                          const std::vector<std::string>& paths, const Run& run) {
  rules::refuse_protected_files(paths, rules::kPreviewRefused);
  CombinedPreview preview = Preview(db, models, space, run).make(paths);
  // Stored before it is reported, so a run that could not be stored sends no usage event.
  store_ai_step_run(db, preview);
  const std::optional<Skip> skipped = preview.ai_step.skipped_reason;
  // A step that is turned off or has no prompt sends no usage event; other skips, such as having
  // no leftovers, do.
  if (skipped != Skip::kDisabled && skipped != Skip::kNoPrompt) report_ai_step_run(run, preview);
  return preview;
}

}  // namespace quorva::ai_step
