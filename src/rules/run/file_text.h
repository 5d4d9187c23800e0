// The text of a file in which conditions search: its first 15,000 characters, without personal numbers.
#pragma once

#include <optional>
#include <string>

#include "base/task.h"

namespace quorva::rules {

// Nothing for a file without text. Throws Error for a text that is too large or can't be read, and Stopped.
std::optional<std::string> load_rule_file_content(const std::string& file, uint64_t size, const Run& run);

}  // namespace quorva::rules
