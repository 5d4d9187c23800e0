// The words of rules: fields, comparators, operators and actions, each with its canonical spelling and the
// others that people and models write. A word that isn't known is never an error here.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "rules/language/rule.h"

namespace quorva::rules {

std::string ascii_lower(std::string_view text);
std::string ascii_upper(std::string_view text);

// --- Fields ---

enum class Fact {
  kName,
  kStem,
  kExtension,
  kSize,
  kPath,
  kFolder,  // Each one that the file lies in.
  kType,
  kContent,
  kCreated,
  kModified,
  kOpened,
  kColor,
  kTags,
  kImageWidth,
  kImageHeight,
  kVideoWidth,
  kVideoHeight,
  kVideoOrientation,
  kCameraMake,
  kCameraModel,
  kLatitude,
  kLongitude,
  kCity,
  kState,
  kCountry,
  kTaken,
};
enum class DatePart { kWhole, kDay, kMonth, kYear, kDate };

struct Field {
  Fact fact;
  DatePart part = DatePart::kWhole;

  bool is_date() const;      // One of the four dates as a whole. Their parts are texts.
  bool is_number() const;    // Also a size.
  std::string name() const;  // "file.created.year"
};
std::optional<Field> parse_field(std::string_view written);
std::string canonical_field_name(std::string_view written);  // An unknown one is only trimmed.

// --- Comparators and operators ---

enum class Comparator {
  kEquals,
  kNotEquals,
  kContains,
  kNotContains,
  kStartsWith,
  kEndsWith,
  kIn,
  kNotIn,
  kWildcard,
  kRegex,
  kGreater,
  kGreaterOrEqual,
  kLess,
  kLessOrEqual,
  kOlderThan,
  kNewerThan,
  kBetween,
  kExists,
  kNotExists,
};
std::optional<Comparator> parse_comparator(std::string_view written);
// Tags keep their own words: "is", "is_not", "is_any_of", "is_none_of".
std::string canonical_comparator(std::string_view canonical_field, std::string_view written);

enum class GroupOperator { kAll, kAny, kNone };
GroupOperator parse_group_operator(std::string_view written);  // An unknown one counts as ALL.
std::string canonical_group_operator(std::string_view written);

// --- Actions ---

enum class ActionKind { kMove, kRename, kTag };
std::optional<ActionKind> action_kind(const Action& action);  // Nothing for what can't be run.
std::string normalize_action_type(std::string_view written);

// The keys under which a parameter may stand, the canonical one first.
using ParamKeys = std::span<const std::string_view>;
inline constexpr std::string_view kMoveDestinationKeys[] = {
    "destination", "target_folder", "targetFolder", "folder", "target", "to", "path"};
inline constexpr std::string_view kRenamePatternKeys[] = {"pattern",  "new_name",       "newName",     "name",
                                                          "template", "rename_pattern", "new_filename"};
inline constexpr std::string_view kFindKeys[] = {"find", "search", "regex", "find_regex"};
inline constexpr std::string_view kReplaceKeys[] = {"replace", "replacement", "replace_with"};
ParamKeys template_keys(const Action& action);  // Of a destination or a pattern; none for other actions.

// Views into the action. The first text that isn't blank, untrimmed:
std::optional<std::string_view> first_param_str(const Action& action, ParamKeys keys);
std::optional<std::string_view> find_param_str(const Action& action);  // Blanks are something to find.
std::string_view replace_param_str(const Action& action);

}  // namespace quorva::rules
