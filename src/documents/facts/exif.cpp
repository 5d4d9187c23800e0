/*
 * Reads a few values from a TIFF structure through a ByteSource. read_tiff checks the header,
 * takes the byte order from it and opens the first directory, whose entries lead to the Exif and
 * GPS directories. A Directory loads its entries once and fetches longer values only when asked.
 * What is missing becomes an empty directory or an absent value, so the steps need no checks
 * between them.
 */
#include "documents/facts/exif.h"

#include <algorithm>
#include <cmath>

#include "base/binary.h"
#include "base/number_text.h"

namespace quorva {
using namespace std::string_view_literals;
namespace {

// A tag has its meaning only within its own directory, so each must be looked up in the right one.
enum Tag : uint16_t {
  // Of the first directory.
  kImageWidth = 0x0100,
  kImageLength = 0x0101,
  kMake = 0x010F,
  kModel = 0x0110,
  kOrientation = 0x0112,
  kExifDirectory = 0x8769,
  kGpsDirectory = 0x8825,
  // Of the Exif directory.
  kDateTimeOriginal = 0x9003,
  kPixelXDimension = 0xA002,
  kPixelYDimension = 0xA003,
  // Of the GPS directory.
  kLatitudeReference = 1,
  kLatitude = 2,
  kLongitudeReference = 3,
  kLongitude = 4,
};

enum Type : uint16_t {
  kByte = 1,
  kShort = 3,
  kLong = 4,
  kRational = 5,
  kSignedLong = 9,
  kSignedRational = 10,
  kDirectoryPlace = 13,
};

// A list of entries, each with a tag, a type, a count, and its value or the place of a longer one.
class Directory {
 public:
  Directory(const ByteSource& tiff, bool is_big_endian, std::optional<uint32_t> place)
      : tiff_(tiff), is_big_endian_(is_big_endian) {
    // A count of two bytes comes first, then 12 bytes for each entry: a count of 3 at place 8
    // reads 36 bytes from place 10. The sum is made in 64 bits, since a place near the end of 32
    // bits would wrap. Without a place the directory stays empty and finds nothing.
    if (place) entries_ = tiff(uint64_t{*place} + 2, number<uint16_t>(tiff(*place, 2), 0) * kEntryBytes);
  }

  bool has(Tag tag) const { return !entry(tag).empty(); }
  // A missing tag, or a place of 0, gives an empty directory.
  Directory directory(Tag tag) const { return Directory(tiff_, is_big_endian_, whole_number(tag)); }

  // The first of its values, when that is above 0.
  std::optional<uint32_t> whole_number(Tag tag) const {
    const std::string_view found = entry(tag);
    const auto type = number<uint16_t>(found, 2);
    uint32_t first = 0;
    if (type == kByte) first = byte_at(value(found, 1), 0);
    // Each type is read at its own width, because short values stand at the front of their field.
    // In big-endian order 00 06 00 00 is 6 as a short, but 393216 as a long.
    if (type == kShort) first = number<uint16_t>(value(found, 2), 0);
    if (type == kLong || type == kDirectoryPlace || type == kSignedLong)
      first = number<uint32_t>(value(found, 4), 0);
    // A negative number has its top bit set and so lies above INT32_MAX; it counts as absent.
    if (type == kSignedLong && first > INT32_MAX) first = 0;
    return first > 0 ? std::optional(first) : std::nullopt;
  }

  std::optional<std::string> text(Tag tag) const {
    std::string text = value(entry(tag), 1);
    if (text.empty()) return std::nullopt;
    // The text ends at the first zero byte, or at its full length when there is none. Quotation
    // marks around it go next; a text of nothing else becomes empty, not absent.
    text.resize(std::min(text.find('\0'), text.size()));
    text.erase(text.find_last_not_of('"') + 1);
    return text.erase(0, text.find_first_not_of('"'));
  }

  std::optional<double> gps_coordinate_degrees(Tag tag, Tag reference) const {
    const std::string_view found = entry(tag);
    const auto type = number<uint16_t>(found, 2);
    // Three fractions of 8 bytes each: degrees, minutes and seconds. Other types leave this empty.
    const std::string parts = type == kRational || type == kSignedRational ? value(found, 8) : "";
    const auto term = [&](size_t place) {
      const auto bits = number<uint32_t>(parts, place);
      return type == kSignedRational ? static_cast<double>(static_cast<int32_t>(bits)) : bits;
    };
    const auto part = [&](size_t i) { return term(8 * i) / term(8 * i + 4); };
    // 51/1, 30/1 and 36/1 give 51 + 0.5 + 0.01 = 51.51, and "S" makes it -51.51. The parts lose
    // their signs here because the sign is put on once, at the end. The division is in floating
    // point, so a denominator of 0 gives infinity or NaN for the next line to catch.
    const double degrees = std::abs(part(0)) + std::abs(part(1)) / 60 + std::abs(part(2)) / 3600;
    if (!std::isfinite(degrees)) return std::nullopt;  // A part is missing, or "0/0": no place was found.
    // Some cameras write signed numbers, and may tell the south twice.
    const bool is_negative =
        part(0) < 0 || text(reference).value_or("").find_first_of("SW") != std::string::npos;
    return is_negative ? -degrees : degrees;
  }

 private:
  static constexpr size_t kEntryBytes = 12;
  // An entry may claim billions of values; no more than this many bytes of a value are read from
  // elsewhere.
  static constexpr uint64_t kLongestValue = 1024;

  template <class Number>
  Number number(std::string_view bytes, size_t place) const {
    return is_big_endian_ ? big_endian<Number>(bytes, place) : little_endian<Number>(bytes, place);
  }

  // The first entry with the tag wins, and a cut-off one at the end is passed over. The view
  // points into `entries_`, so it must not outlive the directory.
  std::string_view entry(Tag tag) const {
    for (size_t place = 0; holds(entries_, place, kEntryBytes); place += kEntryBytes) {
      if (number<uint16_t>(entries_, place) == tag) return slice(entries_, place, kEntryBytes);
    }
    return {};
  }

  std::string value(std::string_view entry, uint64_t bytes_each) const {
    // Multiplied in 64 bits, so a huge count can't wrap to a small size.
    const uint64_t size = number<uint32_t>(entry, 4) * bytes_each;
    // Up to 4 bytes stand in the entry itself, such as two shorts. Anything longer, such as the 24
    // bytes of a coordinate, stands at the place that the entry names.
    if (size <= 4) return std::string(slice(entry, 8, size));
    return tiff_(number<uint32_t>(entry, 8), std::min(size, kLongestValue));
  }

  // Only a reference, which directories opened from this one share: the source must outlive them
  // all.
  const ByteSource& tiff_;
  const bool is_big_endian_;
  std::string entries_;
};

// Cameras write "2019:06:21 08:15:00", and only spaces between the colons when their clock was never set.
std::optional<std::string> date_of(std::optional<std::string> text) {
  if (!text) return text;
  // An empty text ends here too.
  if (text->find_first_not_of(" :") == std::string::npos) return "unknown";
  constexpr std::string_view kForm = "0000:00:00 00:00:00";
  const auto fits = [](char is, char form) { return form == '0' ? is_ascii_digit(is) : is == form; };
  // A 0 in the form stands for any digit. Only a text that fits from end to end gets its dashes; a
  // date without a time stays as it was written.
  if (std::ranges::equal(*text, kForm, fits)) (*text)[4] = (*text)[7] = '-';
  return text;
}

}  // namespace

bool begins_like_tiff(std::string_view bytes) {
  // The suffix keeps the zero bytes: without it "II*\0" would be three characters long and never
  // equal four bytes.
  constexpr std::string_view kBeginnings[] = {"II*\0"sv, "MM\0*"sv, "IIRO", "IIRS", "MMOR", "IIU\0"sv};
  return std::ranges::count(kBeginnings, bytes.substr(0, 4)) > 0;
}

TiffFacts read_tiff(const ByteSource& tiff) {
  constexpr uint32_t kFirstTurn = 3;  // 1 is upright, 2 is mirrored.
  const std::string header = tiff(0, 8);
  if (header.size() < 8 || !begins_like_tiff(header)) return {};
  const bool is_big_endian = header[0] == 'M';
  const Directory image(tiff, is_big_endian,
                        is_big_endian ? big_endian<uint32_t>(header, 4) : little_endian<uint32_t>(header, 4));
  const Directory photo = image.directory(kExifDirectory);
  const Directory gps = image.directory(kGpsDirectory);

  // Width and height come first, because the summary below falls back on them. It does so only
  // when the Exif directory lacks the tag: one that is there but holds 0 leaves the size absent. A
  // missing orientation counts as 0, so not turned.
  TiffFacts facts{{},
                  image.whole_number(kImageWidth),
                  image.whole_number(kImageLength),
                  image.whole_number(kOrientation).value_or(0) >= kFirstTurn};
  facts.exif = {
      .camera_make = image.text(kMake),
      .camera_model = image.text(kModel),
      .datetime_original = date_of(photo.text(kDateTimeOriginal)),
      .gps_latitude = gps.gps_coordinate_degrees(kLatitude, kLatitudeReference),
      .gps_longitude = gps.gps_coordinate_degrees(kLongitude, kLongitudeReference),
      .pixel_width = photo.has(kPixelXDimension) ? photo.whole_number(kPixelXDimension) : facts.width,
      .pixel_height = photo.has(kPixelYDimension) ? photo.whole_number(kPixelYDimension) : facts.height,
  };
  return facts;
}

const json::Record ExifSummary::record{
    "ExifSummary",
    json::field("camera_make", &ExifSummary::camera_make),
    json::field("camera_model", &ExifSummary::camera_model),
    json::field("datetime_original", &ExifSummary::datetime_original),
    json::field("gps_latitude", &ExifSummary::gps_latitude),
    json::field("gps_longitude", &ExifSummary::gps_longitude),
    json::field("pixel_width", &ExifSummary::pixel_width),
    json::field("pixel_height", &ExifSummary::pixel_height),
};

}  // namespace quorva
