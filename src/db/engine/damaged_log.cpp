#include "db/engine/damaged_log.h"

#include <endian.h>
#include <fcntl.h>

#include <array>
#include <bit>
#include <chrono>
#include <cstdint>
#include <cstring>
#include <ctime>
#include <fstream>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/log.h"
#include "db/engine/damage.h"
#include "db/engine/handle.h"
#include "os/file_descriptor.h"
#include "os/file_store.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr size_t kPageSize = 4096;
constexpr size_t kLogHead = 32;
constexpr size_t kFrameHead = 24;  // Page, size of the database after a transaction, salt, checksum.
constexpr size_t kIndexPart = 32'768;
constexpr int kMostDamaged = 16;  // More is no bad place on a disk, but another log, or one without its end.
constexpr off_t kLockOfUsers = 128;  // Whoever has the database open holds one on this byte of the index.
constexpr uint32_t kMagic = std::endian::native == std::endian::big ? 0x377F0683 : 0x377F0682;

using Sum = std::array<uint32_t, 2>;

// SQLite's checksum, which goes on from frame to frame.
Sum add_up(std::string_view bytes, Sum sum) {
  for (size_t place = 0; place < bytes.size(); place += sizeof sum) {
    Sum words;
    std::memcpy(words.data(), bytes.data() + place, sizeof words);
    sum[0] += words[0] + sum[1];
    sum[1] += words[1] + sum[0];
  }
  return sum;
}

uint32_t number_at(std::string_view bytes, size_t place) {
  uint32_t number = 0;
  std::memcpy(&number, bytes.data() + place, sizeof number);
  return be32toh(number);
}

Sum sum_at(std::string_view bytes, size_t place) {
  return {number_at(bytes, place), number_at(bytes, place + 4)};
}

void put(std::string& bytes, size_t place, std::initializer_list<uint32_t> numbers) {
  for (const uint32_t number : numbers) {
    const uint32_t turned = htobe32(number);
    std::memcpy(bytes.data() + place, &turned, sizeof turned);
    place += sizeof turned;
  }
}

// The "wal-index", in the byte order of this computer.
class LogIndex {
 public:
  explicit LogIndex(std::string bytes) : bytes_(std::move(bytes)) {}

  // Its head stands there twice, since a kill may come while it is written.
  bool is_whole() const {
    const std::string_view bytes = bytes_;
    return bytes.size() >= kIndexPart && bytes.substr(0, 48) == bytes.substr(48, 48) &&
           add_up(bytes.substr(0, 40), {}) == Sum{number(40), number(44)} &&
           place_of(frames()) + 4 <= bytes.size();
  }
  uint32_t frames() const { return number(16); }  // Those of finished transactions.
  uint32_t pages() const { return number(20); }   // The size of the database after them.
  std::string salt() const { return bytes_.substr(32, 8); }
  uint32_t copied_frames() const { return number(96); }  // They are in the database file, too.
  uint32_t page_of(uint32_t frame) const { return number(place_of(frame)); }

 private:
  // Half of each part are these numbers. In the first one, its head takes the place of 34.
  static size_t place_of(uint32_t frame) {
    const size_t place = size_t{frame} + 33;
    return place / 4096 * kIndexPart + place % 4096 * 4;
  }
  uint32_t number(size_t place) const {
    uint32_t number = 0;
    std::memcpy(&number, bytes_.data() + place, sizeof number);
    return number;
  }

  const std::string bytes_;
};

// A log, read from its first frame to its last.
class LogReader {
 public:
  LogReader(const fs::path& log, std::string salt) : in_(log, std::ios::binary), salt_(std::move(salt)) {
    std::string head(kLogHead, '\0');
    in_.read(head.data(), kLogHead);
    is_whole_ = in_ && add_up(std::string_view(head).substr(0, 24), {}) == sum_at(head, 24);
    sum_ = sum_at(head, 24);
    if (!salt_.empty()) return;
    salt_.resize(8);  // Damage to the head reaches into the first frame, too.
    in_.clear();
    in_.seekg(static_cast<std::streamoff>(is_whole_ ? 16 : kLogHead + frame_.size() + 8));
    in_.read(salt_.data(), 8);
    in_.clear();
    in_.seekg(kLogHead);
  }

  bool next() {
    in_.read(frame_.data(), static_cast<std::streamsize>(frame_.size()));
    if (in_.bad()) throw system_error(EIO);
    if (!in_) return false;
    const std::string_view frame = frame_;
    adds_up_ = add_up(frame.substr(kFrameHead), add_up(frame.substr(0, 8), sum_)) == sum_at(frame, 16);
    // Behind a damaged frame only the head tells: damage that goes on from there has hit it, too.
    is_whole_ = frame.substr(8, 8) == salt_ && (adds_up_ || !is_whole_);
    sum_ = sum_at(frame, 16);
    return true;
  }

  std::string& frame() { return frame_; }
  uint32_t page() const { return number_at(frame_, 0); }
  bool ends_transaction() const { return number_at(frame_, 4) > 0; }
  bool is_whole() const { return is_whole_; }
  bool adds_up() const { return is_whole_ && adds_up_; }

 private:
  std::ifstream in_;
  std::string salt_;
  std::string frame_ = std::string(kFrameHead + kPageSize, '\0');
  Sum sum_{};
  bool adds_up_ = false;
  bool is_whole_ = false;
};

bool is_in_use(const fs::path& index) {
  const FileDescriptor file(open(index.c_str(), O_RDONLY | O_CLOEXEC));
  struct flock lock {
    .l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = kLockOfUsers, .l_len = 1, .l_pid = 0
  };
  return file && fcntl(file.get(), F_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

// After a power cut the index may tell of frames that never reached the disk. Those are no damage: there the
// log ends, as SQLite has it.
bool is_of_this_boot(const fs::path& index) {
  timespec running{};
  clock_gettime(CLOCK_BOOTTIME, &running);
  std::error_code missing;
  const auto age = fs::file_time_type::clock::now() - fs::last_write_time(index, missing);
  return !missing && age.count() >= 0 && age < std::chrono::seconds(running.tv_sec);
}

// Whether any frame is damaged. Answers nothing when the index isn't of this log, as after a power cut.
std::optional<bool> is_damaged(const fs::path& log, const LogIndex& index) {
  if (!index.is_whole()) return std::nullopt;
  int damaged = 0;
  LogReader reader(log, index.salt());
  for (uint32_t frame = 1; frame <= index.frames() && reader.next(); ++frame) {
    const uint32_t page = index.page_of(frame);
    if (page == 0 || (reader.adds_up() && reader.page() != page)) return std::nullopt;
    damaged += !reader.is_whole();
  }
  if (damaged > kMostDamaged) return std::nullopt;
  return damaged > 0;
}

// A power cut may leave the last transaction in pieces, but no earlier one.
bool loses_transactions(const fs::path& log) {
  LogReader reader(log, "");
  int behind = 0;
  for (bool was_damaged = false; reader.next();) {
    was_damaged |= !reader.is_whole();
    if (was_damaged && reader.adds_up() && reader.ends_transaction()) ++behind;
  }
  return behind > 1;
}

// Answers whether a page is missing in it.
bool write_mended(const fs::path& database, const fs::path& log, const LogIndex& index, const fs::path& to) {
  std::ofstream out(to, std::ios::binary);
  std::string head(kLogHead, '\0');
  put(head, 0, {kMagic, 3'007'000, kPageSize, 0});
  head.replace(16, 8, index.salt());
  Sum sum = add_up(std::string_view(head).substr(0, 24), {});
  put(head, 24, {sum[0], sum[1]});
  out << head;

  bool lacks_page = false;
  std::string first_page(kPageSize, '\0');
  std::ifstream(database, std::ios::binary).read(first_page.data(), kPageSize);
  if (first_page.starts_with("SQLite format 3")) put(first_page, 28, {index.pages()});
  LogReader reader(log, index.salt());
  for (uint32_t number = 1; reader.next(); ++number) {
    if (number > index.frames() && !reader.adds_up()) break;
    std::string& frame = reader.frame();
    if (!reader.is_whole()) frame.assign(frame.size(), '\0');
    // All these transactions are finished, so they may count as one.
    if (number <= index.frames())
      put(frame, 0, {index.page_of(number), number == index.frames() ? index.pages() : 0});
    if (!reader.is_whole()) lacks_page |= number > index.copied_frames();
    // Without its first page no database opens, so an older copy stands in. What that says of free pages may
    // be wrong, which the look through the file finds.
    if (number_at(frame, 0) == 1) {
      if (!reader.is_whole()) frame.replace(kFrameHead, kPageSize, first_page);
      first_page = frame.substr(kFrameHead);
    }
    if (number <= index.copied_frames()) continue;
    frame.replace(8, 8, index.salt());
    sum =
        add_up(std::string_view(frame).substr(kFrameHead), add_up(std::string_view(frame).substr(0, 8), sum));
    put(frame, 16, {sum[0], sum[1]});
    out << frame;
  }
  out.close();
  if (!out) throw system_error();
  return lacks_page;
}

bool mend(const fs::path& database) {
  const fs::path log = database.string() + "-wal";
  const fs::path index_file = database.string() + "-shm";
  if (!fs::exists(log) || is_in_use(index_file)) return true;
  const LogIndex index(is_of_this_boot(index_file) ? read_file(index_file).value_or("") : "");
  const std::optional<bool> damaged = is_damaged(log, index);
  if (!damaged) {
    if (!loses_transactions(log)) return true;
    log_error("The log of {} is damaged, and what follows is lost", database.string());
    note_damage(database.c_str());
    return false;
  }
  if (!*damaged) return true;
  log_warn("The log of {} is damaged", database.string());
  const fs::path mended = log.string() + ".mended";
  create_private_file(mended);
  try {
    if (write_mended(database, log, index, mended)) note_damage(database.c_str());
    if (const auto error = flush_to_disk(mended)) throw system_error(error.value());
  } catch (...) {
    remove_file(mended);
    throw;
  }
  fs::rename(mended, log);
  if (const auto error = flush_folder(folder_of(log))) throw system_error(error.value());
  return true;
}

}  // namespace

bool mend_log(const fs::path& database) {
  bool has_all = true;
  replace_database_file(database, [&](const fs::path& file, const DatabaseKey& key) {
    has_all = mend(file);
    return key;
  });
  return has_all;
}

}  // namespace quorva
