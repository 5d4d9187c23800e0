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
    {"ai_provider", "AI provider", "At which company they use their own key."},
    {"analytics_opt_in", "Error reporting",
     "Its row under General. What they consent to under Privacy stays their own choice."},
    {"auto_update", "Updates", "The controls for updates under About."},
}};

// These throw Refusal.
Team create_team(const Connection& db, const std::string& owner, const std::string& name,
                 const std::string& billing_email);
Team find_team(const Connection& db, const std::string& id);
void lock_settings(const Connection& db, const std::string& team, const std::vector<std::string>& keys);

}  // namespace quorva::service
