#include "rules/language/comparisons.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "base/text.h"
#include "rules/language/field_words.h"
#include "rules/language/problems.h"
#include "rules/language/values.h"

namespace quorva::rules {
namespace {

using TextTest = std::function<bool(std::string_view)>;
using DateTest = std::function<bool(LocalTime)>;

template <class Value>
Value readable(std::optional<Value> value, std::string_view written, const Phrase& otherwise) {
  if (!value) throw Error(otherwise, {{"value", written}});
  return *value;
}

// --- Texts and numbers ---

TextTest regex_test(std::string_view expression, std::string_view written, bool case_sensitive,
                    PatternBudget& budget) {
  try {
    RulePattern pattern{Pattern((case_sensitive ? "" : "(?i)") + comparison_text(expression, true)),
                        std::string(written)};
    return [pattern = std::move(pattern), &budget](std::string_view text) {
      return budget.matches(pattern, comparison_text(text, true));
    };
  } catch (const Error& error) {
    throw Error(kBadPattern, {{"pattern", written}, {"cause", error.sentence()}});
  }
}

TextTest wildcard_test(std::string_view wildcard, bool case_sensitive, PatternBudget& budget) {
  std::string expression = "(?s)^";
  for (const char c : trim(wildcard)) expression += c == '*' ? ".*" : c == '?' ? "." : escape_for_pattern(c);
  return regex_test(expression + "$", wildcard, case_sensitive, budget);
}

template <class Holds>
TextTest folded_test(std::string_view value, bool case_sensitive, Holds holds) {
  return [=, value = comparison_text(value, case_sensitive)](std::string_view text) {
    return holds(comparison_text(text, case_sensitive), value);
  };
}

double read_number(const Field& field, std::string_view text) {
  return field.fact == Fact::kSize ? readable(parse_size_value(text), text, kNoSize)
                                   : readable(parse_decimal(text), text, kNoNumber);
}

template <class Bound, class Holds>
TextTest number_test(Bound bound, Holds holds) {
  return [=](std::string_view text) {
    const auto number = parse_decimal(text);
    return number && holds(*number, bound);
  };
}

// ".PDF", "*.PDF" and "PDF" are the same extension.
std::string_view normalize_extension_text(std::string_view text, Comparator comparator) {
  if (comparator == Comparator::kRegex) return text;
  text = trim(text);
  const bool is_whole = comparator == Comparator::kWildcard || comparator == Comparator::kEquals;
  if (is_whole && (text == "*" || text == "*.*")) return "*";
  if (text.starts_with('*')) text.remove_prefix(1);
  if (text.size() > 1 && text.starts_with('.')) text.remove_prefix(1);
  return text;
}

// People write "5" for May, and files have "05".
std::string date_part_text(const Field& field, std::string_view written) {
  const bool has_two_digits = field.part == DatePart::kDay || field.part == DatePart::kMonth;
  const std::string_view text = trim(written);
  return (has_two_digits && text.size() == 1 ? "0" : "") + std::string(has_two_digits ? text : written);
}

TextTest size_list_test(const Field& field, const json::Value& list) {
  std::set<double> sizes;
  for (const std::string& item : condition_list_values(list)) sizes.insert(read_number(field, item));
  return number_test(std::move(sizes), [](double own, const auto& all) { return all.contains(own); });
}

TextTest list_test(const Field& field, const json::Value& list, bool case_sensitive) {
  std::set<std::string> items;
  for (const std::string& item : condition_list_values(list)) {
    const bool is_extension = field.fact == Fact::kExtension;
    items.insert(comparison_text(
        is_extension ? normalize_extension_text(item, Comparator::kIn) : date_part_text(field, item),
        case_sensitive));
  }
  return [=](std::string_view text) { return items.contains(comparison_text(text, case_sensitive)); };
}

TextTest text_test(const Field& field, Comparator comparator, const Condition& condition,
                   PatternBudget& budget) {
  const std::string written = json_scalar_to_string(condition.value).value_or("");
  const std::string_view value =
      field.fact == Fact::kExtension ? normalize_extension_text(written, comparator) : written;
  const bool exact = condition.case_sensitive.value_or(false);
  const bool is_size = field.fact == Fact::kSize;
  using Text = const std::string&;

  switch (comparator) {
    case Comparator::kEquals:
      if (value.find_first_of("*?") != std::string_view::npos) return wildcard_test(value, exact, budget);
      if (is_size) return number_test(read_number(field, value), std::equal_to());
      return folded_test(date_part_text(field, value), exact, std::equal_to());
    case Comparator::kContains:
      return folded_test(value, exact, [](Text text, Text part) { return text.find(part) != text.npos; });
    case Comparator::kStartsWith:
      return folded_test(value, exact, [](Text text, Text part) { return text.starts_with(part); });
    case Comparator::kEndsWith:
      return folded_test(value, exact, [](Text text, Text part) { return text.ends_with(part); });
    case Comparator::kIn:
      return is_size ? size_list_test(field, condition.value) : list_test(field, condition.value, exact);
    case Comparator::kWildcard:
      return wildcard_test(value, exact, budget);
    case Comparator::kRegex:
      return regex_test(value, value, exact, budget);
    case Comparator::kGreater:
      return number_test(read_number(field, value), std::greater());
    case Comparator::kGreaterOrEqual:
      return number_test(read_number(field, value), std::greater_equal());
    case Comparator::kLess:
      return number_test(read_number(field, value), std::less());
    case Comparator::kLessOrEqual:
      return number_test(read_number(field, value), std::less_equal());
    case Comparator::kBetween:
      return number_test(readable(between_bounds(condition.value, is_size),
                                  json::to_json_string(condition.value), is_size ? kNoSizes : kNoNumbers),
                         [](double own, auto bounds) { return own >= bounds.first && own <= bounds.second; });
    default:
      return nullptr;
  }
}

// --- Dates ---

LocalTime last_moment(const Period& period) {
  return std::max(period.begin, period.end - std::chrono::seconds(1));
}

DateTest day_test(TextTest test) {
  return [test = std::move(test)](LocalTime time) { return test(date_text(time)); };
}

DateTest days_test(std::vector<std::string> items) {
  for (const std::string& item : items) {  // Days are compared as texts, so "2024-6" would meet none.
    const auto period = parse_period(item);
    readable(period && date_text_matches(date_text(period->begin), item) ? period : std::nullopt, item,
             kNoDate);
  }
  return day_test([items = std::move(items)](std::string_view day) {
    return std::ranges::any_of(items, [&](const std::string& item) { return date_text_matches(day, item); });
  });
}

DateTest date_test(Comparator comparator, const Condition& condition, LocalTime now, PatternBudget& budget) {
  const std::string value(trim(json_scalar_to_string(condition.value).value_or("")));
  const auto period = [&] { return readable(parse_period(value), value, kNoDate); };
  const auto age = [&] { return readable(parse_age(value), value, kNoAge); };

  switch (comparator) {
    case Comparator::kEquals:
      return days_test({value});
    case Comparator::kIn:
      return days_test(condition_list_values(condition.value));
    case Comparator::kGreater:  // "After June" is meant as "from June on".
    case Comparator::kGreaterOrEqual:
      return [begin = period().begin](LocalTime time) { return time >= begin; };
    case Comparator::kLess:
      return [begin = period().begin](LocalTime time) { return time < begin; };
    case Comparator::kLessOrEqual:
      return [end = period().end](LocalTime time) { return time < end; };
    case Comparator::kBetween: {
      const auto texts =
          readable(between_texts(condition.value), json::to_json_string(condition.value), kNoDates);
      const Period one = readable(parse_period(texts.first), texts.first, kNoDate);
      const Period other = readable(parse_period(texts.second), texts.second, kNoDate);
      return [begin = std::min(one.begin, other.begin),
              last = std::max(last_moment(one), last_moment(other))](LocalTime time) {
        return time >= begin && time <= last;
      };
    }
    case Comparator::kOlderThan:
      return [now, age = age()](LocalTime time) { return now - time > age; };
    case Comparator::kNewerThan:
      return [now, age = age()](LocalTime time) { return now - time < age; };
    case Comparator::kContains:
      return day_test([=](std::string_view day) { return day.find(value) != day.npos; });
    case Comparator::kStartsWith:
      return day_test([=](std::string_view day) { return day.starts_with(value); });
    case Comparator::kEndsWith:
      return day_test([=](std::string_view day) { return day.ends_with(value); });
    case Comparator::kRegex:
      return day_test(regex_test(value, value, false, budget));
    default:
      return nullptr;
  }
}

}  // namespace

Comparator without_not(Comparator comparator) {
  if (comparator == Comparator::kNotEquals) return Comparator::kEquals;
  if (comparator == Comparator::kNotContains) return Comparator::kContains;
  if (comparator == Comparator::kNotIn) return Comparator::kIn;
  if (comparator == Comparator::kNotExists) return Comparator::kExists;
  return comparator;
}

Comparison make_comparison(const Field& field, Comparator comparator, const Condition& condition,
                           LocalTime now, PatternBudget& budget) {
  comparator = without_not(comparator);
  if (comparator == Comparator::kExists) return nullptr;
  if (field.is_date()) {
    if (DateTest test = date_test(comparator, condition, now, budget)) {
      return [test = std::move(test)](std::string_view value) {
        const auto time = parse_rule_date(value);
        return time ? std::optional(test(*time)) : std::nullopt;
      };
    }
  } else if (TextTest test = text_test(field, comparator, condition, budget)) {
    if (field.fact != Fact::kExtension) return test;
    return [=](std::string_view value) { return test(normalize_extension_text(value, comparator)); };
  }
  throw Error(kComparatorMisfits, {{"comparator", comparator_in_words(condition.comparator)},
                                   {"field", field_in_words(field.name())}});
}

}  // namespace quorva::rules
