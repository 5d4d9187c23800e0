// Models wrap their answers up: in explanations, in a fence of backquotes. What was asked for is found here.
// Both answer a part of the reply itself.
#pragma once

#include <string_view>

namespace quorva {

// The first JSON object, up to the brace that closes it. All of the rest when nothing does, and the whole
// reply when there is no object.
std::string_view extract_json_object(std::string_view reply);

// What stands between "```json" and "```", when the reply is a fenced block.
std::string_view strip_code_fence(std::string_view reply);

}  // namespace quorva
