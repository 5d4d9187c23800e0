/*
 * Finds the size and the EXIF block of a picture without decoding it. The first bytes choose the
 * format, and a function for that format walks its segments, chunks or boxes, reading small pieces
 * at computed places. A size of 0 means that none was found, and a block that wasn't found stays
 * empty. The block is handed on unread as a source of bytes, for the caller to take apart as TIFF.
 */
#include "documents/facts/image_headers.h"

#include <zlib.h>

#include <cctype>
#include <charconv>
#include <cstdlib>

#include "documents/facts/boxes.h"
#include "documents/facts/exif.h"

namespace quorva {
using namespace std::string_view_literals;
namespace {

// Bounds the walks through JPEG, PNG and WebP files, whatever lengths they claim.
constexpr int kMostSegments = 65'536;
constexpr std::string_view kExifMark = "Exif\0\0"sv;

// Some programs put the mark of JPEG files before the block in other formats, too.
ByteSource exif_at(const FileDescriptor& file, uint64_t place, uint64_t size) {
  // The mark is looked for only in a block longer than itself, so the subtraction below can't fall
  // under zero.
  const size_t mark =
      size > kExifMark.size() && read_at(file, place, kExifMark.size()) == kExifMark ? kExifMark.size() : 0;
  return bytes_of(file, place + mark, size - mark);
}

// C0 to CF are the frame headers, which hold the size, except for three: C4 and CC define tables
// and C8 is reserved.
bool is_jpeg_frame(uint8_t marker) {
  return marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
}

ImageHeader jpeg_header(const FileDescriptor& file) {
  constexpr uint8_t kApp1 = 0xE1, kStartOfScan = 0xDA, kEndOfImage = 0xD9;
  ImageHeader header;
  // Behind the two bytes that begin each JPEG file.
  uint64_t place = 2;
  for (int i = 0; i < kMostSegments; ++i) {
    // Ten bytes suffice for both uses: marker, length and the six bytes of the EXIF mark, or a
    // frame's height at 5 and width at 7.
    const std::string segment = read_at(file, place, 10);
    const uint8_t marker = byte_at(segment, 1);
    if (segment.size() < 4) break;
    if (byte_at(segment, 0) != 0xFF || marker == 0xFF || marker == 0) {  // Padding.
      ++place;
      continue;
    }
    const uint64_t size = big_endian<uint16_t>(segment, 2);
    // Compressed picture data follows from here on, and it can't be walked by lengths.
    if (marker == kStartOfScan || marker == kEndOfImage) break;
    if (marker == kApp1 && !header.exif && size > 8 && slice(segment, 4) == kExifMark) {
      // The length counts its own two bytes and the mark's six, hence size - 8 from place + 10.
      header.exif = bytes_of(read_at(file, place + 10, size - 8));  // At most 64 KB: one read is quickest.
    }
    if (is_jpeg_frame(marker) && header.height == 0) {
      header.height = big_endian<uint16_t>(segment, 5);
      header.width = big_endian<uint16_t>(segment, 7);
    }
    // The marker's two bytes are not in the length: a segment of length 16 at 2 is followed by one
    // at 20.
    place += 2 + size;
  }
  return header;
}

// Before PNG had a chunk for it, programs wrote the block as a text: two lines of heading, then hex digits.
ByteSource exif_in_png_text(std::string text, bool is_packed) {
  if (is_packed) {
    // A zTXt chunk has one byte for the method of compression before the zlib data.
    const std::string packed(slice(text, 1));
    // The most that is unpacked. A text that needs more makes uncompress() fail and is dropped
    // whole.
    uLongf size = 1024 * 1024;
    text.resize(size);
    const int status = uncompress(reinterpret_cast<Bytef*>(text.data()), &size,
                                  reinterpret_cast<const Bytef*>(packed.data()), packed.size());
    text.resize(status == Z_OK ? size : 0);
  }
  // The heading must go before the digits are filtered: the letters of "exif" and the length below
  // it contain hex digits, which would end up in the block. From "\nexif\n 8\n45786966" only the
  // last line remains, which spells "Exif".
  text.erase(0, text.find('\n', text.find('\n', 1) + 1));
  std::erase_if(text, [](unsigned char c) { return !std::isxdigit(c); });
  std::string block;
  for (size_t i = 0; i + 1 < text.size(); i += 2) {
    uint8_t byte = 0;
    std::from_chars(&text[i], &text[i] + 2, byte, 16);
    block += static_cast<char>(byte);
  }
  return bytes_of(block.substr(block.starts_with(kExifMark) ? kExifMark.size() : 0));
}

ImageHeader png_header(const FileDescriptor& file, std::string_view head) {
  constexpr size_t kKeyBytes = 22;
  // The first chunk holds both numbers, behind 8 bytes of signature and 8 of chunk heading.
  ImageHeader header{big_endian<uint32_t>(head, 16), big_endian<uint32_t>(head, 20)};
  uint64_t place = 8;
  for (int i = 0; i < kMostSegments && !header.exif; ++i) {
    const std::string chunk = read_at(file, place, 8 + kKeyBytes);
    const uint64_t size = big_endian<uint32_t>(chunk, 0);
    // The key is cut to the chunk's own size, so a match proves that the chunk has at least 22
    // bytes. The subtraction of kKeyBytes below relies on that.
    const std::string_view type = slice(chunk, 4, 4), key = slice(chunk, 8, size);
    if (chunk.size() < 8 || type == "IEND") break;
    if (type == "eXIf") header.exif = exif_at(file, place + 8, size);
    const bool is_profile = key == "Raw profile type exif\0"sv || key == "Raw profile type APP1\0"sv;
    if ((type == "tEXt" || type == "zTXt") && is_profile && size <= 1024 * 1024) {
      header.exif = exif_in_png_text(read_at(file, place + 8 + kKeyBytes, size - kKeyBytes), type == "zTXt");
    }
    // Length, type and checksum take 4 bytes each around the data: from 8, a first chunk of 13
    // bytes leads to 33.
    place += 12 + size;
  }
  return header;
}

ImageHeader webp_header(const FileDescriptor& file, std::string_view head) {
  ImageHeader header;
  const std::string_view kind = slice(head, 12, 4), data = slice(head, 20);
  // Takes a run of bits out of the little-endian number at a place.
  const auto bits = [&](size_t place, int from, int count) {
    return little_endian<uint32_t>(data, place) >> from & ((1u << count) - 1);
  };
  if (data.size() < 5) return header;
  if (kind == "VP8 ") header = {bits(6, 0, 14), bits(6, 16, 14)};
  // This form and the next store each size less one: 799 stands for 800.
  if (kind == "VP8L") header = {bits(1, 0, 14) + 1, bits(1, 14, 14) + 1};
  // The sizes are three bytes wide, at 4 and at 7. Reading four bytes from one place earlier and
  // dropping the lowest eight bits gives just those.
  if (kind == "VP8X") header = {bits(3, 8, 24) + 1, bits(6, 8, 24) + 1};
  uint64_t place = 12;
  for (int i = 0; i < kMostSegments && !header.exif; ++i) {
    const std::string chunk = read_at(file, place, 8);
    if (chunk.size() < 8) break;
    const uint64_t size = little_endian<uint32_t>(chunk, 4);
    if (chunk.starts_with("EXIF")) header.exif = exif_at(file, place + 8, size);
    // Chunks are padded to an even length: one of 5 bytes takes 14 with its heading.
    place += 8 + size + size % 2;
  }
  return header;
}

// A number of so many bytes from the front.
uint64_t take_number(std::string_view& rest, size_t bytes) {
  uint64_t number = 0;
  for (size_t i = 0; i < bytes; ++i) number = number << 8 | byte_at(rest, i);
  rest = slice(rest, bytes);
  return number;
}

std::optional<uint64_t> heif_exif_item(std::string_view infos) {
  // Version and flags take four bytes; the count behind them has two in version 0 and four later.
  infos = slice(infos, byte_at(infos, 0) == 0 ? 6 : 8);
  while (const auto info = take_box(infos)) {
    std::string_view rest = slice(info->payload, 4);
    const uint64_t id = take_number(rest, byte_at(info->payload, 0) >= 3 ? 4 : 2);
    // Two bytes of protection index stand between the number of the item and its type.
    if (slice(rest, 2, 4) == "Exif") return id;
  }
  return std::nullopt;
}

// The table of locations tells how wide its own numbers are. An item's data begins with the block's place.
ByteSource heif_exif(const FileDescriptor& file, std::string_view locations, uint64_t item) {
  const uint8_t version = byte_at(locations, 0);
  const size_t id_bytes = version < 2 ? 2 : 4;
  // Two widths share a byte: 0x44 means four bytes for the place and four for the size.
  const size_t place_bytes = byte_at(locations, 4) >> 4, size_bytes = byte_at(locations, 4) & 15;
  const size_t base_bytes = byte_at(locations, 5) >> 4,
               index_bytes = version > 0 ? byte_at(locations, 5) & 15 : 0;
  for (std::string_view rest = slice(locations, 6 + id_bytes); !rest.empty();) {
    const uint64_t id = take_number(rest, id_bytes);
    rest = slice(rest, version > 0 ? 4 : 2);
    const uint64_t base = take_number(rest, base_bytes);
    const uint64_t extents = take_number(rest, 2);
    if (id != item) {
      // Steps over all pieces of another item: one piece with widths 0, 4 and 4 takes 8 bytes.
      rest = slice(rest, extents * (index_bytes + place_bytes + size_bytes));
      continue;
    }
    rest = slice(rest, index_bytes);
    const uint64_t place = base + take_number(rest, place_bytes);
    // The four bytes at the item's place tell how far behind them the block begins. The item's
    // length isn't read, so the size given is only an upper limit.
    return exif_at(file, place + 4 + big_endian<uint32_t>(read_at(file, place, 4), 0), UINT32_MAX);
  }
  return nullptr;
}

ImageHeader heif_header(const FileDescriptor& file) {
  const std::string box = read_top_box(file, "meta");
  // Unlike plain boxes, this one has version and flags before its children.
  const std::string_view meta = slice(box, 4);
  ImageHeader header;
  // Tiles and previews have their sizes, too: the widest is the photo's.
  for (std::string_view properties = find_child_box(meta, "iprp/ipco");
       const auto property = take_box(properties);) {
    const auto width = big_endian<uint32_t>(property->payload, 4);
    if (property->type == "ispe" && width > header.width)
      header = {width, big_endian<uint32_t>(property->payload, 8)};
  }
  if (const auto item = heif_exif_item(find_child_box(meta, "iinf"))) {
    header.exif = heif_exif(file, find_child_box(meta, "iloc"), *item);
  }
  return header;
}

ImageHeader bmp_header(std::string_view head) {
  const bool is_oldest_form = little_endian<uint32_t>(head, 14) == 12;
  // The oldest header has 12 bytes and 16-bit sizes; the later ones have 32 bits for each.
  if (is_oldest_form) return {little_endian<uint16_t>(head, 18), little_endian<uint16_t>(head, 20)};
  // Widened before abs(), as the lowest 32-bit number has no positive counterpart in its own type.
  // -600 gives 600.
  const int64_t height = little_endian<int32_t>(head, 22);  // Below 0 when its rows go downwards.
  return {little_endian<uint32_t>(head, 18), static_cast<uint32_t>(std::abs(height))};
}

}  // namespace

ImageHeader read_image_header(const FileDescriptor& file) {
  // Enough for the formats whose size stands at a fixed place; WebP reaches furthest, up to byte
  // 29.
  const std::string head = read_at(file, 0, 32);
  if (head.starts_with("\xFF\xD8")) return jpeg_header(file);
  // The whole file is the block here. Width and height stay 0, and is_tiff tells the caller to
  // take them from the block.
  if (begins_like_tiff(head)) return {.exif = bytes_of(file), .is_tiff = true};
  if (head.starts_with("\x89PNG\r\n\x1A\n")) return png_header(file, head);
  if (head.starts_with("RIFF") && slice(head, 8, 4) == "WEBP") return webp_header(file, head);
  if (slice(head, 4, 4) == "ftyp") return heif_header(file);
  if (head.starts_with("GIF8")) return {little_endian<uint16_t>(head, 6), little_endian<uint16_t>(head, 8)};
  if (head.starts_with("BM")) return bmp_header(head);
  return {};
}

}  // namespace quorva
