// How the files of one run were read, as far as text recognition had a part in it.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <string>

namespace quorva {

enum class ReadingOutcome : uint8_t {
  kNone,  // The file had text of its own, or holds no picture.
  kOcrCompleted,
  kBlank,  // Recognition found no usable text.
  kError,
  kTimeout,      // It still runs, or was cut off.
  kUnavailable,  // It is switched off or not installed.
};

struct ReadingTally {
  using ByExtension = std::map<std::string, uint64_t>;

  uint64_t needs_ocr = 0;
  ByExtension needs_ocr_by_extension;
  uint64_t ocr_completed = 0;
  ByExtension ocr_completed_by_extension;
  uint64_t blank = 0;
  uint64_t error = 0;
  uint64_t timeout = 0;
  uint64_t unavailable = 0;
};

void tally_ingest_outcome(ReadingTally& tally, const std::filesystem::path& file, bool needs_ocr,
                          ReadingOutcome outcome);

}  // namespace quorva
