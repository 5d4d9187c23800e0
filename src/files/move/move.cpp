#include "files/move/move.h"

#include <fcntl.h>
#include <stdio.h>
#include <unistd.h>

#include <cerrno>
#include <numeric>
#include <tuple>
#include <utility>

#include "base/error.h"
#include "files/move/new_file.h"
#include "files/move/placed_paths.h"
#include "files/paths/file_names.h"
#include "files/read/fingerprint.h"
#include "files/read/walk.h"
#include "os/file_descriptor.h"
#include "os/file_facts.h"
#include "os/file_store.h"
#include "os/read_lease.h"
#include "os/remove.h"
#include "os/rename.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr int kMostNumbers = 1'000'000;
constexpr int kRetries = 3;
constexpr std::chrono::milliseconds kPause{150};

enum class Existing { kStays, kIsReplaced };

bool is_busy(std::error_code error) {
  return error == std::errc::device_or_resource_busy || error == std::errc::text_file_busy;
}

template <class Step>
std::error_code with_retries(const Run& run, Step step) {
  for (int retry = 1;; ++retry) {
    const std::error_code error = step();
    if (!is_busy(error) || retry > kRetries || !run.wait_for(retry * kPause)) return error;
  }
}

// A file on its way to another volume. No other program writes to it meanwhile: one that wants to waits until
// the system tells us, and then gets it.
class QuietFile {
 public:
  std::error_code open(const fs::path& path) {
    path_ = path;
    file_ = FileDescriptor(::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOFOLLOW));
    if (!file_) return last_error();
    facts_ = file_facts(file_.get());
    if (!facts_) return last_error();
    // What isn't on this disk can't be taken along, and to delete it here may delete it everywhere.
    if (is_cloud_placeholder(file_.get())) return std::make_error_code(std::errc::no_message_available);
    if (lease_.emplace(file_.get()).writers() == Writers::kSome)
      return std::make_error_code(std::errc::text_file_busy);
    return {};
  }

  int descriptor() const { return file_.get(); }

  // Busy when somebody wants to write to it, or has.
  std::error_code check() const {
    return lease_->is_wanted() || file_facts(file_.get()) != facts_
               ? std::make_error_code(std::errc::text_file_busy)
               : std::error_code();
  }

  bool is_whole(const NewFile& copy) const {
    const auto copied = file_facts(copy.descriptor());
    return copied && copied->size == facts_->size;
  }

  std::error_code remove() const {
    if (const auto error = check()) return error;
    // Many programs save a file by putting a new one in its place.
    if (file_facts(path_) != facts_) return std::make_error_code(std::errc::text_file_busy);
    return remove_name(path_);
  }

 private:
  fs::path path_;
  FileDescriptor file_;
  std::optional<FileFacts> facts_;
  std::optional<ReadLease> lease_;
};

std::error_code move_to_other_volume(const fs::path& source, const fs::path& destination, Existing existing,
                                     const Run& run) {
  // A copy is of no use when the old file has to stay.
  if (access(folder_of(source).c_str(), W_OK) != 0) return last_error();
  QuietFile file;
  if (const auto error = file.open(source)) return error;
  const GoOn go_on = [&] {
    return run.stopped() ? std::make_error_code(std::errc::operation_canceled) : file.check();
  };

  NewFile copy;
  std::error_code error = copy.create_for(destination);
  if (!error) error = copy_file_into(copy.descriptor(), file.descriptor(), go_on);
  if (!error) error = copy.flush();
  if (!error) error = go_on();
  if (!error && !file.is_whole(copy)) error = std::make_error_code(std::errc::io_error);
  if (!error) {
    error = existing == Existing::kStays ? copy.give_name(destination) : copy.replace(destination);
  }
  if (error) return error;

  const auto as_placed = file_facts(copy.descriptor());
  error = flush_folder(folder_of(destination));  // Before the old name is gone.
  if (!error) error = file.remove();
  if (!error) return {};
  // If the old file is gone all the same, the new one may be the last: a server can delete a file and fail to
  // say so.
  if (!file_facts(source)) return errno == ENOENT ? std::error_code() : error;
  // Else the new one goes again, unless it took the place of another or was changed already.
  if (existing == Existing::kStays && file_facts(destination) == as_placed) {
    std::ignore = remove_name(destination);  // At worst the file is there twice.
  }
  return error;
}

std::error_code replace_within_volume(const fs::path& source, const fs::path& destination) {
  const auto from = file_facts(source);
  const auto to = file_facts(destination);
  if (to && to->kind == FileKind::kFolder) return std::make_error_code(std::errc::is_a_directory);
  // The system's rename does nothing for two hard links of one file, and calls it a success.
  if (from && to && from->is_same_file(*to)) return remove_name(source);
  return rename_over(source, destination);
}

std::error_code move(const fs::path& source, const fs::path& destination, Existing existing, const Run& run,
                     std::optional<FileFacts>& moved) {
  const std::error_code error = with_retries(run, [&] {
    return existing == Existing::kStays ? rename_to_free_name(source, destination, &moved)
                                        : replace_within_volume(source, destination);
  });
  if (error != std::errc::cross_device_link) return error;
  const auto facts = file_facts(source);
  if (!facts || facts->kind != FileKind::kFile) return error;
  return with_retries(run, [&] { return move_to_other_volume(source, destination, existing, run); });
}

std::error_code move_and_tell(const fs::path& source, const fs::path& destination, Existing existing,
                              const Run& run, std::optional<FileFacts> moved = {}) {
  record_placed_path(destination);
  const std::error_code error = move(source, destination, existing, run, moved);
  if (moved && moved->kind == FileKind::kFile) {
    record_placed_path(destination, PlacedStamp{moved->modified, moved->size});
  } else {
    error ? forget_placed_path(destination) : note_placed_path(destination);
  }
  return error;
}

// Whether a folder lists the name in just this letter case.
bool is_listed(const fs::path& path) {
  bool is_there = false;
  walk(folder_of(path), {.max_depth = 1}, [&](const WalkEntry& entry) {
    is_there = entry.name() == path.filename().native();
    return is_there ? WalkStep::kStop : WalkStep::kOn;
  });
  return is_there;
}

}  // namespace

bool same_file_path(const fs::path& one, const fs::path& other) {
  if (one == other) return true;
  const auto facts = file_facts_behind_links(one);
  const auto other_facts = file_facts_behind_links(other);
  if (!facts || !other_facts || !facts->is_same_file(*other_facts)) return false;
  if (facts->kind == FileKind::kFolder || facts->names == 1) return true;

  std::error_code unknown;
  const fs::path resolved = fs::canonical(one, unknown);
  const fs::path other_resolved = fs::canonical(other, unknown);
  if (resolved == other_resolved) return true;
  return resolved.parent_path() == other_resolved.parent_path() &&
         !(is_listed(resolved) && is_listed(other_resolved));
}

std::optional<fs::path> claim_destination_name(const fs::path& source, const fs::path& destination,
                                               const std::function<bool(const fs::path&)>& is_promised,
                                               int* last_number) {
  const auto is_free = [&](const fs::path& name) {
    // What can't be looked at is left to the move, which tells the reason.
    return !file_facts(name) && !(is_promised && is_promised(name));
  };
  return find_free_name(source, destination, is_free, last_number);
}

std::optional<fs::path> find_free_name(const fs::path& source, const fs::path& destination,
                                       const std::function<bool(const fs::path&)>& is_free,
                                       int* last_number) {
  if (is_free(destination)) return destination;
  if (same_file_path(source, destination)) return std::nullopt;
  const fs::path folder = destination.parent_path();
  const auto numbered = [&](int number) {
    return folder / numbered_name(destination.filename().native(), number);
  };
  // Thousands of files may have one name, and their numbers mostly no gaps: so not one by one.
  int taken = last_number ? *last_number : 0;
  int free = taken + 1;
  for (int step = 1; !is_free(numbered(free)); step *= 2) {
    if (free > kMostNumbers)
      throw Error(kNoFreeName, {{"file", destination.native()}, {"tries", std::to_string(free)}});
    taken = std::exchange(free, free + step);
  }
  while (free - taken > 1) {
    const int middle = std::midpoint(taken, free);
    (is_free(numbered(middle)) ? free : taken) = middle;
  }
  if (last_number) *last_number = free;
  return numbered(free);
}

std::error_code move_file_with_retry(const fs::path& source, const fs::path& destination, const Run& run,
                                     const std::optional<FileFacts>& seen) {
  return move_and_tell(source, destination, Existing::kStays, run, seen);
}

std::error_code replace_file_with_retry(const fs::path& source, const fs::path& destination, const Run& run) {
  const auto is_link = [](const fs::path& path) {
    const auto facts = file_facts(path);
    return facts && facts->kind == FileKind::kLink;
  };
  const bool replaces_link = !is_link(source) && is_link(destination);  // Perhaps to this very file.
  if (!replaces_link && same_file_path(source, destination)) return {};
  return move_and_tell(source, destination, Existing::kIsReplaced, run);
}

std::error_code clean_up_unfinished_move(const fs::path& source, const fs::path& destination,
                                         WallTime planned) {
  const auto from = file_facts(source);
  const auto to = file_facts(destination);
  if (!from || !to || !may_be_touched_since(destination, planned)) return {};
  if (same_file_path(source, destination)) return {};
  if (is_placeholder(destination) && needs_placeholders(destination.parent_path()))
    return remove_placeholder(destination);
  // The move gives its copy the time of the source, before it gives it a name. A person who has copied the
  // file by hand since then means to keep both.
  constexpr std::chrono::seconds kCoarsestTime{2};  // On memory sticks.
  const bool may_be_of_move =
      from->kind == to->kind && std::chrono::abs(from->modified - to->modified) <= kCoarsestTime;
  return may_be_of_move && have_equal_content(source, destination) ? remove_name(destination)
                                                                   : std::error_code();
}

}  // namespace quorva
