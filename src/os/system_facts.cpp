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
std::string distribution_version(const std::filesystem::path& release_file) {
  constexpr std::string_view kKey = "VERSION_ID=";
  std::ifstream in(release_file);
  for (std::string line; std::getline(in, line);) {
    if (!line.starts_with(kKey)) continue;
    std::string value = line.substr(kKey.size());
    std::erase_if(value, [](char c) { return c == '"' || c == '\''; });
    return value;
  }
  return {};
}

}  // namespace

OsInfo system_facts(const std::filesystem::path& release_file) {
  utsname system{};
  uname(&system);
  return {"Linux", distribution_version(release_file), system.machine};
}

}  // namespace quorva
