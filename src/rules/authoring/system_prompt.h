// What a model is told about rules before it writes one. A test runs each example in it through the checks.
#pragma once

#include <string_view>

namespace quorva::rules {

std::string_view rule_generation_system_prompt();

}  // namespace quorva::rules
