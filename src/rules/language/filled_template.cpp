/*
 * Puts the values of one file into the parsed pieces of a template. fill_template goes through the
 * pieces once and in order: plain text is copied, and a placeholder goes to fill, which takes the
 * first of its variables that has a value, then the fallback, and otherwise throws
 * UnfilledTemplate. value_of sends each variable to the facts of the file, the entities or the
 * folders of the run. The kind of the action decides how a value is tidied, since a move may gain
 * folder levels from it and a rename may not.
 */
#include "rules/language/filled_template.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/text.h"
#include "files/paths/file_names.h"
#include "rules/language/field_values.h"
#include "rules/language/folders.h"
#include "rules/language/problems.h"

namespace quorva::rules {
namespace {

using Kind = TemplateVariable::Kind;
using Origin = FilledTemplate::Origin;
using Text = std::optional<std::string>;

constexpr size_t kLongestEntityValue = 255;  // Bytes, as the name of a folder.

// A stem that the rule has already replaced wins over the one of the file, also within the full
// name. The field is a copy, so changing its part below leaves the template as it was.
Text field_value(Field field, const TemplateValues& values) {
  if (values.replaced_stem && field.fact == Fact::kStem) return values.replaced_stem;
  if (values.replaced_stem && field.fact == Fact::kName) return *values.replaced_stem + values.file.extension;
  if (field.is_date()) field.part = DatePart::kDate;
  Text value = rule_field_value(field, values.file);
  // Not every file system knows when a file was created.
  if (!value && field.fact == Fact::kCreated)
    return rule_field_value({Fact::kModified, field.part}, values.file);
  return value;
}

// What stands in a file must not hide it.
std::string without_leading_dots(std::string name) {
  // A name of dots and blanks alone becomes empty, because the search then gives npos and erase
  // takes everything. Dots further in stay: "..a.b" becomes "a.b".
  return name.erase(0, name.find_first_not_of(". "));
}

// Tidying leaves nothing of "." and "..", so a value can only lead further down.
Text as_folders(std::string_view value) {
  std::vector<std::string> names;
  for (const std::string_view piece : split(value, '/')) {
    if (std::string name = without_leading_dots(tidy_file_stem(piece)); !name.empty())
      names.push_back(std::move(name));
  }
  // With no name left there is no value, rather than an empty one, so fill goes on to the next
  // variable or the fallback.
  return names.empty() ? Text() : fmt::to_string(fmt::join(names, "/"));
}

Text file_value(const Field& field, ActionKind kind, const TemplateValues& values) {
  const Text value = field_value(field, values);
  // Blanks alone count as missing, so the next alternative gets its turn.
  if (!value || trim(*value).empty()) return std::nullopt;
  // "a.PDF" and "b.pdf" go into one folder.
  if (kind == ActionKind::kMove)
    return as_folders(field.fact == Fact::kExtension ? to_lower(*value) : *value);
  if (field.fact == Fact::kCameraMake || field.fact == Fact::kCameraModel)
    return without_leading_dots(*value);
  // A new name may not hold a folder, so a type "a/b" becomes "a-b".
  return field.fact == Fact::kType ? replace_each(*value, '/', '-') : value;
}

// The map is asked by the canonical kind in lower case, so "Org" and "company" both find
// "organization". Keys in any other spelling would not be found.
Text entity_value(const std::string& kind, ActionKind action, const EntityValues& entities) {
  const auto found = entities.find(to_lower(canonical_entity_kind(kind)));
  if (found == entities.end() || trim(found->second).empty()) return std::nullopt;
  // Separators become hyphens before the tidying, so an entity "A/B" gives the one name "A-B" and
  // no folder level, even in a move.
  std::string name =
      without_leading_dots(tidy_file_stem(replace_each(replace_each(found->second, '/', '-'), '\\', '-')));
  // The entity exists, but nothing of it can stand in a name, as with "...". It still counts as a
  // value, so no fallback is taken.
  if (name.empty()) return "unnamed";
  // "Acme, S.A." keeps its full stop within a name. At the end of one the whole name is tidied.
  if (action == ActionKind::kRename && trim(found->second).ends_with('.')) name += '.';
  // The cut comes last, so the full stop added above counts too: 255 bytes and a stop are cut back
  // to 255.
  return std::string(first_bytes(name, kLongestEntityValue));
}

// An unknown variable must not get here, because whatever is left at the end is looked up as the
// token of a folder. fill throws for those first.
Text value_of(const TemplateVariable& variable, ActionKind kind, const TemplateValues& values) {
  if (variable.kind == Kind::kField) return file_value(variable.field, kind, values);
  if (variable.kind == Kind::kEntity) return entity_value(variable.name, kind, values.entities);
  if (variable.kind == Kind::kPathApplied) {
    // Without an applied folder the file's own folder stands in: "/a" for "/a/b.pdf".
    return values.places.applied.value_or(std::string(folder_of(values.file.path)));
  }
  const auto folder = values.places.special.find(variable.name);
  return folder == values.places.special.end() ? Text() : folder->second;
}

// Needs at least one variable, which parse_placeholder sees to. In the format strings a doubled
// brace prints one brace, so the variables "a" and "b" are listed as "{a}, {b}", with
// "{a|b|Other}" as the example.
UnfilledTemplate without_value(const TemplatePiece& placeholder) {
  const TemplateVariable& first = placeholder.variables.front();
  if (placeholder.variables.size() > 1) {
    std::vector<std::string_view> names;
    for (const TemplateVariable& variable : placeholder.variables) names.push_back(variable.written);
    return UnfilledTemplate(kVariablesEmpty,
                            {{"variables", fmt::format("{{{}}}", fmt::join(names, "}, {"))},
                             {"example", fmt::format("{{{}|Other}}", fmt::join(names, "|"))}});
  }
  if (first.kind == Kind::kEntity) return UnfilledTemplate(kNoEntity, {{"kind", first.name}});
  if (first.kind == Kind::kFolder) {
    return UnfilledTemplate(kNoSpecialFolder, {{"variable", fmt::format("{{{}}}", first.name)},
                                               {"folder", ascii_lower(first.name)}});
  }
  return UnfilledTemplate(kVariableEmpty, {{"variable", fmt::format("{{{}}}", first.written)},
                                           {"example", fmt::format("{{{}|Other}}", first.written)}});
}

FilledTemplate::Part fill(const TemplatePiece& placeholder, ActionKind kind, const TemplateValues& values) {
  // All variables are checked before one is filled. An unknown one is thus reported for every
  // file, even when an alternative before it has a value.
  for (const TemplateVariable& variable : placeholder.variables) {
    if (variable.kind != Kind::kUnknown) continue;
    throw UnfilledTemplate(kUnknownVariable, {{"variable", fmt::format("{{{}}}", variable.written)},
                                              {"supported", kSupportedVariables}});
  }
  for (const TemplateVariable& variable : placeholder.variables) {
    // The origin is that of the variable which gives the value, not of the first one in the
    // placeholder.
    const Origin origin = variable.is_folder()       ? Origin::kFolder
                          : variable.is(Fact::kStem) ? Origin::kStem
                                                     : Origin::kValue;
    if (Text value = value_of(variable, kind, values)) return {origin, std::move(*value)};
  }
  if (placeholder.fallback) return {Origin::kWritten, *placeholder.fallback};
  // A stem that was replaced by nothing is not missing. Whether a name is left, the whole pattern tells.
  if (values.replaced_stem && placeholder.variables.back().is(Fact::kStem)) return {Origin::kStem, ""};
  throw without_value(placeholder);
}

}  // namespace

std::string FilledTemplate::text() const {
  std::string whole;
  for (const Part& part : parts) whole += part.text;
  return whole;
}

// The written parts close up where a value was left out: "a", a value and "b" give "ab".
std::string FilledTemplate::written_text() const {
  std::string written;
  for (const Part& part : parts) written += part.origin == Origin::kWritten ? part.text : "";
  return written;
}

// One brace of each sort is enough, in either order. A brace that came in with a value does not
// count.
bool FilledTemplate::has_unresolved_variable() const {
  const std::string written = written_text();
  return written.find('{') != written.npos && written.find('}') != written.npos;
}

FilledTemplate fill_template(const std::vector<TemplatePiece>& pieces, ActionKind kind,
                             const TemplateValues& values) {
  FilledTemplate filled;
  for (const TemplatePiece& piece : pieces) {
    // A folder that parse_destination found on the disk may have braces in its name. As a value it
    // is not taken for a forgotten placeholder.
    const Origin plain = piece.is_folder_name ? Origin::kValue : Origin::kWritten;
    filled.parts.push_back(piece.is_placeholder() ? fill(piece, kind, values)
                                                  : FilledTemplate::Part{plain, piece.written});
  }
  return filled;
}

}  // namespace quorva::rules
