// The automations that a person has written.
#pragma once

#include <string>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

struct ScopedRule {
  std::string name;
  std::string folder;  // As it was written.
};
std::vector<ScopedRule> enabled_rules_with_folder(const Connection& db);

}  // namespace quorva
