/*
 * A setting records, for each Space, the identities of the folders that its rules name, by their
 * paths below the Space. One function renews that record from the disk. The other compares it with
 * the disk, walks the Space for the identities of folders that are gone from their places, and
 * returns each find as the move event that a watch would have sent.
 */
#include "spaces/watching/rule_folders.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <map>
#include <set>
#include <utility>

#include "base/log.h"
#include "db/settings.h"
#include "files/paths/ask_disk.h"
#include "files/read/walk.h"
#include "history/ledger/identity.h"
#include "json/record.h"
#include "os/file_facts.h"
#include "spaces/watching/watchable.h"

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;

constexpr const char* kRuleFolders = "folders_of_rules_in_spaces";

using Identities = std::map<std::string, std::string>;  // By the paths below the Space: "/Bills/2024".
using RuleFolders = std::map<std::string, Identities>;  // By the ids of their Spaces.

// A damaged record counts as an empty one: renames made before it is renewed can't be followed
// then.
RuleFolders read_rule_folders(const Connection& db) {
  try {
    return json::from_json<RuleFolders>(read_setting_if_readable(db, kRuleFolders).value_or("{}"));
  } catch (const json::ReadError& error) {
    log_warn("Watcher: the list of folders that rules name is damaged: {}", error.what());
    return {};
  }
}

void store_rule_folders(const Connection& db, const RuleFolders& folders) {
  try {
    // The record is written only if it differs from the stored one, so frequent calls cost no
    // writes.
    if (folders != read_rule_folders(db)) write_setting(db, kRuleFolders, json::to_json_string(folders));
  } catch (const DatabaseError& error) {
    log_warn("Watcher: rules may not follow a folder that is renamed while nobody watches: {}", error.what());
  }
}

std::set<std::string> folders_in_rules_if_readable(Database& db, const Space& space,
                                                   const rules::RuleRoots& roots) {
  try {
    return rules::folders_in_rules(db, space.folder_path, roots);
  } catch (const DatabaseError& error) {
    log_warn("Watcher: could not read which folders rules name: {}", error.what());
    return {};
  }
}

}  // namespace

rules::RuleRoots roots_of_rules(const SpaceState& spaces) {
  rules::RuleRoots roots;
  for (const Space& space : spaces.all()) {
    for (const std::string& rule : space.rule_ids) {
      const auto [root, is_new] = roots.emplace(rule, space.folder_path);
      // A rule that works in two Spaces has no single root. If "r1" is in "/A" and "/B", the first
      // sets "/A" and the second empties it, and it stays empty for a third.
      if (!is_new) root->second.clear();
    }
  }
  return roots;
}

void remember_rule_folders(Database& db, const std::vector<Space>& watched, const SpaceState& spaces) {
  const rules::RuleRoots roots = roots_of_rules(spaces);
  RuleFolders all = read_rule_folders(db);
  std::erase_if(all, [&](const auto& known) { return !spaces.find(known.first); });
  for (const Space& space : watched) {
    // A silent disk would make its folders look gone, so the old record of this Space is left
    // untouched.
    if (ask_disk_for(space.folder_path).wait_for(2s) != std::future_status::ready) continue;
    Identities& known = all[space.id];
    // The record is built anew from the rules, so folders that no rule names any more drop out.
    const Identities before = std::exchange(known, {});
    for (const std::string& folder : folders_in_rules_if_readable(db, space, roots)) {
      // For the Space "/S" and the folder "/S/Bills/2024" this is "/Bills/2024", which holds even
      // if the Space itself moves.
      const std::string place = folder.substr(space.folder_path.size());
      const auto last = before.find(place);
      if (const auto identity = identity_of(folder)) {
        known.emplace(place, *identity);
      } else if (last != before.end()) {  // The next watch is still to look for it.
        known.insert(*last);
      }
    }
  }
  store_rule_folders(db, all);
}

std::vector<TreeEvent> missed_moves_of_rule_folders(Database& db, const Space& space, const Run& run) {
  RuleFolders all = read_rule_folders(db);
  Identities& known = all[space.id];
  std::map<std::string, std::string> gone;  // Their paths, by their identities.
  for (const auto& [place, identity] : known) {
    // The key is the identity, because the walk below meets folders under new paths and can know
    // them by nothing else.
    if (!file_facts(space.folder_path + place)) gone.emplace(identity, space.folder_path + place);
  }
  std::vector<TreeEvent> moves;
  if (gone.empty()) return moves;
  walk(space.folder_path, {}, [&](const WalkEntry& entry) {
    if (run.stopped()) return WalkStep::kStop;
    if (entry.kind != FileKind::kFolder) return WalkStep::kOn;
    if (entry.error || !watched_subfolders().enters(entry.name())) return WalkStep::kSkip;
    const auto found = gone.find(identity_of(entry.path).value_or(""));
    if (found == gone.end()) return WalkStep::kOn;
    // The event bears the new path first and then the old one. The walk goes on into the found
    // folder, since another one that is gone may lie there.
    moves.push_back({TreeEvent::Kind::kFolderMoved, entry.path, found->second});
    gone.erase(found);
    return gone.empty() ? WalkStep::kStop : WalkStep::kOn;
  });
  // After a stop, a folder not yet found may still be there, so this leaves before the record
  // loses any.
  if (run.stopped()) throw Stopped();
  // Only those that the walk didn't find are left here. Without their entries, the next watch
  // doesn't walk the whole Space for them again.
  for (const auto& [identity, path] : gone) known.erase(path.substr(space.folder_path.size()));
  store_rule_folders(db, all);
  // Inner ones first: they may have left the outer one.
  std::ranges::sort(moves, std::greater(), [](const TreeEvent& move) { return move.from.size(); });
  return moves;
}

}  // namespace quorva::spaces
