// What usage events may tell: nothing of the person's files, folders and wishes. The texts of errors are
// freed of personal data, and stay here, too, when models run on this computer.
#pragma once

#include <string_view>

#include "json/value.h"

namespace quorva {

// Whether any text in it begins like the path of a file.
bool value_contains_path(const json::Value& value);

void clean_event_properties(std::string_view event, std::string_view processing_mode,
                            json::Value& properties);

}  // namespace quorva
