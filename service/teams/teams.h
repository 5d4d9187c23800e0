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

struct Lock {
  const char* key;
  const char* label;
  const char* hint;
};
inline constexpr std::array<Lock, 4> kLocks{{
    {"ai_strategy", "Where AI runs", "Quorva Cloud, a local model, or their own key."},
    {"ai_provider", "AI provider", "Which provider, model and key they use."},
    {"analytics_opt_in", "Usage analytics", "Whether Quorva counts which features they use."},
    {"auto_update", "Updates", "Looking for updates by hand, under About."},
}};

// These throw Refusal.
Team create_team(const Connection& db, const std::string& owner, const std::string& name,
                 const std::string& billing_email);
Team find_team(const Connection& db, const std::string& id);
void lock_settings(const Connection& db, const std::string& team, const std::vector<std::string>& keys);

}  // namespace quorva::service
