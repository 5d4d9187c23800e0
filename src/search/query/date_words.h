// The time that a written date covers: of a query, or of a document. Days are UTC days.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace quorva::search {

// In seconds since 1970; both ends belong to it.
struct DateRange {
  int64_t start = 0;
  int64_t end = 0;

  bool contains(int64_t time) const { return start <= time && time <= end; }
  bool overlaps(const DateRange& other) const { return start <= other.end && other.start <= end; }
  bool operator==(const DateRange&) const = default;
};

// The whole year, month or day that the text names. Nothing for other texts, and for days that never were.
std::optional<DateRange> parse_date_words(std::string_view text);

}  // namespace quorva::search
