/*
 * Turns one condition into a function that answers for one file after another. make_comparison has
 * the values read by condition_values, or by between_texts for a range, and builds text or date
 * tests from them; any_of joins these, and comparison_of fetches the field's value from the file
 * and hands it to the joined test. Mistakes in the condition are thrown while the function is
 * built. The functions own their folded texts and bounds, but share the caller's PatternBudget by
 * reference.
 */
#include "rules/language/comparisons.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <set>

#include "base/text.h"
#include "rules/language/condition_values.h"
#include "rules/language/field_values.h"
#include "rules/language/field_words.h"
#include "rules/language/folders.h"
#include "rules/language/problems.h"
#include "rules/language/values.h"

namespace quorva::rules {
namespace {

using Texts = std::vector<std::string>;
using TextTest = std::function<bool(std::string_view)>;
using DateTest = std::function<bool(LocalTime)>;

// A single test is handed back as it is, so a Comparison keeps its "nothing" for files without the
// value. The "== true" lets the same code join tests that answer bool and tests that answer
// std::optional<bool>.
template <class Test>
Test any_of(std::vector<Test> tests) {
  if (tests.size() == 1) return std::move(tests.front());
  return [tests = std::move(tests)](const auto& value) {
    return std::ranges::any_of(tests, [&](const Test& test) { return test(value) == true; });
  };
}

template <class Value>
Value readable(std::optional<Value> value, std::string_view written, const Phrase& otherwise) {
  if (!value) throw Error(otherwise, {{"value", written}});
  return *value;
}

// --- Texts and numbers ---

TextTest regex_test(std::string_view expression, std::string_view written, bool case_sensitive,
                    PatternBudget& budget) {
  try {
    // The expression keeps its case, since folding it would turn "\D" into "\d". Where case
    // doesn't matter, "(?i)" sees to that instead.
    RulePattern pattern{Pattern((case_sensitive ? "" : "(?i)") + comparison_text(expression, true)),
                        std::string(written)};
    return [pattern = std::move(pattern), &budget](std::string_view text) {
      return budget.matches(pattern, comparison_text(text, true));
    };
  } catch (const Error& error) {
    throw Error(kBadPattern, {{"pattern", written}, {"cause", error.sentence()}});
  }
}

// Builds an expression for the whole text: "a*.pd?" becomes "^a.*\.pd.$" behind "(?s)", which lets
// "." match a line break too.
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

// number_test reads the file's side with parse_decimal for sizes too, so parse_size_value must
// count in the unit in which files give their size.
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

// As the editor shows them.
std::string shown_bounds(const json::Value& written) {
  const auto* list = written.get<json::Value::Array>();
  if (!list) return json_scalar_to_string(written).value_or(json::to_json_string(written));
  Texts texts;
  for (const json::Value& item : *list) texts.push_back(shown_bounds(item));
  return fmt::to_string(fmt::join(texts, ", "));
}

TextTest between_test(const Field& field, const json::Value& written) {
  const bool is_size = field.fact == Fact::kSize;
  const auto texts = between_texts(field, written);
  const auto read = is_size ? parse_size_value : parse_decimal;
  const auto one = texts ? read(texts->first) : std::nullopt,
             other = texts ? read(texts->second) : std::nullopt;
  if (!one || !other) throw Error(is_size ? kNoSizes : kNoNumbers, {{"value", shown_bounds(written)}});
  // Both ends belong to the range, in either order. The braces pick the std::minmax that returns
  // values; with two plain arguments it returns references, which would dangle in the returned
  // test.
  return number_test(std::minmax({*one, *other}), [](double own, const std::pair<double, double>& bounds) {
    return own >= bounds.first && own <= bounds.second;
  });
}

// Lists may be long, so texts are looked up. A "*" stands for any text, as in a wildcard.
TextTest equality_test(const Field& field, const Texts& values, bool exact, PatternBudget& budget) {
  // Each value goes to one of three places. Wildcards come first, as "1*" can't be read as a
  // number. Each set then makes a single test, and numbers are compared by amount, so "5" and
  // "5.0" are the same.
  std::vector<TextTest> tests;
  std::set<std::string> texts;
  std::set<double> numbers;
  for (const std::string& value : values) {
    if (value.find_first_of("*?") != value.npos) {
      tests.push_back(wildcard_test(value, exact, budget));
    } else if (field.is_number()) {
      numbers.insert(read_number(field, value));
    } else {
      texts.insert(comparison_text(value, exact));
    }
  }
  if (!texts.empty())
    tests.push_back([=](std::string_view text) { return texts.contains(comparison_text(text, exact)); });
  if (!numbers.empty())
    tests.push_back(number_test(numbers, [](double own, const auto& all) { return all.contains(own); }));
  return any_of(std::move(tests));
}

// Equality is left to equality_test, which takes whole lists. A comparator without a case here
// gives an empty function, which the caller must check before use.
TextTest text_test(const Field& field, Comparator comparator, const std::string& value, bool exact,
                   PatternBudget& budget) {
  using Text = const std::string&;
  switch (comparator) {
    case Comparator::kContains:
      return folded_test(value, exact, [](Text text, Text part) { return text.find(part) != text.npos; });
    case Comparator::kStartsWith:
      return folded_test(value, exact, [](Text text, Text part) { return text.starts_with(part); });
    case Comparator::kEndsWith:
      return folded_test(value, exact, [](Text text, Text part) { return text.ends_with(part); });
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
    default:
      return nullptr;
  }
}

// --- Dates ---

LocalTime last_moment(const Period& period) {
  // A period's end is the first moment after it: for June 2024 that is July 1, 00:00:00, so the
  // last moment is June 30, 23:59:59. The max keeps a very short period from ending before it
  // begins.
  return std::max(period.begin, period.end - std::chrono::seconds(1));
}

DateTest day_test(TextTest test) {
  return [test = std::move(test)](LocalTime time) { return test(date_text(time)); };
}

// Days are compared as texts, so "2024-6" would meet none.
DateTest same_day_test(const std::string& value) {
  const auto period = parse_period(value);
  // Called for its error alone. A value that doesn't match the first day of its own period could
  // meet no file, so it is refused now instead of quietly taking none.
  readable(period && date_text_matches(date_text(period->begin), value) ? period : std::nullopt, value,
           kNoDate);
  return day_test([=](std::string_view day) { return date_text_matches(day, value); });
}

DateTest between_dates_test(const Field& field, const json::Value& written) {
  const auto texts = readable(between_texts(field, written), shown_bounds(written), kNoDates);
  const Period one = readable(parse_period(texts.first), texts.first, kNoDate);
  const Period other = readable(parse_period(texts.second), texts.second, kNoDate);
  // Runs from the start of the earlier period to the last second of the later: "2024-06" and
  // "2024-03" give March 1, 00:00:00 to June 30, 23:59:59.
  return [begin = std::min(one.begin, other.begin), last = std::max(last_moment(one), last_moment(other))](
             LocalTime time) { return time >= begin && time <= last; };
}

DateTest date_test(Comparator comparator, const std::string& value, LocalTime now, PatternBudget& budget) {
  const auto period = [&] { return readable(parse_period(value), value, kNoDate); };
  const auto age = [&] { return readable(parse_age(value), value, kNoAge); };

  switch (comparator) {
    case Comparator::kEquals:
    case Comparator::kIn:
      return same_day_test(value);
    case Comparator::kGreater:  // "After June" is meant as "from June on".
    case Comparator::kGreaterOrEqual:
      return [begin = period().begin](LocalTime time) { return time >= begin; };
    // For "2024-06", less means before June 1, while less or equal takes all of June, since the
    // period's end is July 1 and is itself left out.
    case Comparator::kLess:
      return [begin = period().begin](LocalTime time) { return time < begin; };
    case Comparator::kLessOrEqual:
      return [end = period().end](LocalTime time) { return time < end; };
    // An age of exactly the limit is neither older nor newer.
    case Comparator::kOlderThan:
      return [now, age = age()](LocalTime time) { return now - time > age; };
    case Comparator::kNewerThan:
      return [now, age = age()](LocalTime time) { return now - time < age; };
    case Comparator::kContains:
    case Comparator::kStartsWith:
    case Comparator::kEndsWith:
    case Comparator::kRegex:
      // The field may be empty, as text_test looks at it only for numbers. List only comparators
      // that text_test knows: day_test would wrap its empty function in a full one, and fitting
      // would not notice.
      return day_test(text_test({}, comparator, value, false, budget));
    default:
      return nullptr;
  }
}

// --- Files ---

// Of tags, and of the folders around a file, one that passes is enough.
template <class Test>
Comparison comparison_of(const Field& field, Test test) {
  if (field.fact == Fact::kTags) {
    return [=](const FileMetadata& file) {
      return std::ranges::any_of(file.finder_tags, [&](const std::string& tag) { return test(tag) == true; });
    };
  }
  if (field.fact == Fact::kFolder) {
    return [=](const FileMetadata& file) {
      // Goes up from the file's folder: "~/Documents/Private" is tried as "Private" and as the
      // full path, then as "Documents" and "~/Documents", until "~" or no name is left. folder is
      // a view into all, which must outlive the walk.
      const std::string all = *rule_field_value(field, file);
      for (std::string_view folder = all; !name_of(folder).empty() && folder != "~";
           folder = folder_of(folder)) {
        if (test(name_of(folder)) == true || test(folder) == true) return true;
      }
      return false;
    };
  }
  return [=](const FileMetadata& file) {
    const auto value = rule_field_value(field, file);
    if (value) return std::optional<bool>(test(*value));
    // Every file has a type. One that isn't known is none of those that people name.
    return field.fact == Fact::kType ? std::optional(false) : std::nullopt;
  };
}

Comparison extension_comparison(TextTest test) {
  // The file's extension comes with its dot, which extension_in_files took from the condition's
  // values, so it is cut off here too. The min keeps substr from throwing on an empty text.
  return comparison_of({Fact::kExtension}, [test = std::move(test)](std::string_view dotted) {
    return test(trim(dotted.substr(std::min<size_t>(1, dotted.size()))));
  });
}

Comparison date_comparison(const Field& field, DateTest test) {
  return comparison_of(field, [test = std::move(test)](std::string_view value) {
    const auto time = parse_rule_date(value);
    return time ? std::optional(test(*time)) : std::nullopt;
  });
}

// "tar.gz" is no extension, but the end of a name. Takes such values out of the others.
json::Value::Array take_ends_of_names(Texts& extensions) {
  // Values without a dot move to the front, and ends covers the rest: "pdf" and "tar.gz" leave
  // "pdf" and give the pattern "?*.tar.gz". Build the patterns before the erase, because ends
  // points into extensions.
  const auto ends = std::ranges::stable_partition(
      extensions, [](const std::string& extension) { return extension.find('.') == extension.npos; });
  json::Value::Array patterns;
  for (const std::string& end : ends) patterns.emplace_back("?*." + end);
  extensions.erase(ends.begin(), ends.end());
  return patterns;
}

}  // namespace

// Drops the "not" without applying it: whoever calls make_comparison has to turn the answer round.
Comparator without_not(Comparator comparator) {
  if (comparator == Comparator::kNotEquals) return Comparator::kEquals;
  if (comparator == Comparator::kNotContains) return Comparator::kContains;
  if (comparator == Comparator::kNotIn) return Comparator::kIn;
  if (comparator == Comparator::kNotExists) return Comparator::kExists;
  return comparator;
}

Comparison make_comparison(Field field, Comparator comparator, const Condition& condition, LocalTime now,
                           PatternBudget& budget) {
  comparator = without_not(comparator);
  if (comparator == Comparator::kExists)
    return [=](const FileMetadata& file) { return !rule_field_value(field, file).value_or("").empty(); };
  if (field.part == DatePart::kDate) field.part = DatePart::kWhole;
  const bool is_between = comparator == Comparator::kBetween;
  // A range may be an object with min and max, which condition_values refuses.
  Texts values = is_between ? Texts() : condition_values(field, comparator, condition.value);
  // An empty function marks a comparator that doesn't fit. Let through, it would throw only once a
  // file is compared, and without a sentence for the person.
  const auto fitting = [&](auto test) {
    if (test) return test;
    throw Error(kComparatorMisfits, {{"comparator", comparator_in_words(condition.comparator)},
                                     {"field", field_in_words(field.name())}});
  };

  if (field.is_date()) {
    if (is_between) return date_comparison(field, between_dates_test(field, condition.value));
    std::vector<DateTest> tests;
    for (const std::string& value : values)
      tests.push_back(fitting(date_test(comparator, value, now, budget)));
    return date_comparison(field, any_of(std::move(tests)));
  }
  if (is_between) return comparison_of(field, between_test(field, condition.value));
  const bool exact = condition.case_sensitive.value_or(false);
  const auto test_for = [&] {
    if (comparator == Comparator::kEquals || comparator == Comparator::kIn)
      return equality_test(field, values, exact, budget);
    std::vector<TextTest> tests;
    for (const std::string& value : values)
      tests.push_back(fitting(text_test(field, comparator, value, exact, budget)));
    return any_of(std::move(tests));
  };
  // A regex meets the extension with its dot, and condition_values left the expression as written.
  // The other comparators go on without the dot.
  if (field.fact != Fact::kExtension || comparator == Comparator::kRegex)
    return comparison_of(field, test_for());
  std::vector<Comparison> ways;
  // test_for reads values by reference, so the ends of names must be taken out before it is
  // called.
  if (auto ends = take_ends_of_names(values); !ends.empty()) {
    const Condition on_names{
        .field = {}, .comparator = {}, .value = std::move(ends), .case_sensitive = condition.case_sensitive};
    ways.push_back(make_comparison({Fact::kName}, Comparator::kWildcard, on_names, now, budget));
  }
  if (!values.empty()) ways.push_back(extension_comparison(test_for()));
  // One way is enough: with "pdf, tar.gz", "a.pdf" passes by its extension and "a.tar.gz" by its
  // name. There is at least one, as condition_values returns no empty list.
  return any_of(std::move(ways));
}

}  // namespace quorva::rules
