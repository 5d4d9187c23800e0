/*
 * Rewrites the folder paths in stored rules when a folder moves, and can take that back.
 * FoldersInRules walks the scope, conditions and actions of a rule and asks a callback about each
 * path: follow_moved_folder answers with new places, while folders_in_rules only collects what it
 * is asked. For each rewrite that may be undone, a setting keeps the words before and after,
 * oldest first, by rule. return_to_old_folders reads that list, so rules and list are changed in
 * one transaction.
 */
#include "rules/run/moved_folders.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "base/clock.h"
#include "base/log.h"
#include "base/paths.h"
#include "db/rules.h"
#include "db/settings.h"
#include "files/paths/ask_disk.h"
#include "json/record.h"
#include "json/value.h"
#include "os/file_facts.h"
#include "rules/language/folders.h"
#include "rules/language/placeholders.h"
#include "rules/run/special_folders.h"

namespace quorva::rules {
namespace {

class FoldersInRules {
 public:
  // Where what rules name by that path lies now, if that is another place.
  using Moved = std::function<std::optional<std::string>(const std::string& path)>;
  FoldersInRules(const RuleRoots& roots, Moved moved) : roots_(roots), moved_(std::move(moved)) {}

  // Only actions get the root. In the scope and in conditions "{path.applied}" thus stands for no
  // folder, and no destination counts as relative.
  void follow(RuleRow& rule) const {
    const auto root = roots_.find(rule.id);
    if (rule.scope_folder_path) follow(*rule.scope_folder_path, "");
    follow_in(rule.conditions, "");
    follow_in(rule.actions, root == roots_.end() ? "" : root->second);
  }

 private:
  // Also "~/Scans", "{DOCUMENTS}/Scans" and "{path.applied}/Scans".
  void follow(std::string& text, const std::string& root) const {
    const std::string beginning = text.substr(0, text.find('/'));
    const std::string folder = folder_called(beginning, root);
    // With "{DOCUMENTS}" at /home/a/Documents, "{DOCUMENTS}/Scans" is looked up as
    // /home/a/Documents/Scans. A text without such a beginning is looked up as it stands.
    const std::string path = folder.empty() ? text : folder + text.substr(beginning.size());
    const auto moved = moved_(path);
    if (!moved) return;
    text = *moved;
    // What was written as a full path stays one.
    if (folder.empty()) return;
    // On other devices the home folder may have another name.
    const std::string home = folder_called("~", root);
    // Keeps the shortest way to write it that still fits: a move to /home/a/Documents/Old/Scans
    // gives "{DOCUMENTS}/Old/Scans", one to /home/a/Scans gives "~/Scans", and one outside the
    // home folder the full path.
    if (is_within(text, folder)) {
      text = beginning + text.substr(folder.size());
    } else if (!home.empty() && is_within(text, home)) {
      text = "~" + text.substr(home.size());
    }
  }

  void follow(json::Value& value, const std::string& root) const {
    // Every string is tried, whatever its field is called. One that is no path under the moved
    // folder gets no answer from the callback and stays.
    if (auto* text = value.get<std::string>()) return follow(*text, root);
    if (auto* list = value.get<json::Value::Array>()) {
      for (json::Value& each : *list) follow(each, root);
    } else if (auto* fields = value.get<json::Value::Object>()) {
      for (auto& [name, each] : *fields) {
        follow(each, root);
        // After the general attempt, which can't place a path without its root. If that one has
        // changed the text to a full path, or one with "~" or a placeholder, it no longer counts
        // as relative.
        if (name == "destination" && each.get<std::string>()) follow_relative(*each.get<std::string>(), root);
      }
    }
  }

  // One that counts from `root`. The name of that folder itself means the folder: see language/destination.h.
  void follow_relative(std::string& destination, const std::string& root) const {
    const bool is_relative = !root.empty() && destination.find_first_of("/~.{") != 0;
    if (!is_relative || destination == name_of(root)) return;
    const auto moved = moved_(path_in(root, destination));
    if (!moved) return;
    // A plain name equal to that of the root would mean the root itself. With the root /a/Bills, a
    // folder "2024" renamed to "Bills" lies at /a/Bills/Bills, and must be written in full.
    const bool stays_relative = is_within(*moved, root) && *moved != path_in(root, name_of(root));
    // With the root /a/In, "Bills/May" that now lies at /a/In/Paid/May becomes "Paid/May".
    destination = stays_relative ? moved->substr(path_in(root, "").size()) : *moved;
  }

  // Text that isn't JSON is left alone. It is written anew only if a value has changed, so other
  // rules keep their text to the letter.
  void follow_in(std::string& json_text, const std::string& root) const {
    auto value = json::parse_if_json(json_text);
    if (!value) return;
    const json::Value before = *value;
    follow(*value, root);
    if (*value != before) json_text = json::to_json_string(*value);
  }

  // Empty where the word means none.
  std::string folder_called(std::string_view word, const std::string& root) const {
    using Kind = TemplateVariable::Kind;
    // "~" is treated as the placeholder for the home folder, so both find the same entry.
    TemplateVariable variable{.kind = Kind::kFolder, .name = "HOME"};
    if (word != "~") {
      if (!word.starts_with('{') || !word.ends_with('}')) return "";
      variable = canonical_template_variable(word.substr(1, word.size() - 2));
    }
    if (variable.kind == Kind::kPathApplied) return root;
    const auto folder = special_.find(variable.name);
    return variable.kind == Kind::kFolder && folder != special_.end() ? folder->second : "";
  }

  // Only a reference: the map must outlive this object.
  const RuleRoots& roots_;
  const Moved moved_;
  const std::map<std::string, std::string> special_ = special_folders();
};

// What a rule says of folders.
struct RuleWords {
  std::optional<std::string> scope;
  json::Value conditions;
  json::Value actions;
  bool operator==(const RuleWords&) const = default;
  static const json::Record record;
};
const json::Record RuleWords::record{
    "RuleWords",
    json::field("scope", &RuleWords::scope),
    json::field("conditions", &RuleWords::conditions),
    json::field("actions", &RuleWords::actions),
};

struct FollowedFolder {
  std::string from;
  RuleWords before;
  RuleWords after;
  static const json::Record record;
};
const json::Record FollowedFolder::record{
    "FollowedFolder",
    json::field("from", &FollowedFolder::from),
    json::field("before", &FollowedFolder::before),
    json::field("after", &FollowedFolder::after),
};

constexpr const char* kFollowedFolders = "folders_that_rules_followed";
using FollowedFolders = std::map<std::string, std::vector<FollowedFolder>>;  // By the ids of the rules.

// A damaged list counts as empty, so rules can still follow folders. What it held can't be taken
// back then, and the next write replaces it.
FollowedFolders read_followed_folders(const Connection& db) {
  try {
    return json::from_json<FollowedFolders>(read_setting_if_readable(db, kFollowedFolders).value_or("{}"));
  } catch (const json::ReadError& error) {
    log_warn("The list of folders that rules have followed is damaged: {}", error.what());
    return {};
  }
}

void write_followed_folders(const Connection& db, FollowedFolders all) {
  // Rules with nothing left to take back don't stay in the setting.
  std::erase_if(all, [](const auto& of_rule) { return of_rule.second.empty(); });
  write_setting(db, kFollowedFolders, json::to_json_string(all));
}

// Parsed, so that two rules compare by what they say and not by spaces in their JSON. Text that
// can't be parsed is compared as a plain string.
RuleWords words_of(const RuleRow& rule) {
  const auto read = [](const std::string& json_text) {
    return json::parse_if_json(json_text).value_or(json::Value(json_text));
  };
  return {rule.scope_folder_path, read(rule.conditions), read(rule.actions)};
}

// What a person has written since then holds.
RuleWords words_before(RuleWords now, const RuleWords& after, const RuleWords& before) {
  // Each part is judged alone. If only the conditions were edited after the rule had followed,
  // scope and actions go back while the edited conditions stay.
  const auto take_back = [&](auto part) {
    if (now.*part == after.*part) now.*part = before.*part;
  };
  take_back(&RuleWords::scope);
  take_back(&RuleWords::conditions);
  take_back(&RuleWords::actions);
  return now;
}

void rewrite(const Connection& db, RuleRow rule, const RuleWords& words) {
  // Without a change neither the row nor its version is touched.
  if (words == words_of(rule)) return;
  rule.scope_folder_path = words.scope;
  rule.conditions = json::to_json_string(words.conditions);
  rule.actions = json::to_json_string(words.actions);
  // Just after the version that it changes: a person's edit on another device is the later one.
  if (const auto version = parse_time(rule.updated_at.value_or("")))
    rule.updated_at = time_text(*version + std::chrono::microseconds(1));
  if (update_rule_row(db, rule)) log_info("Rule {} follows its folder", rule.id);
}

bool is_folder_there(const std::string& path) {
  using namespace std::chrono_literals;
  // A disk that isn't ready after two seconds counts as one without the folder. The rule then
  // keeps its new place, and a later call can ask again.
  if (ask_disk_for(path).wait_for(2s) != std::future_status::ready) return false;
  const auto facts = file_facts_behind_links(path);
  return facts && facts->kind == FileKind::kFolder;
}

}  // namespace

void follow_moved_folder(Database& database, const std::string& from, const std::string& to, Follow follow,
                         const RuleRoots& roots) {
  const FoldersInRules folders(roots, [&](const std::string& path) {
    // Swaps the beginning only: from /d/Bills to /d/Bills 2025, the path /d/Bills/May becomes
    // /d/Bills 2025/May.
    return is_within(path, from) ? std::optional(to + path.substr(from.size())) : std::nullopt;
  });
  try {
    const Connection db(database);
    // The list is read, changed and written together with the rules, so that neither can tell of a
    // step that the other lacks.
    db.transaction([&] {
      FollowedFolders all = read_followed_folders(db);
      for (const RuleRow& rule : rule_rows(db)) {
        RuleRow moved = rule;
        folders.follow(moved);
        const RuleWords before = words_of(rule), after = words_of(moved);
        if (after == before) continue;
        rewrite(db, rule, after);
        auto& followed = all[rule.id];
        // The steps form a chain as long as each one starts from the words that the last one left.
        // If the rule was edited in between, the older steps no longer lead to what it says now,
        // and are dropped.
        const bool goes_on = !followed.empty() && followed.back().after == before;
        if (!goes_on || follow == Follow::kForGood) followed.clear();
        // After "Bills" to "Bills 2025" to "Paid" the list holds both steps, and either old name
        // can come back. A move for good leaves an empty list, which is dropped on writing.
        if (follow == Follow::kWhileOldNameIsFree) followed.push_back({from, before, after});
      }
      write_followed_folders(db, std::move(all));
    });
  } catch (const DatabaseError& error) {
    log_warn("Rules keep the old place of a folder: {}", error.what());
  }
}

// The disks are asked first, outside the transaction, as each may take up to two seconds to
// answer. The list is read again inside it, since it may have changed meanwhile.
void return_to_old_folders(Database& database) {
  std::set<std::string> back;
  for (const auto& [id, followed] : read_followed_folders(database)) {
    for (const FollowedFolder& folder : followed) {
      if (is_folder_there(folder.from)) back.insert(folder.from);
    }
  }
  if (back.empty()) return;
  try {
    const Connection db(database);
    db.transaction([&] {
      FollowedFolders all = read_followed_folders(db);
      for (auto& [id, followed] : all) {
        const auto is_back = [&](const FollowedFolder& folder) { return back.contains(folder.from); };
        // The oldest step whose folder is back decides, and undoes all later ones. After A to B, B
        // to C and C to D, a new B finds the second step.
        const auto old = std::ranges::find_if(followed, is_back);
        if (old == followed.end()) continue;
        const auto rule = rule_row(db, id);
        // Compared with the end of the chain, D, as that is what the rule says unless someone has
        // edited it, but set to the words from before the found step, B.
        if (rule) rewrite(db, *rule, words_before(words_of(*rule), followed.back().after, old->before));
        // The steps before it stay, here A to B, so that A can still come back. If the rule itself
        // is gone, its steps are dropped all the same.
        followed.erase(old, followed.end());
      }
      write_followed_folders(db, std::move(all));
    });
  } catch (const DatabaseError& error) {
    log_warn("Rules keep the new place of a folder: {}", error.what());
  }
}

std::set<std::string> folders_in_rules(const Connection& db, const std::string& outer,
                                       const RuleRoots& roots) {
  std::set<std::string> named;
  const FoldersInRules folders(roots, [&](const std::string& path) {
    // The added name makes the path itself one of the ancestors. Below /d, the path /d/Bills/May
    // thus gives /d/Bills and /d/Bills/May, but not /d.
    const std::string file = path + "/file";
    for (const std::string_view folder : folder_ancestors(file)) {
      if (folder != outer && is_within(folder, outer)) named.emplace(folder);
    }
    // No answer means no move, so the walk changes nothing and serves only to visit the paths.
    return std::nullopt;
  });
  for (RuleRow& rule : rule_rows(db)) folders.follow(rule);
  return named;
}

}  // namespace quorva::rules
