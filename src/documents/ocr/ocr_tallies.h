// The failures of text recognition, counted for each kind of run until one of that kind ends and takes them
// as usage events:
//
//   const auto rejects = tallies.take_ocr_failure_tally(OcrLabel::kSortPrep);
//   for (const auto& [name, facts] : tallies.reading_outcome_summary(OcrLabel::kSortPrep, tally, rejects)) {
//     analytics_track(run, name, facts);
//   }
//
// Any thread may call.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "documents/ocr/reading_tally.h"
#include "json/value.h"

namespace quorva {

// Which kind of run is reading. Single files are kOnboarding.
enum class OcrLabel { kIngestDirectory, kSortPrep, kWatcher, kOnboarding, kOther };

struct OcrContext {
  OcrLabel label = OcrLabel::kOther;
  std::string extension = "(unknown)";  // The file's extension_key().
};

struct ReadingOutcomeEvent {
  std::string name;
  json::Value facts;
};

class OcrTallies {
 public:
  using Rejects = std::map<std::string, uint64_t>;  // By their codes.

  void record_ocr_failure(OcrLabel label, std::string_view code);          // A file was refused.
  void ocr_failure_code(const OcrContext& context, std::string_view key);  // A program failed.

  Rejects take_ocr_failure_tally(OcrLabel label);
  // Takes the programs' failures of this label, and those outside any run.
  std::vector<ReadingOutcomeEvent> reading_outcome_summary(OcrLabel label, const ReadingTally& tally,
                                                           const Rejects& rejects);

  // Single files belong to no run, and are told in windows of time. True when this one opens a window: the
  // caller then sees to it that the summary closes it.
  bool onboarding_tally_record(const std::filesystem::path& file, bool needs_ocr, ReadingOutcome outcome);
  std::vector<ReadingOutcomeEvent> onboarding_ingest_summary();

 private:
  using Failures = std::map<std::pair<std::string, std::string>, uint64_t>;  // By failure key and extension.

  std::mutex mutex_;
  std::map<OcrLabel, Rejects> rejects_;
  std::map<OcrLabel, Failures> failures_;
  std::optional<ReadingTally> onboarding_;
};

}  // namespace quorva
