// How texts, numbers and sizes are written in rules.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "json/value.h"

namespace quorva::rules {

std::optional<std::string> json_scalar_to_string(const json::Value& value);

// People type "'", and names of files often have this.
inline constexpr std::string_view kCurlyApostrophe = "’";

// The form in which texts are compared: composed, with one sign for both apostrophes, and in lower case
// unless case counts.
std::string comparison_text(std::string_view text, bool case_sensitive);

std::optional<double> parse_decimal(std::string_view text);
// "1.5 MB" or "1,5 MB", in bytes. A kilobyte has 1,024.
std::optional<double> parse_size_value(std::string_view text);

struct Quantity {
  double number;
  std::string unit;  // In lower case; may be empty.
};
std::optional<Quantity> parse_quantity(std::string_view text);  // "6 months"; never below zero.

}  // namespace quorva::rules
