/*
 * Offers trees of folders to choose from before a sort. It first collects what the index knows
 * about the files into `sort.contexts`, then lets a TaxonomyDesign ask the model, and parses the
 * answer into options that are held to the roots the wish requires. Without a model the trees are
 * built from the files alone. An empty result means there is no choice to offer; other errors of
 * the model go on to the caller.
 */
#include "sort/preview/taxonomy_options.h"

#include <algorithm>
#include <chrono>
#include <set>
#include <utility>

#include "analytics/track.h"
#include "base/clock.h"
#include "base/log.h"
#include "json/words.h"
#include "knowledge/reading/permission.h"
#include "knowledge/reading/reading_memory.h"
#include "llm/protocol/no_model.h"
#include "sort/plan/input_files.h"
#include "sort/plan/requirements.h"
#include "sort/planners/taxonomy_design.h"
#include "sort/planners/without_model/trees.h"
#include "sort/prepare/file_contexts.h"

namespace quorva {
namespace {

using Facts = json::Value::Object;
using Options = std::vector<TaxonomyOption>;

// Keeps a large folder from flooding the listener with one event per file.
constexpr std::chrono::milliseconds kBetweenReports{250};

// Whom and what the files mention. Answers how many could not be asked.
uint64_t gather_contexts(Database& db, SortToPlan& sort, const Run& run) {
  // Without permission to read contents the index isn't asked about any file, and none is counted
  // as not local.
  const bool reads = is_content_analysis_enabled(db);
  SortPlanProgress progress{.phase = "context", .total = sort.files.size()};
  SteadyTime last_report = steady_now();
  for (const InputFile& file : sort.files) {
    if (run.stopped()) throw Stopped();
    const std::string path(file.path());
    const bool may_read = reads && !goes_by_name_alone(file);
    std::vector<PromptEntityRef> entities;
    // Names from an outdated index are not used. A file that yields no names, for whatever reason,
    // is then checked for lying in the cloud, and just those are counted.
    if (may_read && indexed_content(db, path) == IndexedContent::kCurrent)
      entities = file_entity_names(db, path);
    if (!entities.empty()) {
      sort.contexts[path].entities = std::move(entities);
    } else if (may_read && read_file_summary_raw(db, path).cloud_only) {
      ++progress.not_local;
    }
    const bool is_last = ++progress.processed == progress.total;
    // The last file is reported however short the time since the last report, so the count ends at
    // the total. With no files nothing is reported here.
    if (!is_last && steady_now() - last_report < kBetweenReports) continue;
    report(run, kSortPlanProgress, progress);
    last_report = steady_now();
  }
  if (progress.not_local > 0) {
    log_info(
        "plan_sort_taxonomies: {} of {} files are cloud placeholders; planning from their names without "
        "downloading them",
        progress.not_local, progress.total);
  }
  return progress.not_local;
}

// What the wish fixes holds for all of them; so two may become one.
void keep_to_required_roots(Options& options, const SortRequirements& required) {
  // Sets ignore order, so A, B and B, A are the same tree. The first stays, and the comparison has
  // to come after the restriction, which is what can make two alike.
  std::set<std::set<std::string>> known;
  std::erase_if(options, [&](TaxonomyOption& option) {
    option.folders = restrict_to_required_roots(required, option.folders);
    option.top_level = distinct_top_level_roots(option.folders);
    return !known.emplace(option.folders.begin(), option.folders.end()).second;
  });
}

// Shared by the events for shown and for rejected options, so that both can be compared.
Facts facts_of(const TaxonomyDesign& design) {
  return {{"total_files", design.corpus.file_count},
          {"load", design.corpus.weighted_count},
          {"media_files", design.corpus.media_count}};
}

// `begin` is taken after the contexts are gathered, so the time covers asking the model and
// reading its answer.
void tell_options(const Options& options, const TaxonomyDesign& design, uint32_t count, SteadyTime begin,
                  const Run& run) {
  const auto took = std::chrono::duration_cast<std::chrono::milliseconds>(steady_now() - begin).count();
  log_info("plan_sort_taxonomies: {} option(s) in {}ms for {} files", options.size(), took,
           design.corpus.file_count);
  Facts facts = facts_of(design);
  facts["requested"] = count;
  facts["returned"] = options.size();
  facts["duration_ms"] = took;
  facts["reused_existing"] = !design.existing_folders.empty();
  facts["named_options"] = std::ranges::count(options, true, &TaxonomyOption::named);
  analytics_track(run, "sort_taxonomy_options_shown", std::move(facts));
}

}  // namespace

// Both words are set in this file as plain strings: "context" by gather_contexts, "model" before
// the design. A new phase has to be added here too.
constexpr auto kPlanPhases = json::words("context", "model");
const json::Record SortPlanProgress::record{
    "SortPlanProgress",
    json::word_field<kPlanPhases>("phase", &SortPlanProgress::phase),
    json::field("processed", &SortPlanProgress::processed),
    json::field("total", &SortPlanProgress::total),
    json::field("notLocal", &SortPlanProgress::not_local),
};

std::vector<TaxonomyOption> plan_sort_taxonomies(Database& db, LLMService& models, SortToPlan sort,
                                                 uint32_t count, const Run& run) {
  // 0 or 1 becomes 2, and 7 becomes 3.
  count = std::clamp<uint32_t>(count, 2, 3);
  const uint64_t files = sort.files.size();
  const uint64_t not_local = gather_contexts(db, sort, run);
  report(run, kSortPlanProgress, {"model", files, files, not_local});

  const TaxonomyDesign design(sort, count);
  // Checked before the model is asked, so a corpus that is too long costs no request.
  if (design.is_too_long()) {
    log_info("plan_sort_taxonomies: corpus too large to plan ({} est. tokens) — caller should sort directly",
             design.estimated_tokens());
    return {};
  }
  const SteadyTime begin = steady_now();
  try {
    const LLMResponse answer = design.ask(models, run);
    Options options = parse_taxonomy_options(answer.content, design.files_to_hold, design.years,
                                             FoldersThere(design.existing_folders));
    // Runs before the options are counted and logged, so the numbers tell what the person will
    // see.
    keep_to_required_roots(options, sort_requirements(sort.prompt));
    tell_options(options, design, count, begin, run);
    return options;
  } catch (const LLMError& error) {
    if (error.is(kNoModelAnswers)) {
      // `sort` is this function's own copy, so the files may be changed for design_trees without
      // the caller noticing.
      add_relative_dirs(sort.files);
      return without_model::design_trees(sort, count);
    }
    // Too many files for one request is no failure of the sort: it falls through to the empty
    // answer. Other errors, such as those a smaller folder would meet as well, are thrown on.
    if (!is_too_much_at_once(error, files)) throw;
    log_warn("plan_sort_taxonomies: {} files are too many for a design: {}", files, loggable_text(error));
  } catch (const TaxonomyRejection& rejection) {
    log_warn("plan_sort_taxonomies: all options rejected ({}) for {} files", rejection.what(), files);
    Facts facts = facts_of(design);
    facts["reason"] = rejection.what();
    analytics_track(run, "sort_taxonomy_options_rejected", std::move(facts));
  }
  return {};
}

}  // namespace quorva
