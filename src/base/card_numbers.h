// Payment card numbers (PAN) in a text, told from the sums, years and codes that tables are full of.
#pragma once

#include <compare>
#include <cstddef>
#include <string_view>
#include <vector>

namespace quorva {

struct TextSpan {
  size_t begin;
  size_t end;

  auto operator<=>(const TextSpan&) const = default;
};

// All numbers of 13 to 19 digits in the groups of a card, and rows of four numbers with four digits. Whether
// one is a card also depends on those around it, so a part of a text to search must hold them whole.
std::vector<TextSpan> card_like_numbers_in(std::string_view text);

// In text order. A number may go on in the next line, and have spaces, dashes or dots between its groups.
std::vector<TextSpan> card_numbers_in(std::string_view text);

}  // namespace quorva
