// The manifest of a newer release, asked from Quorva's site. Nothing in it is believed before its signature.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "app/update/release.h"
#include "base/task.h"
#include "json/record.h"

namespace quorva::update {

struct Manifest {
  std::string version;
  std::string target;  // "linux"
  std::string arch;
  std::optional<std::string> date;
  std::optional<std::string> notes;
  std::string file;  // The zip, below /download/.
  uint64_t size = 0;
  std::string sha256;  // In hex.
  static const json::Record record;
};

// Nothing unless it is newer than the running program. Throws Error for one that is not signed with the key
// of this release, or is made for another system.
std::optional<Manifest> ask_for_newer(const Release& release, const Run& run);

}  // namespace quorva::update
