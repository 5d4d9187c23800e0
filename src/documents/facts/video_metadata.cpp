/*
 * Finds the size and place of a video by walking the nested boxes of its "moov" box, the one part
 * that is read into memory. The helpers work on views into that string, so it has to outlive them.
 * The size comes from the first video track that tells one. The place is looked for under Apple's
 * metadata key first and in the older user data after that, and both texts go through
 * iso6709_to_coordinates().
 */
#include "documents/facts/video_metadata.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "base/binary.h"
#include "base/error.h"
#include "base/number_text.h"
#include "base/text.h"
#include "documents/facts/boxes.h"
#include "files/paths/file_names.h"
#include "os/regular_file.h"

namespace quorva {
namespace {

using DisplaySize = VideoMetadata::DisplaySize;

constexpr std::string_view kVideos[] = {"mp4", "m4v", "mov", "qt", "3gp", "3g2"};
constexpr std::string_view kLocationKey = "com.apple.quicktime.location.ISO6709";
// The count of keys comes from the file, so it must not set the length of the loop unchecked.
constexpr uint32_t kMostKeys = 1024;

std::optional<DisplaySize> size_of_track(std::string_view track) {
  if (slice(find_child_box(track, "mdia/hdlr"), 8, 4) != "vide") return std::nullopt;
  const std::string_view header = find_child_box(track, "tkhd");
  // Version 1 has 64-bit times and duration, which puts the matrix 12 bytes further on. The matrix
  // takes 36 bytes, and the width and height of 4 bytes each follow it, which makes 44.
  const std::string_view matrix = slice(header, byte_at(header, 0) == 1 ? 52 : 40);
  if (matrix.size() < 44) return std::nullopt;

  // Both are fixed-point numbers with 16 bits after the point; the upper half is the whole part.
  DisplaySize size{big_endian<uint16_t>(matrix, 36), big_endian<uint16_t>(matrix, 40)};
  if (size.width == 0 || size.height == 0) {
    // The track header gives no size, so the first sample description has to tell it.
    std::string_view samples = slice(find_child_box(track, "mdia/minf/stbl/stsd"), 8);
    const std::string_view first = take_box(samples).value_or(Box()).payload;
    size = {big_endian<uint16_t>(first, 24), big_endian<uint16_t>(first, 26)};
  }
  if (size.width == 0 || size.height == 0) return std::nullopt;

  const double angle = std::atan2(big_endian<int32_t>(matrix, 4), big_endian<int32_t>(matrix, 0));
  // Adding 4 keeps the remainder from being negative: a turn of -90 degrees is -1, becomes 3 and
  // ends as 270.
  const auto quarters = static_cast<int>(std::lround(angle / (std::numbers::pi / 2)) + 4) % 4;
  size.rotation = quarters * 90;
  // A video of 1920 by 1080 that is turned by 90 degrees is shown as 1080 by 1920.
  if (quarters % 2 == 1) std::swap(size.width, size.height);
  return size;
}

std::optional<DisplaySize> video_display_size(std::string_view movie) {
  while (const auto box = take_box(movie)) {
    if (const auto size = box->type == "trak" ? size_of_track(box->payload) : std::nullopt) return size;
  }
  return std::nullopt;
}

// Counted from 1.
std::optional<uint32_t> index_of_location(std::string_view keys) {
  const uint32_t count = std::min(big_endian<uint32_t>(keys, 4), kMostKeys);
  std::string_view entries = slice(keys, 8);
  for (uint32_t index = 1; index <= count; ++index) {
    const auto entry = take_box(entries);
    if (entry && entry->payload == kLocationKey) return index;
  }
  return std::nullopt;
}

std::optional<Coordinates> location_by_key(std::string_view movie) {
  std::string_view meta = find_child_box(movie, "meta");
  if (find_child_box(meta, "keys").empty()) meta = slice(meta, 4);  // It may begin with a version and flags.
  const auto index = index_of_location(find_child_box(meta, "keys"));
  std::string_view items = find_child_box(meta, "ilst");
  while (const auto item = take_box(items)) {
    // An item's type here is the number of its key, not four letters. Without an index nothing is
    // equal, and the loop runs out.
    if (big_endian<uint32_t>(item->type, 0) != index) continue;
    // The first 8 bytes of the data box are its type and locale.
    return iso6709_to_coordinates(slice(find_child_box(item->payload, "data"), 8));
  }
  return std::nullopt;
}

std::optional<Coordinates> location_in_user_data(std::string_view movie) {
  const std::string_view item = find_child_box(movie, "udta/\xA9xyz");
  // Two bytes of length and two of language stand before the text.
  const size_t length = big_endian<uint16_t>(item, 0);
  return holds(item, 4, length) ? iso6709_to_coordinates(slice(item, 4, length)) : std::nullopt;
}

}  // namespace

VideoMetadata read_video_metadata(const std::filesystem::path& file) {
  const std::string_view extension =
      name_extension(std::string_view(file.native()).substr(file.native().rfind('/') + 1));
  const auto is_its = [&](std::string_view known) { return equal_but_ascii_case(extension, known); };
  if (std::ranges::none_of(kVideos, is_its)) return {};
  try {
    const std::string movie = read_top_box(open_regular_file(file), "moov");
    const auto location = location_by_key(movie);
    return {video_display_size(movie), location ? location : location_in_user_data(movie)};
  } catch (const Error&) {
    return {};  // It can't be opened or read.
  }
}

std::optional<Coordinates> iso6709_to_coordinates(std::string_view text) {
  double numbers[2] = {};
  size_t count = 0;
  while (count < 2 && !text.empty()) {
    // The search starts after the first character, so a part keeps its own sign and is never
    // empty. "+48.8584+002.2945/" gives "+48.8584" and then "+002.2945"; a height after them isn't
    // read.
    const std::string_view part = text.substr(0, text.find_first_of("+-/", 1));
    text.remove_prefix(part.size());
    const bool is_signed = part[0] == '+' || part[0] == '-';
    if (part.find_first_not_of("0123456789.", is_signed || part[0] == '/') != std::string_view::npos) break;
    // Digits without a sign are no coordinate and are skipped, whereas other characters end the
    // reading.
    if (!is_signed) continue;
    const auto number = parse_number<double>(part);
    if (!number) break;
    numbers[count++] = *number;
  }
  const Coordinates point{numbers[0], numbers[1]};
  return count == 2 && point.is_on_earth() ? std::optional(point) : std::nullopt;
}

}  // namespace quorva
