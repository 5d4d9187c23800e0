// What a rule would do to some files. A preview shows this plan and a run carries it out, so the two can't
// differ. Making it changes nothing.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "rules/language/actions.h"
#include "rules/run/file_choice.h"
#include "rules/run/planned_disk.h"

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
  std::optional<std::string> history_prompt = {};  // Where several rules share an entry.
  OcrService* ocr = nullptr;                       // Reads the scans in which a rule looks for words.
  FolderListings* listings = nullptr;              // For whoever runs it on one file after the other.
  // What earlier rules of the same run have moved: from where, by its place now.
  std::map<std::string, std::string> came_from = {};

  void guess_missing_root();  // For several rules, which shall all count from one folder.
};

struct PlannedFile {
  std::string path;
  std::string old_name;        // By which the rule judges it.
  bool is_own_output = false;  // Then it is left alone, and has no actions.
  ActionPlan actions = {};

  std::string wanted = {};  // Its place after all of them, if that name is free.
  std::string target = {};  // The place that it gets, with its number. Its path when it stays.
  std::optional<Sentence> name_stays = {};     // Why it keeps its name: the wanted one is taken, or unclear.
  std::map<size_t, Sentence> impossible = {};  // By their actions: moves that a file stands in the way of.

  // What belongs to another file gets its place, and moves behind it.
  std::string with = {};
  bool is_only_along = false;  // The rule doesn't match it, so it gets no tags.

  bool is_acted_on() const { return !is_own_output && !actions.failure; }
};

// What a MOVE or RENAME does to a file on its way.
struct PlannedStep {
  size_t action;
  std::string from;
  std::string to;
};
// Without the actions that `is_left_out` names. The last step that changes something leads to `place`, if
// that is given: the file may have got a number.
std::vector<PlannedStep> steps_of(const std::vector<ReadyAction>& actions, const PlannedFile& file,
                                  const std::string& from, const std::function<bool(size_t)>& is_left_out,
                                  const std::optional<std::string>& place = {});
// "from" and "to": paths of a MOVE, names of a RENAME.
json::Value::Object step_details(const ReadyAction& action, const PlannedStep& step);

struct RulePlan {
  std::string mark;  // Of the rule, for History: see own_output.h.
  std::vector<ReadyAction> actions;
  FileChoice choice;  // Its matched files have become:
  std::vector<PlannedFile> files;
  int32_t without_entities = 0;  // Of these, when the actions ask for entities.
  PlannedDisk disk = {};         // As the rule will leave it.
};

// `disk` tells what earlier rules will leave. Throws Error for a slow pattern or when the database can't be
// read, and Stopped.
RulePlan plan_rule(Database& db, const Rule& rule, const RuleInput& input, const Run& run,
                   const ConditionListener& listener = {}, const PlannedDisk& disk = {});

// The sentence that refuses a plan in which files with different names would all get the same one, so that
// only numbers told them apart. Files that had one name, in several folders, lose nothing by their numbers.
std::optional<Sentence> find_rename_collision(const RulePlan& plan);

// Such a plan isn't carried out. Its files are still those of the rule.
struct RefusedPlan : Error {
  RefusedPlan(Sentence why, const RulePlan& plan);
  std::vector<std::string> matched_paths;
};

}  // namespace quorva::rules
