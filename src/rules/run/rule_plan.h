// What a rule would do to some files. A preview shows this plan and a run carries it out, so the two can't
// differ. Making it changes nothing.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "rules/language/actions.h"
#include "rules/run/file_choice.h"

namespace quorva::rules {

// The files that a rule gets, and the folder from which its relative destinations count. Without an absolute
// root that is the rule's own folder, or else the one that holds all the files.
struct RuleInput {
  std::vector<std::string> paths;
  std::optional<std::string> root = {};
  bool root_is_guessed = false;  // From the files. Then it wanders with them from run to run.
  bool is_unattended = false;    // No person has begun the run.
  std::vector<std::string> lasting_folders = {};  // See LedgerRun::Entry.
  // By the ids of their rules: the entries of History with which the run goes on.
  std::map<std::string, std::string> continued_entries = {};

  void guess_missing_root();  // For several rules, which shall all count from one folder.
};

struct PlannedFile {
  std::string path;
  bool is_own_output = false;  // Then it is left alone, and has no actions.
  ActionPlan actions = {};

  bool is_acted_on() const { return !is_own_output && !actions.failure; }
};

struct RulePlan {
  std::vector<ReadyAction> actions;
  FileChoice choice;  // Its matched files have become:
  std::vector<PlannedFile> files;
  int32_t without_entities = 0;  // Of these, when the actions ask for entities.

  std::string target_of(const PlannedFile& file) const;  // If that name is free.
};

// Throws Error for a slow pattern or when the database can't be read, and Stopped.
RulePlan plan_rule(Database& db, const Rule& rule, const RuleInput& input, const Run& run,
                   const ConditionListener& listener = {});

// The sentence that refuses a plan in which renamed files would share one name.
std::optional<Sentence> find_rename_collision(const RulePlan& plan);

}  // namespace quorva::rules
