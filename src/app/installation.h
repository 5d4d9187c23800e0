// Where the program lies on this computer.
#pragma once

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

}  // namespace quorva
