// Loaded into quorva-host with LD_PRELOAD: at one chosen step the program dies or the disk fails. Only what
// happens to the person's files, to backups and to History counts as a step.
//
// The test writes its wishes into a file that both have open, also while the program runs.
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cstdint>
#include <cstdlib>

#include "tests/disk_calls.h"

namespace quorva {
namespace {

// As tests/faults/faultyQuorva.ts writes it.
struct Wishes {
  std::atomic<int32_t> steps;  // So far.
  int32_t comes_at;            // 0: never.
  int32_t error;
  int32_t lasts;  // From then on every step fails.
  int32_t has_two_volumes;
  int32_t lacks_careful_renames;
  int32_t lacks_unnamed_files;
  int32_t fails_late;
  char place[1000];  // Where it came: "rename /home/ann/Papers/a.txt"
};

Wishes* open_wishes() {
  // Not by open(), which asks for the wishes.
  const auto file =
      static_cast<int>(syscall(SYS_openat, AT_FDCWD, getenv("QUORVA_DISK_WISHES"), O_RDWR | O_CLOEXEC));
  void* const wishes = mmap(nullptr, sizeof(Wishes), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
  if (wishes == MAP_FAILED) abort();
  return static_cast<Wishes*>(wishes);
}

Wishes& wishes() {
  static Wishes* const wishes = open_wishes();
  return *wishes;
}

// Below the home folder, but for what the program writes there for itself.
bool counts(const std::filesystem::path& path) {
  static const std::string home = std::string(getenv("HOME")) + "/";
  const std::string_view place = path.native();
  if (!place.starts_with(home)) return false;
  const std::string_view way = place.substr(home.size());
  return !way.starts_with('.') || way.starts_with(".quorva/backups") || way.ends_with(".db-wal");
}

// A full disk still does these.
bool takes_no_space(std::string_view call) {
  return call.starts_with("rename") || call.starts_with("unlink") || call == "remove" || call == "rmdir";
}

}  // namespace

DiskKind disk_kind() {
  return {.has_two_volumes = wishes().has_two_volumes != 0,
          .lacks_careful_renames = wishes().lacks_careful_renames != 0,
          .lacks_unnamed_files = wishes().lacks_unnamed_files != 0,
          .fails_late = wishes().fails_late != 0};
}

bool may_bring_trouble() {
  return true;
}

std::optional<int> trouble_at(const char* call, const std::filesystem::path& path) {
  if (!counts(path)) return std::nullopt;
  Wishes& wish = wishes();
  const int32_t step = ++wish.steps;
  if (step == wish.comes_at) snprintf(wish.place, sizeof wish.place, "%s %s", call, path.c_str());
  if (wish.comes_at == 0 || (wish.lasts ? step < wish.comes_at : step != wish.comes_at)) return std::nullopt;
  if (wish.lasts && wish.error == ENOSPC && takes_no_space(call)) return std::nullopt;
  return wish.error;
}

}  // namespace quorva
