/*
 * Reads the placeholders in braces out of destinations and rename patterns. parse_template cuts a
 * text into plain pieces and placeholders, parse_placeholder parts the alternatives from the
 * fallback, and canonical_template_variable decides what a name means. parse_destination also asks
 * the disk, for folders whose real names hold braces. Other functions use the pieces to list
 * variables, to write a template in canonical names or to report unknown ones, while the checks
 * for drive letters and square brackets work on the bare text.
 */
#include "rules/language/placeholders.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <map>

#include "base/number_text.h"
#include "base/text.h"
#include "os/file_facts.h"
#include "rules/language/problems.h"

namespace quorva::rules {
namespace {

using Kind = TemplateVariable::Kind;
using Spellings = std::map<std::string_view, std::string_view>;

constexpr std::string_view kEntityPrefix = "entity.";
// The first spelling is the one that canonical() writes. Names are compared in lower case, so all
// of these must be in lower case.
constexpr std::string_view kAppliedFolder[] = {"path.applied", "applied", "path.source", "source_folder",
                                               "applied_folder"};

// Looked up in upper case, so the keys must be in upper case: "docs" gives "DOCUMENTS". The second
// word is the token by which Places::special is asked.
const Spellings kFolderTokens = {{"HOME", "HOME"},       {"DOCUMENTS", "DOCUMENTS"}, {"DOCS", "DOCUMENTS"},
                                 {"DESKTOP", "DESKTOP"}, {"DOWNLOADS", "DOWNLOADS"}, {"PICTURES", "PICTURES"},
                                 {"PHOTOS", "PICTURES"}, {"MUSIC", "MUSIC"},         {"VIDEOS", "VIDEOS"},
                                 {"MOVIES", "VIDEOS"}};

// Looked up in lower case, so the keys must be in lower case. Each canonical word also stands for
// itself, so a second look-up changes nothing.
const Spellings kEntityKinds = {{"organization", "organization"},
                                {"org", "organization"},
                                {"company", "organization"},
                                {"organisation", "organization"},
                                {"location", "location"},
                                {"ort", "location"},
                                {"city", "location"},
                                {"place", "location"},
                                {"document", "document"},
                                {"doc", "document"},
                                {"dokument", "document"},
                                {"recipient", "recipient"},
                                {"addressee", "recipient"},
                                {"customer", "recipient"},
                                {"client", "recipient"},
                                {"person", "person"},
                                {"name", "person"},
                                {"author", "person"},
                                {"date", "date"},
                                {"datum", "date"},
                                {"date.date", "date"},
                                {"financial", "financial"},
                                {"summe", "financial"},
                                {"amount", "financial"},
                                {"betrag", "financial"}};

// Tells a variable from a fallback at the end of a placeholder. Only these prefixes count, so in
// "{file.stem|HOME}" the last word is plain text and not the home folder.
bool is_variable_reference(std::string_view text) {
  const std::string lower = ascii_lower(trim(text));
  return lower.starts_with("file.") || lower.starts_with("path.") || lower.starts_with(kEntityPrefix);
}

bool has_unknown_variable(const TemplatePiece& piece) {
  return std::ranges::count(piece.variables, Kind::kUnknown, &TemplateVariable::kind) > 0;
}

TemplatePiece parse_placeholder(std::string_view written) {
  TemplatePiece piece{std::string(written)};
  std::vector<std::string_view> alternatives = split(written.substr(1, written.size() - 2), '|');
  // A lone alternative is never a fallback, so "{HOME}" stays a variable and every placeholder has
  // at least one. fill relies on that when it asks for the first and the last.
  if (alternatives.size() > 1 && !is_variable_reference(alternatives.back())) {
    piece.fallback = alternatives.back();
    alternatives.pop_back();
  }
  for (const std::string_view name : alternatives)
    piece.variables.push_back(canonical_template_variable(name));
  return piece;
}

}  // namespace

// The word before the first dot decides, so "datum" and "date.year" are both dates. Without a dot
// the whole name is taken.
bool TemplateVariable::is_written_date() const {
  return kind == Kind::kEntity && canonical_entity_kind(name.substr(0, name.find('.'))) == "date";
}

std::string TemplateVariable::canonical() const {
  switch (kind) {
    case Kind::kField:
      return field.name();
    case Kind::kEntity:
      // The kind stays as the person wrote it, in lower case: "entity.Org" becomes "entity.org",
      // not "entity.organization".
      return std::string(kEntityPrefix) + name;
    case Kind::kPathApplied:
      return std::string(kAppliedFolder[0]);
    case Kind::kFolder:
      return name;
    case Kind::kUnknown:
      break;
  }
  return written;
}

TemplateVariable canonical_template_variable(std::string_view text) {
  const std::string written(text);
  const std::string lower = ascii_lower(text);
  // The prefix alone makes an entity, whether or not kEntityKinds knows the word behind it. A kind
  // that no file has shows up only when the template is filled.
  if (lower.starts_with(kEntityPrefix)) {
    return {Kind::kEntity, written, std::string(trim(lower.substr(kEntityPrefix.size())))};
  }
  if (std::ranges::count(kAppliedFolder, lower) > 0) return {Kind::kPathApplied, written};
  if (const auto token = kFolderTokens.find(ascii_upper(text)); token != kFolderTokens.end()) {
    return {Kind::kFolder, written, std::string(token->second)};
  }
  const auto field = parse_field(text);
  // Being a field is not enough: these facts are refused as variables, so fill reports them as
  // unknown.
  constexpr Fact kNoNames[] = {Fact::kPath, Fact::kFolder, Fact::kContent};
  if (!field || std::ranges::count(kNoNames, field->fact) > 0) return {Kind::kUnknown, written};
  return {Kind::kField, written, {}, *field};
}

// The written texts of the pieces, put together, give the whole text again. parse_destination
// counts on this to find its place.
std::vector<TemplatePiece> parse_template(std::string_view text) {
  std::vector<TemplatePiece> pieces;
  size_t taken = 0;
  const auto take_text_up_to = [&](size_t end) {
    if (end > taken) pieces.push_back({std::string(text.substr(taken, end - taken))});
  };
  for (size_t open = text.find('{'); open != std::string_view::npos;) {
    // Looks for the next brace of either sort. If another one opens first, the earlier one is
    // plain text: "{a{HOME}" gives "{a" and the placeholder "{HOME}". An empty "{}" stays text as
    // well.
    const size_t next = text.find_first_of("{}", open + 1);
    if (next != std::string_view::npos && text[next] == '}' && next > open + 1) {
      take_text_up_to(open);
      taken = next + 1;
      pieces.push_back(parse_placeholder(text.substr(open, taken - open)));
    }
    open = text.find('{', next);
  }
  take_text_up_to(text.size());
  return pieces;
}

std::vector<TemplatePiece> parse_destination(std::string_view text) {
  text = trim(text);
  std::vector<TemplatePiece> pieces = parse_template(text);
  // Only an absolute path is looked up on the disk. Anything else, such as a text that begins with
  // a placeholder, stays as parsed.
  if (!text.starts_with('/')) return pieces;
  size_t end = 0;
  for (TemplatePiece& piece : pieces) {
    end += piece.written.size();
    if (!has_unknown_variable(piece)) continue;
    // Reaches up to the next separator, so that the name of the folder is asked for as a whole:
    // for "{x}" in "/a/{x} old/b" that is "/a/{x} old".
    const auto folder = file_facts_behind_links(text.substr(0, text.find('/', end)));
    if (folder && folder->kind == FileKind::kFolder) {
      // The new piece has no variables, so fill_template copies its text, braces included, instead
      // of throwing.
      piece = {.written = std::move(piece.written), .is_folder_name = true};
    }
  }
  return pieces;
}

std::vector<TemplateVariable> template_placeholder_variables(std::string_view text) {
  std::vector<TemplateVariable> all;
  for (const TemplatePiece& piece : parse_template(text)) {
    all.insert(all.end(), piece.variables.begin(), piece.variables.end());
  }
  return all;
}

// An action without a template has no variables, since an empty text gives no pieces.
std::vector<TemplateVariable> action_variables(const Action& action) {
  return template_placeholder_variables(first_param_str(action, template_keys(action)).value_or(""));
}

// Only the names of variables change. Fallbacks and plain text stay: "{applied|Other}/{DOCS}"
// becomes "{path.applied|Other}/{DOCUMENTS}".
std::string canonicalize_template_text(std::string_view text) {
  std::string canonical;
  for (const TemplatePiece& piece : parse_template(text)) {
    std::vector<std::string> alternatives;
    for (const TemplateVariable& variable : piece.variables) alternatives.push_back(variable.canonical());
    if (piece.fallback) alternatives.push_back(*piece.fallback);
    canonical += piece.is_placeholder() ? fmt::format("{{{}}}", fmt::join(alternatives, "|")) : piece.written;
  }
  return canonical;
}

// One unknown alternative is enough to list the whole placeholder, with its braces. One that is
// written twice is listed twice.
std::vector<std::string> unknown_placeholders(const std::vector<TemplatePiece>& pieces) {
  std::vector<std::string> unknown;
  for (const TemplatePiece& piece : pieces) {
    if (has_unknown_variable(piece)) unknown.push_back(piece.written);
  }
  return unknown;
}

// A word that is not in the table comes back as it is, capitals included, so whoever compares it
// has to lower it, as entity_value does.
std::string canonical_entity_kind(std::string_view word) {
  const auto kind = kEntityKinds.find(to_lower(word));
  return std::string(kind == kEntityKinds.end() ? word : kind->second);
}

// "C:" and "C:/a" have one, "C:notes" has none.
bool has_drive_letter(std::string_view text) {
  return text.size() >= 2 && is_ascii_letter(text[0]) && text[1] == ':' &&
         (text.size() == 2 || text[2] == '/' || text[2] == '\\');
}

std::optional<std::string> find_square_bracket_variable(std::string_view text) {
  const size_t last_close = text.rfind(']');
  if (last_close == std::string_view::npos) return std::nullopt;
  // An opening bracket behind the last closing one cannot be closed, so the search ends there, as
  // it does when find gives npos.
  for (size_t open = text.find('['); open < last_close; open = text.find('[', open + 1)) {
    const std::string_view inner = trim(text.substr(open + 1, last_close - open));
    if (inner.starts_with("file.") || inner.starts_with("path.") || inner.starts_with(kEntityPrefix)) {
      // Cut at the first closing bracket after this opening one: "[x] [file.name]" passes over
      // "[x]" and gives "[file.name]".
      return std::string(text.substr(open, text.find(']', open) - open + 1));
    }
  }
  return std::nullopt;
}

// Shows the person the same text with braces as what was meant: "{file.name}" for "[file.name]".
Sentence square_bracket_problem(Sentence part, std::string_view found) {
  return {kSquareBrackets,
          {{"part", std::move(part)},
           {"found", found},
           {"meant", replace_each(replace_each(found, '[', '{'), ']', '}')}}};
}

}  // namespace quorva::rules
