// Reading what files say before they are sorted: how far it is, and what came of it.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "bridge/events.h"
#include "json/record.h"

namespace quorva {

struct SortPrepProgress {
  std::string task_id;
  uint64_t processed = 0;
  uint64_t total = 0;
  uint64_t read_ok = 0;
  uint64_t unreadable = 0;
  std::string current_file;
  bool done = false;
  std::optional<std::string> aborted_reason;  // "errors" after several different failures in a row.
  static const json::Record record;
};
inline constexpr Event<SortPrepProgress> kSortPrepProgress{"sort-prep-progress"};

struct ContentReadSummary {
  using CountByExtension = std::map<std::string, uint64_t>;

  uint64_t requested = 0;
  uint64_t read_ok = 0;
  uint64_t unreadable = 0;
  uint64_t no_entities = 0;  // Read, but nothing was found in them.
  CountByExtension unreadable_exts;
  CountByExtension needs_ocr_exts;
  uint64_t skipped_in_flight = 0;     // Another task was reading them.
  std::optional<uint64_t> capped_at;  // So many were taken, although there were more.
  std::optional<std::string> aborted_reason;
  // "auth", "rate_limit", "network", "provider_5xx", "parse", "consent", "io" or "other".
  std::optional<std::string> first_error_class;
  std::optional<std::string> last_error_class;
  uint64_t timed_out = 0;
  uint64_t gave_up = 0;
  uint64_t vanished = 0;
  uint64_t not_local = 0;  // They lie with a cloud service.
  uint64_t interrupted = 0;
  uint64_t needs_ocr = 0;
  uint64_t ocr_completed = 0;
  CountByExtension ocr_completed_exts;
  uint64_t ocr_blank = 0;
  uint64_t ocr_error = 0;
  uint64_t ocr_timeout = 0;
  uint64_t ocr_unavailable = 0;
  uint64_t failure_suppressed = 0;  // Not tried again, because they failed before.
  std::vector<std::string> attempted_paths;
  static const json::Record record;
};

}  // namespace quorva
