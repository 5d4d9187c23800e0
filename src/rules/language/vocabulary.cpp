/*
 * Maps the many spellings of fields, comparators, operators and actions to one meaning and one
 * canonical spelling. Lookups compare exactly, so the parsing functions first bring the written
 * word into the letter case and shape of their table. For an unknown word, most parsing functions
 * return nothing, while the canonical ones hand the word back. The last functions read the
 * parameters of an action, trying its possible keys in a fixed order.
 */
#include "rules/language/vocabulary.h"

#include <algorithm>

#include "base/text.h"

namespace quorva::rules {
namespace {

// One row of a table. A space ends a spelling, so none can contain one. Moving another spelling to
// the front changes what the canonical functions return.
template <class Meaning>
struct Word {
  Meaning meaning;
  std::string_view spellings;  // With spaces between them, the canonical one first.

  // With a single spelling, find gives npos and substr takes the whole text.
  std::string canonical() const { return std::string(spellings.substr(0, spellings.find(' '))); }
};

// Spellings must be in lower case, because parse_field lowers what it looks up. Plain "width" and
// "height" are those of an image, whereas plain "orientation" and "aspect" belong to a video.
constexpr Word<Fact> kFacts[] = {
    {Fact::kName, "file.name name filename file_name file.name.full file_name_full"},
    {Fact::kStem, "file.stem stem basename file_stem file.basename"},
    {Fact::kExtension, "file.extension ext extension file.ext file_extension"},
    {Fact::kSize, "file.size size file_size"},
    {Fact::kPath, "file.path path file_path"},
    {Fact::kFolder, "file.folder folder folder_name file_folder parent_folder in_folder"},
    {Fact::kType, "file.type mime file.mime mime_type file.mimetype"},
    {Fact::kContent, "file.content text content file_content content_preview"},
    {Fact::kCreated, "file.created created created_at created_date date_created creation_date"},
    {Fact::kModified, "file.modified modified modified_at modified_date date_modified last_modified"},
    {Fact::kOpened, "file.opened opened accessed accessed_at last_opened last_accessed"},
    {Fact::kColor, "file.macos.color color color_label finder_color"},
    {Fact::kTags, "file.macos.tags tags file.tags finder_tags"},
    {Fact::kImageWidth, "file.image.width width image_width"},
    {Fact::kImageHeight, "file.image.height height image_height"},
    {Fact::kVideoWidth, "file.video.width video_width"},
    {Fact::kVideoHeight, "file.video.height video_height"},
    {Fact::kVideoOrientation,
     "file.video.orientation aspect orientation file.aspect file.orientation video_orientation"},
    {Fact::kCameraMake, "file.exif.make camera_make"},
    {Fact::kCameraModel, "file.exif.model camera_model"},
    {Fact::kLatitude, "file.exif.latitude gps_latitude"},
    {Fact::kLongitude, "file.exif.longitude gps_longitude"},
    {Fact::kCity, "file.exif.city city exif_city"},
    {Fact::kState, "file.exif.state exif_state"},
    {Fact::kCountry, "file.exif.country country exif_country"},
    {Fact::kTaken, "file.exif.datetime date_taken exif_datetime file.date_taken file.exif.date_taken"},
};

// kWhole has no row, so it can't be given to spelling_of; Field::name checks for it first.
constexpr Word<DatePart> kDateParts[] = {{DatePart::kDay, "day"},
                                         {DatePart::kMonth, "month"},
                                         {DatePart::kYear, "year"},
                                         {DatePart::kDate, "date"}};

// Beside "<a date>.<a part>", which holds for all of them.
constexpr Word<Field> kShortDateParts[] = {
    {{Fact::kTaken, DatePart::kDate}, "exif_date file.exif.date"},
    {{Fact::kTaken, DatePart::kDay}, "exif_day file.exif.day"},
    {{Fact::kTaken, DatePart::kMonth}, "exif_month file.exif.month"},
    {{Fact::kTaken, DatePart::kYear}, "exif_year file.exif.year"},
    {{Fact::kCreated, DatePart::kDay}, "created_day"},
    {{Fact::kCreated, DatePart::kMonth}, "created_month file.created_month"},
    {{Fact::kCreated, DatePart::kYear}, "created_year file.created_year"},
    {{Fact::kModified, DatePart::kDay}, "modified_day"},
    {{Fact::kModified, DatePart::kMonth}, "modified_month file.modified_month"},
    {{Fact::kModified, DatePart::kYear}, "modified_year file.modified_year"},
};

// Looked up after comparator_spelling, so spellings here need underscores for spaces and hyphens,
// and no apostrophes. Mind the close ones: "matches_pattern" is a wildcard, but "pattern" and
// "matches" are regular expressions.
constexpr Word<Comparator> kComparators[] = {
    {Comparator::kEquals, "equals = eq is == equal is_equal_to"},
    {Comparator::kNotEquals, "not_equals ne != <> neq is_not not_equal does_not_equal"},
    {Comparator::kContains, "contains has includes"},
    {Comparator::kNotContains, "not_contains excludes not_contain doesnt_contain does_not_contain"},
    {Comparator::kStartsWith, "starts_with prefix startswith begins_with"},
    {Comparator::kEndsWith, "ends_with suffix endswith"},
    {Comparator::kIn, "in is_in one_of any_of in_list is_one_of is_any_of"},
    {Comparator::kNotIn, "not_in none_of is_none_of not_one_of not_in_list is_not_one_of"},
    {Comparator::kWildcard, "matches_wildcard glob like wildcard matches_glob matches_pattern"},
    {Comparator::kRegex, "regex match matches pattern regex_match matches_regex"},
    {Comparator::kGreater, "gt > after is_after more_than larger_than bigger_than greater_than"},
    {Comparator::kGreaterOrEqual,
     "gte >= min at_least on_or_after greater_than_or_equal greater_than_or_equal_to"},
    {Comparator::kLess, "lt < before is_before less_than fewer_than smaller_than"},
    {Comparator::kLessOrEqual, "lte <= max at_most on_or_before less_than_or_equal less_than_or_equal_to"},
    {Comparator::kOlderThan, "older_than older age_gt is_older_than older_than_days"},
    {Comparator::kNewerThan,
     "newer_than newer within within_last younger_than is_newer_than newer_than_days"},
    {Comparator::kBetween, "between"},
    {Comparator::kExists, "exists is_set has_value not_empty is_present is_not_empty"},
    {Comparator::kNotExists, "not_exists empty missing is_empty is_missing does_not_exist"},
};
// The general table would turn "is" into "equals" and "is_any_of" into "in"; canonical_comparator
// checks this list first to keep them for tags.
constexpr std::string_view kTagComparators[] = {"is", "is_not", "is_any_of", "is_none_of"};

// Upper case here and in kActions, as their lookups go through ascii_upper.
constexpr Word<GroupOperator> kOperators[] = {{GroupOperator::kAll, "ALL AND EVERY"},
                                              {GroupOperator::kAny, "ANY OR SOME"},
                                              {GroupOperator::kNone, "NONE NOT NOR"}};

constexpr Word<ActionKind> kActions[] = {{ActionKind::kMove, "MOVE MOVE_TO MOVE_FILE MOVE_TO_FOLDER"},
                                         {ActionKind::kRename, "RENAME RENAME_FILE"},
                                         {ActionKind::kTag, "TAG TAGS ADD_TAG ADD_TAGS"}};

// Compares whole spellings, since a plain search in the text would find "name" inside "filename".
// The first row that has the spelling wins, so a spelling put into two rows would reach only the
// upper one.
template <class Meaning, size_t N>
const Word<Meaning>* look_up(const Word<Meaning> (&words)[N], std::string_view spelling) {
  for (const Word<Meaning>& word : words) {
    if (std::ranges::count(split(word.spellings, ' '), spelling) > 0) return &word;
  }
  return nullptr;
}

template <class Meaning, size_t N>
std::optional<Meaning> meaning_of(const Word<Meaning> (&words)[N], std::string_view spelling) {
  const Word<Meaning>* word = look_up(words, spelling);
  return word ? std::optional(word->meaning) : std::nullopt;
}

// An unknown spelling comes back in the form it was passed in, which the callers have cleaned
// already: the action type " archive " ends up as "ARCHIVE".
template <class Meaning, size_t N>
std::string canonical_of(const Word<Meaning> (&words)[N], const std::string& spelling) {
  const Word<Meaning>* word = look_up(words, spelling);
  return word ? word->canonical() : spelling;
}

// The way back from a meaning to its word. The result of find is used unchecked, so the meaning
// must have a row: a new Fact needs one in kFacts before Field::name can be called on it.
template <class Meaning, size_t N>
std::string spelling_of(const Word<Meaning> (&words)[N], Meaning meaning) {
  return std::ranges::find(words, meaning, &Word<Meaning>::meaning)->canonical();
}

// " Does-Not Contain " becomes "does_not_contain". Trimming comes first, or the outer blanks would
// turn into underscores and the lookup would fail.
std::string comparator_spelling(std::string_view written) {
  std::string spelling = replace_each(replace_each(ascii_lower(trim(written)), ' ', '_'), '-', '_');
  std::erase(spelling, '\'');  // "doesn't contain"
  return spelling;
}

// Follows the order of the keys, not that of the parameters. A value that isn't text, or that the
// test turns down, doesn't end the search; the next key gets its turn. The view points into the
// action, which has to outlive it.
template <class Test>
std::optional<std::string_view> first_text(const Action& action, ParamKeys keys, Test counts) {
  for (const std::string_view key : keys) {
    const json::Value* value = action.params.find(key);
    const std::string* text = value ? value->get<std::string>() : nullptr;
    if (text && counts(*text)) return *text;
  }
  return std::nullopt;
}

}  // namespace

// Changes A to Z and leaves other bytes alone, so the letters beyond ASCII in UTF-8 text stay
// whole and the result doesn't depend on a locale.
std::string ascii_lower(std::string_view text) {
  std::string lower(text);
  for (char& c : lower) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
  return lower;
}

std::string ascii_upper(std::string_view text) {
  std::string upper(text);
  for (char& c : upper) c = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
  return upper;
}

bool Field::is_date() const {
  return part == DatePart::kWhole &&
         (fact == Fact::kCreated || fact == Fact::kModified || fact == Fact::kOpened || fact == Fact::kTaken);
}

// The part isn't looked at, because parse_field gives one to dates only.
bool Field::is_number() const {
  constexpr Fact kNumbers[] = {Fact::kSize,        Fact::kImageWidth, Fact::kImageHeight, Fact::kVideoWidth,
                               Fact::kVideoHeight, Fact::kLatitude,   Fact::kLongitude};
  return std::ranges::count(kNumbers, fact) > 0;
}

std::string Field::name() const {
  const std::string whole = spelling_of(kFacts, fact);
  return part == DatePart::kWhole ? whole : whole + "." + spelling_of(kDateParts, part);
}

// Tries the whole name, then the short forms, and only then splits at the last point.
// "created.year" is in neither table, so it splits into "created" and "year" and gets the name
// "file.created.year". The last point matters because names have points of their own, as in
// "file.exif.datetime.month".
std::optional<Field> parse_field(std::string_view written) {
  const std::string name = ascii_lower(trim(written));
  if (const auto fact = meaning_of(kFacts, name)) return Field{*fact};
  if (const auto field = meaning_of(kShortDateParts, name)) return field;
  const size_t dot = name.rfind('.');
  if (dot == std::string::npos) return std::nullopt;
  const auto date = meaning_of(kFacts, trim(name.substr(0, dot)));
  const auto part = meaning_of(kDateParts, name.substr(dot + 1));
  // A part needs a date before it: "size.year" is no field, although both words are known.
  if (!date || !part || !Field{*date}.is_date()) return std::nullopt;
  return Field{*date, *part};
}

// Unlike the known ones, an unknown name keeps its letter case.
std::string canonical_field_name(std::string_view written) {
  const auto field = parse_field(written);
  return field ? field->name() : std::string(trim(written));
}

std::optional<Comparator> parse_comparator(std::string_view written) {
  return meaning_of(kComparators, comparator_spelling(written));
}

// The field must be in canonical form already: given "tags" instead of "file.macos.tags", the
// words for tags would be replaced too. "Is Not" becomes "is_not" for tags and "not_equals" for
// other fields.
std::string canonical_comparator(std::string_view canonical_field, std::string_view written) {
  const std::string spelling = comparator_spelling(written);
  const bool is_for_tags = canonical_field == Field{Fact::kTags}.name();
  if (is_for_tags && std::ranges::count(kTagComparators, spelling) > 0) return spelling;
  return canonical_of(kComparators, spelling);
}

// Here an unknown operator gets a meaning, while canonical_group_operator leaves it visible: "xor"
// works as ALL but is written back as "XOR".
GroupOperator parse_group_operator(std::string_view written) {
  return meaning_of(kOperators, ascii_upper(trim(written))).value_or(GroupOperator::kAll);
}

std::string canonical_group_operator(std::string_view written) {
  return canonical_of(kOperators, ascii_upper(trim(written)));
}

std::optional<ActionKind> action_kind(const Action& action) {
  return meaning_of(kActions, ascii_upper(trim(action.action_type)));
}

std::string normalize_action_type(std::string_view written) {
  return canonical_of(kActions, ascii_upper(trim(written)));
}

// For a tag or an unknown action the span is empty, so a search with these keys finds nothing.
ParamKeys template_keys(const Action& action) {
  const auto kind = action_kind(action);
  if (kind == ActionKind::kMove) return kMoveDestinationKeys;
  return kind == ActionKind::kRename ? ParamKeys(kRenamePatternKeys) : ParamKeys();
}

// A blank "destination" doesn't hide a "target_folder" that has text.
std::optional<std::string_view> first_param_str(const Action& action, ParamKeys keys) {
  return first_text(action, keys, [](std::string_view text) { return !trim(text).empty(); });
}

// Tests for empty without trimming, so a single space can be searched for.
std::optional<std::string_view> find_param_str(const Action& action) {
  return first_text(action, kFindKeys, [](std::string_view text) { return !text.empty(); });
}

// Every text counts, also an empty one: with "replace" set to "", a "replacement" beside it isn't
// looked at. The caller can't tell an empty text from a missing one.
std::string_view replace_param_str(const Action& action) {
  return first_text(action, kReplaceKeys, [](std::string_view) { return true; }).value_or("");
}

}  // namespace quorva::rules
