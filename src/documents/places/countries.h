// The countries of the world: their two-letter codes and their short English names.
#pragma once

#include <optional>
#include <span>
#include <string_view>

namespace quorva {

struct Country {
  std::string_view code;
  std::string_view name;
};

std::span<const Country> countries();  // By their codes.
std::optional<std::string_view> country_name_for_code(std::string_view code);
bool is_country_name(std::string_view text);  // Or a code, in any letter case: "no" is Norway's.

}  // namespace quorva
