/*
 * Finds the words for the field and comparator names that rules are written with. Two tables pair
 * facts and comparators with a phrase. field_in_words and comparator_in_words parse the written
 * name, look up its row and put the code of the phrase into a Sentence that already holds the
 * written name. condition_phrases hands out both tables, so a new row reaches the lookups and the
 * list alike.
 */
#include "rules/language/field_words.h"

#include <algorithm>

#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

// One row of kFields. The search goes by fact and takes the first hit, so a second row for the
// same fact would not be found.
struct FieldWords {
  Fact fact;
  Phrase phrase;
};
// The stem, the path and the color have no row, so field_in_words leaves them under the name that
// the rule wrote.
constexpr FieldWords kFields[] = {
    {Fact::kName, {"field.name", "File name", Fixed("file.name")}},
    {Fact::kFolder, {"field.folder", "Folder", Fixed("file.folder")}},
    {Fact::kExtension, {"field.extension", "File extension", Fixed("file.extension")}},
    {Fact::kSize, {"field.size", "File size", Fixed("file.size")}},
    {Fact::kType, {"field.type", "Media type (MIME)", Fixed("file.type")}},
    {Fact::kContent, {"field.content", "File content", Fixed("file.content")}},
    {Fact::kCreated, {"field.created", "Date created", Fixed("file.created")}},
    {Fact::kModified, {"field.modified", "Date modified", Fixed("file.modified")}},
    {Fact::kOpened, {"field.opened", "Date opened", Fixed("file.opened")}},
    {Fact::kImageWidth, {"field.image_width", "Image width", Fixed("file.image.width")}},
    {Fact::kImageHeight, {"field.image_height", "Image height", Fixed("file.image.height")}},
    {Fact::kVideoOrientation,
     {"field.video_orientation", "Video orientation", Fixed("file.video.orientation")}},
    {Fact::kVideoWidth, {"field.video_width", "Video width", Fixed("file.video.width")}},
    {Fact::kVideoHeight, {"field.video_height", "Video height", Fixed("file.video.height")}},
    {Fact::kCameraMake, {"field.camera_make", "Camera make", Fixed("file.exif.make")}},
    {Fact::kCameraModel, {"field.camera_model", "Camera model", Fixed("file.exif.model")}},
    {Fact::kTaken, {"field.taken", "EXIF date", Fixed("file.exif.datetime")}},
    {Fact::kLatitude, {"field.latitude", "Latitude", Fixed("file.exif.latitude")}},
    {Fact::kLongitude, {"field.longitude", "Longitude", Fixed("file.exif.longitude")}},
    {Fact::kCountry, {"field.country", "Country", Fixed("file.exif.country")}},
    {Fact::kState, {"field.state", "State or region", Fixed("file.exif.state")}},
    {Fact::kCity, {"field.city", "City", Fixed("file.exif.city")}},
    {Fact::kTags, {"field.tags", "Tag", Fixed("file.macos.tags")}},
};

// One row of kComparators, found by its comparator. The "not" forms need rows of their own, since
// their wording differs: "is one of" turns into "is none of".
struct ComparatorWords {
  Comparator comparator;
  Phrase phrase;
};
constexpr ComparatorWords kComparators[] = {
    {Comparator::kEquals, {"comparator.equals", "equals", Fixed("equals")}},
    {Comparator::kNotEquals, {"comparator.not_equals", "does not equal", Fixed("not_equals")}},
    {Comparator::kContains, {"comparator.contains", "contains", Fixed("contains")}},
    {Comparator::kNotContains, {"comparator.not_contains", "does not contain", Fixed("not_contains")}},
    {Comparator::kStartsWith, {"comparator.starts_with", "starts with", Fixed("starts_with")}},
    {Comparator::kEndsWith, {"comparator.ends_with", "ends with", Fixed("ends_with")}},
    {Comparator::kIn, {"comparator.in", "is one of", Fixed("in")}},
    {Comparator::kNotIn, {"comparator.not_in", "is none of", Fixed("not_in")}},
    {Comparator::kWildcard, {"comparator.matches_wildcard", "matches pattern", Fixed("matches_wildcard")}},
    {Comparator::kRegex, {"comparator.regex", "matches regex", Fixed("regex")}},
    {Comparator::kGreater, {"comparator.gt", "greater than", Fixed("gt")}},
    {Comparator::kGreaterOrEqual, {"comparator.gte", "at least", Fixed("gte")}},
    {Comparator::kLess, {"comparator.lt", "less than", Fixed("lt")}},
    {Comparator::kLessOrEqual, {"comparator.lte", "at most", Fixed("lte")}},
    {Comparator::kOlderThan, {"comparator.older_than", "older than", Fixed("older_than")}},
    {Comparator::kNewerThan, {"comparator.newer_than", "newer than", Fixed("newer_than")}},
    {Comparator::kBetween, {"comparator.between", "is between", Fixed("between")}},
    {Comparator::kExists, {"comparator.exists", "has a value", Fixed("exists")}},
    {Comparator::kNotExists, {"comparator.not_exists", "has no value", Fixed("not_exists")}},
};

}  // namespace

Sentence field_in_words(std::string_view written) {
  // The written name is in place before the lookup, so every early return still has something to
  // show. refuse_negated_unknowns relies on this, as it passes names that may be unknown.
  Sentence words{std::string(written)};
  const auto field = parse_field(written);
  // A date part has no phrase of its own. With the code of the whole field, a condition on the
  // month of creation would read like one on "Date created".
  if (!field || field->part != DatePart::kWhole) return words;
  const auto known = std::ranges::find(kFields, field->fact, &FieldWords::fact);
  // For a fact without a row, find returns the end of the table, which must not be read.
  if (known != std::end(kFields)) words.code = known->phrase.code;
  return words;
}

Sentence comparator_in_words(std::string_view written) {
  Sentence words{std::string(written)};
  const auto comparator = parse_comparator(written);
  // An unknown comparator keeps its written name and gets no code, so a message can still quote
  // what the rule says.
  if (!comparator) return words;
  const auto known = std::ranges::find(kComparators, *comparator, &ComparatorWords::comparator);
  if (known != std::end(kComparators)) words.code = known->phrase.code;
  return words;
}

std::vector<Phrase> condition_phrases() {
  // Fields come first, then comparators, each in the order of its table. The phrases are copied,
  // so changing the returned vector leaves the tables as they are.
  std::vector<Phrase> phrases;
  for (const FieldWords& field : kFields) phrases.push_back(field.phrase);
  for (const ComparatorWords& comparator : kComparators) phrases.push_back(comparator.phrase);
  return phrases;
}

}  // namespace quorva::rules
