/*
 * Indexes the files of whole folder trees by name and the files and folders by identity, and
 * answers lookups from that index alone. look_into has to run first, as the lookups don't walk the
 * disk themselves. Names are ready as soon as a walk has met them, while identities are read from
 * the disk only when a lookup first needs them. Paths stay as they were met, even if something
 * moves later.
 */
#include "history/undo/file_locator.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <ranges>
#include <string_view>
#include <utility>

#include "base/clock.h"
#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "files/read/walk.h"
#include "history/ledger/identity.h"
#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// Counts over all walks of one locator, not for each folder.
constexpr size_t kMostFiles = 500'000;
constexpr size_t kFilesBetweenLooks = 2'000;  // For a stop.

bool is_left_out(const fs::path& folder) {
  constexpr std::array<std::string_view, 5> kNames = {"System Volume Information", "node_modules",
                                                      "$RECYCLE.BIN", "AppData", "Library"};
  constexpr std::array<std::string_view, 5> kEndings = {".photoslibrary", ".photolibrary", ".musiclibrary",
                                                        ".tvlibrary", ".aplibrary"};
  const std::string given_name = folder.filename();
  // These names must match exactly, so "Library" is left out and "library" is not. The endings
  // below are compared in lower case.
  if (given_name.starts_with('.') || std::ranges::count(kNames, given_name) > 0) return true;
  const std::string name = to_lower(given_name);
  if (std::ranges::any_of(kEndings, [&](std::string_view ending) { return name.ends_with(ending); }))
    return true;
  // Such names count only directly below their usual parent: "Music/iTunes" is left out,
  // "Work/iTunes" is not.
  const std::string above = to_lower(folder.parent_path().filename().native());
  return (above == "movies" && name == "tv") || (above == "music" && (name == "itunes" || name == "music"));
}

// Whether a walk through `read` has come to this folder.
bool was_met(fs::path folder, const fs::path& read) {
  if (!is_within(folder.native(), read.native())) return false;
  // Climbs from the folder up to `read`, which itself isn't tested. After a walk through /a, the
  // folder /a/.x/b counts as not met, because the walk skipped /a/.x, so it can still be looked
  // into by itself.
  for (; folder != read && folder.has_relative_path(); folder = folder.parent_path()) {
    if (is_left_out(folder)) return false;
  }
  return true;
}

}  // namespace

void FileLocator::look_into(const fs::path& path, const Run& run) {
  const fs::path folder = path.has_filename() ? path : path.parent_path();  // Without a separator at its end.
  const auto is_read = [this](const fs::path& path) {
    return std::ranges::any_of(folders_, [&](const fs::path& read) { return was_met(path, read); });
  };
  if (is_read(folder) || count_ >= kMostFiles) return;

  const SteadyTime started = steady_now();
  const size_t before = count_;
  walk(folder, {}, [&](const WalkEntry& entry) {
    if (entry.kind == FileKind::kFolder) {
      // A folder that an earlier call has read is skipped, or its files would be listed and
      // counted twice.
      if (is_left_out(entry.path) || is_read(entry.path)) return WalkStep::kSkip;
      folders_by_identity_.met.push_back(entry.path);
      return WalkStep::kOn;
    }
    if (entry.kind != FileKind::kFile) return WalkStep::kOn;
    if (count_ >= kMostFiles) {
      log_warn("FileLocator: stopped indexing at {} files", count_);
      return WalkStep::kStop;
    }
    files_[std::string(entry.name())].push_back(entry.path);
    files_by_identity_.met.push_back(entry.path);
    return ++count_ % kFilesBetweenLooks == 0 && run.stopped() ? WalkStep::kStop : WalkStep::kOn;
  });
  // Only after the walk: noted earlier, it would make is_read true for the folders below, and the
  // walk would skip them.
  folders_.push_back(folder);
  folders_by_identity_.met.push_back(folder);  // A walk through the one around it leaves this one out.
  log_info("FileLocator: indexed {} files in {} ms", count_ - before, millis_since(started));
}

void FileLocator::Identified::look() {
  // Empties `met`, so no path is asked twice. One whose identity can't be read is dropped.
  for (fs::path& path : std::exchange(met, {})) {
    if (const auto own = identity_behind(path)) known.emplace(*own, std::move(path));
  }
}

std::vector<std::pair<std::string, fs::path>> FileLocator::files_born_after(const std::string& time) {
  files_by_identity_.look();
  std::vector<std::pair<std::string, fs::path>> files;
  std::ranges::copy_if(files_by_identity_.known, std::back_inserter(files),
                       [&](const auto& file) { return !was_born_before(file.first, time); });
  return files;
}

std::vector<fs::path> FileLocator::Identified::find(const std::string& identity) {
  look();
  const auto [first, end] = known.equal_range(identity);
  const auto paths = std::ranges::subrange(first, end) | std::views::values;
  return {paths.begin(), paths.end()};
}

const std::vector<fs::path>& FileLocator::files_named(const std::string& name) const {
  // Outlives the call, as the caller gets a reference.
  static const std::vector<fs::path> none;
  const auto found = files_.find(name);
  return found == files_.end() ? none : found->second;
}

std::vector<fs::path> FileLocator::files_like(const std::string& name, int64_t size,
                                              const std::function<bool(const fs::path&)>& is_known) {
  const std::vector<fs::path>& all = files_named(name);
  // `looked_at` is an index into `all`, which only grows at its end. If three paths were looked at
  // and a later walk adds two, the next call asks just for indexes 3 and 4. What `is_known` said
  // of the earlier ones stays.
  auto& [looked_at, by_size] = unknown_[name];
  for (; looked_at < all.size(); ++looked_at) {
    const fs::path& path = all[looked_at];
    const auto facts = file_facts(path);
    if (facts && !is_known(path)) by_size.emplace(facts->size, path);
  }
  const auto [first, last] = by_size.equal_range(size);
  const auto files = std::ranges::subrange(first, last) | std::views::values;
  return {files.begin(), files.end()};
}

}  // namespace quorva
