/*
 * Keeps lists of paths by Space as JSON in the settings, under the name of the list. Adding reads
 * the whole list, extends it in memory and stores it whole. follow_moved_folder() changes just the
 * map it is given, so storing that is left to its caller.
 */
#include "spaces/watching/waiting_files.h"

#include <algorithm>
#include <iterator>
#include <set>

#include "base/log.h"
#include "base/paths.h"
#include "db/settings.h"
#include "json/record.h"

namespace quorva::spaces {

WaitingFiles read_waiting_files(Database& db, const char* list) {
  try {
    // A list that was not stored yet reads as "{}", so it gives an empty map without a warning.
    return json::from_json<WaitingFiles>(read_setting_if_readable(db, list).value_or("{}"));
  } catch (const json::ReadError& error) {
    log_warn("Watcher: the list of waiting files is damaged: {}", error.what());
    return {};
  }
}

void store_waiting_files(Database& db, const WaitingFiles& files, const char* list) {
  if (files == read_waiting_files(db, list)) return;
  try {
    write_setting(db, list, json::to_json_string(files));
  } catch (const DatabaseError& error) {
    log_warn("Watcher: could not store which files wait: {}", error.what());
  }
}

void add_waiting_files(Database& database, const std::string& space_id, const std::vector<std::string>& paths,
                       const char* list) {
  const Connection db(database);
  WaitingFiles files = read_waiting_files(database, list);
  std::vector<std::string>& all = files[space_id];
  // `known` holds copies, taken before the first path is appended, because growing `all` may move
  // its strings.
  std::ranges::copy_if(
      paths, std::back_inserter(all),
      [known = std::set(all.begin(), all.end())](auto& path) { return !known.contains(path); });
  store_waiting_files(database, files, list);
}

void follow_moved_folder(WaitingFiles& files, const std::string& from, const std::string& to) {
  for (auto& [id, paths] : files) {
    for (std::string& path : paths) {
      // When /a/b moves to /c, /a/b/x.txt keeps its "/x.txt" and becomes /c/x.txt.
      if (is_within(path, from)) path = to + path.substr(from.size());
    }
  }
}

}  // namespace quorva::spaces
