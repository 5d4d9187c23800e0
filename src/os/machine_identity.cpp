#include "os/machine_identity.h"

#include <unistd.h>

#include <array>
#include <fstream>

namespace quorva {
namespace {

// Stands for every computer that has neither a machine id nor a name.
constexpr const char* kNamelessComputer = "nameless-linux";

std::string first_word(const std::filesystem::path& file) {
  std::ifstream in(file);
  std::string word;
  in >> word;
  return word;
}

}  // namespace

std::string host_name() {
  std::array<char, 256> name{};
  if (gethostname(name.data(), name.size() - 1) != 0) return {};
  return name.data();
}

std::string machine_identity() {
  return machine_identity("/", host_name());
}

std::string machine_identity(const std::filesystem::path& system_root, const std::string& host_name) {
  for (const char* file : {"etc/machine-id", "var/lib/dbus/machine-id"}) {
    std::string id = first_word(system_root / file);
    // "uninitialized" stands there only until the first start is over, so it must not become part of a key.
    if (!id.empty() && id != "uninitialized") return id;
  }
  return host_name.empty() ? kNamelessComputer : host_name;
}

}  // namespace quorva
