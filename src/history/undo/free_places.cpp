/*
 * Counts the questions for each parent folder and lists it once, at the thirtieth, so that later
 * ones are answered from memory until `forget`.
 */
#include "history/undo/free_places.h"

#include <system_error>

#include "base/text.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr int kWorthReading = 30;  // A large folder is not read for a few files.

}  // namespace

bool FreePlaces::is_free(const fs::path& place) {
  Folder& folder = folders_[place.parent_path()];
  // The first 29 get false, and the caller has to ask the disk.
  if (++folder.asked < kWorthReading) return false;
  if (folder.asked == kWorthReading) read(place.parent_path(), folder);
  return folder.is_read && !folder.names.contains(to_lower(place.filename().native()));
}

void FreePlaces::read(const fs::path& path, Folder& folder) {
  std::error_code error;
  for (auto entry = fs::directory_iterator(path, error); !error && entry != fs::directory_iterator();
       entry.increment(error)) {
    folder.names.insert(to_lower(entry->path().filename().native()));
  }
  // After a failed listing the names may be incomplete, so none counts as free.
  folder.is_read = !error;
}

}  // namespace quorva
