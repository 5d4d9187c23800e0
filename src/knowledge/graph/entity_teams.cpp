/*
 * Stores and looks up pairs of team and entity; a pair that would break a uniqueness constraint of
 * the table is skipped without an error.
 */
#include "knowledge/graph/entity_teams.h"

namespace quorva {

void note_team_knows(const Connection& db, std::string_view team, std::string_view entity_id) {
  if (team.empty()) return;
  db.run("INSERT OR IGNORE INTO entity_teams (team, entity_id) VALUES (?, ?)", team, entity_id);
}

bool team_knows(const Connection& db, std::string_view team, std::string_view entity_id) {
  return db.exists("SELECT 1 FROM entity_teams WHERE team = ? AND entity_id = ?", team, entity_id);
}

}  // namespace quorva
