#include "rules/language/field_words.h"

#include <algorithm>

#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

struct FieldWords {
  Fact fact;
  Phrase phrase;
};
constexpr FieldWords kFields[] = {
    {Fact::kName, {"field.name", "file.name"}},
    {Fact::kExtension, {"field.extension", "file.extension"}},
    {Fact::kSize, {"field.size", "file.size"}},
    {Fact::kType, {"field.type", "file.type"}},
    {Fact::kContent, {"field.content", "file.content"}},
    {Fact::kCreated, {"field.created", "file.created"}},
    {Fact::kModified, {"field.modified", "file.modified"}},
    {Fact::kOpened, {"field.opened", "file.opened"}},
    {Fact::kImageWidth, {"field.image_width", "file.image.width"}},
    {Fact::kImageHeight, {"field.image_height", "file.image.height"}},
    {Fact::kVideoOrientation, {"field.video_orientation", "file.video.orientation"}},
    {Fact::kVideoWidth, {"field.video_width", "file.video.width"}},
    {Fact::kVideoHeight, {"field.video_height", "file.video.height"}},
    {Fact::kCameraMake, {"field.camera_make", "file.exif.make"}},
    {Fact::kCameraModel, {"field.camera_model", "file.exif.model"}},
    {Fact::kTaken, {"field.taken", "file.exif.datetime"}},
    {Fact::kLatitude, {"field.latitude", "file.exif.latitude"}},
    {Fact::kLongitude, {"field.longitude", "file.exif.longitude"}},
    {Fact::kCountry, {"field.country", "file.exif.country"}},
    {Fact::kState, {"field.state", "file.exif.state"}},
    {Fact::kCity, {"field.city", "file.exif.city"}},
    {Fact::kTags, {"field.tags", "file.macos.tags"}},
};

struct ComparatorWords {
  Comparator comparator;
  Phrase phrase;
};
constexpr ComparatorWords kComparators[] = {
    {Comparator::kEquals, {"comparator.equals", "equals"}},
    {Comparator::kNotEquals, {"comparator.not_equals", "not_equals"}},
    {Comparator::kContains, {"comparator.contains", "contains"}},
    {Comparator::kNotContains, {"comparator.not_contains", "not_contains"}},
    {Comparator::kStartsWith, {"comparator.starts_with", "starts_with"}},
    {Comparator::kEndsWith, {"comparator.ends_with", "ends_with"}},
    {Comparator::kIn, {"comparator.in", "in"}},
    {Comparator::kNotIn, {"comparator.not_in", "not_in"}},
    {Comparator::kWildcard, {"comparator.matches_wildcard", "matches_wildcard"}},
    {Comparator::kRegex, {"comparator.regex", "regex"}},
    {Comparator::kGreater, {"comparator.gt", "gt"}},
    {Comparator::kGreaterOrEqual, {"comparator.gte", "gte"}},
    {Comparator::kLess, {"comparator.lt", "lt"}},
    {Comparator::kLessOrEqual, {"comparator.lte", "lte"}},
    {Comparator::kOlderThan, {"comparator.older_than", "older_than"}},
    {Comparator::kNewerThan, {"comparator.newer_than", "newer_than"}},
    {Comparator::kBetween, {"comparator.between", "between"}},
    {Comparator::kExists, {"comparator.exists", "exists"}},
    {Comparator::kNotExists, {"comparator.not_exists", "not_exists"}},
};

}  // namespace

Sentence field_in_words(std::string_view written) {
  Sentence words{std::string(written)};
  const auto field = parse_field(written);
  if (!field || field->part != DatePart::kWhole) return words;
  const auto known = std::ranges::find(kFields, field->fact, &FieldWords::fact);
  if (known != std::end(kFields)) words.code = known->phrase.code;
  return words;
}

Sentence comparator_in_words(std::string_view written) {
  Sentence words{std::string(written)};
  const auto comparator = parse_comparator(written);
  if (!comparator) return words;
  const auto known = std::ranges::find(kComparators, *comparator, &ComparatorWords::comparator);
  if (known != std::end(kComparators)) words.code = known->phrase.code;
  return words;
}

std::vector<Phrase> condition_phrases() {
  std::vector<Phrase> phrases;
  for (const FieldWords& field : kFields) phrases.push_back(field.phrase);
  for (const ComparatorWords& comparator : kComparators) phrases.push_back(comparator.phrase);
  return phrases;
}

}  // namespace quorva::rules
