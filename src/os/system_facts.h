// The system that the program runs on, as people know it.
#pragma once

#include <filesystem>
#include <string>

#include "json/record.h"

namespace quorva {

struct OsInfo {
  std::string os;       // "Linux"
  std::string version;  // Of the distribution, such as "12"; empty when it has none.
  std::string arch;     // Such as "x86_64".
  static const json::Record record;
};

OsInfo system_facts(const std::filesystem::path& release_file = "/etc/os-release");

}  // namespace quorva
