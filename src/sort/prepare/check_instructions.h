// What models are told to judge a wish for a sort by (sort/prepare/prompt_checks.h).
#pragma once

#include <string_view>

namespace quorva {

extern const std::string_view kValidatorInstruction;    // Can the program do that?
extern const std::string_view kClassifierInstruction;   // Which settings does it need?
extern const std::string_view kRecommenderInstruction;  // Would other words make more of the files?

}  // namespace quorva
