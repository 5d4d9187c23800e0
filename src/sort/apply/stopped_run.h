// A run that moves files was stopped by the person, who wants them where they were.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

struct PutBack {
  size_t moved = 0;     // What History knew of the whole entry.
  size_t restored = 0;  // Of these.
  size_t kept = 0;      // Still lie where the entry's runs had put them.
  bool is_whole = false;
};
// The run's entry is closed first. `command` is told in the log.
PutBack put_back_stopped_run(Database& db, const std::string& session_id, std::string_view command);

}  // namespace quorva
