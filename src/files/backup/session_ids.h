// The id of a run's entry in History, which is also the name of its backup. It tells whether a person began
// the run: a watched folder makes a backup for every file, and those must not push out the person's own.
#pragma once

#include <string>
#include <string_view>

#include "base/bytes.h"

namespace quorva {

inline constexpr std::string_view kUnattendedPrefix = "auto_";
// In the name of a further backup of the same entry, behind its id: "auto_1234~5678.zip".
inline constexpr char kBackupPart = '~';

inline std::string new_session_id(bool is_unattended) {
  return std::string(is_unattended ? kUnattendedPrefix : "") + random_uuid();
}

}  // namespace quorva
