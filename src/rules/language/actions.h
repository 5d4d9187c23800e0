// The actions of a rule, made ready for the files of one run, and what they mean for one file.
#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "rules/language/field_values.h"
#include "rules/language/filled_template.h"
#include "rules/language/find_replace.h"
#include "rules/language/tag_change.h"

namespace quorva::rules {

// An action whose parameters have been read.
struct ReadyAction {
  explicit ReadyAction(Action written);

  Action action;                      // Canonical.
  std::optional<ActionKind> kind;     // Nothing for one that can't be run; the others run without it.
  std::optional<Sentence> problem;    // Why it is of no use for any file.
  std::vector<TemplatePiece> pieces;  // Of its destination or pattern.
  std::optional<FindReplace> find_replace;
  TagSpec tags;
};

// What one action comes to for one file.
struct PreparedAction {
  std::string text;            // The destination with its values, or the new name.
  std::string folder = {};     // Of a MOVE.
  bool finds_nothing = false;  // Of a RENAME: its find text is not in the name, which stays.
  bool changes_tags = false;   // Of a TAG: the file has others.
};

// Where a file that lies at `path` is after the action.
std::string path_after_action(const ReadyAction& action, const PreparedAction& prepared,
                              const std::string& path);

struct ActionPlan {
  std::vector<PreparedAction> prepared;  // One for each action, unless there is a failure.
  bool changes_tags() const { return std::ranges::count(prepared, true, &PreparedAction::changes_tags) > 0; }

  // When one action can't be prepared, none is carried out.
  struct Failure {
    size_t action;
    Sentence reason;
    bool is_unfilled;  // A placeholder had no value.
  };
  std::optional<Failure> failure;
};

// `check_folder` throws Error for a folder that files must not go to. Throws only SlowPattern.
ActionPlan plan_rule_actions(const std::vector<ReadyAction>& actions, const TemplateValues& values,
                             PatternBudget& budget,
                             const std::function<void(const std::string&)>& check_folder);

FactsInFile facts_needed(const std::vector<Action>& actions);

}  // namespace quorva::rules
