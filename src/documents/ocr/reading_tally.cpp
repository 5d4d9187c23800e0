/*
 * Adds the outcome of one file to the counters of a run. Need and outcome are counted apart, so
 * one call may raise both; a file with kNone and no need of recognition changes nothing.
 */
#include "documents/ocr/reading_tally.h"

#include "documents/ocr/failure_codes.h"

namespace quorva {

void tally_ingest_outcome(ReadingTally& tally, const std::filesystem::path& file, bool needs_ocr,
                          ReadingOutcome outcome) {
  if (needs_ocr) {
    ++tally.needs_ocr;
    ++tally.needs_ocr_by_extension[extension_key(file)];
  }
  if (outcome == ReadingOutcome::kOcrCompleted) {
    ++tally.ocr_completed;
    ++tally.ocr_completed_by_extension[extension_key(file)];
  }
  tally.blank += outcome == ReadingOutcome::kBlank;
  tally.error += outcome == ReadingOutcome::kError;
  tally.timeout += outcome == ReadingOutcome::kTimeout;
  tally.unavailable += outcome == ReadingOutcome::kUnavailable;
}

}  // namespace quorva
