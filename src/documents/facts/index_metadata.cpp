/*
 * Gathers what the index keeps of a file, from several sources into one IndexMetadata.
 * read_index_metadata() settles the MIME type first, since it decides whether the photo or the
 * video reader looks at the file; Office files are picked by their extension instead. The word
 * count and the date are filled in afterwards where those readers left them absent, so the order
 * of the steps is the order of precedence. Dates are numbers cut out of text, checked against the
 * calendar and counted in seconds since 1970, with no time zone taken into account.
 */
#include "documents/facts/index_metadata.h"

#include <algorithm>
#include <chrono>
#include <utility>
#include <vector>

#include "base/number_text.h"
#include "base/text.h"
#include "documents/facts/file_signatures.h"
#include "documents/facts/image_facts.h"
#include "documents/facts/office_properties.h"
#include "documents/facts/video_metadata.h"
#include "documents/places/reverse_geocode.h"
#include "files/paths/file_names.h"
#include "os/file_content.h"
#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

bool is_one_of(std::string_view extension, std::initializer_list<std::string_view> extensions) {
  return std::ranges::count(extensions, extension) > 0;
}

// Whatever isn't a digit parts the numbers: "2023:01:05 10:20:30" gives 2023, 1, 5, 10, 20 and 30.
std::vector<uint32_t> numbers_in(std::string_view text) {
  std::vector<uint32_t> numbers;
  while (!text.empty()) {
    const size_t length = std::min(text.find_first_not_of("0123456789"), text.size());
    if (const auto number = parse_number<uint32_t>(text.substr(0, length))) numbers.push_back(*number);
    // At least one character goes in each round, also where no digit stands in front, or the loop
    // wouldn't end.
    text.remove_prefix(std::max<size_t>(length, 1));
  }
  return numbers;
}

std::optional<int64_t> midnight_of(uint32_t year, uint32_t month, uint32_t day) {
  namespace time = std::chrono;
  // This comes before the conversion, since chrono keeps these in small types that a large number
  // doesn't fit into. Month 0 or 30 February gets past here and is refused by ok() below.
  if (year > 9999 || month > 12 || day > 31) return std::nullopt;
  const time::year_month_day date{time::year(static_cast<int>(year)), time::month(month), time::day(day)};
  if (!date.ok()) return std::nullopt;
  return time::sys_seconds(time::sys_days(date)).time_since_epoch().count();
}

std::optional<int64_t> taken_at(std::string_view text) {
  const std::vector<uint32_t> parts = numbers_in(text);
  // A date without a full time isn't enough. Numbers after the sixth, such as fractions of a
  // second, are ignored.
  if (parts.size() < 6 || parts[3] >= 24 || parts[4] >= 60 || parts[5] >= 60) return std::nullopt;
  const auto midnight = midnight_of(parts[0], parts[1], parts[2]);
  // "1970:01:02 01:00:00" gives 86400 + 3600 = 90000.
  return midnight ? std::optional(*midnight + parts[3] * 3600 + parts[4] * 60 + parts[5]) : std::nullopt;
}

// The narrow range of years keeps many chance digits in a name from passing for a date.
std::optional<int64_t> likely_noon(uint32_t year, uint32_t month, uint32_t day) {
  const auto midnight = year >= 1970 && year <= 2100 ? midnight_of(year, month, day) : std::nullopt;
  return midnight ? std::optional(*midnight + 12 * 3600) : std::nullopt;
}

std::optional<int64_t> date_in(std::string_view window) {
  if (const std::vector<uint32_t> parts = numbers_in(window); parts.size() >= 3) {
    if (const auto date = likely_noon(parts[0], parts[1], parts[2])) return date;
    // "01-05-2023" fails above with 1 as its year, and is read here as 5 January 2023.
    if (const auto date = likely_noon(parts[2], parts[0], parts[1])) return date;
  }
  std::string digits;
  std::ranges::copy_if(window, std::back_inserter(digits), is_ascii_digit);
  if (digits.size() < 8) return std::nullopt;
  // Eight digits fit into 32 bits, so there is a number to take. 20230105 splits into 2023, 1 and
  // 5.
  const uint32_t date = *parse_number<uint32_t>(digits.substr(0, 8));
  return likely_noon(date / 10'000, date / 100 % 100, date % 100);
}

std::optional<std::string> mime_type_of(const fs::path& file) {
  try {
    return std::optional<std::string>(mime_type_of_content(file, read_beginning(file, kSignatureBytes)));
  } catch (const Error&) {
    return std::nullopt;  // Gone or closed to us: its name still tells something.
  }
}

// Pictures hold no words, so these are what "photos from Lisbon" and "Fotos Februar 2026" find.
std::string title_of(std::string_view kind, Coordinates point, std::string_view taken) {
  const auto place = reverse_geocode(point);
  return std::string(kind).append(" ").append(taken) + (place ? '\n' + all_names_of(*place) : "");
}

void add_video_facts(IndexMetadata& metadata, const fs::path& file) {
  if (const auto point = read_video_metadata(file).location)
    metadata.doc_title = title_of("video film 동영상 视频", *point, "");
}

void add_photo_facts(IndexMetadata& metadata, const fs::path& file) {
  const ImageFacts image = read_image_facts(file);
  metadata.img_width = image.width;
  metadata.img_height = image.height;
  metadata.exif_taken_epoch = taken_at(image.exif.datetime_original.value_or(""));
  metadata.gps_lat = image.exif.gps_latitude;
  metadata.gps_lon = image.exif.gps_longitude;
  if (image.exif.camera_make) metadata.camera_make = trim(*image.exif.camera_make);
  if (image.exif.camera_model) metadata.camera_model = trim(*image.exif.camera_model);
  if (metadata.exif_taken_epoch) metadata.content_created = {*metadata.exif_taken_epoch, "exif"};
  // Either one is enough for a title. The first ten characters of the time are its date.
  if (metadata.gps_lat || metadata.exif_taken_epoch)
    metadata.doc_title = title_of("photo picture foto bild imagen 사진 照片",
                                  {metadata.gps_lat.value_or(0), metadata.gps_lon.value_or(0)},
                                  image.exif.datetime_original.value_or("").substr(0, 10));
}

void add_office_facts(IndexMetadata& metadata, const fs::path& file) {
  OfficeProperties properties = read_office_properties(file);
  metadata.word_count = properties.words;
  metadata.page_count = properties.pages;
  metadata.doc_author = std::move(properties.author);
  metadata.doc_title = std::move(properties.title);
  if (properties.created && !metadata.content_created)
    metadata.content_created = {*properties.created, "ooxml"};
}

int64_t count_words(std::string_view text) {
  int64_t count = 0;
  for (bool is_in_word = false; !text.empty();) {
    const std::string_view character = first_characters(text, 1);
    // exchange() stores whether this character belongs to a word and returns whether the one
    // before did. So a word counts at its first character, and "a  b" makes 2 however many spaces
    // lie between.
    const bool was_in_word = std::exchange(is_in_word, !trim(character).empty());
    count += is_in_word && !was_in_word;
    text.remove_prefix(character.size());
  }
  return count;
}

}  // namespace

IndexMetadata read_index_metadata(const fs::path& file, std::string_view text) {
  // This has to come before anything that opens the file, since reading a placeholder would fetch
  // it from the cloud.
  if (is_cloud_placeholder(file)) return content_created_date(file);
  const std::string extension = to_lower(name_extension(file.filename().native()));
  IndexMetadata metadata;
  metadata.mime = mime_type_of(file);
  // A type that is known outweighs the extension, which counts only where none could be told.
  const bool is_photo = metadata.mime
                            ? metadata.mime->starts_with("image/")
                            : is_one_of(extension, {"png", "jpg", "gif", "bmp", "jpeg", "tiff", "webp"});
  if (is_photo) add_photo_facts(metadata, file);
  if (metadata.mime.value_or("").starts_with("video/")) add_video_facts(metadata, file);
  if (is_one_of(extension, {"docx", "xlsx", "pptx"})) add_office_facts(metadata, file);
  // The number that an Office file tells of itself wins over counting. Without any words it stays
  // absent and doesn't become 0.
  if (!metadata.word_count) {
    if (const int64_t words = count_words(text); words > 0) metadata.word_count = words;
  }
  // Comes last, so that a date from EXIF or the Office properties goes before one from the name or
  // the file system.
  if (!metadata.content_created) metadata.content_created = content_created_date(file).content_created;
  return metadata;
}

IndexMetadata content_created_date(const fs::path& file) {
  IndexMetadata metadata;
  if (const auto named = date_from_file_name(file.filename().native())) {
    metadata.content_created = {*named, "filename"};
  } else if (const auto born = birth_epoch(file); born && *born >= 0) {
    // A birth time before 1970 isn't taken, and the date stays absent.
    metadata.content_created = {*born, "filesystem"};
  }
  return metadata;
}

// Tries a window of ten characters, the length of "2023-01-05", at each digit until one holds a
// date. In "120230105" the first window reads 1202 as the year and fails, and the next one finds
// 20230105.
std::optional<int64_t> date_from_file_name(std::string_view name) {
  for (; !name.empty(); name.remove_prefix(1)) {
    if (!is_ascii_digit(name[0])) continue;
    if (const auto date = date_in(first_characters(name, 10))) return date;
  }
  return std::nullopt;
}

}  // namespace quorva
