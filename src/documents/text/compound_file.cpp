/*
 * Reads named streams out of a compound file, whose streams are cut into sectors and whose FAT
 * gives the sector that follows each one. open() checks the header, puts the FAT together and then
 * reads the directory, which needs the FAT. read_stream() finds an entry there and follows its
 * chain. stream_names() instead walks the directory in small reads from the file, without loading
 * it whole. Sector numbers come from the file and may be wrong, so the walks are bounded against
 * circles.
 */
#include "documents/text/compound_file.h"

#include <vector>

#include "base/binary.h"
#include "base/text.h"
#include "documents/text/encodings.h"
#include "documents/text/limits.h"
#include "os/regular_file.h"

namespace quorva {
namespace {

// Places in the header.
constexpr size_t kSectorShift = 30;
constexpr size_t kMiniSectorShift = 32;
constexpr size_t kFirstDirectorySector = 48;
constexpr size_t kMiniStreamCutoff = 56;
constexpr size_t kFirstMiniFatSector = 60;
constexpr size_t kFirstDifatSector = 68;
// From here to the end of the header stand 109 numbers of FAT sectors: (512 - 76) / 4.
constexpr size_t kDifat = 76;
constexpr size_t kHeaderBytes = 512;

// Places in an entry of the directory.
constexpr size_t kNameLength = 64;
constexpr size_t kType = 66;
constexpr size_t kFirstSector = 116;
constexpr size_t kStreamSize = 120;
constexpr size_t kEntryBytes = 128;

constexpr uint8_t kStreamType = 2;
// This and 0xFFFFFFFF, which marks an unused place, are not sectors; hence the tests for less than
// kEndOfChain.
constexpr uint32_t kEndOfChain = 0xFFFFFFFE;

uint32_t number_at(std::string_view bytes, uint64_t place) {
  return little_endian<uint32_t>(bytes, place);
}

std::string name_of(std::string_view entry) {
  const size_t length = little_endian<uint16_t>(entry, kNameLength);
  // The length is in bytes and includes the closing zero: "Book" has 10, of which 8 are decoded. A
  // length that can't fit the 64-byte field gives an empty name.
  return length >= 2 && length <= 64 ? decode_utf16le_text(entry.substr(0, length - 2)) : "";
}

}  // namespace

std::string_view CompoundFile::Sectors::at(uint32_t number) const {
  // Multiplied in 64 bits: sector 0x800000 of 512 bytes already begins at 2^32.
  return slice(bytes, uint64_t{number} * size, size);
}

std::string CompoundFile::Sectors::read_chain(uint32_t first, uint64_t most_bytes) const {
  // One more than the whole sectors, for a short one at the end: 1300 bytes in sectors of 512 make
  // two and a rest, which is number 2.
  std::vector<bool> is_visited(bytes.size() / size + 1);
  std::string chain;
  // The size may come from a damaged entry, so memory is set aside only for one that the bytes
  // could hold.
  if (most_bytes <= bytes.size()) chain.reserve(most_bytes);
  // The test for an empty sector must stand before is_visited, as it keeps the index in range. A
  // number seen before means a circle and ends the chain.
  for (uint32_t number = first; chain.size() < most_bytes && !at(number).empty() && !is_visited[number];) {
    is_visited[number] = true;
    // The last sector is cut to the stream's size: 700 bytes are 512 and 188.
    chain += slice(at(number), 0, most_bytes - chain.size());
    if (at(number).size() < size) break;  // What follows would stand in the wrong place.
    // A number that the table doesn't cover ends the chain like a regular end mark, since no
    // sector lies at kEndOfChain.
    number = number < table.size() / 4 ? number_at(table, uint64_t{number} * 4) : kEndOfChain;
  }
  return chain;
}

std::optional<CompoundFile> CompoundFile::open(std::string_view bytes) {
  const auto shift = little_endian<uint16_t>(bytes, kSectorShift);
  // Sectors may have 128 to 4096 bytes, so one holds at least a whole directory entry. The limit
  // on the small sectors' shift keeps the later shift by it within range.
  if (bytes.size() < kHeaderBytes || !bytes.starts_with(kSignature) || shift < 7 || shift > 12 ||
      little_endian<uint16_t>(bytes, kMiniSectorShift) > 12) {
    return std::nullopt;
  }
  CompoundFile file;
  file.bytes_ = bytes;
  file.sector_size_ = size_t{1} << shift;
  file.fat_ = file.read_fat();
  if (file.fat_.empty()) return std::nullopt;
  file.directory_ = file.sectors().read_chain(number_at(bytes, kFirstDirectorySector));
  return file;
}

CompoundFile::Sectors CompoundFile::sectors() const {
  // The header fills the first sector's space, and sector 0 begins behind it: with 512 bytes,
  // sector 3 lies at byte 2048 of the file.
  return {slice(bytes_, sector_size_), sector_size_, fat_};
}

// The FAT lies in the sectors that the DIFAT names: first in the header, then in a chain of its own.
std::string CompoundFile::read_fat() const {
  // The FAT is still empty here, so sectors are fetched with at(), and read_chain() can't be used
  // yet.
  const Sectors all = sectors();
  const size_t count = all.bytes.size() / all.size;
  std::string fat;
  const auto add = [&](uint32_t sector) {
    // Also bounds the memory when a damaged DIFAT names the same sector again and again.
    if (fat.size() / 4 <= count) fat += all.at(sector);  // More would tell of sectors that aren't there.
  };
  for (size_t place = kDifat; place < kHeaderBytes && number_at(bytes_, place) < kEndOfChain; place += 4) {
    add(number_at(bytes_, place));
  }
  std::vector<bool> is_visited(count);
  // The comparison with count ends the walk at end marks too, as they are larger than any sector
  // number here.
  for (uint32_t number = number_at(bytes_, kFirstDifatSector); number < count && !is_visited[number];) {
    is_visited[number] = true;
    const std::string_view difat = all.at(number);
    // The last four bytes are the link to the next DIFAT sector: with 512 bytes there are 127 FAT
    // sectors and the link at 508.
    for (size_t place = 0; place < all.size - 4; place += 4) add(number_at(difat, place));
    number = number_at(difat, all.size - 4);
  }
  return fat;
}

// With small sectors only the lower half of the number counts; old programs leave rubbish in the upper one.
uint64_t CompoundFile::size_of_entry(std::string_view entry) const {
  return sector_size_ <= 512 ? number_at(entry, kStreamSize) : little_endian<uint64_t>(entry, kStreamSize);
}

std::optional<std::string> CompoundFile::read_stream(std::string_view name, LetterCase letter_case) const {
  // Entries are read in a row and not as a tree, so streams inside inner storages are found as
  // well, and the first match wins.
  for (size_t place = 0; holds(directory_, place, kEntryBytes); place += kEntryBytes) {
    const std::string_view entry = slice(directory_, place, kEntryBytes);
    if (byte_at(entry, kType) != kStreamType) continue;
    const std::string found = name_of(entry);
    if (letter_case == LetterCase::kExact ? found != name : !equal_but_ascii_case(found, name)) continue;

    const uint32_t first = number_at(entry, kFirstSector);
    const uint64_t size = size_of_entry(entry);
    if (size >= number_at(bytes_, kMiniStreamCutoff)) return sectors().read_chain(first, size);
    // Small streams lie in small sectors, inside the stream of the directory's first entry.
    const std::string mini_stream =
        sectors().read_chain(number_at(directory_, kFirstSector), size_of_entry(directory_));
    const std::string mini_fat = sectors().read_chain(number_at(bytes_, kFirstMiniFatSector));
    const size_t mini_size = size_t{1} << little_endian<uint16_t>(bytes_, kMiniSectorShift);
    // The mini stream has no header, so its sector 0 begins at byte 0: with 64 bytes, sector 3
    // lies at 192.
    return Sectors{mini_stream, mini_size, mini_fat}.read_chain(first, size);
  }
  return std::nullopt;
}

std::vector<std::string> stream_names(const FileDescriptor& file) {
  // At 512 bytes a sector this allows 256 entries. It also ends a directory whose chain runs in a
  // circle.
  constexpr int kMostSectors = 64;
  const std::string header = read_at(file, 0, kHeaderBytes);
  const auto shift = little_endian<uint16_t>(header, kSectorShift);
  if (!header.starts_with(CompoundFile::kSignature) || shift < 7 || shift > 12) return {};
  const uint64_t size = uint64_t{1} << shift;
  const auto begin_of = [&](uint32_t sector) { return (uint64_t{sector} + 1) * size; };

  std::vector<std::string> names;
  uint32_t sector = number_at(header, kFirstDirectorySector);
  for (int i = 0; i < kMostSectors && sector < kEndOfChain; ++i) {
    const std::string entries = read_at(file, begin_of(sector), size);
    for (size_t place = 0; holds(entries, place, kEntryBytes); place += kEntryBytes) {
      const std::string_view entry = slice(entries, place, kEntryBytes);
      if (byte_at(entry, kType) == kStreamType) names.push_back(name_of(entry));
    }
    // A FAT sector holds size / 4 numbers. With 512 bytes, sector 300 falls into FAT sector 300 /
    // 128 = 2, named at 76 + 8 = 84 in the header, and its number stands there at 44 * 4 = 176.
    const uint64_t in_header = kDifat + sector / (size / 4) * 4;
    // FAT sectors beyond the header's 109 aren't followed; the names found so far are returned.
    if (!holds(header, in_header, 4)) break;
    const uint64_t next = begin_of(number_at(header, in_header)) + sector % (size / 4) * 4;
    sector = little_endian<uint32_t>(read_at(file, next, 4), 0);
  }
  return names;
}

bool is_locked_office_file(const FileDescriptor& file) {
  // Looks at the signature first, so that other files aren't read whole.
  if (read_at(file, 0, CompoundFile::kSignature.size()) != CompoundFile::kSignature) return false;
  const std::string bytes = read_whole(file);
  const auto compound = CompoundFile::open(bytes);
  // A password-protected Office document is wrapped in a compound file that has this stream beside
  // the encrypted package.
  return compound && compound->read_stream("EncryptionInfo");
}

}  // namespace quorva
