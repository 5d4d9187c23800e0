#include "history/ledger/identity.h"

#include <fmt/format.h>

#include <system_error>

#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// They keep no time of change, either.
bool is_numbered_anew(const fs::path& path) {
  return may_be_touched_since(path, WallTime::max());
}

}  // namespace

std::optional<std::string> identity_of(const fs::path& path) {
  const auto facts = file_facts(path);
  const bool may_have_one =
      facts && (facts->kind == FileKind::kFolder || (facts->kind == FileKind::kFile && facts->names == 1)) &&
      !is_numbered_anew(path);
  const auto details = may_have_one ? own_file_details(path) : std::nullopt;
  if (!details || !details->created) return std::nullopt;
  return fmt::format("{} {}", facts->number, details->created->time_since_epoch().count());
}

std::optional<WallTime> folder_birth(const fs::path& folder) {
  const auto facts = file_facts(folder);
  const auto details = facts && facts->kind == FileKind::kFolder ? own_file_details(folder) : std::nullopt;
  return details ? details->created : std::nullopt;
}

std::optional<fs::path> find_folder(const fs::path& place, const std::string& identity) {
  if (identity_of(place) == identity) return place;
  std::error_code error;
  for (auto entry = fs::directory_iterator(place.parent_path(), error);
       !error && entry != fs::directory_iterator(); entry.increment(error)) {
    if (entry->is_directory(error) && identity_of(entry->path()) == identity) return entry->path();
  }
  return std::nullopt;
}

}  // namespace quorva
