// The value of a condition as it is meant, in the form in which files have it: ".jpg, .png" are two
// extensions, and "5" is May. This is its one reading, and the one place that knows which values the files
// can have.
#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "rules/language/vocabulary.h"

namespace quorva::rules {

// Any of them counts, and there is at least one. Not for BETWEEN, nor for comparators without a value. Throws
// Error: kNoValue, or what is possible when no file can have such a value.
std::vector<std::string> condition_values(const Field& field, Comparator comparator,
                                          const json::Value& written);

// Of an "equals", an "in" or a "starts with" without "not": the text that it asks for, if there is just one.
std::optional<std::string> only_value(const Condition& condition);

// The bounds of a BETWEEN, also from a text: "5, 10". Nothing unless there are two.
std::optional<std::pair<std::string, std::string>> between_texts(const Field& field,
                                                                 const json::Value& written);

}  // namespace quorva::rules
