// What a model answers when it is asked for rules, and how that is found in its reply. Only what was asked
// for is read, and nothing else is skipped.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "json/record.h"
#include "json/sentence.h"
#include "rules/language/rule.h"

namespace quorva::rules {

// A name before and after the rename, by which the model shows what it means.
struct RenameExample {
  std::string from;
  std::string to;
  static const json::Record record;
};

struct GeneratedRule {
  std::optional<std::string> name;
  std::optional<std::string> description;
  ConditionGroup conditions;
  std::vector<Action> actions;
  std::optional<std::string> trigger_type;  // "on_change" or "manual".
  std::vector<RenameExample> rename_examples;
  std::optional<size_t> number;  // Of the rule that this one changes, counted from 1.
  static const json::Record record;

  bool is_dropped() const { return number && actions.empty(); }
};

struct RuleSuggestion {
  std::string id;
  std::string suggestion_type;
  std::string title;
  std::string description;
  std::string action_label;
  std::optional<json::Value> modification;
  static const json::Record record;
};

struct AIRuleGenerationResult {
  bool success = false;
  std::optional<GeneratedRule> rule;
  std::optional<std::vector<GeneratedRule>> rules;
  std::optional<std::string> summary;
  std::optional<std::string> error;
  std::optional<float> confidence;
  std::optional<std::vector<RuleSuggestion>> suggestions;
  std::vector<Sentence> warnings;
  std::optional<bool> matches_every_file;
  static const json::Record record;

  std::vector<GeneratedRule> all_rules() const;  // `rules`, or else `rule`.
  std::string_view explanation() const;          // `summary`, or else `error`; trimmed, and perhaps empty.
};

// Throws json::ReadError, or kSaysMore where the reply has keys that weren't asked for.
AIRuleGenerationResult parse_rule_generation_result(std::string_view reply);

}  // namespace quorva::rules
