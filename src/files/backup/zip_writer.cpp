/*
 * Turns entries that come in pieces into a zip stream and writes it strictly forwards, so no
 * header is corrected afterwards. Each entry needs begin, any number of add and then end; finish
 * comes last and once. Bytes gather in pending_ and go out in pieces of 256 KB or more, the rest
 * at the finish, while directory_ collects a record for each ended entry until finish puts them
 * behind the data. One deflater serves the entries in turn, so its totals hold for the current
 * entry only.
 */
#include "files/backup/zip_writer.h"

#include <time.h>

#define ZLIB_CONST
#include <zlib.h>

#include <algorithm>
#include <initializer_list>

#include "base/error.h"
#include "files/backup/backup_phrases.h"
#include "files/read/zip_archive.h"
#include "os/file_store.h"
#include "os/system_error.h"

namespace quorva {
namespace {

// The numbers of the zip format.
constexpr uint32_t kLocalHeader = 0x04034b50;
constexpr uint32_t kDataDescriptor = 0x08074b50;
constexpr uint32_t kDirectoryHeader = 0x02014b50;
constexpr uint32_t kZip64End = 0x06064b50;
constexpr uint32_t kZip64EndLocator = 0x07064b50;
constexpr uint32_t kEnd = 0x06054b50;
constexpr uint16_t kVersion = 20;
constexpr uint16_t kZip64Version = 45;
constexpr uint16_t kMadeOnUnix = 3 << 8;
constexpr uint16_t kSizesFollow = 1 << 3;
constexpr uint16_t kNameIsUtf8 = 1 << 11;
constexpr uint32_t kRegularFile = 0100000;
// The count in the end record has 16 bits, and 0xffff in it refers to the Zip64 record. So 65535
// entries already need that record.
constexpr uint64_t kMostPlainEntries = 0xffff;

constexpr size_t kPiece = 256 * 1024;

// Numbers of so many bytes each, the lowest byte first.
void append(std::string& out, int bytes, std::initializer_list<uint64_t> numbers) {
  for (const uint64_t number : numbers) {
    for (int i = 0; i < bytes; ++i) out += static_cast<char>(number >> (8 * i));
  }
}

// Local, to two seconds, and from 1980 to 2107.
uint32_t dos_time(time_t time) {
  tm local{};
  localtime_r(&time, &local);
  const uint32_t year = std::clamp(local.tm_year - 80, 0, 127);
  return year << 25 | (local.tm_mon + 1) << 21 | local.tm_mday << 16 | local.tm_hour << 11 |
         local.tm_min << 5 | local.tm_sec / 2;
}

// libzip refuses a whole archive in which a name with a control character is marked as UTF-8.
uint16_t name_flag(std::string_view name) {
  return std::ranges::any_of(name, [](unsigned char c) { return c < 0x20; }) ? 0 : kNameIsUtf8;
}

std::shared_ptr<z_stream> new_deflater() {
  constexpr int kWithoutZlibHeader = -MAX_WBITS;
  constexpr int kUsualMemory = 8;
  const std::shared_ptr<z_stream> stream(new z_stream{}, [](z_stream* ended) {
    deflateEnd(ended);
    delete ended;
  });
  if (deflateInit2(stream.get(), Z_DEFAULT_COMPRESSION, Z_DEFLATED, kWithoutZlibHeader, kUsualMemory,
                   Z_DEFAULT_STRATEGY) != Z_OK) {
    throw ProgramError("There is not enough memory to compress");
  }
  return stream;
}

}  // namespace

ZipWriter::ZipWriter(int descriptor) : descriptor_(descriptor), deflater_(new_deflater()) {}

void ZipWriter::begin(Entry entry) {
  entry_ = std::move(entry);
  entry_position_ = position();
  checksum_ = 0;
  // This also sets the totals to zero, which the header below prints together with checksum_. So
  // both are cleared before it.
  deflateReset(deflater_.get());
  append_header(pending_, false);
}

void ZipWriter::add(std::string_view piece) {
  // An empty view may hold a null pointer, for which crc32 returns its start value and so would
  // lose the checksum of the pieces before.
  if (piece.empty()) return;
  deflater_->next_in = reinterpret_cast<const Bytef*>(piece.data());
  deflater_->avail_in = static_cast<uInt>(piece.size());
  checksum_ = crc32(checksum_, deflater_->next_in, deflater_->avail_in);
  deflate_input(Z_NO_FLUSH);
}

void ZipWriter::end() {
  deflate_input(Z_FINISH);
  // total_out is final only after Z_FINISH, so the descriptor and the directory record are made
  // behind it. An entry that never gets here has bytes in the file but no record that points to
  // them.
  append(pending_, 4, {kDataDescriptor, checksum_, deflater_->total_out, deflater_->total_in});
  append_header(directory_, true);
  ++count_;
}

void ZipWriter::finish() {
  const uint64_t begin = position();
  pending_ += directory_;
  const uint64_t end = position();
  // Positions are written in 32 bits, and none is greater than `end`, so one check covers them.
  if (end > UINT32_MAX) throw Error(kArchiveTooLarge);
  if (count_ >= kMostPlainEntries) {
    // What follows this number in the record: 2 * 2 + 2 * 4 + 4 * 8 = 44 bytes.
    constexpr uint64_t kRestOfRecord = 44;
    append(pending_, 4, {kZip64End});
    append(pending_, 8, {kRestOfRecord});
    append(pending_, 2, {kMadeOnUnix | kZip64Version, kZip64Version});
    append(pending_, 4, {0, 0});  // Numbers of disks, as all zeros below.
    append(pending_, 8, {count_, count_, directory_.size(), begin});
    append(pending_, 4, {kZip64EndLocator, 0});
    append(pending_, 8, {end});
    append(pending_, 4, {1});
  }
  const uint64_t count = std::min(count_, kMostPlainEntries);
  append(pending_, 4, {kEnd});
  append(pending_, 2, {0, 0, count, count});
  append(pending_, 4, {directory_.size(), begin});
  append(pending_, 2, {0});  // No comment.
  write_pending(0);
}

void ZipWriter::deflate_input(int flush) {
  Bytef out[32 * 1024];
  // A full buffer may mean that more waits inside the deflater, so it goes on until a call leaves
  // room.
  do {
    deflater_->next_out = out;
    deflater_->avail_out = sizeof out;
    deflate(deflater_.get(), flush);
    pending_.append(reinterpret_cast<const char*>(out), sizeof out - deflater_->avail_out);
    write_pending(kPiece);
  } while (deflater_->avail_out == 0);
}

// In front of an entry, checksum and sizes are still zero; they follow its data.
void ZipWriter::append_header(std::string& out, bool is_in_directory) const {
  // Four reserved bytes, two numbers of two bytes, and three times of eight: 4 + 4 + 24 = 32. The
  // id and length of the field itself are the 4 that the header adds.
  constexpr uint16_t kTimeFieldBytes = 32;
  const int64_t seconds =
      std::chrono::floor<std::chrono::seconds>(entry_.modified).time_since_epoch().count();
  append(out, 4, {is_in_directory ? kDirectoryHeader : kLocalHeader});
  if (is_in_directory) append(out, 2, {kMadeOnUnix | kVersion});
  append(out, 2, {kVersion, static_cast<uint16_t>(kSizesFollow | name_flag(entry_.name)), Z_DEFLATED});
  append(out, 4, {dos_time(seconds), checksum_, deflater_->total_out, deflater_->total_in});
  append(out, 2, {entry_.name.size(), 4 + kTimeFieldBytes});
  if (is_in_directory) {
    append(out, 2, {0, 0, 0});  // Comment, disk, and whether it is a text.
    append(out, 4, {(kRegularFile | entry_.rights) << 16, entry_position_});
  }
  out += entry_.name;
  const uint64_t ticks =
      (std::chrono::floor<ZipTicks>(entry_.modified.time_since_epoch()) - kZipTicksEpoch).count();
  append(out, 2, {kZipExactTimesField, kTimeFieldBytes, 0, 0, 1, 3 * 8});  // Its one part has three times.
  append(out, 8, {ticks, ticks, ticks});
}

void ZipWriter::write_pending(size_t at_least) {
  if (pending_.size() < at_least) return;
  if (const std::error_code error = write_all(descriptor_, pending_)) throw Error(sentence_of(error));
  // Both change together, so position() gives the same before and after a write.
  written_ += pending_.size();
  pending_.clear();
}

}  // namespace quorva
