/*
 * Reads the texts, numbers and sizes of rules. A size passes through with_decimal_point,
 * parse_quantity and parse_decimal before its unit multiplies it. What can't be read gives nothing
 * instead of zero.
 */
#include "rules/language/values.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/composed.h"
#include "base/number_text.h"
#include "base/text.h"

namespace quorva::rules {
namespace {

// In "1,500 KB" a comma parts thousands, in "1,5 MB" it stands for the point. With both, the last one counts.
std::string with_decimal_point(std::string text) {
  const size_t comma = text.find(',');
  if (comma == text.npos) return text;
  const size_t point = text.find('.');
  // The digits directly behind a position; the min covers digits that run to the end of the text.
  const auto digits_behind = [&](size_t at) {
    return std::min(text.find_first_not_of("0123456789", at + 1), text.size()) - at - 1;
  };
  // Thousands need exactly three digits behind each comma, no leading zero and no point before the
  // first comma: "0,125" is a fraction.
  bool parts_thousands = comma > 0 && text[0] != '0' && comma < point;
  for (size_t at = comma; at != text.npos; at = text.find(',', at + 1))
    parts_thousands &= digits_behind(at) == 3;
  if (parts_thousands) {
    std::erase(text, ',');
  } else if (text.find(',', comma + 1) == text.npos) {
    // "1.500,5" becomes "1500.5". Erasing points moves the comma, so it is looked for again.
    if (point < comma) std::erase(text, '.');
    text[text.find(',')] = '.';
  }
  return text;
}

}  // namespace

std::optional<std::string> json_scalar_to_string(const json::Value& value) {
  if (const auto* text = value.get<std::string>()) return *text;
  if (value.get<bool>() || value.number()) return json::to_json_string(value);
  return std::nullopt;
}

std::string comparison_text(std::string_view text, bool case_sensitive) {
  std::string plain = composed(text);
  for (size_t at = 0; (at = plain.find(kCurlyApostrophe, at)) != plain.npos;)
    plain.replace(at, kCurlyApostrophe.size(), 1, '\'');
  return case_sensitive ? plain : to_lower(plain);
}

std::optional<double> parse_decimal(std::string_view text) {
  const auto number = parse_number<double>(trim(text));
  // NaN is refused, as it would make every ordered comparison false.
  return number && !std::isnan(*number) ? number : std::nullopt;
}

std::optional<Quantity> parse_quantity(std::string_view text) {
  text = trim(text);
  // A sign isn't part of the number, so "-5" leaves no digits in front.
  const size_t end = std::min(text.find_first_not_of("0123456789."), text.size());
  const auto number = parse_decimal(text.substr(0, end));
  if (!number) return std::nullopt;
  return Quantity{*number, to_lower(trim(text.substr(end)))};
}

std::optional<double> parse_size_value(std::string_view text) {
  static const std::map<std::string_view, int> kPowers = {
      {"", 0},   {"b", 0},   {"byte", 0}, {"bytes", 0}, {"k", 1},   {"kb", 1}, {"kib", 1}, {"m", 2},
      {"mb", 2}, {"mib", 2}, {"g", 3},    {"gb", 3},    {"gib", 3}, {"t", 4},  {"tb", 4},  {"tib", 4}};
  const auto size = parse_quantity(with_decimal_point(std::string(trim(text))));
  if (!size || !kPowers.contains(size->unit)) return std::nullopt;
  // "1,5 MB" gives 1.5 * 1024^2 = 1,572,864.
  return size->number * std::pow(1024.0, kPowers.at(size->unit));
}

}  // namespace quorva::rules
