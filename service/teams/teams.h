// Teams, and their policy: the settings that members cannot change.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "db/engine/database.h"

namespace quorva::service {

struct Team {
  std::string id;
  std::string name;
  std::string billing_email;
  std::vector<std::string> locked_settings;
  std::string created_at;
  std::string updated_at;
};

inline constexpr std::array kLocks{"ai_strategy", "ai_provider", "analytics_opt_in", "auto_update"};

// These throw Refusal.
Team create_team(const Connection& db, const std::string& owner, const std::string& name,
                 const std::string& billing_email);
Team find_team(const Connection& db, const std::string& id);
void lock_settings(const Connection& db, const std::string& team, const std::vector<std::string>& keys);

}  // namespace quorva::service
