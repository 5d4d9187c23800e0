/*
 * Counts refusals and program failures by label and shapes them into facts for usage events.
 * Taking a count leaves an empty one behind, so no failure is told twice. A run first takes its
 * refusals and hands them to the summary with its own tally; the summary takes the program
 * failures itself. Single files gather in a tally that the first of them opens and its summary
 * closes.
 */
#include "documents/ocr/ocr_tallies.h"

#include <algorithm>

#include "documents/ocr/failure_codes.h"

namespace quorva {
namespace {

using Facts = json::Value::Object;
using Failure = std::pair<std::pair<std::string, std::string>, uint64_t>;

constexpr size_t kMostKeysOfALabel = 128;
constexpr size_t kMostToldClasses = 8;

const char* name_of(OcrLabel label) {
  // Indexed by the value of OcrLabel, so both lists must keep the same order and length.
  constexpr const char* kNames[] = {"ingest_directory", "sort_prep", "watcher", "onboarding", "other"};
  return kNames[static_cast<size_t>(label)];
}

Facts as_facts(const std::map<std::string, uint64_t>& counts) {
  return {counts.begin(), counts.end()};
}

Facts needs_ocr_facts(OcrLabel label, const ReadingTally& tally, const OcrTallies::Rejects& rejects) {
  const Facts outcomes{{"blank", tally.blank},
                       {"error", tally.error},
                       {"timeout", tally.timeout},
                       {"unavailable", tally.unavailable}};
  return {{"count", tally.needs_ocr},
          {"exts", as_facts(tally.needs_ocr_by_extension)},
          {"source", name_of(label)},
          {"outcomes", outcomes},
          {"rejects", as_facts(rejects)}};
}

// The failures come in the order of their keys, which decides between equal counts.
Facts backend_failure_facts(OcrLabel label, std::vector<Failure> failures) {
  std::ranges::stable_sort(failures, std::greater(), &Failure::second);
  uint64_t total = 0;
  Facts classes;
  std::map<std::string, uint64_t> by_code;
  // `total` and `by_code` cover all failures, `classes` only the eight most frequent pairs. Three
  // of "tesseract_unavailable.os13" and two of "tesseract_unavailable.os2" are two classes, but
  // one code with 5. A key without a dot is its own code.
  for (const auto& [kind, count] : failures) {
    const auto& [key, extension] = kind;
    total += count;
    by_code[key.substr(0, key.find('.'))] += count;
    if (classes.size() < kMostToldClasses) classes[key + ":" + extension] = count;
  }
  // There must be at least one failure, or this would be the end of an empty map; the summary
  // skips empty ones. Between equal counts the first code in the alphabet wins.
  const auto commonest = std::ranges::max_element(by_code, {}, [](const auto& code) { return code.second; });
  return {{"source", name_of(label)},
          {"total", total},
          {"count", total},
          {"classes", classes},
          {"error", commonest->first}};
}

}  // namespace

void OcrTallies::record_ocr_failure(OcrLabel label, std::string_view code) {
  const std::lock_guard lock(mutex_);
  ++rejects_[label][std::string(code)];
}

void OcrTallies::ocr_failure_code(const OcrContext& context, std::string_view key) {
  Failures::key_type kind{key, normalize_extension_key(context.extension)};
  const std::lock_guard lock(mutex_);
  Failures& failures = failures_[context.label];
  // Pairs that are known go on counting when the map is full; new ones share a single entry. So a
  // label holds at most 129 pairs, however many extensions turn up.
  if (failures.size() >= kMostKeysOfALabel && !failures.contains(kind)) kind = {"other", "(other)"};
  ++failures[kind];
}

OcrTallies::Rejects OcrTallies::take_ocr_failure_tally(OcrLabel label) {
  const std::lock_guard lock(mutex_);
  return std::exchange(rejects_[label], {});
}

std::vector<ReadingOutcomeEvent> OcrTallies::reading_outcome_summary(OcrLabel label,
                                                                     const ReadingTally& tally,
                                                                     const Rejects& rejects) {
  std::vector<ReadingOutcomeEvent> events;
  // Refusals or timeouts alone are enough for this event, whose "count" may then be 0.
  if (!rejects.empty() || tally.needs_ocr > 0 || tally.timeout > 0) {
    events.push_back({"needs_ocr", needs_ocr_facts(label, tally, rejects)});
  }
  if (tally.ocr_completed > 0) {
    events.push_back({"ocr_completed", Facts{{"count", tally.ocr_completed},
                                             {"exts", as_facts(tally.ocr_completed_by_extension)},
                                             {"source", name_of(label)}}});
  }
  // Locked only from here on, since the events above come from the caller's own copies.
  const std::lock_guard lock(mutex_);
  // When `label` is kOther itself, the second round finds the map already emptied and adds no
  // second event.
  for (const OcrLabel source : {label, OcrLabel::kOther}) {
    const Failures failures = std::exchange(failures_[source], {});
    if (failures.empty()) continue;
    events.push_back(
        {"ocr_backend_failed", backend_failure_facts(source, {failures.begin(), failures.end()})});
  }
  return events;
}

bool OcrTallies::onboarding_tally_record(const std::filesystem::path& file, bool needs_ocr,
                                         ReadingOutcome outcome) {
  // A file with nothing to tell opens no window.
  if (!needs_ocr && outcome == ReadingOutcome::kNone) return false;
  const std::lock_guard lock(mutex_);
  const bool opens = !onboarding_;
  if (opens) onboarding_.emplace();
  tally_ingest_outcome(*onboarding_, file, needs_ocr, outcome);
  return opens;
}

std::vector<ReadingOutcomeEvent> OcrTallies::onboarding_ingest_summary() {
  std::unique_lock lock(mutex_);
  const ReadingTally tally = std::exchange(onboarding_, std::nullopt).value_or(ReadingTally());
  // Both calls below lock `mutex_`, which is not recursive: still holding it here would be a
  // deadlock.
  lock.unlock();
  return reading_outcome_summary(OcrLabel::kOnboarding, tally, take_ocr_failure_tally(OcrLabel::kOnboarding));
}

}  // namespace quorva
