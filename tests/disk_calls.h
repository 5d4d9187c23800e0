// The calls by which a program changes the disk. Each comes by here and asks first whether it may: whoever
// includes this answers with `disk_kind`, `may_bring_trouble` and `trouble_at`.
//
// Of a database only the write that completes a transaction asks. Until then the transaction never was,
// whatever happens.
#pragma once

#include <dlfcn.h>
#include <fcntl.h>
#include <signal.h>
#include <stdio.h>
#include <strings.h>
#include <sys/stat.h>
#include <sys/types.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdarg>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>

namespace quorva {

struct DiskKind {
  bool has_two_volumes = false;        // Each folder is one of its own.
  bool lacks_careful_renames = false;  // None that never replace.
  bool lacks_unnamed_files = false;
  bool ignores_letter_case = false;
  bool fails_late = false;       // What fails has happened all the same, as on some servers.
  std::string_view locked = {};  // The name of a file that nobody may read.
};
DiskKind disk_kind();

bool may_bring_trouble();        // Else nobody needs to know the paths.
constexpr int kProgramDies = 0;  // In place of an error.
// What happens at this step, a call that changes the file of that path. Mostly nothing.
std::optional<int> trouble_at(const char* call, const std::filesystem::path& path);

// --- Inside the calls ---

inline int fail(int error) {
  if (error == kProgramDies) {
    kill(getpid(), SIGKILL);
    pause();
  }
  errno = error;
  return -1;
}

inline std::filesystem::path path_of(int file) {
  if (!may_bring_trouble()) return {};
  std::error_code unknown;
  return std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file), unknown);
}
inline std::filesystem::path path_from(int folder, const char* path) {
  return folder == AT_FDCWD || *path == '/' ? path : path_of(folder) / path;
}

inline bool is_of_database(const std::filesystem::path& path) {
  return path.extension().native().starts_with(".db");
}
// The header of a page in the write-ahead log. It tells the size of the database, or 0 when more pages
// follow.
inline bool completes_transaction(std::string_view bytes, const std::filesystem::path& path) {
  return bytes.size() == 24 && bytes.substr(4, 4) != std::string_view("\0\0\0", 4) &&
         path.extension() == ".db-wal";
}

inline std::optional<int> trouble_with(const char* call, const std::filesystem::path& path) {
  return is_of_database(path) ? std::nullopt : trouble_at(call, path);
}

inline std::optional<int> trouble_opening(const char* call, const std::filesystem::path& path, int flags) {
  // Not asked of other calls, because one of them opens the file from which `disk_kind` may be told.
  const bool only_reads = (flags & (O_ACCMODE | O_CREAT)) == O_RDONLY;
  if (only_reads && !disk_kind().locked.empty() && path.filename() == disk_kind().locked) return EACCES;
  const bool is_unnamed = (flags & O_TMPFILE) == O_TMPFILE;
  if (is_unnamed && disk_kind().lacks_unnamed_files) return EOPNOTSUPP;
  const bool changes = is_unnamed || flags & (O_CREAT | O_TRUNC);
  return changes ? trouble_with(call, path) : std::nullopt;
}

inline std::optional<int> trouble_writing(const char* call, int file, const void* bytes, size_t count) {
  const std::filesystem::path path = path_of(file);
  const bool completes = completes_transaction({static_cast<const char*>(bytes), count}, path);
  return completes ? trouble_at(call, path) : trouble_with(call, path);
}
template <class Call>
int unless(std::optional<int> trouble, Call call) {
  if (!trouble) return call();
  if (disk_kind().fails_late && trouble != kProgramDies) call();
  return fail(*trouble);
}
// A program that dies meanwhile has written half.
template <class Write>
ssize_t write_unless(std::optional<int> trouble, size_t count, Write write) {
  if (!trouble) return write(count);
  if (trouble == kProgramDies) write(count / 2);
  return fail(*trouble);
}

inline bool lie_apart(const char* from, const char* to) {
  return disk_kind().has_two_volumes &&
         std::filesystem::path(from).parent_path() != std::filesystem::path(to).parent_path();
}

// What the name leads to on such a disk: the path itself, or the file that has it in another letter case.
inline std::filesystem::path as_listed(const std::filesystem::path& path) {
  if (!disk_kind().ignores_letter_case) return path;
  std::error_code missing;
  for (const auto& entry : std::filesystem::directory_iterator(path.parent_path(), missing)) {
    if (strcasecmp(entry.path().filename().c_str(), path.filename().c_str()) == 0) return entry.path();
  }
  return path;
}

}  // namespace quorva

// The system's own call.
#define REAL(name)                                                                       \
  [] {                                                                                   \
    static const auto real = reinterpret_cast<decltype(&name)>(dlsym(RTLD_NEXT, #name)); \
    return real;                                                                         \
  }()

// The rights of a new file are the last argument, if there is one.
#define OPEN(call, path, flags, ...)                                            \
  va_list more;                                                                 \
  va_start(more, flags);                                                        \
  const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(more, mode_t) : 0; \
  va_end(more);                                                                 \
  return quorva::unless(quorva::trouble_opening(#call, path, flags),            \
                        [&] { return REAL(call)(__VA_ARGS__, flags, mode); })

// Weak, because several files of one program may include this.
extern "C" {
[[gnu::weak]] int open(const char* path, int flags, ...) {
  OPEN(open, path, flags, path);
}
[[gnu::weak]] int open64(const char* path, int flags, ...) {
  OPEN(open64, path, flags, path);
}
[[gnu::weak]] int openat(int folder, const char* path, int flags, ...) {
  OPEN(openat, quorva::path_from(folder, path), flags, folder, path);
}
[[gnu::weak]] int openat64(int folder, const char* path, int flags, ...) {
  OPEN(openat64, quorva::path_from(folder, path), flags, folder, path);
}

// With _FORTIFY_SOURCE, these stand for calls whose flags the compiler doesn't know.
[[gnu::weak]] int __open_2(const char* path, int flags) {
  return open(path, flags, 0);
}
[[gnu::weak]] int __openat_2(int folder, const char* path, int flags) {
  return openat(folder, path, flags, 0);
}

[[gnu::weak]] ssize_t write(int file, const void* bytes, size_t count) {
  return quorva::write_unless(quorva::trouble_writing(__func__, file, bytes, count), count,
                              [&](size_t part) { return REAL(write)(file, bytes, part); });
}
[[gnu::weak]] ssize_t pwrite(int file, const void* bytes, size_t count, off_t place) {
  return quorva::write_unless(quorva::trouble_writing(__func__, file, bytes, count), count,
                              [&](size_t part) { return REAL(pwrite)(file, bytes, part, place); });
}
[[gnu::weak]] ssize_t pwrite64(int file, const void* bytes, size_t count, off64_t place) {
  return quorva::write_unless(quorva::trouble_writing(__func__, file, bytes, count), count,
                              [&](size_t part) { return REAL(pwrite64)(file, bytes, part, place); });
}
[[gnu::weak]] ssize_t copy_file_range(int from, off64_t* from_place, int to, off64_t* to_place, size_t count,
                                      unsigned flags) {
  struct stat facts {};
  fstat(from, &facts);
  return quorva::write_unless(
      quorva::trouble_with(__func__, quorva::path_of(to)), std::min<size_t>(count, facts.st_size),
      [&](size_t part) { return REAL(copy_file_range)(from, from_place, to, to_place, part, flags); });
}

[[gnu::weak]] int renameat2(int from_folder, const char* from, int to_folder, const char* to,
                            unsigned flags) noexcept {
  if (flags != 0 && quorva::disk_kind().lacks_careful_renames) return quorva::fail(EINVAL);
  if (quorva::lie_apart(from, to)) return quorva::fail(EXDEV);
  if (flags & RENAME_NOREPLACE && quorva::as_listed(to) != to) return quorva::fail(EEXIST);
  return quorva::unless(quorva::trouble_with(__func__, quorva::path_from(to_folder, to)),
                        [&] { return REAL(renameat2)(from_folder, from, to_folder, to, flags); });
}
[[gnu::weak]] int rename(const char* from, const char* to) noexcept {
  if (quorva::lie_apart(from, to)) return quorva::fail(EXDEV);
  return quorva::unless(quorva::trouble_with(__func__, to), [&] { return REAL(rename)(from, to); });
}
[[gnu::weak]] int linkat(int from_folder, const char* from, int to_folder, const char* to,
                         int flags) noexcept {
  return quorva::unless(quorva::trouble_with(__func__, quorva::path_from(to_folder, to)),
                        [&] { return REAL(linkat)(from_folder, from, to_folder, to, flags); });
}
[[gnu::weak]] int unlink(const char* path) noexcept {
  return quorva::unless(quorva::trouble_with(__func__, path), [&] { return REAL(unlink)(path); });
}
[[gnu::weak]] int unlinkat(int folder, const char* path, int flags) noexcept {
  return quorva::unless(quorva::trouble_with(__func__, quorva::path_from(folder, path)),
                        [&] { return REAL(unlinkat)(folder, path, flags); });
}
[[gnu::weak]] int remove(const char* path) noexcept {
  return quorva::unless(quorva::trouble_with(__func__, path), [&] { return REAL(remove)(path); });
}
[[gnu::weak]] int rmdir(const char* path) noexcept {
  return quorva::unless(quorva::trouble_with(__func__, path), [&] { return REAL(rmdir)(path); });
}
[[gnu::weak]] int mkdir(const char* path, mode_t mode) noexcept {
  return quorva::unless(quorva::trouble_with(__func__, path), [&] { return REAL(mkdir)(path, mode); });
}

[[gnu::weak]] int ftruncate(int file, off_t size) noexcept {
  return quorva::unless(quorva::trouble_with(__func__, quorva::path_of(file)),
                        [&] { return REAL(ftruncate)(file, size); });
}
[[gnu::weak]] int fchmod(int file, mode_t mode) noexcept {
  return quorva::unless(quorva::trouble_with(__func__, quorva::path_of(file)),
                        [&] { return REAL(fchmod)(file, mode); });
}
[[gnu::weak]] int futimens(int file, const timespec* times) noexcept {
  return quorva::unless(quorva::trouble_with(__func__, quorva::path_of(file)),
                        [&] { return REAL(futimens)(file, times); });
}
[[gnu::weak]] int fsync(int file) {
  return quorva::unless(quorva::trouble_with(__func__, quorva::path_of(file)),
                        [&] { return REAL(fsync)(file); });
}

[[gnu::weak]] int stat(const char* path, struct stat* facts) noexcept {
  return fstatat(AT_FDCWD, quorva::as_listed(path).c_str(), facts, 0);
}
[[gnu::weak]] int lstat(const char* path, struct stat* facts) noexcept {
  return fstatat(AT_FDCWD, quorva::as_listed(path).c_str(), facts, AT_SYMLINK_NOFOLLOW);
}
}

#undef REAL
#undef OPEN
