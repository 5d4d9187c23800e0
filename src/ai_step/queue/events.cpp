/*
 * Maps the events of the queue to the JSON names under which they are sent. Each record ties a key
 * to a member of its struct, so a member can be renamed freely here, while a changed key breaks
 * whoever reads the event.
 */
#include "ai_step/queue/events.h"

#include "json/words.h"

namespace quorva::ai_step {

const json::Record AiStepQueued::record{
    "AiStepQueued",
    json::field("spaceId", &AiStepQueued::space_id),
};

const json::Record AiStepReviewReady::record{
    "AiStepReviewReady",
    json::field("fileCount", &AiStepReviewReady::file_count),
    json::field("runId", &AiStepReviewReady::run_id),
    json::field("spaceId", &AiStepReviewReady::space_id),
    json::field("spaceName", &AiStepReviewReady::space_name),
};

// The key "auto" is a reserved word in C++, hence the other member name. The file path is left out
// of the JSON when it is empty, so readers must cope without it.
const json::Record AiStepApplied::record{
    "AiStepApplied",
    json::field("auto", &AiStepApplied::is_automatic),
    json::field("filesMoved", &AiStepApplied::files_moved),
    json::field("runId", &AiStepApplied::run_id),
    json::field("sessionId", &AiStepApplied::session_id),
    json::field("spaceId", &AiStepApplied::space_id),
    json::field("spaceName", &AiStepApplied::space_name),
    json::field("filePath", &AiStepApplied::file_path).omit_empty(),
};

const json::Record AiStepCapped::record{
    "AiStepCapped",
    json::field("cap", &AiStepCapped::cap),
    json::field("spaceId", &AiStepCapped::space_id),
    json::field("spaceName", &AiStepCapped::space_name),
    json::field("waiting", &AiStepCapped::waiting),
};

// These are the reasons that the breaker passes to trip(). A new reason there needs its word here
// as well.
constexpr auto kTripReasons = json::words("failures", "leftover_rate");
const json::Record AiStepDisabled::record{
    "AiStepDisabled",
    json::word_field<kTripReasons>("reason", &AiStepDisabled::reason),
    json::field("spaceId", &AiStepDisabled::space_id),
    json::field("spaceName", &AiStepDisabled::space_name),
};

}  // namespace quorva::ai_step
