/*
 * Finds folder names in a plan that may be two spellings of one name, asks a model which belong
 * together, and rewrites the plan. The work goes by placeholder position, and each round reads the
 * plan as the round before left it. The counts of all rounds add up in one object, which reports
 * them once at the end, also after a stop.
 */
#include "sort/preview/name_unification.h"

#include <algorithm>
#include <chrono>
#include <cstddef>
#include <cstdint>

#include "analytics/track.h"
#include "base/clock.h"
#include "base/log.h"
#include "sort/plan/folder_spellings.h"
#include "sort/plan/folder_templates.h"

namespace quorva {
namespace {

// 320 pairs, for example, are asked in three questions of 150, 150 and 20.
constexpr size_t kMostPairsInQuestion = 150;
constexpr const char* kSystemPrompt =
    "You reconcile folder names that were written separately for the same thing. Respond with valid JSON "
    "only.";

class NameUnification {
 public:
  NameUnification(std::vector<SortingPlan>& plan, LLMService& models, const Run& run)
      : plan_(plan), models_(models), run_(run) {}

  // Of the placeholders in each folder it is the k-th, from 0.
  void unify(std::span<const std::string> folders, size_t k) {
    const auto occurrences = rows_matching_folders(plan_, folders, k);
    const auto groups = placeholder_value_groups(plan_, occurrences);
    const auto pairs = spelling_merge_candidates(groups);
    // Counted before the model is asked, so that the report is right about them even if a stop
    // ends this round.
    lists_ += groups.size();
    for (const PlaceholderGroup& group : groups) names_ += group.values.size();
    candidates_ += pairs.size();

    // The plan is changed only when all questions of this position are answered. The occurrences
    // and groups describe it as it was read above, and a stop in between leaves it untouched for
    // this position.
    std::vector<NameMerge> merges;
    for (size_t at = 0; at < pairs.size(); at += kMostPairsInQuestion) {
      const size_t count = std::min(kMostPairsInQuestion, pairs.size() - at);
      std::ranges::move(ask(groups, std::span(pairs).subspan(at, count)), std::back_inserter(merges));
    }
    for (const NameMerge& merge : merges) merged_ += merge.rewritten.size();
    rows_ += unify_folder_names(plan_, occurrences, groups, merges);
  }

  void tell(const Run& run) const {
    // The log is silent when there was nothing to compare, but the event is sent in any case.
    if (lists_ > 0) {
      log_info("name unification: {} name(s) in {} list(s), {} candidate pair(s), {} merged ({} rows){}",
               names_, lists_, candidates_, merged_, rows_, failed_ ? ", a call FAILED" : "");
    }
    const auto elapsed = std::chrono::duration_cast<std::chrono::milliseconds>(steady_now() - begin_);
    analytics_track(run, "sort_name_spellings_unified",
                    json::Value::Object{{"lists", lists_},
                                        {"names", names_},
                                        {"candidates", candidates_},
                                        {"merged", merged_},
                                        {"rows", rows_},
                                        {"failed", failed_},
                                        {"duration_ms", elapsed.count()}});
  }

 private:
  std::vector<NameMerge> ask(std::span<const PlaceholderGroup> groups, std::span<const SpellingPair> pairs) {
    LLMRequest request;
    request.task_type = TaskType::kNameReconcile;
    request.system_prompt = kSystemPrompt;
    request.user_prompt = name_reconcile_prompt(groups, pairs);
    // Grows with the question: 150 pairs get 200 + 40 * 150 = 6,200 tokens.
    request.max_tokens = static_cast<uint32_t>(200 + 40 * pairs.size());
    request.response_format = ResponseFormat::kJson;
    try {
      return parse_same_pairs(models_.llm_generate(request, run_).content, groups, pairs);
    } catch (const LLMError& error) {
      log_warn("name unification: call failed, keeping the spellings as written: {}", loggable_text(error));
      // A failed call costs only the merges of its own pairs. The other questions are still asked,
      // and the report says that one failed.
      failed_ = true;
      return {};
    }
  }

  std::vector<SortingPlan>& plan_;
  LLMService& models_;
  const Run& run_;
  // Set when the object is made, so the reported duration includes the waiting for the model.
  const SteadyTime begin_ = steady_now();

  size_t lists_ = 0;
  size_t names_ = 0;
  size_t candidates_ = 0;
  size_t merged_ = 0;
  size_t rows_ = 0;
  bool failed_ = false;
};

}  // namespace

void unify_placeholder_spellings(std::vector<SortingPlan>& plan, std::span<const std::string> folders,
                                 LLMService& models, const Run& run) {
  NameUnification names(plan, models, run);
  try {
    // Without placeholders the loop doesn't run and no model is asked. What earlier positions have
    // changed stays when a later one is stopped.
    for (size_t k = 0; k < max_named_placeholders(folders); ++k) names.unify(folders, k);
  } catch (const Stopped&) {
    log_info("name unification: stopped, keeping the spellings as written");
  }
  names.tell(run);
}

}  // namespace quorva
