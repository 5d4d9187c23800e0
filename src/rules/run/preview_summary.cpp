#include "rules/run/preview_summary.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "rules/language/folders.h"
#include "rules/run/preview.h"
#include "rules/run/preview_phrases.h"
#include "rules/run/run_phrases.h"
#include "rules/run/safe_folders.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

constexpr size_t kMostDestinations = 40;
constexpr size_t kMostSampleNames = 3;

class Tally {
 public:
  void add(const FileActionPreview& file) {
    matched_.insert(file.file_path);
    for (const ActionDescription& action : file.actions) {
      if (action.skipped) continue;
      if (action.target_path) {
        add_move(file.file_path, *action.target_path);
      } else {
        changed_.insert(file.file_path);
      }
    }
  }

  void fill(RulesDryRunSummary& summary) const {
    summary.files_matched = std::ssize(matched_);
    summary.files_moved = std::ssize(moved_);
    summary.files_changed_in_place =
        std::ranges::count_if(changed_, [&](const std::string& path) { return !moved_.contains(path); });
    summary.source_folder_count = std::ssize(source_folders_);
    summary.destination_count = std::ssize(destinations_);
    summary.destinations_truncated = destinations_.size() > kMostDestinations;

    for (const auto& [path, destination] : destinations_) summary.destinations.push_back(destination);
    std::ranges::stable_sort(summary.destinations, std::greater(), &DryRunDestination::file_count);
    if (summary.destinations_truncated) summary.destinations.resize(kMostDestinations);
    for (DryRunDestination& destination : summary.destinations) {
      destination.creates_folder = !file_facts_behind_links(destination.path);
    }
  }

 private:
  void add_move(const std::string& file, const std::string& folder) {
    if (normal_path(folder_of(file)) == folder) return;
    moved_.insert(file);
    source_folders_.emplace(folder_of(file));
    DryRunDestination& destination = destinations_[folder];
    destination.path = folder;
    ++destination.file_count;
    if (destination.sample_names.size() < kMostSampleNames)
      destination.sample_names.emplace_back(name_of(file));
  }

  std::unordered_set<std::string> matched_;
  std::unordered_set<std::string> moved_;
  std::unordered_set<std::string> changed_;
  std::unordered_set<std::string> source_folders_;
  std::map<std::string, DryRunDestination>
      destinations_;  // By path, which decides between equally full ones.
};

void drop_matched(std::vector<std::string>& paths, const RuleDryRunResult& preview) {
  std::unordered_set<std::string_view> matched;
  for (const FileActionPreview& file : preview.actions_preview) matched.insert(file.file_path);
  std::erase_if(paths, [&](const std::string& path) { return matched.contains(path); });
}

}  // namespace

RulesDryRunSummary dry_run_rules(Database& db, const std::vector<std::string>& rule_ids, RuleInput input,
                                 const Run& run) {
  refuse_protected_files(input.paths, kPreviewRefused);
  input.guess_missing_root();
  const RulesInOrder loaded = load_rules_in_order(db, rule_ids);
  RulesDryRunSummary summary;
  summary.warnings = loaded.load_errors;

  Tally tally;
  bool some_rule_goes_on = false;
  for (const Rule& rule : loaded.rules) {
    if (input.paths.empty()) break;
    try {
      const RuleDryRunResult preview = preview_automation(db, rule, input, {}, run);
      ++summary.rules_run;
      for (const FileActionPreview& file : preview.actions_preview) tally.add(file);
      if (rule.stop_on_match) drop_matched(input.paths, preview);
      some_rule_goes_on |= !rule.stop_on_match && preview.files_matched > 0;
    } catch (const Error& error) {
      summary.warnings.push_back(error.sentence());
    }
  }
  if (summary.rules_run > 1 && some_rule_goes_on) {
    summary.warnings.emplace_back(kMayDoMore);
  }
  summary.rules_evaluated = summary.rules_run > 0;
  tally.fill(summary);
  return summary;
}

}  // namespace quorva::rules
