/*
 * Reads zip archives through libzip, opened by path or by descriptor. Entries are looked up by
 * index or by name, and an `Entry` then leads to its content by the index it carries. The forms of
 * `read` end in `read_while`, the one loop that fetches data. Copies of an archive share one
 * handle, which goes with the last of them.
 */
#include "files/read/zip_archive.h"

#include <endian.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <zip.h>

#include <algorithm>
#include <cstring>
namespace quorva {
namespace {

ZipError archive_error(zip_t* archive) {
  return ZipError(zip_strerror(archive));
}

ZipError opening_error(int code) {
  zip_error_t reason;
  zip_error_init_with_code(&reason, code);
  // Copies the text before `zip_error_fini` frees what `reason` holds.
  const ZipError error(zip_error_strerror(&reason));
  zip_error_fini(&reason);
  return error;
}

std::optional<WallTime> exact_time(zip_t* archive, uint64_t index) {
  constexpr size_t kFirstTime = 8;
  constexpr ZipTicks kFarthest = std::chrono::years(290);  // From 1970, as far as a WallTime reaches.
  zip_uint16_t size = 0;
  const zip_uint8_t* field =
      zip_file_extra_field_get_by_id(archive, index, kZipExactTimesField, 0, &size, ZIP_FL_CENTRAL);
  int64_t ticks = 0;
  if (!field || size < kFirstTime + sizeof ticks) return std::nullopt;
  std::memcpy(&ticks, field + kFirstTime, sizeof ticks);
  // Negative ticks become 0, so adding the negative epoch can't overflow. A 0 stands for 1601,
  // which is 369 years before 1970 and beyond `kFarthest`, so it gives no time. The range is
  // checked before the conversion to `WallTime`, where a farther time could overflow.
  const ZipTicks time = ZipTicks(std::max<int64_t>(le64toh(ticks), 0)) + kZipTicksEpoch;
  return std::chrono::abs(time) < kFarthest ? std::optional(WallTime(time)) : std::nullopt;
}

}  // namespace

ZipArchive::ZipArchive(const std::filesystem::path& file) {
  int code = 0;
  zip_t* const archive = zip_open(file.c_str(), ZIP_RDONLY, &code);
  if (!archive) throw opening_error(code);
  // `zip_discard` closes the archive without writing anything back.
  archive_ = std::shared_ptr<zip>(archive, zip_discard);
}

ZipArchive::ZipArchive(FileDescriptor file) {
  const int handed_over = fcntl(file.get(), F_DUPFD_CLOEXEC, 0);  // libzip closes it, but only on success.
  int code = 0;
  zip_t* const archive = zip_fdopen(handed_over, 0, &code);
  if (!archive) {
    ::close(handed_over);
    throw opening_error(code);
  }
  archive_ = std::shared_ptr<zip>(archive, zip_discard);
}

uint64_t ZipArchive::count() const {
  return static_cast<uint64_t>(zip_get_num_entries(archive_.get(), 0));
}

ZipArchive::Entry ZipArchive::entry(uint64_t index) const {
  zip_stat_t facts;
  if (zip_stat_index(archive_.get(), index, 0, &facts) != 0) throw archive_error(archive_.get());
  Entry entry{index, facts.name, facts.size, std::nullopt, std::nullopt};
  if (facts.valid & ZIP_STAT_MTIME) entry.modified = WallTime(std::chrono::seconds(facts.mtime));
  // Replaces the coarse time set above; where there is no exact one, the coarse time stays.
  if (const auto time = exact_time(archive_.get(), index)) entry.modified = time;
  zip_uint8_t system = 0;
  zip_uint32_t attributes = 0;
  if (zip_file_get_external_attributes(archive_.get(), index, 0, &system, &attributes) == 0 &&
      system == ZIP_OPSYS_UNIX && attributes >> 16 != 0) {
    // The upper 16 bits are the Unix mode: 0100644 gives the rights 0644, and 0120777 gives 0777
    // and a symlink. A mode of 0 counts as not recorded and leaves `rights` empty.
    entry.rights = (attributes >> 16) & 0777;
    entry.is_symlink = S_ISLNK(attributes >> 16);
    // Names are bytes there; the library would take one with a control character for an old code page.
    if (const char* name = zip_get_name(archive_.get(), index, ZIP_FL_ENC_RAW)) entry.name = name;
  }
  return entry;
}

std::optional<ZipArchive::Entry> ZipArchive::find(const std::string& name) const {
  const zip_int64_t index = zip_name_locate(archive_.get(), name.c_str(), 0);
  return index < 0 ? std::nullopt : std::optional(entry(static_cast<uint64_t>(index)));
}

void ZipArchive::read(const Entry& entry, const std::function<void(std::string_view)>& take) const {
  read_while(entry, [&](std::string_view piece) {
    take(piece);
    return true;
  });
}

void ZipArchive::read_while(const Entry& entry, const std::function<bool(std::string_view)>& take) const {
  // Closes the entry on every way out, also when `take` throws.
  const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> file(
      zip_fopen_index(archive_.get(), entry.index, 0), zip_fclose);
  if (!file) throw archive_error(archive_.get());
  constexpr size_t kPieceBytes = 256 * 1024;
  // Reused for each piece, so a view handed to `take` holds only during that call. The bytes start
  // unset, since `zip_fread` fills them before they are read.
  const auto bytes = std::make_unique_for_overwrite<char[]>(kPieceBytes);
  for (;;) {
    const zip_int64_t got = zip_fread(file.get(), bytes.get(), kPieceBytes);
    // Must come before the cast below, which would turn a negative result into a huge length.
    if (got < 0) throw ZipError(zip_file_strerror(file.get()));
    if (got == 0 || !take({bytes.get(), static_cast<size_t>(got)})) return;
  }
}

std::string ZipArchive::read(const Entry& entry) const {
  std::string content;
  read(entry, [&](std::string_view piece) { content += piece; });
  return content;
}

}  // namespace quorva
