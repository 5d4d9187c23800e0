#include "files/move/new_file.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <mutex>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "base/bytes.h"
#include "base/log.h"
#include "base/text.h"
#include "files/read/walk.h"
#include "os/file_facts.h"
#include "os/file_store.h"
#include "os/folders.h"
#include "os/remove.h"
#include "os/rename.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr std::string_view kPartialPrefix = ".quorva-partial-";
constexpr std::chrono::seconds kStaleAfter{60};
constexpr size_t kPiece = 8 * 1024 * 1024;

fs::path new_partial_name(const fs::path& folder) {
  return folder / (std::string(kPartialPrefix) + random_uuid());
}

void remove_partial_files(const fs::path& folder, std::chrono::seconds untouched_for) {
  walk(folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
    if (entry.kind != FileKind::kFile || !entry.name().starts_with(kPartialPrefix)) return WalkStep::kOn;
    // Not the time of modification: a copy has that of its source.
    const auto facts = file_facts(entry.path);
    if (facts && wall_now() - facts->changed >= untouched_for) {
      std::ignore = remove_name(entry.path);  // What stays is found again at the next look.
    }
    return WalkStep::kOn;
  });
}

// For the next start: the folders in which there may be partial files, each ended by a zero byte.
fs::path list_of_partial_files() {
  return private_folder() / "partial-files";
}

// Once for each folder while the program runs.
void prepare_for_partial_files(const fs::path& folder) {
  static std::mutex mutex;
  static std::set<fs::path> prepared;
  const std::lock_guard lock(mutex);
  if (!prepared.insert(folder).second) return;
  remove_partial_files(folder, kStaleAfter);
  try {
    const std::string known = read_file(list_of_partial_files()).value_or("");
    write_file(list_of_partial_files(), known + folder.native() + '\0');
  } catch (const Error& error) {
    log_warn("Should the program die now, a part of a file stays: {}", error.what());
  }
}

// Leaves holes where the source has nothing but zeros. It reads all of it: what looks like a hole can be
// content that a cloud service brings when it is read.
std::error_code copy_with_holes(int source, int copy, const GoOn& go_on) {
  constexpr size_t kBlock = 64 * 1024;
  std::vector<char> bytes(kBlock);
  off_t size = 0;
  for (size_t since_asked = 0;; since_asked += kBlock) {
    if (since_asked % kPiece == 0) {
      if (const auto stop = go_on()) return stop;
    }
    const ssize_t got = ::read(source, bytes.data(), bytes.size());
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) return last_error();
    if (got == 0) return ftruncate(copy, size) == 0 ? std::error_code() : last_error();
    size += got;
    // The first piece is written in any case: a file without data would count as one in a cloud.
    if (size > got && std::all_of(bytes.begin(), bytes.begin() + got, [](char c) { return c == 0; })) {
      if (lseek(copy, got, SEEK_CUR) < 0) return last_error();
    } else if (const auto error = write_all(copy, {bytes.data(), static_cast<size_t>(got)})) {
      return error;
    }
  }
}

// The system copies by itself, where it can without reading at all.
std::error_code copy_content(int source, int copy, const GoOn& go_on) {
  for (bool is_first = true;; is_first = false) {
    if (const auto stop = go_on()) return stop;
    const ssize_t copied = copy_file_range(source, nullptr, copy, nullptr, kPiece, 0);
    if (copied < 0 && errno == EINTR) continue;
    // Also nothing at all: some file systems say so though there is something to read.
    if (copied <= 0 && is_first) return copy_with_holes(source, copy, go_on);
    if (copied < 0) return last_error();
    if (copied == 0) return {};
  }
}

// Not every file system keeps all of these, and a new owner takes an administrator.
bool is_unknown_there(int error) {
  return error == ENOTSUP || error == EPERM || error == EINVAL;
}

std::error_code copy_attributes(int source, int copy) {
  if (flistxattr(source, nullptr, 0) <= 0) return {};  // As most files.
  constexpr size_t kMost = 64 * 1024;  // The system's own limit, for the names as for each value.
  std::vector<char> names(kMost);
  std::vector<char> value(kMost);
  const ssize_t length = flistxattr(source, names.data(), names.size());
  for (const char* name = names.data(); name < names.data() + length; name += strlen(name) + 1) {
    // The others are the system's own. It gives them to the copy by itself.
    if (!std::string_view(name).starts_with("user.") && !std::string_view(name).starts_with("system."))
      continue;
    const ssize_t size = fgetxattr(source, name, value.data(), value.size());
    const bool is_copied =
        size >= 0 && fsetxattr(copy, name, value.data(), static_cast<size_t>(size), 0) == 0;
    if (!is_copied && !is_unknown_there(errno)) return last_error();
  }
  return {};
}

std::error_code copy_rights_and_times(int source, int copy) {
  struct stat facts {};
  struct stat made {};
  if (fstat(source, &facts) != 0 || fstat(copy, &made) != 0) return last_error();
  mode_t rights = facts.st_mode & 07777;
  const bool has_owner = made.st_uid == facts.st_uid && made.st_gid == facts.st_gid;
  if (!has_owner && fchown(copy, facts.st_uid, facts.st_gid) != 0) {
    if (!is_unknown_there(errno)) return last_error();
    rights &= ~(S_ISUID | S_ISGID);  // They would lend the rights of somebody else.
  }
  if (fchmod(copy, rights) != 0 && !is_unknown_there(errno)) return last_error();
  const timespec times[] = {facts.st_atim, facts.st_mtim};
  if (futimens(copy, times) != 0 && !is_unknown_there(errno)) return last_error();
  return {};
}

}  // namespace

NewFile::~NewFile() {
  if (!partial_.empty()) std::ignore = remove_name(partial_);  // Else the next start removes it.
}

std::error_code NewFile::create_for(const fs::path& destination) {
  const fs::path folder = folder_of(destination);
  file_ = FileDescriptor(::open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, S_IRUSR | S_IWUSR));
  if (file_) return {};
  prepare_for_partial_files(folder);
  partial_ = new_partial_name(folder);
  file_ = FileDescriptor(::open(partial_.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR));
  return file_ ? std::error_code() : last_error();
}

std::error_code NewFile::flush() {
  return fsync(file_.get()) == 0 ? std::error_code() : last_error();
}

std::error_code NewFile::give_name(const fs::path& destination) {
  const fs::path name = partial_.empty() ? fs::path(fmt::format("/proc/self/fd/{}", file_.get())) : partial_;
  // A second name takes no empty file to keep the place, as some renames do.
  if (linkat(AT_FDCWD, name.c_str(), AT_FDCWD, destination.c_str(), AT_SYMLINK_FOLLOW) == 0) return {};
  std::error_code error = last_error();
  const auto named = file_facts(destination);
  const auto facts = file_facts(file_.get());
  if (named && facts && named->is_same_file(*facts)) return {};  // A server failed to say so.
  if (partial_.empty() || error == std::errc::file_exists) return error;
  error = rename_to_free_name(partial_, destination);
  if (!error) partial_.clear();
  return error;
}

std::error_code NewFile::replace(const fs::path& destination) {
  if (partial_.empty()) {
    const fs::path partial = new_partial_name(folder_of(destination));
    if (const auto error = give_name(partial)) return error;
    partial_ = partial;
  }
  const std::error_code error = rename_over(partial_, destination);
  if (!error) partial_.clear();
  return error;
}

std::error_code copy_file_into(int copy, int source, const GoOn& go_on) {
  struct stat facts {};
  if (fstat(source, &facts) != 0) return last_error();
  const bool has_holes = facts.st_blocks * 512 < facts.st_size;
  std::error_code error =
      has_holes ? copy_with_holes(source, copy, go_on) : copy_content(source, copy, go_on);
  if (!error) error = copy_attributes(source, copy);
  if (!error) error = copy_rights_and_times(source, copy);
  return error;
}

bool needs_placeholders(const fs::path& folder) {
  prepare_for_partial_files(folder);
  return needs_placeholders(new_partial_name(folder), new_partial_name(folder));
}

void remove_left_partial_files() {
  std::string missing;  // Their drives may come back.
  const std::string folders = read_file(list_of_partial_files()).value_or("");
  for (const std::string_view folder : split(folders, '\0')) {
    if (folder.empty()) continue;
    remove_partial_files(folder, std::chrono::seconds{0});
    if (!file_facts_behind_links(folder)) missing += std::string(folder) + '\0';
  }
  missing.empty() ? remove_file(list_of_partial_files()) : write_file(list_of_partial_files(), missing);
}

}  // namespace quorva
