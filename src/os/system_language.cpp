#include "os/system_language.h"

#include <cstdlib>

#include "base/text.h"

namespace quorva {

std::string preferred_system_language() {
  for (const char* name : {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* const value = std::getenv(name);
    if (value && *value) return std::string(split(value, ':').front());
  }
  return "";
}

}  // namespace quorva
