/*
 * Brings the values of a condition, which people write in many ways, into the form that files
 * have. add_texts collects the texts from a JSON value and splits those that hold several; blank
 * ones are dropped, and in_files then converts each by its field and comparator. Splitting has to
 * come first, as the conversions take one value at a time. What can't be a value throws an Error
 * with a phrase for the person, which only_value turns into nothing.
 */
#include "rules/language/condition_values.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/patterns.h"
#include "base/text.h"
#include "base/written_dates.h"
#include "documents/facts/mime_types.h"
#include "rules/language/dates.h"
#include "rules/language/field_values.h"
#include "rules/language/field_words.h"
#include "rules/language/problems.h"
#include "rules/language/values.h"

namespace quorva::rules {
namespace {

using Texts = std::vector<std::string>;

// No extension and no type has any of these. People also write "pdf; docx" and "pdf or docx", where the "or"
// may stay: hardly a file ends so.
const FixedPattern kBetweenKinds(R"([\s,;|、，；(){}\[\]"']+)");
// A comma parts two numbers unless it has a digit on both sides: "10, 20" is two values, "10,20"
// is one.
const FixedPattern kBetweenNumbers(R"((?<!\d),|,(?!\d))");  // Not the first one in "1,5 KB, 2 KB".
const FixedPattern kBetweenOthers(",");
// Needs at least two endings and nothing else, so a wildcard such as "Smith, *.pdf" stays whole.
const FixedPattern kEndings(R"(^\s*\*\.\w+(?:\s*,\s*\*\.\w+)+\s*$)");  // "*.pdf, *.docx"

bool is_one_of(auto value, std::initializer_list<decltype(value)> choices) {
  return std::ranges::count(choices, value) > 0;
}

bool is_equality(Comparator comparator) {
  return is_one_of(comparator, {Comparator::kEquals, Comparator::kIn});
}

// For these a value may be a fragment, so it must not be completed or padded.
bool looks_for_part(Comparator comparator) {
  return is_one_of(comparator, {Comparator::kContains, Comparator::kStartsWith, Comparator::kEndsWith});
}

bool is_kind(const Field& field) {
  return is_one_of(field.fact, {Fact::kExtension, Fact::kType});
}

// Whether a comma stands between two values. In others it may belong to one.
bool is_parted_by_commas(const Field& field, Comparator comparator) {
  // Asked before all else, even for extensions and dates: a regex may have commas of its own, as
  // in "a{1,3}".
  if (is_one_of(comparator, {Comparator::kRegex, Comparator::kOlderThan, Comparator::kNewerThan}))
    return false;
  if (is_one_of(comparator, {Comparator::kIn, Comparator::kBetween})) return true;
  if (field.part != DatePart::kWhole || field.is_date()) return true;
  if (is_kind(field) || field.fact == Fact::kVideoOrientation) return true;
  // Under other comparators, such as contains, a comma in a tag or folder is part of the text
  // looked for.
  return comparator == Comparator::kEquals &&
         (field.is_number() || is_one_of(field.fact, {Fact::kTags, Fact::kFolder}));
}

// People also write "June 2024".
std::string date_in_files(const std::string& text) {
  // A text that can't be read for certain comes back unchanged, and parse_period refuses it when
  // the comparison is made.
  const auto date = parse_period(text) ? std::nullopt : read_date(text);
  if (!date || text.find(std::to_string(date->year)) == text.npos) return text;  // "06/01/24" may be any day.
  // Whether the month leads in "01/04/2024" or "01-04-2024" depends on where one lives.
  const auto is_unclear = [](const FoundDate& found) { return found.readings.size() > 1; };
  if (text.find_first_of("/-") != text.npos && std::ranges::any_of(find_dates(text), is_unclear)) return text;
  // Parts that the text doesn't name are left out: "June 2024" becomes "2024-06", "July 15, 2023"
  // becomes "2023-07-15".
  std::string form = fmt::format("{:04}", date->year);
  for (const int part : {date->month, date->day}) form += part > 0 ? fmt::format("-{:02}", part) : "";
  return form;
}

// "July 15, 2023" is one date.
Texts split_at_commas(const Field& field, const std::string& text) {
  if (field.is_date() && date_in_files(text) != text) return {text};
  // "jpg/jpeg" is two extensions, but the slash in "image/png" belongs to the type.
  const std::string list = field.fact == Fact::kExtension ? replace_each(text, '/', ',') : text;
  const FixedPattern& between = is_kind(field)      ? kBetweenKinds
                                : field.is_number() ? kBetweenNumbers
                                                    : kBetweenOthers;
  Texts parts;
  size_t begin = 0;
  // Pieces may be empty, as after the comma in "pdf,". condition_values and between_texts drop
  // them.
  for (const PatternMatch& comma : between->find_all(list)) {
    parts.emplace_back(trim(std::string_view(list).substr(begin, comma.begin - begin)));
    begin = comma.end;
  }
  parts.emplace_back(trim(std::string_view(list).substr(begin)));
  return parts;
}

// An item of a list is one value, also with a comma: "1,2 MB", "Clients, old". But no kind of files has any.
void add_texts(const Field& field, Comparator comparator, const json::Value& written, Texts& texts,
               bool is_item = false) {
  if (const auto* list = written.get<json::Value::Array>()) {
    for (const json::Value& item : *list) add_texts(field, comparator, item, texts, true);
  } else if (const auto text = json_scalar_to_string(written)) {
    const bool is_name = is_one_of(field.fact, {Fact::kName, Fact::kStem});
    const bool is_list = (is_item ? is_kind(field) : is_parted_by_commas(field, comparator)) ||
                         (is_name && comparator == Comparator::kWildcard && kEndings->find(*text));
    Texts parts = is_list ? split_at_commas(field, *text) : Texts{*text};
    // "Clients, old" may be one folder, and "Smith, Ann.pdf" one file.
    if (parts.size() > 1 && (is_name || field.fact == Fact::kFolder)) texts.push_back(*text);
    std::ranges::move(parts, std::back_inserter(texts));
  } else if (!written.is_null()) {
    throw Error(kNoValue, {{"field", field_in_words(field.name())}});
  }
}

std::string extension_in_files(std::string_view text, Comparator comparator) {
  const bool is_whole = is_equality(comparator) || comparator == Comparator::kWildcard;
  // Must come before the cuts below, which would leave nothing of "*".
  if (is_whole && (text == "*" || text == "*.*")) return "*";
  // "*.pdf", ".pdf" and "pdf" all become "pdf", and ".tar.gz" becomes "tar.gz".
  if (text.starts_with('*')) text.remove_prefix(1);
  if (text.size() > 1 && text.starts_with('.')) text.remove_prefix(1);
  return std::string(text);
}

// "pdf" and "image" are meant as "application/pdf" and "image/*".
std::string type_in_files(const std::string& text) {
  if (text.find_first_of("/*?") != text.npos) return text;
  // The lookup takes a file name, so one is made up: "pdf" is asked for as "a.pdf".
  if (const auto named = mime_type_for_extension("a." + extension_in_files(text, Comparator::kIn)))
    return std::string(*named);
  if (is_one_of(std::string_view(to_lower(text)),
                {"application", "audio", "font", "image", "message", "model", "text", "video"}))
    return text + "/*";
  throw Error(kNoType, {{"value", text}});
}

std::string orientation_in_files(const std::string& text) {
  const std::string word = to_lower(text);
  if (is_one_of(std::string_view(word), {"vertical", "portrait"})) return "vertical";
  if (is_one_of(std::string_view(word), {"horizontal", "landscape"})) return "horizontal";
  if (word == "square" || word.find_first_of("*?") != word.npos) return word;
  throw Error(kNoOrientation, {{"value", text}});
}

// People write "5" for May, and files have "05".
std::string date_part_in_files(DatePart part, const std::string& text, Comparator comparator) {
  const auto [least, most, otherwise] = part == DatePart::kYear    ? std::tuple(1000, 9999, &kNoYear)
                                        : part == DatePart::kMonth ? std::tuple(1, 12, &kNoMonth)
                                                                   : std::tuple(1, 31, &kNoDay);
  auto number = parse_number<int>(text);
  if (part == DatePart::kMonth && !number) {
    // A month may be a word: "May" is read as "May 2000", where the year only completes the date.
    if (const auto month = read_date(text + " 2000")) number = month->month;
  }
  // A number looked for as a part isn't padded: "5" within a day meets "15", which "05" would
  // miss.
  if ((number && looks_for_part(comparator)) || text.find_first_of("*?") != text.npos) return text;
  if (!number || *number < least || *number > most) throw Error(*otherwise, {{"value", text}});
  return fmt::format("{:02}", *number);
}

// "Private", "~/Documents/Private", or "Documents/Private" wherever that lies.
std::string folder_in_files(std::string_view text) {
  while (text.size() > 1 && text.ends_with('/')) text.remove_suffix(1);
  if (text.starts_with("./")) text.remove_prefix(2);
  if (text.starts_with('/')) return folder_from_home(text);
  return (text.starts_with('~') || text.find('/') == text.npos ? "" : "*/") + std::string(text);
}

std::string in_files(const Field& field, Comparator comparator, const std::string& written) {
  if (comparator == Comparator::kRegex) return written;
  const std::string text(trim(written));
  const bool is_part = looks_for_part(comparator);
  if (is_one_of(field.part, {DatePart::kYear, DatePart::kMonth, DatePart::kDay}))
    return date_part_in_files(field.part, text, comparator);
  if (field.is_date() || field.is_number()) {
    const bool is_age = is_one_of(comparator, {Comparator::kOlderThan, Comparator::kNewerThan});
    // An age is no date, so it goes on for parse_age without a try at reading it as one.
    if (!is_part) return field.is_date() && !is_age ? date_in_files(text) : text;
    if (text.find_first_not_of("0123456789-./") != text.npos)
      throw Error(field.is_date() ? kNoDate : kNoNumber, {{"value", text}});
    // Days are written with dashes, so "2024/06" is looked for as "2024-06".
    return replace_each(text, '/', '-');
  }
  if (field.fact == Fact::kFolder && is_equality(comparator)) return folder_in_files(text);
  if (field.fact == Fact::kExtension) return extension_in_files(text, comparator);
  if (field.fact == Fact::kType && is_equality(comparator)) return type_in_files(text);
  if (field.fact == Fact::kVideoOrientation && is_equality(comparator)) return orientation_in_files(text);
  if (is_one_of(field.fact, {Fact::kName, Fact::kStem}) && text.find('/') != text.npos)
    throw Error(kNoFileName, {{"value", text}});
  // Not the trimmed text: in " old" the blank may be part of what is looked for.
  return written;
}

}  // namespace

std::vector<std::string> condition_values(const Field& field, Comparator comparator,
                                          const json::Value& written) {
  Texts texts;
  add_texts(field, comparator, written, texts);
  // A blank is a part to look for, but of most fields no value has one.
  const bool has_blanks = (looks_for_part(comparator) || comparator == Comparator::kRegex) &&
                          !field.is_date() && field.fact != Fact::kExtension;
  std::erase_if(texts,
                [&](const std::string& text) { return has_blanks ? text.empty() : trim(text).empty(); });
  if (texts.empty()) throw Error(kNoValue, {{"field", field_in_words(field.name())}});
  // Only now, after the empty texts are gone, as a conversion may refuse them: "5, 6," for a day
  // leaves one behind its last comma.
  for (std::string& text : texts) text = in_files(field, comparator, text);
  return texts;
}

std::optional<std::string> only_value(const Condition& condition) {
  const auto field = parse_field(condition.field);
  const auto comparator = parse_comparator(condition.comparator);
  if (!field || !comparator || condition.negate == true) return std::nullopt;
  if (!is_equality(*comparator) && comparator != Comparator::kStartsWith) return std::nullopt;
  try {
    const Texts values = condition_values(*field, *comparator, condition.value);
    return values.size() == 1 ? std::optional(values.front()) : std::nullopt;
  } catch (const Error&) {  // rule_problems tells what is wrong.
    return std::nullopt;
  }
}

std::optional<std::pair<std::string, std::string>> between_texts(const Field& field,
                                                                 const json::Value& written) {
  Texts texts;
  // Read as items of a list, so the comma in a min of "1,5 KB" stays.
  for (const char* bound : {"min", "max"}) {
    if (const json::Value* value = written.find(bound))
      add_texts(field, Comparator::kEquals, *value, texts, true);
  }
  // For a list, or a text such as "10 KB, 20 KB". An object with neither bound ends as nothing, as
  // add_texts would throw where callers have their own error for a range.
  if (texts.empty() && !written.get<json::Value::Object>())
    add_texts(field, Comparator::kBetween, written, texts);
  std::erase_if(texts, [](const std::string& text) { return trim(text).empty(); });
  // The two keep the order they were written in, so callers must find out which is the lower.
  if (texts.size() != 2) return std::nullopt;
  return std::pair(in_files(field, Comparator::kEquals, texts[0]),
                   in_files(field, Comparator::kEquals, texts[1]));
}

}  // namespace quorva::rules
