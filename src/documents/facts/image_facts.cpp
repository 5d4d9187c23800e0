#include "documents/facts/image_facts.h"

#include <exiv2/exiv2.hpp>

#include <cmath>
#include <exception>
#include <mutex>
#include <string_view>

#include "base/log.h"
#include "os/file_facts.h"

namespace quorva {
namespace {

void prepare_exiv2() {
  static std::once_flag prepared;
  std::call_once(prepared, [] {
    static std::recursive_mutex xmp;
    const auto lock = [](void*, bool locks) { locks ? xmp.lock() : xmp.unlock(); };
    Exiv2::XmpParser::initialize(lock, nullptr);
    Exiv2::LogMsg::setLevel(Exiv2::LogMsg::mute);
    Exiv2::enableBMFF(true);  // HEIC and AVIF.
  });
}

const Exiv2::Value* find(const Exiv2::ExifData& exif, const char* key) {
  const auto found = exif.findKey(Exiv2::ExifKey(key));
  return found == exif.end() || found->count() == 0 ? nullptr : &found->value();
}

std::optional<std::string> text_of(const Exiv2::Value* value) {
  if (!value) return std::nullopt;
  const std::string text = value->toString();
  const size_t begin = text.find_first_not_of('"');
  return begin == std::string::npos ? "" : text.substr(begin, text.find_last_not_of('"') + 1 - begin);
}

// Cameras write "2019:06:21 08:15:00", and only spaces between the colons when their clock was never set.
std::optional<std::string> date_of(const Exiv2::Value* value) {
  std::optional<std::string> text = text_of(value);
  if (!text) return text;
  if (text->find_first_not_of(" :") == std::string::npos) return "unknown";
  constexpr std::string_view kForm = "0000:00:00 00:00:00";
  const auto fits = [](char is, char form) { return form == '0' ? is >= '0' && is <= '9' : is == form; };
  if (std::equal(text->begin(), text->end(), kForm.begin(), kForm.end(), fits)) (*text)[4] = (*text)[7] = '-';
  return text;
}

std::optional<double> gps_coordinate_degrees(const Exiv2::Value* value, const Exiv2::Value* reference) {
  const auto* parts = dynamic_cast<const Exiv2::URationalValue*>(value);
  if (!parts || parts->value_.size() < 3) return std::nullopt;
  const auto number = [&](size_t i) {
    return static_cast<double>(parts->value_[i].first) / parts->value_[i].second;
  };
  const double degrees = number(0) + number(1) / 60 + number(2) / 3600;
  if (!std::isfinite(degrees)) return std::nullopt;  // "0/0" stands for a place that wasn't found.
  const bool is_negative = reference && reference->toString().find_first_of("SW") != std::string::npos;
  return is_negative ? -degrees : degrees;
}

std::optional<uint32_t> exif_tag_lookup(const Exiv2::ExifData& exif, const char* key, const char* other_key) {
  const Exiv2::Value* value = find(exif, key);
  if (!value) value = find(exif, other_key);
  if (!value) return std::nullopt;
  const Exiv2::TypeId type = value->typeId();
  const bool is_size =
      type == Exiv2::unsignedLong || type == Exiv2::unsignedShort || type == Exiv2::unsignedByte;
  const int64_t size = is_size ? value->toRational(0).first : 0;
  return size > 0 ? std::optional(static_cast<uint32_t>(size)) : std::nullopt;
}

ExifSummary summary_of(const Exiv2::ExifData& exif) {
  ExifSummary summary;
  summary.camera_make = text_of(find(exif, "Exif.Image.Make"));
  summary.camera_model = text_of(find(exif, "Exif.Image.Model"));
  summary.datetime_original = date_of(find(exif, "Exif.Photo.DateTimeOriginal"));
  summary.gps_latitude = gps_coordinate_degrees(find(exif, "Exif.GPSInfo.GPSLatitude"),
                                                find(exif, "Exif.GPSInfo.GPSLatitudeRef"));
  summary.gps_longitude = gps_coordinate_degrees(find(exif, "Exif.GPSInfo.GPSLongitude"),
                                                 find(exif, "Exif.GPSInfo.GPSLongitudeRef"));
  summary.pixel_width = exif_tag_lookup(exif, "Exif.Photo.PixelXDimension", "Exif.Image.ImageWidth");
  summary.pixel_height = exif_tag_lookup(exif, "Exif.Photo.PixelYDimension", "Exif.Image.ImageLength");
  return summary;
}

}  // namespace

ExifSummary read_exif(const std::filesystem::path& file) {
  return read_image_facts(file).exif;
}

ImageFacts read_image_facts(const std::filesystem::path& file) {
  const auto on_disk = file_facts_behind_links(file);
  if (!on_disk || on_disk->kind != FileKind::kFile) return {};
  prepare_exiv2();
  try {
    // A path that doesn't begin with "/" could be taken for a web address.
    const auto image = Exiv2::ImageFactory::open(std::filesystem::absolute(file).native(), false);
    image->readMetadata();
    ImageFacts facts{summary_of(image->exifData()), std::nullopt, std::nullopt};
    if (image->pixelWidth() > 0 && image->pixelHeight() > 0) {
      facts.width = image->pixelWidth();
      facts.height = image->pixelHeight();
    }
    return facts;
  } catch (const std::exception&) {
    return {};  // It holds no picture, or a damaged one.
  }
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
