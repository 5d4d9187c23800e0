#include "os/file_facts.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "os/file_descriptor.h"

namespace quorva {
namespace {

FileKind kind_of(mode_t mode) {
  if (S_ISREG(mode)) return FileKind::kFile;
  if (S_ISDIR(mode)) return FileKind::kFolder;
  return S_ISLNK(mode) ? FileKind::kLink : FileKind::kOther;
}

WallTime time_of(const timespec& time) {
  return WallTime(std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec));
}

std::optional<FileFacts> facts_from(int result, const struct stat& facts) {
  if (result != 0) return std::nullopt;
  return FileFacts{kind_of(facts.st_mode), static_cast<uint64_t>(facts.st_size),
                   time_of(facts.st_mtim), time_of(facts.st_ctim),
                   facts.st_dev,           facts.st_ino,
                   facts.st_nlink};
}

// Most files take as much room as they are long, and need no closer look.
bool may_be_placeholder(const struct stat& facts) {
  return S_ISREG(facts.st_mode) && facts.st_blocks * 512 < facts.st_size;
}

}  // namespace

std::optional<FileFacts> file_facts(const std::filesystem::path& file) {
  struct stat facts {};
  const int result = lstat(file.c_str(), &facts);
  return facts_from(result, facts);
}

std::optional<FileFacts> file_facts_behind_links(const std::filesystem::path& file) {
  struct stat facts {};
  const int result = stat(file.c_str(), &facts);
  return facts_from(result, facts);
}

std::optional<FileFacts> file_facts(int open_file) {
  struct stat facts {};
  const int result = fstat(open_file, &facts);
  return facts_from(result, facts);
}

bool is_cloud_placeholder(const std::filesystem::path& file) {
  struct stat facts {};
  if (stat(file.c_str(), &facts) != 0 || !may_be_placeholder(facts)) return false;
  const FileDescriptor open_file(::open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  return open_file && is_cloud_placeholder(open_file.get());
}

bool is_cloud_placeholder(int open_file) {
  struct stat facts {};
  if (fstat(open_file, &facts) != 0 || !may_be_placeholder(facts)) return false;
  const off_t place = lseek(open_file, 0, SEEK_CUR);
  const bool has_no_data = lseek(open_file, 0, SEEK_DATA) < 0 && errno == ENXIO;
  lseek(open_file, place, SEEK_SET);
  return has_no_data;
}

std::optional<WallTime> birth_time(const std::filesystem::path& file) {
  struct statx facts {};
  const bool is_known =
      statx(AT_FDCWD, file.c_str(), 0, STATX_BTIME, &facts) == 0 && (facts.stx_mask & STATX_BTIME);
  if (!is_known) return std::nullopt;
  return time_of({facts.stx_btime.tv_sec, facts.stx_btime.tv_nsec});
}

std::optional<int64_t> birth_epoch(const std::filesystem::path& file) {
  const auto time = birth_time(file);
  if (!time || time->time_since_epoch().count() < 0) return std::nullopt;
  return std::chrono::floor<std::chrono::seconds>(*time).time_since_epoch().count();
}

}  // namespace quorva
