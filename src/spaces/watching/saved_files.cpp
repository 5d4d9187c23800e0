/*
 * Keeps the identity last seen at each place that History knows. If another file turns up at a
 * place whose old one was never seen to leave, it counts as a save, and History is told that both
 * are one file. If the old one has left first, the newcomer is a file of its own.
 */
#include "spaces/watching/saved_files.h"

#include <utility>
#include <vector>

#include "base/log.h"
#include "base/paths.h"
#include "db/ledger/recent_moves.h"
#include "history/ledger/identity.h"

namespace quorva::spaces {

void SavedFiles::follow(const WatchEvent& event) {
  using Kind = WatchEvent::Kind;
  if (event.kind == Kind::kFolderRename) {
    // The entries are gathered first, because the map may not grow while erase_if goes through it.
    // From "/S/A" to "/S/B", "/S/A/x.pdf" becomes "/S/B/x.pdf".
    std::vector<std::pair<std::string, std::string>> moved;
    std::erase_if(identities_, [&](auto& file) {
      const bool lies_in_it = is_within(file.first, event.from);
      if (lies_in_it) moved.emplace_back(event.path + file.first.substr(event.from.size()), file.second);
      return lies_in_it;
    });
    for (auto& [path, identity] : moved) identities_.insert_or_assign(path, std::move(identity));
    return;
  }
  if (event.kind == Kind::kWatchBegun) return;
  if (event.kind == Kind::kRename) leave(event.from);
  // A file that was gone in between has left, even if the event tells only of the one there now.
  if (event.kind == Kind::kDelete || event.was_gone) leave(event.path);
  if (event.kind != Kind::kDelete) meet(event.path);
}

bool SavedFiles::is_new(const std::string& path) const {
  const auto before = identities_.find(path);
  if (before == identities_.end() || !before->second.empty()) return false;
  const auto identity = identity_of(path);
  return identity && !is_file_in_ledger(db_, *identity);
}

void SavedFiles::leave(const std::string& path) {
  if (is_path_in_ledger(db_, path)) {
    identities_[path].clear();
  } else {
    identities_.erase(path);
  }
}

void SavedFiles::meet(const std::string& path) {
  const auto identity = identity_of(path);
  if (!identity) return;
  const auto before = identities_.find(path);
  if (is_file_in_ledger(db_, *identity)) {
    identities_.insert_or_assign(path, *identity);
  } else if (before != identities_.end() && !before->second.empty()) {
    try {
      // The call gets the old identity while the map already holds the new one, even if the
      // database fails.
      follow_saved_file(db_, std::exchange(before->second, *identity), *identity);
    } catch (const DatabaseError& error) {
      log_warn("Watcher: History takes a saved file for a new one: {}", error.what());
    }
  }
}

}  // namespace quorva::spaces
