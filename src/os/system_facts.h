// The system that the program runs on, as people know it.
#pragma once

#include <filesystem>
#include <string>

namespace quorva {

struct SystemFacts {
  std::string os;       // "Linux"
  std::string version;  // Of the distribution, such as "12"; empty when it has none.
  std::string arch;     // Such as "x86_64".
};

SystemFacts system_facts(const std::filesystem::path& release_file = "/etc/os-release");

}  // namespace quorva
