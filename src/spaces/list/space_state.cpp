/*
 * Keeps the list of Spaces in memory and takes every change through the same steps: hold
 * changing_, check, alter a copy, write the copy to disk, then swap it in under reading_. Readers
 * take only reading_, which is held for a copy or a move and not during a write. Where both locks
 * are needed, changing_ comes first.
 */
#include "spaces/list/space_state.h"

#include <algorithm>
#include <utility>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/error.h"
#include "base/log.h"
#include "files/paths/file_paths.h"
#include "files/paths/protected_folders.h"

namespace quorva::spaces {
namespace {

void refuse_protected(const std::string& folder) {
  if (const auto reason = protection_of(folder))
    throw Error(kSpaceRefused, {{"folder", folder}, {"reason", *reason}});
}

}  // namespace

std::optional<Phrase> protection_of(const std::filesystem::path& folder) {
  if (const auto reason = classify_protected_folder(folder)) return reason;
  // The path as given may look harmless while a link in it leads into a protected folder, so the
  // target is judged too.
  const std::filesystem::path real = resolve_links(folder);
  return real.empty() ? std::nullopt : classify_protected_folder(real);
}

SpaceState::SpaceState(const std::filesystem::path& data_folder) : file_(data_folder) {
  // After two failures the list stays empty and is_unread_ stays set, so a later read_if_unread()
  // can still bring it in.
  for (int attempt = 1; is_unread_ && attempt <= 2; ++attempt) {
    try {
      read_if_unread();
    } catch (const Error& error) {
      log_error("{}", error.what());
    }
  }
}

bool SpaceState::read_if_unread() {
  const std::lock_guard lock(changing_);
  if (!is_unread_) return false;
  try {
    // Loaded before reading_ is taken: readers meanwhile see the empty list and do not wait.
    SavedSpaceData data = file_.load_spaces();
    const std::lock_guard hold(reading_);
    data_ = std::move(data);
  } catch (const Error& error) {
    throw Error(kListUnread, {{"cause", error.sentence()}});
  }
  is_unread_ = false;
  return true;
}

std::vector<Space> SpaceState::all() const {
  std::vector<Space> spaces;
  const std::lock_guard lock(reading_);
  for (const auto& [id, space] : data_.spaces) spaces.push_back(space);
  std::ranges::stable_sort(spaces, {}, &Space::date_created);
  return spaces;
}

std::vector<std::string> SpaceState::folders() const {
  std::vector<std::string> folders;
  for (Space& space : all()) folders.push_back(std::move(space.folder_path));
  return folders;
}

std::optional<Space> SpaceState::find(const std::string& id) const {
  const std::lock_guard lock(reading_);
  const auto found = data_.spaces.find(id);
  return found == data_.spaces.end() ? std::nullopt : std::optional(found->second);
}

Space SpaceState::get(const std::string& id) const {
  if (auto space = find(id)) return std::move(*space);
  throw Error(kSpaceGone, {{"space", id}});
}

Space SpaceState::add(Space space) {
  refuse_protected(space.folder_path);
  const std::lock_guard lock(changing_);
  if (const Space* existing = space_on(space.folder_path)) return *existing;
  space.id = random_uuid();
  // A clock set before 1970 gives a negative count, which would turn into a huge unsigned date; it
  // becomes 0 instead.
  space.last_used = space.date_created = std::max<int64_t>(unix_seconds(), 0);
  store(space);
  log_info("Created space: {}", space.id);
  return space;
}

void SpaceState::replace(const Space& space) {
  const std::lock_guard lock(changing_);
  // Only a new folder is checked. With an unchanged one, space_on() would find this very Space and
  // refuse every edit.
  if (get(space.id).folder_path != space.folder_path) {
    refuse_protected(space.folder_path);
    // The next start would keep only one of the two.
    if (space_on(space.folder_path)) throw Error(kIsListed);
  }
  store(space);
  log_info("Updated space: {}", space.id);
}

Space SpaceState::set_paused(const std::string& id, bool paused) {
  const std::lock_guard lock(changing_);
  Space space = get(id);
  space.paused = paused;
  store(space);
  log_info("{} space: {}", paused ? "Paused" : "Resumed", id);
  return space;
}

void SpaceState::remove(const std::string& id) {
  const std::lock_guard lock(changing_);
  SavedSpaceData changed = data_;
  // An unknown id throws here, before anything is saved.
  changed.spaces.erase(get(id).id);
  changed.logs.erase(id);
  save(std::move(changed));
  log_info("Deleted space: {}", id);
}

// Call it with changing_ held, and drop the pointer before save(): that replaces the map it points
// into.
const Space* SpaceState::space_on(const std::string& folder) const {
  for (const auto& [id, space] : data_.spaces) {
    if (space.folder_path == folder) return &space;
  }
  return nullptr;
}

void SpaceState::store(const Space& space) {
  SavedSpaceData changed = data_;
  changed.spaces[space.id] = space;
  save(std::move(changed));
}

void SpaceState::save(SavedSpaceData changed) {
  // When this throws, data_ is still the old list, so memory never runs ahead of the disk.
  file_.save_spaces(changed);
  const std::lock_guard lock(reading_);
  data_ = std::move(changed);
}

}  // namespace quorva::spaces
