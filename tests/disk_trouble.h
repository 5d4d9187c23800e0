// A disk that fails, or a program that dies, at each single step of what a test does.
//
//   for (int step = 1;; ++step) {
//     DiskTrouble trouble({}, step, ENOSPC);
//     ...
//     if (!trouble.came()) break;
//   }
#pragma once

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <functional>
#include <optional>
#include <utility>

#include "tests/disk_calls.h"

namespace quorva {

class DiskTrouble {
 public:
  explicit DiskTrouble(DiskKind kind, int fails_at = 0, int error = kProgramDies)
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

  static bool is_expected() { return now != nullptr; }
  static DiskKind kind() { return now ? now->kind_ : DiskKind(); }
  static std::optional<int> next() {
    if (!now || ++now->steps_ != now->fails_at_) return std::nullopt;
    if (!now->happens_) return now->error_;
    now->happens_();
    return std::nullopt;
  }

 private:
  static inline DiskTrouble* now = nullptr;
  const DiskKind kind_;
  const int fails_at_;
  const int error_;
  std::function<void()> happens_;
  int steps_ = 0;
};

inline DiskKind disk_kind() {
  return DiskTrouble::kind();
}
inline bool may_bring_trouble() {
  return DiskTrouble::is_expected();
}
inline std::optional<int> trouble_at(const char*, const std::filesystem::path&) {
  return DiskTrouble::next();
}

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
  return WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL;
}

}  // namespace quorva
