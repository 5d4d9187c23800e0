/*
 * Reads the text of a binary Word file in three steps: it loads the container whole, gathers raw
 * text from its streams, and cleans out Word's control characters. The raw text comes from the
 * piece table where the version has one, else, or when the pieces give only blanks, from the
 * single range in the header. Both ways yield UTF-8, which the cleaning relies on. Empty raw text,
 * as from an encrypted file, ends as nothing.
 */
#include "documents/text/legacy_doc.h"

#include <algorithm>
#include <utility>

#include "base/binary.h"
#include "base/log.h"
#include "base/text.h"
#include "documents/text/compound_file.h"
#include "documents/text/encodings.h"
#include "documents/text/limits.h"
#include "os/regular_file.h"

namespace quorva {
namespace {

// Places in the File Information Block, with which the stream "WordDocument" begins.
constexpr size_t kVersion = 2;
constexpr size_t kFlags = 10;
constexpr size_t kTextBegin = 24;
constexpr size_t kTextEnd = 28;
constexpr size_t kClxPlace = 418;
constexpr size_t kClxSize = 422;

constexpr uint16_t kEncrypted = 0x0100;
constexpr uint16_t kUsesSecondTable = 0x0200;
constexpr uint16_t kFirstVersionWithPieces = 101;
// Holds for one piece in bytes, and for all pieces together in characters.
constexpr uint64_t kLongestRange = 64 * 1024 * 1024;

// Widened to 64 bits, so that sums and doubled lengths of such numbers can't wrap round.
uint64_t number_at(std::string_view bytes, uint64_t place) {
  return little_endian<uint32_t>(bytes, place);
}

// It stands in the Clx, behind records of formatting. Empty when there is none.
std::string_view find_piece_table(std::string_view document, std::string_view table) {
  if (!holds(table, number_at(document, kClxPlace), number_at(document, kClxSize))) return {};
  // A record of type 1 has its type, two bytes of length and then its data, so a length of 10
  // skips 13 bytes. Even a length of 0 moves on by 3.
  std::string_view clx = slice(table, number_at(document, kClxPlace), number_at(document, kClxSize));
  while (byte_at(clx, 0) == 1) clx = slice(clx, 3u + little_endian<uint16_t>(clx, 1));
  const uint64_t size = number_at(clx, 1);
  // Behind the type 2 stand four bytes of size, so the table begins at 5. The least size, 16, is
  // that of one piece: two positions of 4 bytes and one entry of 8.
  return byte_at(clx, 0) == 2 && size >= 16 && holds(clx, 5, size) ? slice(clx, 5, size) : std::string_view();
}

// The table holds the pieces' positions in the text, then for each where its bytes lie.
std::string text_of_pieces(std::string_view document, std::string_view pieces) {
  constexpr uint64_t kIsEightBit = 0x40000000;
  // n pieces have n + 1 positions and n entries, together 12n + 4 bytes: 40 bytes hold 3 pieces.
  // Without the test for empty, the subtraction would wrap round.
  const size_t count = pieces.empty() ? 0 : (pieces.size() - 4) / 12;
  std::string text;
  uint64_t all_characters = 0;
  for (size_t i = 0; i < count; ++i) {
    const uint64_t begin = number_at(pieces, 4 * i), end = number_at(pieces, 4 * i + 4);
    if (begin >= end) continue;
    // The place stands 2 bytes into the entry. For the second of 3 pieces that is 16 + 8 + 2 = 26.
    const uint64_t where = number_at(pieces, 4 * (count + 1) + 8 * i + 2);
    const bool is_eight_bit = where & kIsEightBit;
    // For 8-bit text the place is stored doubled: 0x40000800 means byte 0x400, with one byte for
    // each character. Otherwise it counts as it is, with two bytes for each.
    const uint64_t place = (where & (kIsEightBit - 1)) / (is_eight_bit ? 2 : 1);
    const uint64_t size = (end - begin) * (is_eight_bit ? 1 : 2);
    // A bad piece is left out, and those behind it are still read.
    if (size > kLongestRange || !holds(document, place, size)) continue;
    all_characters += end - begin;  // Pieces may all name the same bytes.
    // A character takes at least one byte, so more of them than the document has bytes means
    // repetition. The text so far is kept.
    if (all_characters > std::min<uint64_t>(document.size(), kLongestRange)) break;
    const std::string_view bytes = slice(document, place, size);
    text += is_eight_bit ? from_code_page(bytes, kWesternCodePage) : decode_utf16le_text(bytes);
  }
  return text;
}

// The range holds one byte for each character. One that is empty, reversed, too long or beyond the
// stream gives no text.
std::string text_of_range(std::string_view document) {
  const uint64_t begin = number_at(document, kTextBegin), end = number_at(document, kTextEnd);
  if (begin >= end || end > document.size() || end - begin > kLongestRange) return "";
  return from_code_page(slice(document, begin, end - begin), kWesternCodePage);
}

// Marks of paragraphs and cells become line breaks; those of fields and pictures go.
std::string with_plain_marks(std::string_view raw) {
  constexpr std::string_view kNoBreakSpace = "\u00A0", kObjectMark = "\uFFFC";
  std::string text;
  text.reserve(raw.size());
  for (size_t i = 0; i < raw.size(); ++i) {
    // Unsigned, as the bytes of longer characters could be negative in a char and fail the test
    // for 32 below. They are all 0x80 or more, so none is taken for a mark.
    const auto byte = static_cast<uint8_t>(raw[i]);
    if (byte == 7 || byte == 11 || byte == 13) {
      text += '\n';
    } else if (byte == 30) {
      text += '-';
    } else if (byte >= 0x80 && raw.substr(i).starts_with(kNoBreakSpace)) {
      text += ' ';
      i += kNoBreakSpace.size() - 1;
    } else if (byte >= 0x80 && raw.substr(i).starts_with(kObjectMark)) {
      i += kObjectMark.size() - 1;
    } else if (byte >= 32 || byte == '\t' || byte == '\n') {
      text += raw[i];
    }
  }
  return text;
}

// Without space at the lines' ends, and with no two empty lines in a row.
std::optional<std::string> clean_word_control_chars(std::string_view raw) {
  const std::string plain = with_plain_marks(raw);
  std::string text;
  bool was_blank = false;
  for (std::string_view rest = plain; !rest.empty();) {
    const std::string_view line = rest.substr(0, rest.find('\n'));
    rest = slice(rest, line.size() + 1);
    const std::string_view words = trim(line);
    // The first empty line of a row passes and is remembered; the next ones are skipped.
    if (std::exchange(was_blank, words.empty()) && words.empty()) continue;
    // Runs from the line's beginning to the end of its last word, so indentation stays.
    if (!words.empty()) text.append(line.data(), words.data() + words.size());
    text += '\n';
  }
  return trimmed_text(text);
}

std::string raw_text_of(const CompoundFile& compound) {
  const std::string document = compound.read_stream("WordDocument").value_or("");
  const auto flags = little_endian<uint16_t>(document, kFlags);
  if (flags & kEncrypted) return "";
  if (little_endian<uint16_t>(document, kVersion) >= kFirstVersionWithPieces) {
    // The piece table is a view into this string, which must live until the text is put together.
    const std::string table =
        compound.read_stream(flags & kUsesSecondTable ? "1Table" : "0Table").value_or("");
    std::string text = text_of_pieces(document, find_piece_table(document, table));
    if (!trim(text).empty()) return text;
  }
  return text_of_range(document);
}

}  // namespace

std::optional<std::string> legacy_doc_text(const std::filesystem::path& file) {
  // The container only looks into these bytes, so they must stay until its streams are read.
  const std::string bytes = read_whole(open_regular_file(file));
  if (const auto compound = CompoundFile::open(bytes))
    return clean_word_control_chars(raw_text_of(*compound));
  log_debug("legacy doc: not a compound file {}", file.native());
  return std::nullopt;
}

}  // namespace quorva
