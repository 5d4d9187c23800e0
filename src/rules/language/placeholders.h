// The placeholders in a destination or a rename pattern: "Photos/{file.exif.datetime.year|Undated}". This is
// their one parser. A placeholder is a pair of braces with text but no brace in it. "|" parts its
// alternatives; the last of several is a fixed text, unless it begins with "file.", "entity." or "path.".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/phrase.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {

struct TemplateVariable {
  enum class Kind { kField, kEntity, kPathApplied, kFolder, kUnknown };
  Kind kind = Kind::kUnknown;
  std::string written = {};
  std::string name = {};  // Of an entity its kind, in lower case; of a folder its token: "DOCUMENTS".
  Field field = {};

  bool is(Fact fact) const { return kind == Kind::kField && field.fact == fact; }
  bool is_folder() const { return kind == Kind::kFolder || kind == Kind::kPathApplied; }
  bool is_written_date() const;  // "entity.date", or a part of it.
  std::string canonical() const;
};
TemplateVariable canonical_template_variable(std::string_view written);

// Plain text, or one placeholder.
struct TemplatePiece {
  std::string written;                           // With its braces.
  std::vector<TemplateVariable> variables = {};  // None in plain text.
  std::optional<std::string> fallback = {};
  bool is_folder_name = false;  // Plain text that stands for itself, also its braces.

  bool is_placeholder() const { return !variables.empty(); }
};
std::vector<TemplatePiece> parse_template(std::string_view text);

// Of a MOVE. A folder may be called "Mc {Donald}": what is no variable counts as written when the absolute
// destination has a folder of that name, which the disk tells.
std::vector<TemplatePiece> parse_destination(std::string_view text);

std::vector<TemplateVariable> template_placeholder_variables(std::string_view text);  // All, in order.
std::vector<TemplateVariable> action_variables(const Action& action);  // Of its destination or pattern.
std::string canonicalize_template_text(std::string_view text);
// Those with an unknown variable, as they are written.
std::vector<std::string> unknown_placeholders(const std::vector<TemplatePiece>& pieces);

std::string canonical_entity_kind(
    std::string_view word);  // "organization" for "company"; or the word itself.

bool has_drive_letter(std::string_view text);  // "C:\Archive", written for another system.

// "[file.name]", which people write for "{file.name}", and the sentence that tells them so.
std::optional<std::string> find_square_bracket_variable(std::string_view text);
Sentence square_bracket_problem(Sentence part, std::string_view found);

inline constexpr std::string_view kSupportedVariables =
    "{file.name}, {file.stem}, {file.extension}, {file.size}, {file.type}, {file.created.year}, "
    "{file.created.month}, {file.created.day}, {file.created.date} (same for file.modified, file.opened and "
    "file.exif.datetime), {file.exif.make}, {file.exif.model}, {file.exif.latitude}, {file.exif.longitude}, "
    "{file.exif.country}, {file.exif.state}, {file.exif.city}, {file.image.width}, {file.image.height}, "
    "{file.video.width}, {file.video.height}, {file.video.orientation}, {file.tags}, "
    "{entity.organization|Unsorted}, {entity.sender|Unknown}, {entity.person|Unknown}, "
    "{entity.date|Undated}, {entity.date.year|Undated}, {entity.location|Unknown}, "
    "{entity.document|Document}, "
    "{entity.financial|Unknown}, {path.applied}, {DOCUMENTS}, {PICTURES}, {DOWNLOADS}, {DESKTOP}, {MUSIC}, "
    "{VIDEOS}, {HOME}. Variables can chain before a default: "
    "{file.exif.datetime.year|file.created.year|Undated}";

}  // namespace quorva::rules
