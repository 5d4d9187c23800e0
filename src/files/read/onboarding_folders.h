// The folders that a new user is likely to want in order first.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "json/record.h"

namespace quorva {

struct OnboardingFolder {
  std::string name;  // In English, whatever the folder is called.
  std::string path;
  uint64_t file_count = 0;
  static const json::Record record;
};

// Those that hold files. Throws Error when there is no home folder.
std::vector<OnboardingFolder> suggest_onboarding_folders();

}  // namespace quorva
