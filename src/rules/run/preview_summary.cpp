/*
 * Adds up what several stored rules would do to some files if they ran one after another.
 * dry_run_rules() plans them in order, collects the files that matched, and then gives the final
 * places to a Tally. A file that two rules move therefore counts once, from where it lies today to
 * where it ends up.
 */
#include "rules/run/preview_summary.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "rules/language/folders.h"
#include "rules/run/rules_in_order.h"
#include "rules/run/run_phrases.h"
#include "rules/run/safe_folders.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

constexpr size_t kMostDestinations = 40;
constexpr size_t kMostFiles = 200;  // Of one destination.
constexpr size_t kMostSampleNames = 3;

class Tally {
 public:
  // Where a matched file lies, and where it will.
  void add(const std::string& file, const std::string& place) {
    const std::string folder(folder_of(place));
    // Only the folder matters: a file that gets a new name where it is belongs to no destination.
    if (normal_path(folder_of(file)) == folder) return void(++changed_in_place_);
    ++moved_;
    source_folders_.emplace(folder_of(file));
    DryRunDestination& destination = destinations_[folder];
    destination.path = folder;
    ++destination.file_count;
    destination.file_paths.push_back(file);
    // The first three as they come, unlike the paths, which keep_first() sorts.
    if (destination.sample_names.size() < kMostSampleNames)
      destination.sample_names.emplace_back(name_of(file));
  }

  // Moves the destinations out of the map, so it can be called once.
  void fill(RulesDryRunSummary& summary) {
    summary.files_moved = moved_;
    summary.files_changed_in_place = changed_in_place_;
    summary.source_folder_count = std::ssize(source_folders_);
    summary.destination_count = std::ssize(destinations_);
    summary.destinations_truncated = destinations_.size() > kMostDestinations;

    for (auto& [path, destination] : destinations_) summary.destinations.push_back(std::move(destination));
    std::ranges::stable_sort(summary.destinations, std::greater(), &DryRunDestination::file_count);
    // Cut before the loop, which then looks up no more than 40 folders.
    if (summary.destinations_truncated) summary.destinations.resize(kMostDestinations);
    for (DryRunDestination& destination : summary.destinations) {
      destination.creates_folder = !file_facts_behind_links(destination.path);
      keep_first(destination.file_paths);
    }
  }

 private:
  // By name, so that files of one name in several folders stand together.
  static void keep_first(std::vector<std::string>& files) {
    const auto by_name = [](std::string_view path) { return std::pair(name_of(path), path); };
    // Keeps the iterator below within the list when it is shorter than kMostFiles.
    const size_t kept = std::min(files.size(), kMostFiles);
    std::ranges::partial_sort(files, files.begin() + kept, {}, by_name);
    files.resize(kept);
  }

  int32_t moved_ = 0;
  int32_t changed_in_place_ = 0;
  std::unordered_set<std::string> source_folders_;
  std::map<std::string, DryRunDestination>
      destinations_;  // By path, which decides between equally full ones.
};

}  // namespace

RulesDryRunSummary dry_run_rules(Database& db, const std::vector<std::string>& rule_ids, RuleInput input,
                                 const Run& run) {
  refuse_protected_files(input.paths, kPreviewRefused);
  input.guess_missing_root();
  const RulesInOrder loaded = load_rules_in_order(db, rule_ids);
  RulesDryRunSummary summary;
  summary.warnings = loaded.load_errors;

  std::unordered_set<std::string> matched;  // By where they lie today.
  const PlannedDisk disk = plan_rules_in_order(db, loaded.rules, std::move(input), run, summary.warnings,
                                               [&](const Rule&, const RulePlan& plan, bool is_refused) {
                                                 // A refused rule counts neither as run nor with its
                                                 // matches.
                                                 if (is_refused) return;
                                                 ++summary.rules_run;
                                                 // Leads back from the planned place to today's path,
                                                 // so a file that one rule moves to /x and the next
                                                 // one matches there is entered once.
                                                 for (const PlannedFile& file : plan.files)
                                                   matched.insert(plan.disk.file_at(file.target).on_disk);
                                               });
  // Tells rules that matched nothing from rules of which none could be counted as run.
  summary.rules_evaluated = summary.rules_run > 0;
  summary.files_matched = std::ssize(matched);
  Tally tally;
  // Needs the disk as all rules have left it, since `place` is taken as the final one.
  disk.each([&](const std::string& place, const PlannedDisk::File& file) { tally.add(file.on_disk, place); });
  tally.fill(summary);
  return summary;
}

}  // namespace quorva::rules
