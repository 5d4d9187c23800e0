// Where the program lies on this computer, and what can be done about it there.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "json/record.h"

namespace quorva {

struct InstallLocation {
  bool should_offer_move = false;
  std::string kind = "unsupported";
  std::string app_path;
  bool translocated = false;
  static const json::Record record;
};

struct SelfUpdateCheck {
  bool viable = false;
  std::optional<std::string> reason;  // "read_only"
  std::string app_path;
  static const json::Record record;
};

// An update puts a new file in the program's place, so it must be possible to write to its folder.
SelfUpdateCheck check_self_update(const std::filesystem::path& program);

}  // namespace quorva
