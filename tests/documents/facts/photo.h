// Photos and videos for tests: files without a picture, but with all that a camera writes beside it.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "tests/documents/bytes.h"

namespace quorva {

// 37 pixels wide and 21 high.
inline constexpr std::string_view kPhoto(
    "\xff\xd8"
    "\xff\xc0\x00\x0b\x08\x00\x15\x00\x25\x01\x01\x11\x00"
    "\xff\xda\x00\x08\x01\x01\x00\x00\x3f\x00"
    "\xff\xd9",
    27);

// Builds a TIFF block from three directories and wraps it in the container of each picture format.
// Tags are the keys of a sorted map, which gives the ascending order that TIFF asks for.
struct Exif {
  enum Tag { kWidth = 0x100, kLength = 0x101, kMake = 0x10F, kModel = 0x110, kOrientation = 0x112 };
  enum PhotoTag { kTaken = 0x9003, kPixelX = 0xA002, kPixelY = 0xA003 };
  enum GpsTag { kNorthOrSouth = 1, kLatitude, kEastOrWest, kLongitude };
  using Fractions = std::vector<uint32_t>;  // Numerator, denominator, numerator, …
  using SignedFractions = std::vector<int32_t>;
  using Directory = std::map<int, std::variant<std::string, int, Fractions, SignedFractions>>;

  Directory image = {};
  Directory photo = {};
  Directory gps = {};
  // The byte order of the TIFF block: le by default, be for the other one. The containers around
  // it keep their own order.
  std::string (*number)(uint64_t, int) = le;

  // Positions count from the start of the block, so eight bytes are held free for the header. The
  // image directory goes last because it holds the positions of the other two, and the header is
  // filled in once the place of the image directory is known.
  std::string tiff() const {
    std::string block = zeros(8);
    Directory first = image;
    first[0x8769] = append(block, photo);
    first[0x8825] = append(block, gps);
    const int place = append(block, first);
    return block.replace(0, 8, (number == le ? "II" : "MM") + number(42, 2) + number(place, 4));
  }

  std::string jpeg() const {
    // The length counts its own two bytes, "Exif" and two zeros besides the block: 173 bytes for
    // holiday_exif() give 181. The start marker of kPhoto is cut off, since one is written here
    // already.
    return "\xff\xd8\xff\xe1" + be(8 + tiff().size(), 2) + "Exif" + zeros(2) + tiff() +
           std::string(kPhoto.substr(2));
  }

  // The Exif chunk follows the picture data, so a reader has to walk past "IDAT". The checksums
  // are mere filler.
  std::string png() const {
    const auto chunk = [](const char* type, const std::string& data) {
      return be(data.size(), 4) + type + data + "crc!";
    };
    return "\x89PNG\r\n\x1a\n" + chunk("IHDR", be(37, 4) + be(21, 4) + zeros(5)) + chunk("IDAT", "abc") +
           chunk("eXIf", tiff()) + chunk("IEND", "");
  }

  std::string webp() const {
    // WebP stores width and height less one, hence 36 and 20. The "ALPH" chunk has one byte and a
    // second to pad it to an even length, which a reader must skip to find "EXIF".
    return "RIFF" + zeros(4) + "WEBPVP8X" + le(10, 4) + zeros(4) + le(36, 3) + le(20, 3) + "ALPH" + le(1, 4) +
           zeros(2) + "EXIF" + le(tiff().size(), 4) + tiff();
  }

  std::string heif() const {
    const std::string front =
        box("ftyp", "heic" + zeros(4) + "mif1") + box("mdat", be(6, 4) + "Exif" + zeros(2) + tiff());
    // A little-endian 2 in four bytes puts the version in the first byte and leaves the three
    // bytes of flags zero.
    const auto info = [](int id, const char* type) {
      return box("infe", le(2, 4) + be(id, 2) + zeros(2) + type);
    };
    // Item 2 lies at 28: 20 bytes of "ftyp" and the 8 of the header of "mdat". Anything put before
    // that content moves this number. The 6 stored there leads past "Exif" and two zeros to the
    // TIFF block.
    const auto location = [](int id, int place) {
      return be(id, 2) + zeros(4) + be(1, 2) + be(place, 4) + be(999, 4);
    };
    // The size of 8 by 8 is listed first, so a reader that takes the first one it meets gets the
    // wrong answer.
    const auto size = [](int width, int height) {
      return box("ispe", zeros(4) + be(width, 4) + be(height, 4));
    };
    return front +
           box("meta", zeros(4) + box("iinf", zeros(4) + be(2, 2) + info(1, "hvc1") + info(2, "Exif")) +
                           box("iloc", le(1, 4) + le(0x44, 2) + be(2, 2) + location(1, 0) + location(2, 28)) +
                           box("iprp", box("ipco", size(8, 8) + size(37, 21))));
  }

 private:
  // Adds the long values and then the directory to the block, and returns where the directory
  // starts. An empty directory still gets its count of zero.
  int append(std::string& block, const Directory& directory) const {
    std::string entries = number(directory.size(), 2);
    for (const auto& [tag, value] : directory) {
      std::string bytes;
      // The closing zero counts as part of the text: "Canon " takes 7 bytes.
      if (const auto* text = std::get_if<std::string>(&value)) bytes = *text + '\0';
      if (const auto* whole = std::get_if<int>(&value)) bytes = number(*whole, 4);
      if (const auto* parts = std::get_if<Fractions>(&value)) {
        for (const uint32_t part : *parts) bytes += number(part, 4);
      }
      if (const auto* parts = std::get_if<SignedFractions>(&value)) {
        for (const int32_t part : *parts) bytes += number(part, 4);
      }
      // Both arrays follow the order of the types in Directory's variant. Six numbers in Fractions
      // are 24 bytes, so a count of 24 / 8 = 3.
      const int types[] = {2, 4, 5, 10}, sizes[] = {1, 4, 8, 8};
      entries +=
          number(tag, 2) + number(types[value.index()], 2) + number(bytes.size() / sizes[value.index()], 4);
      // Up to four bytes sit in the entry itself; longer values leave their position there. It is
      // the block's size before the value is added, so this line must come first.
      entries += bytes.size() <= 4 ? bytes + zeros(4 - bytes.size()) : number(block.size(), 4);
      if (bytes.size() > 4) block += bytes;
    }
    const int place = static_cast<int>(block.size());
    block += entries + zeros(4);
    return place;
  }
};

// Taken on 4 July 2021 at the Eiffel Tower.
inline Exif holiday_exif() {
  // The blank after "Canon" tests trimming. No hemisphere is given, so both coordinates count as
  // positive.
  return {.image = {{Exif::kMake, "Canon "}},
          .photo = {{Exif::kTaken, "2021:07:04 18:30:00"}},
          .gps = {{Exif::kLatitude, Exif::Fractions{48, 1, 51, 1, 2958, 100}},
                  {Exif::kLongitude, Exif::Fractions{2, 1, 17, 1, 40, 1}}}};
}

// The box "moov" of a phone's video, stored as 1920 by 1080 and turned by a quarter.
inline std::string upright_movie(const std::string& location) {
  // The matrix starts with 0 and 1 instead of 1 and 0, which is the quarter turn. Sizes are
  // fixed-point numbers with 16 bits behind the point.
  const auto track = [](const char* kind, int width) {
    return box("trak", box("tkhd", zeros(40) + be(0, 4) + be(0x10000, 4) + zeros(28) + be(width << 16, 4) +
                                       be(1080 << 16, 4)) +
                           box("mdia", box("hdlr", zeros(8) + kind)));
  };
  // Items refer to keys by their place in this list, counted from 1. The make has a value that
  // looks like a location, so a reader that ignores the keys is caught.
  const std::string keys = zeros(4) + be(2, 4) + box("mdta", "com.apple.quicktime.make") +
                           box("mdta", "com.apple.quicktime.location.ISO6709");
  const std::string items =
      box(be(1, 4), box("data", zeros(8) + "+1+1/")) + box(be(2, 4), box("data", zeros(8) + location));
  return box("moov",
             track("soun", 7) + track("vide", 1920) + box("meta", box("keys", keys) + box("ilst", items)));
}

}  // namespace quorva
