/*
 * Lists the folders of Spaces and enabled rules, and finds out whether an item is one of them or
 * holds one. Folders are stored with links resolved and compared as text, so an item reached
 * through a link would not match.
 */
#include "sort/apply/watchers.h"

#include <system_error>

#include "base/paths.h"
#include "base/text.h"
#include "db/rules.h"
#include "sort/apply/stay_reasons.h"

namespace quorva {
namespace fs = std::filesystem;

std::vector<Watcher> watchers_of(Database& db, const WatchedFolders& spaces) {
  std::vector<Watcher> watchers;
  const auto add = [&](const fs::path& folder, const std::string& name, bool is_space) {
    std::error_code missing;
    const fs::path real = fs::canonical(folder, missing);
    watchers.push_back({missing ? folder : real, name, is_space});
  };
  for (const WatchedFolder& space : spaces.list()) add(space.path, space.name, true);
  for (const auto& [name, folder] : enabled_rules_with_folder(db)) {
    const fs::path path = trim(folder);
    // A relative path would be resolved against the program's working directory, so such a rule is
    // passed over.
    if (path.is_absolute()) add(path, name, false);
  }
  return watchers;
}

std::optional<Sentence> watched_reason(const std::vector<Watcher>& watchers, const fs::path& item) {
  const Watcher* found = nullptr;
  for (const Watcher& watcher : watchers) {
    // The watcher has to lie in the item: one on /a/b counts for /a, one on /a doesn't count for
    // /a/b.
    if (!is_within(watcher.folder.native(), item.native())) continue;
    if (!found || watcher.is_space) found = &watcher;
    if (watcher.is_space) break;
  }
  if (!found) return std::nullopt;
  const bool is_itself = found->folder == item;
  const Sentence::Facts facts{{"name", found->name}};
  if (found->is_space) return Sentence(is_itself ? kItemIsSpace : kItemHoldsSpace, facts);
  return Sentence(is_itself ? kItemIsAutomated : kItemHoldsAutomated, facts);
}

}  // namespace quorva
