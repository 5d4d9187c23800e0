// Text as people read it: UTF-8 in any script. A character is a Unicode code point. Bytes that are not UTF-8
// harm nothing: each such place counts as one character and, in a new text, becomes U+FFFD.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/number_text.h"

namespace quorva {

std::string to_valid_utf8(std::string_view text);  // For names of files, which may be any bytes.
// What was written in "ISO-8859-1" or another charset. One that is not known counts as UTF-8.
std::string from_charset(std::string_view text, const std::string& charset);

std::string to_lower(std::string_view text);  // All scripts, the same in every language: "ΟΔΟΣ" gives "οδος".
bool equal_but_ascii_case(std::string_view one, std::string_view other);  // As the database's NOCASE.

// Without accents and other marks, compatible forms made plain: "Café" gives "Cafe", "ﬁ" gives "fi".
std::string without_accents(std::string_view text);

std::string_view trim(std::string_view text);                                // White space of any script.
std::vector<std::string_view> split(std::string_view text, char separator);  // "a//" gives "a", "" and "".
std::string replace_each(std::string_view text, char old, char by);
std::string_view first_characters(std::string_view text, size_t count);
std::string_view last_characters(std::string_view text, size_t count);
std::vector<std::string_view> words(std::string_view text);  // Runs of letters and digits of any script.
std::vector<std::string> distinct_lowercase_words(std::string_view text);  // Sorted by their bytes.

constexpr std::string_view plural(uint64_t count, std::string_view one, std::string_view other) {
  return count == 1 ? one : other;
}
std::string human_size(uint64_t bytes);  // "1023 KB", "1.0 GB"

}  // namespace quorva
