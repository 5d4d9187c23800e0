// Versions of the program: "9.1.1".
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace quorva {

using Version = std::array<uint32_t, 3>;  // They compare by their numbers: 9.10.0 is newer than 9.9.0.

std::optional<Version> parse_version(std::string_view text);

}  // namespace quorva
