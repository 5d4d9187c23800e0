// Sends: which file was handed to which site or program, and the audit report on them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva::handoff {

struct Send {
  std::string path;  // The file is not read: its content is known by the index, or not at all.
  std::optional<std::string> dest_app;
  std::optional<std::string> dest_host;
  std::string surface;
};

void record_egress(Database& database, const Send& send);  // A failure is only logged.

// Throws DatabaseError: an audit must not call a log empty that it could not read.
std::string egress_digest_report(Database& database, std::string_view since, std::string_view period_label);

}  // namespace quorva::handoff
