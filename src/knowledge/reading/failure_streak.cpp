#include "knowledge/reading/failure_streak.h"

namespace quorva {
namespace {

struct Failure {
  std::string name;
  std::optional<uint64_t> batch;
};

// Nothing for what says something about one file only.
std::optional<Failure> failure_in(const IngestFileOutcome& outcome) {
  if (const auto* timed_out = std::get_if<TimedOut>(&outcome); timed_out && timed_out->stalled_batch) {
    return Failure{"network", timed_out->stalled_batch};
  }
  const auto* error = std::get_if<IngestError>(&outcome);
  if (!error) return std::nullopt;
  switch (error->kind) {
    case IngestError::kRateLimited:
    case IngestError::kCardFailed:
      return Failure{*json::to_json_value(error->failure_class).get<std::string>(), error->batch};
    case IngestError::kNotAllowed:
      return Failure{"consent", std::nullopt};
    case IngestError::kGraphWriteFailed:
      return Failure{"io", std::nullopt};
    case IngestError::kPanicked:
      return Failure{"other", std::nullopt};
    default:
      return std::nullopt;
  }
}

}  // namespace

bool FailureStreak::stops_at(const IngestFileOutcome& outcome) {
  if (count_ == kLimit) return false;
  if (const auto* summary = std::get_if<IngestSummary>(&outcome); summary && summary->reading.text_read)
    count_ = 0;

  const std::optional<Failure> failure = failure_in(outcome);
  if (!failure || (failure->batch && !seen_batches_.insert(*failure->batch).second)) return false;
  if (count_++ == 0) first_ = failure->name;
  last_ = failure->name;
  return count_ == kLimit;
}

}  // namespace quorva
