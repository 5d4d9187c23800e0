/*
 * Ties the JSON keys of both checks of a wish to their members.
 */
#include "sort/prompt_checks.h"

namespace quorva {

// `valid` is the one field marked as defaulted; in the struct it starts as true, so a wish counts
// as possible until something says otherwise.
const json::Record PromptValidation::record{
    "PromptValidation",
    json::field("valid", &PromptValidation::valid).defaulted(),
    json::field("reason", &PromptValidation::reason),
    json::field("suggestedPrompt", &PromptValidation::suggested_prompt),
    json::field("category", &PromptValidation::category),
};

const json::Record PromptRecommendation::record{
    "PromptRecommendation",
    json::field("shouldSuggest", &PromptRecommendation::should_suggest),
    json::field("originalPrompt", &PromptRecommendation::original_prompt),
    json::field("suggestedPrompt", &PromptRecommendation::suggested_prompt),
    json::field("reason", &PromptRecommendation::reason),
    json::field("capabilities", &PromptRecommendation::capabilities),
};

}  // namespace quorva
