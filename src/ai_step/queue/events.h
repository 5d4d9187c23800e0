// What the AI step tells the pages about its work in the background.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "ai_step/store/config.h"
#include "bridge/events.h"

namespace quorva::ai_step {

struct AiStepQueued {
  std::string space_id;
  static const json::Record record;
};
inline constexpr Event<AiStepQueued> kQueued{"ai-step-queued"};  // What waits has changed, or why.

struct AiStepReviewReady {
  uint64_t file_count = 0;
  std::string run_id;
  std::string space_id;
  std::string space_name;
  static const json::Record record;
};
inline constexpr Event<AiStepReviewReady> kReviewReady{"ai-step-review-ready"};

struct AiStepApplied {
  bool is_automatic = true;
  uint32_t files_moved = 0;
  std::string run_id;
  std::optional<std::string> session_id;
  std::string space_id;
  std::string space_name;
  std::string file_path = {};  // Where it lies now, when there was only one.
  static const json::Record record;
};
inline constexpr Event<AiStepApplied> kApplied{"ai-step-applied"};

struct AiStepCapped {
  DailyCap cap = DailyCap::kFiles;
  std::string space_id;
  std::string space_name;
  int64_t waiting = 0;
  static const json::Record record;
};
inline constexpr Event<AiStepCapped> kCapped{"ai-step-capped"};

struct AiStepDisabled {
  std::string reason;  // "failures" or "leftover_rate".
  std::string space_id;
  std::string space_name;
  static const json::Record record;
};
inline constexpr Event<AiStepDisabled> kDisabled{"ai-step-disabled"};

}  // namespace quorva::ai_step
