#include "spaces/watching/waiting_files.h"

#include "base/log.h"
#include "db/settings.h"
#include "json/record.h"

namespace quorva::spaces {
namespace {

constexpr const char* kWaitingFiles = "files_waiting_in_spaces";

}  // namespace

WaitingFiles read_waiting_files(Database& db) {
  try {
    return json::from_json<WaitingFiles>(read_setting_if_readable(db, kWaitingFiles).value_or("{}"));
  } catch (const json::ReadError& error) {
    log_warn("Watcher: the list of waiting files is damaged: {}", error.what());
    return {};
  }
}

void store_waiting_files(Database& db, const WaitingFiles& files) {
  if (files == read_waiting_files(db)) return;
  try {
    write_setting(db, kWaitingFiles, json::to_json_string(files));
  } catch (const DatabaseError& error) {
    log_warn("Watcher: could not store which files wait: {}", error.what());
  }
}

}  // namespace quorva::spaces
