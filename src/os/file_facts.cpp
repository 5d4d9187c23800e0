#include "os/file_facts.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "os/file_descriptor.h"

namespace quorva {
namespace {

FileKind kind_of(mode_t mode) {
  if (S_ISREG(mode)) return FileKind::kFile;
  if (S_ISDIR(mode)) return FileKind::kFolder;
  return S_ISLNK(mode) ? FileKind::kLink : FileKind::kOther;
}

WallTime time_of(int64_t seconds, int64_t nanoseconds) {
  return WallTime(std::chrono::seconds(seconds) + std::chrono::nanoseconds(nanoseconds));
}
WallTime time_of(const timespec& time) {
  return time_of(time.tv_sec, time.tv_nsec);
}
WallTime time_of(const statx_timestamp& time) {
  return time_of(time.tv_sec, time.tv_nsec);
}

std::optional<FileFacts> facts_from(int result, const struct stat& facts) {
  if (result != 0) return std::nullopt;
  return FileFacts{kind_of(facts.st_mode), static_cast<uint64_t>(facts.st_size),
                   time_of(facts.st_mtim), time_of(facts.st_ctim),
                   facts.st_dev,           facts.st_ino,
                   facts.st_nlink};
}

// Most files take as much room as they are long, and need no closer look.
bool may_be_placeholder(mode_t mode, uint64_t blocks, uint64_t size) {
  return S_ISREG(mode) && blocks * 512 < size;
}
bool may_be_placeholder(const struct stat& facts) {
  return may_be_placeholder(facts.st_mode, facts.st_blocks, facts.st_size);
}

// By the kind of its volume.
bool lies_on_one_of(const std::filesystem::path& file, std::initializer_list<uint32_t> kinds) {
  struct statfs volume {};
  return statfs(file.c_str(), &volume) == 0 &&
         std::ranges::count(kinds, static_cast<uint32_t>(volume.f_type)) > 0;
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

bool keeps_file_numbers(const std::filesystem::path& file) {
  return !lies_on_one_of(file, {MSDOS_SUPER_MAGIC, EXFAT_SUPER_MAGIC, FUSE_SUPER_MAGIC});
}

bool keeps_file_numbers(const std::filesystem::path& file, uint64_t volume) {
  constexpr std::chrono::seconds kUntilDriveIsAnother{1};
  struct Answer {
    uint64_t volume;
    SteadyTime time;
    bool keeps_them;
  };
  thread_local std::optional<Answer> last;
  const SteadyTime now = steady_now();
  if (!last || last->volume != volume || now - last->time > kUntilDriveIsAnother)
    last = {volume, now, keeps_file_numbers(file)};
  return last->keeps_them;
}

bool may_be_touched_since(const std::filesystem::path& file, WallTime time) {
  constexpr std::chrono::seconds kCoarseClock{1};
  const auto facts = file_facts(file);
  return facts && (facts->changed + kCoarseClock >= time || !keeps_file_numbers(file));
}

static std::optional<FileDetails> details_of(const std::filesystem::path& file, int flags) {
  struct statx facts {};
  if (statx(AT_FDCWD, file.c_str(), flags, STATX_BASIC_STATS | STATX_BTIME, &facts) != 0) return std::nullopt;
  FileDetails details{{.kind = kind_of(facts.stx_mode),
                       .size = facts.stx_size,
                       .modified = time_of(facts.stx_mtime),
                       .changed = time_of(facts.stx_ctime),
                       .volume = makedev(facts.stx_dev_major, facts.stx_dev_minor),
                       .number = facts.stx_ino,
                       .names = facts.stx_nlink},
                      std::nullopt,
                      time_of(facts.stx_atime)};
  if (facts.stx_mask & STATX_BTIME) details.created = time_of(facts.stx_btime);
  details.is_cloud_placeholder =
      may_be_placeholder(facts.stx_mode, facts.stx_blocks, facts.stx_size) && is_cloud_placeholder(file);
  return details;
}

std::optional<FileDetails> file_details(const std::filesystem::path& file) {
  return details_of(file, 0);
}

std::optional<FileDetails> own_file_details(const std::filesystem::path& file) {
  return details_of(file, AT_SYMLINK_NOFOLLOW);
}

bool lies_on_network(const std::filesystem::path& file) {
  return lies_on_one_of(
      file, {NFS_SUPER_MAGIC, SMB_SUPER_MAGIC, SMB2_SUPER_MAGIC, CIFS_SUPER_MAGIC, CEPH_SUPER_MAGIC,
             AFS_SUPER_MAGIC, AFS_FS_MAGIC, CODA_SUPER_MAGIC, V9FS_MAGIC, FUSE_SUPER_MAGIC});
}

bool tells_all_changes(const std::filesystem::path& file) {
  return lies_on_one_of(
      file, {EXT4_SUPER_MAGIC, BTRFS_SUPER_MAGIC, XFS_SUPER_MAGIC, F2FS_SUPER_MAGIC, TMPFS_MAGIC});
}

std::optional<int64_t> birth_epoch(const std::filesystem::path& file) {
  const auto details = file_details(file);
  if (!details || !details->created || details->created->time_since_epoch().count() < 0) return std::nullopt;
  return std::chrono::floor<std::chrono::seconds>(*details->created).time_since_epoch().count();
}

}  // namespace quorva
