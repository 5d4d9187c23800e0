#include "rules/run/rules_in_order.h"

#include <algorithm>
#include <unordered_set>

#include "base/log.h"
#include "history/ledger/ledger_run.h"
#include "rules/run/own_output.h"
#include "rules/run/rule_run.h"
#include "rules/run/run_phrases.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

// One file on its way through the rules.
struct PathClaim {
  std::string_view given;
  std::optional<std::string> path;  // Where it lies now; nothing when it is missing.
  bool claimed = false;             // Later rules don't get it.
  bool is_changed = false;
};

std::vector<PathClaim> claims_for(const std::vector<std::string>& paths) {
  std::unordered_set<std::string_view> seen(paths.size());
  std::vector<PathClaim> claims;
  for (const std::string& path : paths) {
    if (seen.insert(path).second) claims.push_back({path, path});
  }
  return claims;
}

// Each file is looked up once, by the path that the rule saw: another file may have taken that path since.
void drop_claimed_paths(std::vector<PathClaim>& claims, const RuleRunResult& result, bool stop_on_match) {
  const std::unordered_set<std::string_view> missing(result.missing_paths.begin(),
                                                     result.missing_paths.end());
  const std::unordered_set<std::string_view> matched(result.matched_paths.begin(),
                                                     result.matched_paths.end());
  const std::unordered_set<std::string_view> changed(result.changed_paths.begin(),
                                                     result.changed_paths.end());
  std::unordered_map<std::string_view, std::string_view> moved;
  for (const auto& [from, to] : result.moves) moved.emplace(from, to);

  for (PathClaim& claim : claims) {
    if (!claim.path) continue;
    claim.is_changed |= changed.contains(*claim.path);
    if (stop_on_match && matched.contains(*claim.path)) claim.claimed = true;
    if (const auto move = moved.find(*claim.path); move != moved.end()) {
      claim.path = move->second;
    } else if (missing.contains(*claim.path)) {
      claim.path.reset();
    }
  }
}

std::vector<std::string> open_paths(const std::vector<PathClaim>& claims) {
  std::vector<std::string> paths;
  for (const PathClaim& claim : claims) {
    if (claim.path && !claim.claimed) paths.push_back(*claim.path);
  }
  return paths;
}

void add_counts(FileCounts& sum, const FileCounts& more) {
  sum.evaluated += more.evaluated;
  sum.matched += more.matched;
  sum.processed += more.processed;
  sum.skipped += more.skipped;
  sum.already_processed += more.already_processed;
  sum.failed += more.failed;
  sum.missing += more.missing;  // No later rule gets such a file, so none counts twice.
}

// Of several rules, the failure names its own.
Sentence failure_of(const Rule& rule, const std::vector<Rule>& rules, Sentence cause) {
  if (rules.size() == 1) return cause;
  return {kOfRule, {{"rule", rule.name}, {"cause", std::move(cause)}}};
}

}  // namespace

RulesRunResult run_rules_in_order(Database& db, const std::vector<std::string>& rule_ids, RuleInput input,
                                  const Run& run) {
  RulesRunResult ran;
  const RulesInOrder loaded = load_rules_in_order(db, rule_ids);
  if (!loaded.load_errors.empty()) ran.error_message = loaded.load_errors.back();
  input.guess_missing_root();
  const std::vector<std::string> given = std::move(input.paths);
  std::vector<PathClaim> claims = claims_for(given);
  if (!input.is_unattended) input.history_prompt = history_prompt(loaded.rules);
  std::string shared_entry;

  for (const Rule& rule : loaded.rules) {
    input.paths = open_paths(claims);
    if (input.paths.empty() || run.stopped()) break;
    try {
      const RuleRunResult& result =
          ran.results.emplace_back(run_automation(db, *rule.id, input, IfBroad::kRun, run));
      drop_claimed_paths(claims, result, rule.stop_on_match);
      auto& came_from = input.came_from;
      const auto earlier = came_from;
      for (const auto& [from, to] : result.moves) came_from.erase(from);
      for (const auto& [from, to] : result.moves)
        came_from[to] = earlier.contains(from) ? earlier.at(from) : from;
      add_counts(ran.files, result.files);
      if (!input.is_unattended && !result.session_id.empty()) {
        shared_entry = result.session_id;
        for (const Rule& later : loaded.rules) input.continued_entries[*later.id] = shared_entry;
      }
    } catch (const Stopped&) {
      break;  // What earlier rules have done must still be told.
    } catch (const Error& error) {
      log_warn("execute_rules: rule {} failed", *rule.id);  // Its reason may name a file.
      ran.error_message = failure_of(rule, loaded.rules, error.sentence());
      if (!rule.stop_on_match) continue;
      const auto* refusal = dynamic_cast<const RefusedPlan*>(&error);
      if (!refusal) break;  // Any of the files may be meant for this rule.
      RuleRunResult result;
      result.matched_paths = refusal->matched_paths;
      drop_claimed_paths(claims, result, true);
    }
  }
  if (!shared_entry.empty()) LedgerRun::end_parts(db, shared_entry, run);
  ran.rules_run = std::ssize(ran.results);
  ran.files_changed = std::ranges::count(claims, true, &PathClaim::is_changed);
  return ran;
}

PlannedDisk plan_rules_in_order(Database& db, const std::vector<Rule>& rules, RuleInput input, const Run& run,
                                std::vector<Sentence>& errors, const TakePlan& take) {
  PlannedDisk disk;
  for (const Rule& rule : rules) {
    if (input.paths.empty()) break;
    try {
      RulePlan plan = plan_rule(db, rule, input, run, {}, disk);
      const auto collision = find_rename_collision(plan);
      if (collision) errors.push_back(failure_of(rule, rules, *collision));
      take(rule, plan, collision.has_value());
      follow_plan(rule, std::move(plan), input, disk);
    } catch (const Error& error) {
      errors.push_back(failure_of(rule, rules, error.sentence()));
      if (rule.stop_on_match) break;
    }
  }
  return disk;
}

void follow_plan(const Rule& rule, RulePlan plan, RuleInput& input, PlannedDisk& disk) {
  const bool is_refused = find_rename_collision(plan).has_value();
  std::unordered_map<std::string_view, std::string_view> places;
  for (const PlannedFile& file : plan.files) places.emplace(file.path, is_refused ? file.path : file.target);
  std::erase_if(input.paths,
                [&](const std::string& path) { return rule.stop_on_match && places.contains(path); });
  for (std::string& path : input.paths) {
    if (const auto place = places.find(path); place != places.end()) path = place->second;
  }
  if (!is_refused) disk = std::move(plan.disk);
}

LeftoverPaths leftover_paths(const std::vector<std::string>& paths, const RulesRunResult& ran) {
  std::vector<PathClaim> claims = claims_for(paths);
  for (const RuleRunResult& result : ran.results) drop_claimed_paths(claims, result, false);
  LeftoverPaths leftovers;
  for (PathClaim& claim : claims) leftovers.emplace(claim.given, std::move(claim.path));
  return leftovers;
}

}  // namespace quorva::rules
