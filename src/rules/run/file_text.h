// The text of a file in which conditions search: its first 15,000 characters, without personal numbers.
#pragma once

#include <optional>
#include <string>

#include "base/task.h"
#include "documents/facts/file_metadata.h"

namespace quorva::rules {

// Nothing for a file without text. Throws Error for a text that is too large or can't be read, and Stopped.
std::optional<std::string> load_rule_file_content(const FileMetadata& file, const Run& run);

}  // namespace quorva::rules
