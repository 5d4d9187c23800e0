/*
 * Collects the system's name and version from the os-release file and the processor type from
 * uname.
 */
#include "os/system_facts.h"

#include <sys/utsname.h>

#include <fstream>
#include <string_view>

namespace quorva {

const json::Record OsInfo::record{
    "OsInfo",
    json::field("os", &OsInfo::os),
    json::field("version", &OsInfo::version),
    json::field("arch", &OsInfo::arch),
};

namespace {

// The file holds lines such as VERSION_ID="12".
std::string release_fact(const std::filesystem::path& release_file, std::string_view key) {
  // A missing file leaves the stream failed, so the loop is skipped and the answer is empty.
  std::ifstream in(release_file);
  for (std::string line; std::getline(in, line);) {
    // Compared at the line's start, so "NAME=" does not match "PRETTY_NAME=". The first match
    // wins.
    if (!line.starts_with(key)) continue;
    std::string value = line.substr(key.size());
    std::erase_if(value, [](char c) { return c == '"' || c == '\''; });
    return value;
  }
  return {};
}

}  // namespace

OsInfo system_facts(const std::filesystem::path& release_file) {
  utsname system{};
  uname(&system);
  const std::string name = release_fact(release_file, "NAME=");
  return {name.empty() ? "Linux" : name, release_fact(release_file, "VERSION_ID="), system.machine};
}

}  // namespace quorva
