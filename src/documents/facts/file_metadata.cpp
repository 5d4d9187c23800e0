/*
 * Gathers what can be told about one file into a FileMetadata and lays down its JSON form. The
 * cheapest way in works from the path and the details handed to it; the other two start from that
 * result, add the tags, and then open the file unless it is a cloud placeholder. A full reading
 * lets the content correct the kind guessed from the name, and only then adds the facts of
 * pictures and videos, which depend on that kind and on each other's order. Values that can't be
 * found stay absent, so each step fills in or replaces fields of the same struct.
 */
#include "documents/facts/file_metadata.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "base/error.h"
#include "base/scrubber.h"
#include "base/text.h"
#include "documents/facts/file_signatures.h"
#include "documents/facts/image_facts.h"
#include "documents/facts/mime_types.h"
#include "documents/facts/video_metadata.h"
#include "documents/places/reverse_geocode.h"
#include "documents/text/file_text.h"
#include "documents/text/readable_types.h"
#include "files/paths/file_names.h"
#include "os/file_content.h"
#include "os/file_facts.h"
#include "os/file_tags.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// More than kSignatureBytes (8192), so that one read serves both the preview and the telling of
// the kind.
constexpr size_t kPreviewBytes = 10'240;

// In small letters and without the dot, as is_photo() compares them.
constexpr std::string_view kPhotos[] = {"jpg", "jpeg", "tif", "tiff", "heic", "heif",
                                        "dng", "cr2",  "nef", "arw",  "orf",  "rw2"};

bool is_photo(std::string_view name) {
  const std::string extension = to_lower(name_extension(name));
  return std::ranges::find(kPhotos, extension) != std::end(kPhotos);
}

// Rounds down to whole seconds: 1.9 s after the epoch gives "1". A missing time and one before
// 1970 both give nothing, and the caller decides what stands for it.
std::optional<std::string> seconds_text(std::optional<WallTime> time) {
  if (!time || *time < WallTime()) return std::nullopt;
  return std::to_string(std::chrono::floor<std::chrono::seconds>(*time).time_since_epoch().count());
}

// The result points into the path, which must outlive it. Without a slash rfind() gives npos, and
// npos + 1 wraps to 0, so the whole text is the name.
std::string_view name_of(const fs::path& file) {
  const std::string_view text = file.native();
  return text.substr(text.rfind('/') + 1);
}

// All that is known without opening the file.
FileMetadata describe(const fs::path& file, const FileDetails& details) {
  FileMetadata metadata = file_info_from_outside(file, details);
  metadata.finder_tags = read_file_tags(file);
  return metadata;
}

// The coordinates are set before the lookup, so they stay even when no place is found for them.
void add_place(FileMetadata& metadata, Coordinates point) {
  metadata.exif_gps_latitude = point.latitude;
  metadata.exif_gps_longitude = point.longitude;
  auto place = reverse_geocode(point);
  if (!place) return;
  metadata.exif_location_city = std::move(place->city);
  metadata.exif_location_state = std::move(place->region);
  metadata.exif_location_country = std::move(place->country);
}

void add_exif(FileMetadata& metadata, ExifSummary exif) {
  metadata.camera_make = std::move(exif.camera_make);
  metadata.camera_model = std::move(exif.camera_model);
  metadata.exif_datetime_original = std::move(exif.datetime_original);
  // A latitude without its longitude is no point, so neither is kept then.
  if (exif.gps_latitude && exif.gps_longitude) add_place(metadata, {*exif.gps_latitude, *exif.gps_longitude});
}

// Of a raw photo, the size in front is that of a small preview.
bool tells_its_size(std::string_view mime_type, const std::string& extension) {
  const bool is_tiff = mime_type == "image/tiff" || mime_type == "image/x-canon-cr2";
  return !is_tiff || extension == ".tif" || extension == ".tiff";
}

void add_image_facts(FileMetadata& metadata) {
  const std::string_view mime_type = metadata.mime_type ? *metadata.mime_type : std::string_view();
  const bool is_image = mime_type.starts_with("image/");
  // A name like that of a photo is enough to go on: a raw format whose content wasn't recognized
  // still gets its EXIF values.
  if (!is_image && !is_photo(metadata.name)) return;

  ImageFacts image = read_image_facts(metadata.path);
  // Width and height come from the same source, never one from each. For a raw photo recognized as
  // image/tiff but named ".nef", that source is EXIF, since the size in front is the preview's.
  const bool has_size = is_image && image.width && tells_its_size(mime_type, to_lower(metadata.extension));
  metadata.image_width = has_size ? image.width : image.exif.pixel_width;
  metadata.image_height = has_size ? image.height : image.exif.pixel_height;
  // Must come last: it moves the EXIF values away, and the lines above still read the pixel sizes
  // from them.
  add_exif(metadata, std::move(image.exif));
}

void add_video_facts(FileMetadata& metadata) {
  const VideoMetadata video = read_video_metadata(metadata.path);
  // A position already found in EXIF wins over the one from the video data.
  if (video.location && !metadata.exif_gps_latitude) add_place(metadata, *video.location);
  if (!video.size) return;
  metadata.video_width = video.size->width;
  metadata.video_height = video.size->height;
}

// What the first bytes say: the kind of the file, and its first words when it is a text.
void add_content_facts(FileMetadata& metadata) {
  std::string beginning;
  std::optional<std::string_view> mime_type;
  try {
    beginning = read_beginning(metadata.path, kPreviewBytes);
    mime_type = mime_type_of_content(metadata.path, std::string_view(beginning).substr(0, kSignatureBytes));
  } catch (const Error&) {
    // What can't be read loses even the kind guessed from its name. The steps after this one then
    // have only the name to go by.
    metadata.mime_type.reset();
    return;
  }
  // The content beats the name. When it tells nothing, as with plain texts, the guess from the
  // extension stays.
  if (mime_type) metadata.mime_type = *mime_type;
  // Bytes that the UTF-8 conversion would change are taken for something other than text. An empty
  // file gets no preview.
  const bool is_text = !beginning.empty() && to_valid_utf8(beginning) == beginning;
  if (is_text && metadata.size <= kLargestReadFile) metadata.content_preview = scrub_pii(beginning).text;
}

}  // namespace

FileMetadata file_info_from_outside(const fs::path& file, const FileDetails& details) {
  const std::string_view name = name_of(file);
  FileMetadata metadata;
  metadata.name = name;
  // For a name without an extension the field stays empty, without a lone dot.
  if (const std::string_view extension = name_extension(name); !extension.empty()) {
    metadata.extension.append(".").append(extension);
  }
  metadata.size = details.size;
  metadata.path = file.native();
  // These two always hold a text, with "0" for an unknown time, while the time of access may be
  // absent.
  metadata.created_at = seconds_text(details.created).value_or("0");
  metadata.modified_at = seconds_text(details.modified).value_or("0");
  metadata.accessed_at = seconds_text(details.accessed);
  metadata.mime_type = mime_type_for_extension(name);
  return metadata;
}

// The order matters: add_image_facts() goes by the kind that add_content_facts() settles, and
// add_video_facts() leaves a position alone that the picture has already given.
FileMetadata read_file_info(const fs::path& file) {
  const auto details = file_details(file);
  if (!details) throw Error(kFileMissing, {{"file", file.native()}});
  FileMetadata metadata = describe(file, *details);
  if (details->is_cloud_placeholder) return metadata;  // Reading it would fetch it.
  add_content_facts(metadata);
  add_image_facts(metadata);
  add_video_facts(metadata);
  return metadata;
}

// Leaves out the reading of the first bytes, and with it the preview and any correction of the
// kind. Picture and video sizes are not filled in either, only camera, time and place.
FileMetadata file_entries_for_sorting(const fs::path& file, const FileDetails& details) {
  FileMetadata metadata = describe(file, details);
  if (details.is_cloud_placeholder) return metadata;
  if (is_photo(metadata.name)) {
    add_exif(metadata, read_exif(file));
  } else if (const auto location = read_video_metadata(file).location) {
    add_place(metadata, *location);
  }
  return metadata;
}

// The keys are what readers of the JSON see, so a member can be renamed freely but its key can't.
// Fields marked omit_empty() are the ones that may be absent.
const json::Record FileMetadata::record{
    "FileMetadata",
    json::field("name", &FileMetadata::name),
    json::field("extension", &FileMetadata::extension),
    json::field("size", &FileMetadata::size),
    json::field("path", &FileMetadata::path),
    json::field("createdAt", &FileMetadata::created_at),
    json::field("modifiedAt", &FileMetadata::modified_at),
    json::field("accessedAt", &FileMetadata::accessed_at).omit_empty(),
    json::field("mimeType", &FileMetadata::mime_type).omit_empty(),
    json::field("contentPreview", &FileMetadata::content_preview).omit_empty(),
    json::field("colorLabel", &FileMetadata::color_label).omit_empty(),
    json::field("imageWidth", &FileMetadata::image_width).omit_empty(),
    json::field("imageHeight", &FileMetadata::image_height).omit_empty(),
    json::field("videoWidth", &FileMetadata::video_width).omit_empty(),
    json::field("videoHeight", &FileMetadata::video_height).omit_empty(),
    json::field("cameraMake", &FileMetadata::camera_make).omit_empty(),
    json::field("cameraModel", &FileMetadata::camera_model).omit_empty(),
    json::field("exifDatetimeOriginal", &FileMetadata::exif_datetime_original).omit_empty(),
    json::field("exifGpsLatitude", &FileMetadata::exif_gps_latitude).omit_empty(),
    json::field("exifGpsLongitude", &FileMetadata::exif_gps_longitude).omit_empty(),
    json::field("exifLocationCity", &FileMetadata::exif_location_city).omit_empty(),
    json::field("exifLocationState", &FileMetadata::exif_location_state).omit_empty(),
    json::field("exifLocationCountry", &FileMetadata::exif_location_country).omit_empty(),
    json::field("finderTags", &FileMetadata::finder_tags).defaulted().omit_empty(),
    json::field("belongsTo", &FileMetadata::belongs_to).omit_empty(),
};

}  // namespace quorva
