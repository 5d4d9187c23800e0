/*
 * Reads a version of exactly three numbers with dots between them.
 */
#include "base/version.h"

#include <charconv>

#include "base/text.h"

namespace quorva {

std::optional<Version> parse_version(std::string_view text) {
  Version version{};
  const std::vector<std::string_view> numbers = split(text, '.');
  if (numbers.size() != version.size()) return std::nullopt;
  for (size_t i = 0; i < version.size(); ++i) {
    const auto [end, error] = std::from_chars(numbers[i].begin(), numbers[i].end(), version[i]);
    // "1.2.3b" fails because reading ends before the b; an empty piece or 4294967296 is an error
    // of its own.
    if (error != std::errc() || end != numbers[i].end()) return std::nullopt;
  }
  return version;
}

}  // namespace quorva
