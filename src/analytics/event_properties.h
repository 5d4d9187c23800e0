// What usage events may tell. Errors are freed of personal data; where files lie stays on this computer, and
// whoever lets models run on this computer tells nothing about files at all.
#pragma once

#include <string_view>

#include "json/value.h"

namespace quorva {

// Whether any text in it begins like the path of a file.
bool value_contains_path(const json::Value& value);

void clean_event_properties(std::string_view event, std::string_view processing_mode,
                            json::Value& properties);

}  // namespace quorva
