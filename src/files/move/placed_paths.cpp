/*
 * One map for the whole process, behind a mutex, holds for a normalised path when it was entered
 * and, once the file lies there, its size and time of modification. An entry is announced,
 * confirmed or taken out by path; the question whether a file was placed compares it with the disk
 * and drops it when it no longer fits. The disk is asked outside the lock, so a slow drive holds
 * up no other thread here.
 */
#include "files/move/placed_paths.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>
#include <utility>
#include <vector>

#include "files/read/fingerprint.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr size_t kMostEntries = 100'000;
constexpr size_t kOldestDropped = 10'000;

struct PlacedEntry {
  std::optional<PlacedStamp> stamp;
  SteadyTime placed_at;

  bool is_stale(SteadyTime now) const {
    return now - placed_at > (stamp ? std::chrono::hours(24) : std::chrono::hours(1));
  }
};

struct Registry {
  std::mutex mutex;
  std::unordered_map<std::string, PlacedEntry> entries;
};

Registry& registry() {
  static Registry& one = *new Registry;  // Never destroyed: watchers may ask until the process is gone.
  return one;
}

// Looks at the text alone: "/a/./b" and "/a//b" both become "/a/b", but a way through a linked
// folder stays a key of its own.
std::string key_of(const fs::path& path) {
  const std::string& text = path.native();
  if (text.find("/.") == std::string::npos && text.find("//") == std::string::npos) return text;  // As most.
  return path.lexically_normal().native();
}

// Needs at least kOldestDropped entries, as nth_element takes a position within them. From 100,001
// entries 90,001 stay, so the copying of all keys comes at most once in 10,000 new paths.
void drop_oldest(std::unordered_map<std::string, PlacedEntry>& entries) {
  std::vector<std::pair<SteadyTime, std::string>> by_age;
  by_age.reserve(entries.size());
  for (const auto& [key, entry] : entries) by_age.emplace_back(entry.placed_at, key);
  std::ranges::nth_element(by_age, by_age.begin() + kOldestDropped);
  for (size_t i = 0; i < kOldestDropped; ++i) entries.erase(by_age[i].second);
}

}  // namespace

void record_placed_path(const fs::path& path, std::optional<PlacedStamp> stamp) {
  Registry& placed = registry();
  const std::lock_guard lock(placed.mutex);
  placed.entries.insert_or_assign(key_of(path), PlacedEntry{stamp, steady_now()});
  if (placed.entries.size() <= kMostEntries) return;
  std::erase_if(placed.entries, [now = steady_now()](const auto& one) { return one.second.is_stale(now); });
  if (placed.entries.size() > kMostEntries) drop_oldest(placed.entries);
}

void note_placed_path(const fs::path& path) {
  const auto facts = file_facts_behind_links(path);
  if (!facts) return forget_placed_path(path);
  record_placed_path(path, PlacedStamp{facts->modified, facts->size});
}

void forget_placed_path(const fs::path& path) {
  Registry& placed = registry();
  const std::lock_guard lock(placed.mutex);
  placed.entries.erase(key_of(path));
}

bool was_placed_by_app(const fs::path& path, std::optional<FileFacts> facts) {
  Registry& placed = registry();
  PlacedEntry entry;
  {
    const std::lock_guard lock(placed.mutex);
    const auto found = placed.entries.find(key_of(path));
    if (found == placed.entries.end()) return false;
    entry = found->second;
  }
  if (!entry.is_stale(steady_now())) {
    // Only announced so far: whatever lies there counts, since a watcher may see the file before
    // the mover has confirmed it.
    if (!entry.stamp) return true;
    if (!facts) facts = file_facts_behind_links(path);
    if (facts && facts->size == entry.stamp->size && facts->modified == entry.stamp->modified) return true;
  }
  forget_placed_path(path);
  return false;
}

std::optional<PlacedFileIdentity> placed_file_identity(const fs::path& path) {
  const auto facts = file_facts_behind_links(path);
  if (!facts || facts->kind != FileKind::kFile || facts->size == 0) return std::nullopt;
  if (is_cloud_placeholder(path)) return PlacedFileIdentity{key_of(path), facts->size, "", birth_epoch(path)};
  auto fingerprint = file_content_fingerprint(path);
  if (!fingerprint) return std::nullopt;
  return PlacedFileIdentity{key_of(path), facts->size, std::move(fingerprint->hash), std::nullopt};
}

}  // namespace quorva
