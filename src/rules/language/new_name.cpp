#include "rules/language/new_name.h"

#include <algorithm>
#include <iterator>

#include "base/text.h"
#include "files/paths/file_names.h"
#include "rules/language/problems.h"

namespace quorva::rules {
namespace {

using Origin = FilledTemplate::Origin;

// Whether what looks like the extension of the filled text, if anything does, is meant as one.
bool says_its_own_ending(const FilledTemplate& pattern, std::string_view tidy, const std::string& extension) {
  const FilledTemplate::Part& last = pattern.parts.back();
  if (last.origin == Origin::kStem) return false;
  if (last.origin == Origin::kWritten && tidy_file_stem(last.text).find('.') != std::string::npos)
    return true;
  return ascii_lower(tidy).ends_with(ascii_lower(extension));
}

// "{file.modified.date} {stem}" adds nothing to a name that begins with that date, nor at its end.
std::string text_said_once(const FilledTemplate& pattern) {
  const auto stem = std::ranges::find(pattern.parts, Origin::kStem, &FilledTemplate::Part::origin);
  if (stem == pattern.parts.end()) return pattern.text();
  const FilledTemplate before{{pattern.parts.begin(), stem}}, after{{std::next(stem), pattern.parts.end()}};
  const auto says = [](const FilledTemplate& part) {
    return std::ranges::count(part.parts, Origin::kValue, &FilledTemplate::Part::origin) > 0;
  };
  const bool has_begin = says(before) && stem->text.starts_with(before.text());
  const bool has_end = says(after) && stem->text.ends_with(after.text());
  return (has_begin ? "" : before.text()) + stem->text + (has_end ? "" : after.text());
}

// ".pdf" would be a hidden file without an extension.
bool is_only_an_extension(std::string_view name, std::string_view current_name) {
  const bool was_one = current_name.starts_with('.') && name_extension(current_name).empty();
  return !was_one && name.starts_with('.') &&
         name.find('.', name.find_first_not_of(". ")) == std::string_view::npos;
}

}  // namespace

std::string new_file_name(const FilledTemplate& pattern, std::string_view current_name) {
  std::string text = tidy_file_stem(text_said_once(pattern));
  if (text.empty()) throw Error(kNewNameEmpty);
  const std::string extension = "." + std::string(name_extension(current_name));
  if (extension != "." && !says_its_own_ending(pattern, text, extension)) text += extension;
  std::string name = build_renamed_file_name(text, current_name);

  const std::string written = pattern.written_text();
  if (text.find('/') != text.npos || written.find('\\') != written.npos) {
    throw Error(kNewNameHasFolder, {{"name", name}});
  }
  if (is_only_an_extension(name, current_name)) throw Error(kNewNameEmpty);
  if (const auto found = find_square_bracket_variable(written)) {
    throw Error(square_bracket_problem(kRenamePattern, *found));
  }
  if (pattern.has_unresolved_variable()) throw Error(kNewNameUnfilled, {{"name", name}});
  // "2024.report.txt" without its year is no hidden file, unless the rule says so.
  const bool may_be_hidden = current_name.starts_with('.') || written.starts_with('.');
  if (!may_be_hidden) name.erase(0, name.find_first_not_of(". "));
  return name;
}

}  // namespace quorva::rules
