/*
 * Recognises a file or folder after a change of name or place, by a text made from the number and
 * the time of birth that the system gives for it. Such a text is read anew from the disk and
 * compared with one noted earlier. The search for one folder goes from its old place to the
 * folders beside it, and last to a place found before. The other search climbs from files to the
 * folders above them and asks the ledger where a run had put these.
 */
#include "history/ledger/identity.h"

#include <fmt/format.h>

#include <string_view>
#include <system_error>
#include <unordered_set>

#include "base/number_text.h"
#include "base/paths.h"
#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// The number, a space and the birth in ticks, as in "12 500". The caller has to know that
// `created` is set, since it is read here without a test.
std::string identity_text(const FileDetails& details) {
  return fmt::format("{} {}", details.number, details.created->time_since_epoch().count());
}

}  // namespace

std::optional<std::string> identity_of(const fs::path& path) {
  const auto details = own_file_details(path);
  return details ? identity_of(path, *details) : std::nullopt;
}

std::optional<std::string> identity_of(const fs::path& path, const FileDetails& details) {
  // A folder passes whatever its count of names, a file with exactly one, and a link or another
  // kind not at all.
  const bool has_one_name =
      details.kind == FileKind::kFolder || (details.kind == FileKind::kFile && details.names == 1);
  if (!details.created || !has_one_name || !keeps_file_numbers(path, details.volume)) return std::nullopt;
  return identity_text(details);
}

std::optional<std::string> identity_behind(const fs::path& name) {
  const auto details = own_file_details(name);
  if (!details || !details->created || !keeps_file_numbers(name, details->volume)) return std::nullopt;
  return identity_text(*details);
}

bool was_born_before(const std::string& identity, const std::string& time) {
  const auto birth = parse_number<int64_t>(std::string_view(identity).substr(identity.find(' ') + 1));
  // A birth that can't be read as a number gives false. The tick is added first: a birth 40 ms
  // before `time` doesn't count as earlier yet.
  return birth && time_text(WallTime(WallTime::duration(*birth)) + kBirthTick) < time;
}

std::optional<WallTime> folder_birth(const fs::path& folder) {
  const auto details = own_file_details(folder);
  return details && details->kind == FileKind::kFolder ? details->created : std::nullopt;
}

std::optional<fs::path> find_folder(const fs::path& place, const std::string& identity,
                                    const FoundFolders& found, FoldersBeside& listed) {
  if (identity_of(place) == identity) return place;
  fs::path renamed = place;  // Or one around it, if that isn't there any more.
  while (renamed.has_relative_path() && !file_facts(renamed.parent_path())) renamed = renamed.parent_path();
  // If /a/b/c is looked for and /a/b is gone too, `renamed` is /a/b and `below` is c. Then the
  // folders in /a are tried with c below them.
  const fs::path below = place.lexically_relative(renamed);
  // The caller keeps `listed` between calls, so the same folder isn't read again for the next one.
  // When the pair is known, the iterator below starts at its end.
  const auto [beside, is_new] = listed.try_emplace({renamed.parent_path(), below});
  std::error_code error;
  for (auto entry = is_new ? fs::directory_iterator(renamed.parent_path(), error) : fs::directory_iterator();
       !error && entry != fs::directory_iterator(); entry.increment(error)) {
    if (!entry->is_directory(error)) continue;
    const fs::path folder = renamed == place ? entry->path() : entry->path() / below;
    if (const auto own = identity_of(folder)) beside->second.emplace(*own, folder);
  }
  if (const auto same = beside->second.find(identity); same != beside->second.end()) return same->second;
  const auto elsewhere = found.places.find(identity);
  // The place was noted earlier and something else may lie there by now, so its identity is read
  // again.
  if (elsewhere != found.places.end() && identity_of(elsewhere->second) == identity) return elsewhere->second;
  return std::nullopt;
}

RenamedFolders find_renamed_folders(const Connection& db, const std::vector<fs::path>& files) {
  RenamedFolders renamed;
  if (!has_moved_folders(db)) return renamed;
  // The views point into `files`, which has to stay unchanged meanwhile.
  std::unordered_set<std::string_view> seen;
  for (const fs::path& file : files) {
    for (const std::string_view folder : folder_ancestors(file.native())) {
      if (!seen.insert(folder).second) break;  // With those above it.
      const auto identity = identity_of(folder);
      const auto known = identity ? place_of_moved_folder(db, *identity) : std::nullopt;
      if (known && *known != folder) renamed.emplace(folder, *identity);
    }
  }
  return renamed;
}

}  // namespace quorva
