#include "rules/run/moved_folders.h"

#include <tuple>

#include "base/log.h"
#include "base/paths.h"
#include "db/rules.h"
#include "json/value.h"
#include "os/folders.h"
#include "rules/language/folders.h"

namespace quorva::rules {
namespace {

class MovedFolder {
 public:
  MovedFolder(const std::string& from, const std::string& to) : from_(from), to_(to) {
    try {
      home_ = home_folder();
    } catch (const Error&) {
      // Then no rule can begin with "~".
    }
  }

  void follow(std::string& text) const {
    const bool is_in_home = !home_.empty() && (text == "~" || text.starts_with("~/"));
    const std::string path = is_in_home ? home_ + text.substr(1) : text;
    if (!is_within(path, from_)) return;
    text = to_ + path.substr(from_.size());
    // On other devices the home folder may have another name.
    if (is_in_home && is_within(text, home_)) text = "~" + text.substr(home_.size());
  }

  void follow(json::Value& value, const std::string& root) const {
    if (auto* text = value.get<std::string>()) return follow(*text);
    if (auto* list = value.get<json::Value::Array>()) {
      for (json::Value& each : *list) follow(each, root);
    } else if (auto* fields = value.get<json::Value::Object>()) {
      for (auto& [name, each] : *fields) {
        follow(each, root);
        if (name == "destination" && each.get<std::string>()) follow_relative(*each.get<std::string>(), root);
      }
    }
  }

  // One that counts from `root`. The name of that folder itself means the folder: see language/destination.h.
  void follow_relative(std::string& destination, const std::string& root) const {
    const std::string path = path_in(root, destination);
    const bool is_relative = !root.empty() && destination.find_first_of("/~.") != 0;
    if (!is_relative || destination == name_of(root) || !is_within(path, from_)) return;
    const std::string moved = to_ + path.substr(from_.size());
    const bool stays_relative = is_within(moved, root) && moved != path_in(root, name_of(root));
    destination = stays_relative ? moved.substr(path_in(root, "").size()) : moved;
  }

  void follow_in(std::string& json_text, const std::string& root = "") const {
    auto value = json::parse_if_json(json_text);
    if (!value) return;
    const json::Value before = *value;
    follow(*value, root);
    if (*value != before) json_text = json::to_json_string(*value);
  }

 private:
  const std::string& from_;
  const std::string& to_;
  std::string home_;
};

}  // namespace

void follow_moved_folder(Database& database, const std::string& from, const std::string& to,
                         const std::map<std::string, std::string>& roots) {
  const MovedFolder moved(from, to);
  try {
    const Connection db(database);
    db.transaction([&] {
      for (RuleRow& rule : rule_rows(db)) {
        const RuleRow before = rule;
        if (rule.scope_folder_path) moved.follow(*rule.scope_folder_path);
        moved.follow_in(rule.conditions);
        const auto root = roots.find(rule.id);
        moved.follow_in(rule.actions, root == roots.end() ? "" : root->second);
        const auto said = [](const RuleRow& row) {
          return std::tie(row.scope_folder_path, row.conditions, row.actions);
        };
        if (said(rule) == said(before)) continue;
        rule.updated_at = rule_edit_time(db, rule.id);
        if (update_rule_row(db, rule)) log_info("Rule {} follows its folder", rule.id);
      }
    });
  } catch (const DatabaseError& error) {
    log_warn("Rules keep the old place of a folder: {}", error.what());
  }
}

}  // namespace quorva::rules
