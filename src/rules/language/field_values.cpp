/*
 * Gives the value of a field as text, and sorts facts by what must be read to know them.
 * rule_field_value gets the whole text from value_of and, when the field names a date part, reads
 * that text as a date and cuts the part out. A missing fact stays nothing on the way, which is not
 * the same as an empty text. In FactsInFile, add marks the kinds that are needed, and overlaps
 * compares them with another set, such as the unread ones.
 */
#include "rules/language/field_values.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <charconv>

#include "files/paths/file_names.h"
#include "os/folders.h"
#include "rules/language/dates.h"
#include "rules/language/folders.h"

namespace quorva::rules {
namespace {

using Text = std::optional<std::string>;

Text pixels(std::optional<uint32_t> count) {
  return count ? Text(std::to_string(*count)) : std::nullopt;
}

// The shortest text that reads back as the same number, without an exponent.
Text degrees(std::optional<double> angle) {
  if (!angle) return std::nullopt;
  // The fixed form can be long: 5e-324 takes 326 characters. to_chars also ignores the locale, so
  // the decimal point is a dot everywhere.
  char text[400];
  const auto [end, error] = std::to_chars(std::begin(text), std::end(text), *angle, std::chars_format::fixed);
  return error == std::errc() ? Text(std::string(text, end)) : std::nullopt;
}

Text orientation(const FileMetadata& file) {
  // One side alone says nothing about the shape. With both, 1080 by 1920 is "vertical".
  if (!file.video_width || !file.video_height) return std::nullopt;
  if (file.video_width == file.video_height) return "square";
  return file.video_width < file.video_height ? "vertical" : "horizontal";
}

Text value_of(Fact fact, const FileMetadata& file) {
  switch (fact) {
    case Fact::kName:
      return file.name;
    case Fact::kStem:
      return std::string(name_stem(file.name));
    case Fact::kExtension:
      return file.extension;
    case Fact::kSize:
      return std::to_string(file.size);
    case Fact::kPath:
      return file.path;
    case Fact::kFolder:
      return folder_from_home(folder_of(file.path));
    case Fact::kType:
      return file.mime_type;
    case Fact::kContent:
      return file.content_preview;
    case Fact::kCreated:
      return file.created_at;
    case Fact::kModified:
      return file.modified_at;
    case Fact::kOpened:
      return file.accessed_at;
    case Fact::kColor:
      return file.color_label;
    case Fact::kTags:
      // An empty list is no value, rather than an empty text.
      return file.finder_tags.empty() ? Text() : fmt::to_string(fmt::join(file.finder_tags, ", "));
    case Fact::kImageWidth:
      return pixels(file.image_width);
    case Fact::kImageHeight:
      return pixels(file.image_height);
    case Fact::kVideoWidth:
      return pixels(file.video_width);
    case Fact::kVideoHeight:
      return pixels(file.video_height);
    case Fact::kVideoOrientation:
      return orientation(file);
    case Fact::kCameraMake:
      return file.camera_make;
    case Fact::kCameraModel:
      return file.camera_model;
    case Fact::kLatitude:
      return degrees(file.exif_gps_latitude);
    case Fact::kLongitude:
      return degrees(file.exif_gps_longitude);
    case Fact::kCity:
      return file.exif_location_city;
    case Fact::kState:
      return file.exif_location_state;
    case Fact::kCountry:
      return file.exif_location_country;
    case Fact::kTaken:
      return file.exif_datetime_original;
  }
  return std::nullopt;
}

}  // namespace

std::string folder_from_home(std::string_view folder) {
  const std::string home = home_folder();
  // /home/anna does not lie in /home/ann, so the character after the home folder must be a slash.
  // The length is compared first, since the home folder itself has no such character; it becomes
  // "~".
  if (!folder.starts_with(home) || (folder.size() > home.size() && folder[home.size()] != '/'))
    return std::string(folder);
  return "~" + std::string(folder.substr(home.size()));
}

std::optional<std::string> rule_field_value(const Field& field, const FileMetadata& file) {
  Text whole = value_of(field.fact, file);
  if (!whole || field.part == DatePart::kWhole) return whole;
  // "2024-06-09 08:15:00" gives "06" for the month. A text that can't be read as a date has no
  // parts, though the whole field still returns it.
  const auto date = parse_rule_date(*whole);
  return date ? Text(date_text(*date, field.part)) : std::nullopt;
}

void FactsInFile::add(Fact fact) {
  switch (fact) {
    case Fact::kName:
    case Fact::kStem:
    case Fact::kExtension:
    case Fact::kPath:
    case Fact::kFolder:
    case Fact::kColor:
      // These set no flag, so they never overlap with what is unread, and a condition on them gets
      // an answer even when nothing else could be read.
      break;
    case Fact::kSize:
    case Fact::kCreated:
    case Fact::kModified:
    case Fact::kOpened:
      outside = true;
      break;
    case Fact::kTags:
      tags = true;
      break;
    case Fact::kContent:
      content = true;
      break;
    // Whatever has no case above counts as inside, so a new Fact lands here unless it is given its
    // own.
    default:
      inside = true;
  }
}

bool FactsInFile::overlaps(const FactsInFile& other) const {
  // A kind counts only when both sides have it: needing inside while just content is unread is no
  // overlap.
  return (outside && other.outside) || (tags && other.tags) || (inside && other.inside) ||
         (content && other.content);
}

}  // namespace quorva::rules
