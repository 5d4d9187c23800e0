/*
 * Knows a folder by its inode number and time of birth together, so that it is recognised whatever
 * its name is. The expected place is asked first, then the folders beside it, which are compared
 * by the same text.
 */
#include "history/ledger/renamed_folders.h"

#include <fmt/format.h>

#include <system_error>

#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;

std::optional<std::string> folder_identity(const fs::path& folder) {
  const auto facts = file_facts(folder);
  const auto birth = folder_birth(folder);
  if (!facts || !birth) return std::nullopt;
  return fmt::format("{} {}", facts->number, birth->time_since_epoch().count());
}

std::optional<WallTime> folder_birth(const fs::path& folder) {
  const auto facts = file_facts(folder);
  const auto details = facts && facts->kind == FileKind::kFolder ? own_file_details(folder) : std::nullopt;
  return details ? details->created : std::nullopt;
}

std::optional<fs::path> find_folder(const fs::path& place, const std::string& identity) {
  // A folder without an identity equals no text, so a place that is gone just leads on to the
  // search.
  if (folder_identity(place) == identity) return place;
  std::error_code error;
  for (auto entry = fs::directory_iterator(place.parent_path(), error);
       !error && entry != fs::directory_iterator(); entry.increment(error)) {
    if (entry->is_directory(error) && folder_identity(entry->path()) == identity) return entry->path();
  }
  return std::nullopt;
}

}  // namespace quorva
