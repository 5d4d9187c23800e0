// A disk that fails, or a program that dies, at each single step: the calls of this test program that change
// the disk come by here first.
//
//   at_every_step([&](int step) {
//     DiskTrouble trouble{.fails_at = step, .error = ENOSPC};
//     ...
//     return trouble.came();
//   });
#pragma once

#include <dlfcn.h>
#include <fcntl.h>
#include <stdio.h>
#include <strings.h>
#include <sys/stat.h>
#include <sys/types.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdarg>
#include <filesystem>
#include <functional>
#include <string_view>
#include <utility>

namespace quorva {

struct DiskKind {
  bool has_two_volumes = false;        // Each folder is one of its own.
  bool lacks_careful_renames = false;  // None that never replace.
  bool lacks_unnamed_files = false;
  bool ignores_letter_case = false;
};

class DiskTrouble {
 public:
  explicit DiskTrouble(DiskKind kind, int fails_at = 0, int error = 0)
      : kind_(kind), fails_at_(fails_at), error_(error) {
    now = this;
  }
  // Nothing fails, but something else happens just then: a person stops the run, or moves a file by hand.
  DiskTrouble(int step, std::function<void()> happens) : DiskTrouble({}, step) {
    happens_ = std::move(happens);
  }
  DiskTrouble(const DiskTrouble&) = delete;
  ~DiskTrouble() { now = nullptr; }

  bool came() const { return steps_ >= fails_at_; }

  // Each call that changes the disk asks this; an error is what it fails with.
  static int next() {
    if (!now || ++now->steps_ != now->fails_at_) return 0;
    if (now->happens_) {
      now->happens_();
      return 0;
    }
    if (now->error_ == 0) _exit(kDied);
    return now->error_;
  }
  static DiskKind kind() { return now ? now->kind_ : DiskKind(); }

  static constexpr int kDied = 99;

 private:
  static inline DiskTrouble* now = nullptr;
  const DiskKind kind_;
  const int fails_at_;
  const int error_;
  std::function<void()> happens_;
  int steps_ = 0;
};

// Runs it in a process of its own that dies at this step. False when it ended before.
inline bool dies_at(int step, DiskKind kind, const std::function<void()>& what) {
  const pid_t child = fork();
  if (child == 0) {
    DiskTrouble trouble(kind, step);
    what();
    _exit(0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  return WIFEXITED(status) && WEXITSTATUS(status) == DiskTrouble::kDied;
}

}  // namespace quorva

// The real one, unless there is trouble.
#define PASS_ON(name, ...)                                                               \
  do {                                                                                   \
    if (const int error = quorva::DiskTrouble::next()) return errno = error, -1;         \
    static const auto real = reinterpret_cast<decltype(&name)>(dlsym(RTLD_NEXT, #name)); \
    return real(__VA_ARGS__);                                                            \
  } while (false)

// Weak, because several files of one program may include this.
extern "C" {
[[gnu::weak]] int open(const char* path, int flags, ...) {
  va_list more;
  va_start(more, flags);
  const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(more, mode_t) : 0;
  va_end(more);
  const bool is_unnamed = (flags & O_TMPFILE) == O_TMPFILE;
  if (is_unnamed && quorva::DiskTrouble::kind().lacks_unnamed_files) return errno = EOPNOTSUPP, -1;
  static const auto real = reinterpret_cast<decltype(&open)>(dlsym(RTLD_NEXT, "open"));
  if (!is_unnamed && !(flags & O_CREAT)) return real(path, flags);
  PASS_ON(open, path, flags, mode);
}

static bool lie_apart(const char* from, const char* to) {
  return quorva::DiskTrouble::kind().has_two_volumes &&
         std::filesystem::path(from).parent_path() != std::filesystem::path(to).parent_path();
}

// What the name leads to on such a disk: the path itself, or the file that has it in another letter case.
static std::filesystem::path as_listed(const std::filesystem::path& path) {
  if (!quorva::DiskTrouble::kind().ignores_letter_case) return path;
  std::error_code missing;
  for (const auto& entry : std::filesystem::directory_iterator(path.parent_path(), missing)) {
    if (strcasecmp(entry.path().filename().c_str(), path.filename().c_str()) == 0) return entry.path();
  }
  return path;
}
[[gnu::weak]] int stat(const char* path, struct stat* facts) noexcept {
  return fstatat(AT_FDCWD, as_listed(path).c_str(), facts, 0);
}
[[gnu::weak]] int lstat(const char* path, struct stat* facts) noexcept {
  return fstatat(AT_FDCWD, as_listed(path).c_str(), facts, AT_SYMLINK_NOFOLLOW);
}

[[gnu::weak]] int renameat2(int from_folder, const char* from, int to_folder, const char* to,
                            unsigned flags) noexcept {
  if (quorva::DiskTrouble::kind().lacks_careful_renames) return errno = EINVAL, -1;
  if (lie_apart(from, to)) return errno = EXDEV, -1;
  if (flags & RENAME_NOREPLACE && as_listed(to) != to) return errno = EEXIST, -1;
  PASS_ON(renameat2, from_folder, from, to_folder, to, flags);
}
[[gnu::weak]] int rename(const char* from, const char* to) noexcept {
  if (lie_apart(from, to)) return errno = EXDEV, -1;
  PASS_ON(rename, from, to);
}
[[gnu::weak]] int linkat(int from_folder, const char* from, int to_folder, const char* to,
                         int flags) noexcept {
  PASS_ON(linkat, from_folder, from, to_folder, to, flags);
}
[[gnu::weak]] int unlink(const char* path) noexcept {
  PASS_ON(unlink, path);
}
[[gnu::weak]] int mkdir(const char* path, mode_t mode) noexcept {
  PASS_ON(mkdir, path, mode);
}
[[gnu::weak]] ssize_t write(int file, const void* bytes, size_t count) {
  PASS_ON(write, file, bytes, count);
}
[[gnu::weak]] ssize_t copy_file_range(int from, off64_t* from_place, int to, off64_t* to_place, size_t count,
                                      unsigned flags) {
  PASS_ON(copy_file_range, from, from_place, to, to_place, count, flags);
}
[[gnu::weak]] int ftruncate(int file, off_t size) noexcept {
  PASS_ON(ftruncate, file, size);
}
[[gnu::weak]] int fchmod(int file, mode_t mode) noexcept {
  PASS_ON(fchmod, file, mode);
}
[[gnu::weak]] int futimens(int file, const timespec* times) noexcept {
  PASS_ON(futimens, file, times);
}
[[gnu::weak]] int fsync(int file) {
  PASS_ON(fsync, file);
}
}
