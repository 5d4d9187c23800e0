#include "base/card_numbers.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <string>

#include "base/number_gap.h"
#include "base/number_text.h"
#include "base/patterns.h"

namespace quorva {
namespace {

constexpr size_t kMostGroups = 5;
constexpr size_t kNeighbourhood = 200;  // Bytes on each side, that tell a card from a row of sums.
constexpr size_t kWidestName = 60;      // Bytes between "Card" and its number.

constinit const FixedPattern NAMED_CARD_RE(R"((?i)card|kart|carte|tarjeta|visa|amex|maestro|卡|카드)");

// How the cards of all networks begin, and how their digits are grouped.
struct Issuer {
  int first;
  int last;
  std::array<size_t, kMostGroups> groups;
};
constexpr Issuer kIssuers[] = {
    {2200, 2204, {4, 4, 4, 4}},    {2221, 2720, {4, 4, 4, 4}},    {3000, 3059, {4, 6, 4}},
    {3400, 3499, {4, 6, 5}},       {3400, 3499, {4, 4, 4, 3}},    {3528, 3589, {4, 4, 4, 4}},
    {3600, 3699, {4, 6, 4}},       {3700, 3799, {4, 6, 5}},       {3700, 3799, {4, 4, 4, 3}},
    {3800, 3999, {4, 6, 4}},       {4000, 5899, {4, 4, 4, 4}},    {5000, 5099, {4, 4, 4, 4, 3}},
    {5600, 5899, {4, 4, 4, 4, 3}}, {6000, 6999, {4, 4, 4, 4, 3}}, {6000, 6999, {4, 4, 4, 4}},
};

size_t digits_in_front(std::string_view text) {
  return std::ranges::find_if_not(text, is_ascii_digit) - text.begin();
}

// Where the next line goes on with a digit.
size_t line_break_in_front(std::string_view text) {
  const size_t end = text.find_first_not_of(" \t\r");
  if (end == text.npos || text[end] != '\n') return 0;
  const size_t next = text.find_first_not_of(" \t", end + 1);
  return next != text.npos && is_ascii_digit(text[next]) ? next : 0;
}

struct Number {
  TextSpan place;
  std::string digits;
  bool may_be_sums = false;
};

// Sums in a row have only spaces between them, none begins with 0, and hardly any two are equal.
bool may_be_sums(std::span<const std::string_view> groups) {
  for (size_t i = 0; i < groups.size(); ++i) {
    if (groups[i].size() != 4 || groups[i][0] == '0') return false;
    if (i == 0) continue;
    const char* end = groups[i - 1].data() + groups[i - 1].size();
    const bool is_spaced =
        std::string_view(end, groups[i].data()).find_first_not_of(" \t\r\n") == std::string_view::npos;
    if (!is_spaced || std::ranges::find(groups.first(i), groups[i]) != groups.begin() + i) return false;
  }
  return true;
}

// Groups of digits that may be one number: at most one line break is between them, and dots only when they
// stand between all.
class Groups {
 public:
  Groups(std::string_view text, size_t begin) : text_(text) {
    while (count_ < kMostGroups) {
      const size_t length = digits_in_front(text.substr(begin));
      if (length == 0) return;
      groups_[count_++] = text.substr(begin, length);
      const size_t end = begin + length;
      const size_t gap = gap_in_front(text.substr(end));
      if (gap == 0) return;
      begin = end + gap;
    }
  }

  std::string_view first() const { return groups_[0]; }

  // The first ones together, when they have these lengths.
  std::optional<Number> in_groups_of(std::span<const size_t> lengths) const {
    const size_t count = std::ranges::find(lengths, 0U) - lengths.begin();
    const auto first = std::span(groups_).first(count);
    if (count > count_ || !std::ranges::equal(first, lengths.first(count), {}, &std::string_view::size))
      return std::nullopt;
    const size_t begin = first.front().data() - text_.data();
    const size_t end = first.back().data() + first.back().size() - text_.data();
    Number number{{begin, end}, "", may_be_sums(first)};
    for (const std::string_view group : first) number.digits += group;
    return number;
  }

 private:
  size_t gap_in_front(std::string_view rest) {
    const bool is_dot = rest.starts_with('.');
    if (count_ > 1 && is_dot != has_dots_) return 0;
    has_dots_ = is_dot;
    if (is_dot) return 1;
    const size_t gap = number_gap_in_front(rest);
    if (gap > 0 && gap < rest.size() && is_ascii_digit(rest[gap])) return gap;
    const size_t to_next_line = has_line_break_ ? 0 : line_break_in_front(rest.substr(gap));
    has_line_break_ |= to_next_line > 0;
    return to_next_line > 0 ? gap + to_next_line : 0;
  }

  std::string_view text_;
  size_t count_ = 0;
  std::array<std::string_view, kMostGroups> groups_;
  bool has_dots_ = false;
  bool has_line_break_ = false;
};

// The check of card numbers (Luhn's): from the right, every second digit counts double.
bool has_check_digit(std::string_view digits) {
  int sum = 0;
  for (size_t i = 0; i < digits.size(); ++i) {
    const int digit = digits[digits.size() - 1 - i] - '0';
    const int twice = digit * 2;
    sum += i % 2 == 0 ? digit : twice > 9 ? twice - 9 : twice;
  }
  return sum % 10 == 0;
}

// Times begin with 1 or a year (1709625600000, 20240305080000), and the numbers of books with 978 or 979.
bool is_time_or_book(std::string_view digits) {
  return digits[0] == '1' || digits.starts_with("20") || digits.starts_with("21") ||
         (digits.size() == 13 && (digits.starts_with("978") || digits.starts_with("979")));
}

// Whether a number is a piece of a word that is no card's: a hash, a serial number, or the time in a photo's
// name. "Visa4111…" is one.
bool is_in_code(std::string_view text, TextSpan number) {
  const auto is_part = [](char c) { return is_ascii_letter(c) || is_ascii_digit(c); };
  if (number.end < text.size() && is_part(text[number.end])) return true;
  const auto before = text.rbegin() + static_cast<std::ptrdiff_t>(text.size() - number.begin);
  const auto word = std::find_if_not(before, text.rend(), is_part);
  if (before == word) return false;
  const std::string_view digits = text.substr(number.begin);
  const bool begins_like_card =
      (digits[0] >= '3' && digits[0] <= '6') || (digits[0] == '2' && digits[1] >= '2' && digits[1] <= '7');
  return !begins_like_card || std::any_of(before, word, is_ascii_digit);
}

struct GroupRow {
  TextSpan place;
  bool is_card = false;
  bool may_be_sums = false;
};

// The longest one that begins here.
std::optional<GroupRow> row_at(std::string_view text, const Groups& groups, size_t begin) {
  constexpr size_t kFourFours[] = {4, 4, 4, 4};
  const std::string_view first = groups.first();
  if (first.size() >= 13 && first.size() <= 19) {
    const TextSpan place{begin, begin + first.size()};
    return GroupRow{place, !is_time_or_book(first) && has_check_digit(first) && !is_in_code(text, place)};
  }
  if (first.size() != 4) return std::nullopt;

  const int beginning = *parse_number<int>(first);
  std::optional<GroupRow> card;
  for (const Issuer& issuer : kIssuers) {
    if (beginning < issuer.first || beginning > issuer.last) continue;
    const auto number = groups.in_groups_of(issuer.groups);
    if (!number || (card && card->place.end > number->place.end)) continue;
    if (has_check_digit(number->digits) && !is_in_code(text, number->place))
      card = GroupRow{number->place, true, number->may_be_sums};
  }
  if (card) return card;
  const auto number = groups.in_groups_of(kFourFours);
  return number ? std::optional(GroupRow{number->place}) : std::nullopt;
}

// A card's number hides in no other row: "2024 4111 1111 1111 1111".
std::vector<GroupRow> rows_in(std::string_view text) {
  std::vector<GroupRow> rows;
  for (size_t place = 0;;) {
    place = std::find_if(text.begin() + place, text.end(), is_ascii_digit) - text.begin();
    if (place == text.size()) return rows;
    const Groups groups(text, place);
    const bool is_behind_point = place >= 2 && text[place - 1] == '.' && is_ascii_digit(text[place - 2]);
    const auto row = is_behind_point ? std::nullopt : row_at(text, groups, place);
    place += groups.first().size();
    if (!row) continue;
    const bool overlaps = !rows.empty() && rows.back().place.end > row->place.begin;
    if (overlaps && !row->is_card) continue;
    if (overlaps && !rows.back().is_card) rows.pop_back();
    rows.push_back(*row);
  }
}

bool is_named(std::string_view text, TextSpan number) {
  const size_t begin = number.begin - std::min(number.begin, kWidestName);
  return NAMED_CARD_RE->matches(text.substr(begin, number.begin - begin));
}

// Of rows with four sums, one in thirty passes for a card. In a list of cards most are some.
bool is_among_sums(std::span<const GroupRow> rows, const GroupRow& row) {
  const auto first =
      std::ranges::lower_bound(rows, row.place.begin - std::min(row.place.begin, kNeighbourhood), {},
                               [](const GroupRow& other) { return other.place.begin; });
  size_t count = 0;
  size_t cards = 0;
  for (auto other = first; other != rows.end() && other->place.begin <= row.place.end + kNeighbourhood;
       ++other) {
    ++count;
    cards += other->is_card ? 1 : 0;
  }
  return cards * 2 < count;
}

}  // namespace

std::vector<TextSpan> card_like_numbers_in(std::string_view text) {
  std::vector<TextSpan> places;
  for (const GroupRow& row : rows_in(text)) places.push_back(row.place);
  return places;
}

std::vector<TextSpan> card_numbers_in(std::string_view text) {
  std::vector<TextSpan> cards;
  const std::vector<GroupRow> rows = rows_in(text);
  for (const GroupRow& row : rows) {
    if (row.is_card && !(row.may_be_sums && is_among_sums(rows, row) && !is_named(text, row.place)))
      cards.push_back(row.place);
  }
  return cards;
}

}  // namespace quorva
