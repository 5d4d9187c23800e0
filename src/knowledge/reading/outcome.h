// How the reading of one file ends.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "base/phrase.h"
#include "documents/ocr/reading_tally.h"
#include "knowledge/cards/card.h"
#include "llm/protocol/errors.h"

namespace quorva {

struct ReadingRecord {
  bool text_read = false;
  bool needs_ocr = false;  // It gave no text, and is of a kind that may hold a picture of one.
  ReadingOutcome outcome = ReadingOutcome::kNone;
};

struct IngestSummary {
  std::vector<ExtractedEntity> entities;  // Both empty without a card.
  std::vector<ExtractedRelationship> relationships;
  ReadingRecord reading;
};

struct IngestError {
  enum Kind {
    kRateLimited,
    kCardFailed,
    kBatchLeaderInterrupted,
    kFileVanished,
    kFileNotLocal,
    kNotAllowed,
    kGraphWriteFailed,
    kPanicked,
    kExtractionFailed,
  };
  Kind kind;
  Sentence reason;
  // Of the call to the model that failed. Its other files fail with the same number.
  uint64_t batch = 0;
  LlmFailureClass failure_class = LlmFailureClass::kOther;

  bool is_absent() const { return kind == kFileVanished || kind == kFileNotLocal; }  // No failure, really.
};

struct InFlight {};  // Somebody else is reading it.

struct TimedOut {
  bool during_ocr = false;
  std::optional<uint64_t> stalled_batch;  // The call to the model that had long been silent.
};

using IngestFileOutcome = std::variant<IngestSummary, IngestError, InFlight, TimedOut>;

}  // namespace quorva
