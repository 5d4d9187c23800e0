/*
 * Creates a team together with its owner, reads it back and changes which settings it locks. The
 * locked keys lie in one column as a JSON array, which `lock_settings` writes and `find_team`
 * parses. `create_team` answers through `find_team`, so its result includes what the table filled
 * in.
 */
#include "service/teams/teams.h"

#include <algorithm>
#include <set>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/text.h"
#include "net/refusals.h"
#include "service/teams/members.h"

namespace quorva::service {
namespace {

constexpr size_t kLongestName = 100;

}  // namespace

Team create_team(const Connection& db, const std::string& owner, const std::string& given_name,
                 const std::string& billing_email) {
  const std::string_view name = trim(given_name);
  // Cutting to 100 characters must change nothing: a name of 100 passes, one of 101 is refused.
  if (name.empty() || first_characters(name, kLongestName) != name) {
    throw Refusal(400, refusals::kTeamNameLength);
  }
  const std::string id = random_uuid();
  const std::string now = stored_now();
  // A team without a member could be reached by nobody, so both rows are written or neither.
  db.transaction([&] {
    db.run("INSERT INTO teams (id, name, billing_email, created_at, updated_at) VALUES (?, ?, ?, ?, ?)", id,
           name, checked_email(billing_email), now, now);
    add_member(db, id, owner, Role::kOwner);
  });
  return find_team(db, id);
}

Team find_team(const Connection& db, const std::string& id) {
  const auto team = db.first(
      "SELECT name, billing_email, locked_settings, created_at, updated_at FROM teams WHERE id = ?",
      [&](const Row& row) {
        return Team{id,          row.text(0),
                    row.text(1), json::from_json<std::vector<std::string>>(row.text(2)),
                    row.text(3), row.text(4)};
      },
      id);
  if (!team) throw Refusal(404, refusals::kTeamNotFound);
  return *team;
}

void lock_settings(const Connection& db, const std::string& team, const std::vector<std::string>& keys) {
  std::vector<std::string> locked;
  for (const char* lock : kLocks) {
    if (std::ranges::find(keys, lock) != keys.end()) locked.emplace_back(lock);
  }
  // Unknown keys show up as a difference in size: "auto_update" twice and "x" give one lock but
  // two distinct keys. An empty list passes and unlocks everything.
  if (locked.size() != std::set(keys.begin(), keys.end()).size()) {
    throw Refusal(400, "Only ai_strategy, ai_provider, analytics_opt_in and auto_update can be locked.");
  }
  db.run("UPDATE teams SET locked_settings = ?, updated_at = ? WHERE id = ?", json::to_json_string(locked),
         stored_now(), team);
}

}  // namespace quorva::service
