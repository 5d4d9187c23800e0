#include "knowledge/graph/pulled_entities.h"

#include "base/clock.h"
#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/duplicate_entities.h"
#include "knowledge/graph/edit_stamp.h"
#include "knowledge/graph/entity_teams.h"
#include "knowledge/graph/entity_text_row.h"

namespace quorva {
namespace {

std::string first_text(const Row& row) {
  return row.text(0);
}

// Normalized. Empty for an entity that is unknown, or of which only the deletion is known.
std::string name_of(const Connection& db, const std::string& id) {
  return normalized_name(db.first("SELECT name FROM entities WHERE id = ?", first_text, id).value_or(""));
}

std::optional<std::string> live_entity_named(const Connection& db, const std::string& name) {
  return db.first("SELECT id FROM entities WHERE normalized_name = ? AND tombstone = 0", first_text, name);
}

std::optional<std::string> live_entity_once_named(const Connection& db, const std::string& name) {
  return db.first(
      "SELECT id FROM entity_former_names former JOIN entities ON id = entity_id"
      " WHERE former.normalized_name = ? AND tombstone = 0",
      first_text, name);
}

bool is_live(const Connection& db, const std::string& id) {
  return db.exists("SELECT 1 FROM entities WHERE id = ? AND tombstone = 0", id);
}

bool is_user_edited(const Connection& db, const std::string& id) {
  return db.exists("SELECT 1 FROM entities WHERE id = ? AND user_edited = 1", id);
}

}  // namespace

void PulledEntities::write(const PulledEntity& entity) {
  for (const std::string& before : {name_of(db_, entity.id), normalized_name(entity.former_name)}) {
    if (before.empty() || before == normalized_name(entity.name)) continue;
    former_names_.insert(before);
    db_.run("INSERT OR REPLACE INTO entity_former_names (normalized_name, entity_id) VALUES (?, ?)", before,
            entity.id);
  }
  swap_entity_text_row(db_, entity.id, [&] {
    db_.run(R"sql(
      INSERT INTO entities (id, hlc, kind, name, properties, source_file_path, created_by, created_at,
                            updated_at, visibility, user_edited)
      VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?8, 'team', 1)
      ON CONFLICT (id) DO UPDATE SET hlc = ?2, kind = ?3, name = ?4, properties = ?5, updated_at = ?8,
                                     normalized_name = NULL, tombstone = 0, user_edited = 1)sql",
            entity.id, entity.hlc, entity.kind, entity.name, entity.properties, entity.source_file_path,
            entity.created_by, time_text(wall_now()));
  });
  note_team_knows(db_, team_, entity.id);
  written_.insert(entity.id);
}

void PulledEntities::remove(const std::string& id, const std::string& hlc) {
  swap_entity_text_row(db_, id, [&] {
    db_.run(R"sql(
      INSERT INTO entities (id, hlc, kind, name, normalized_name, created_at, updated_at, visibility, tombstone,
                            user_edited)
      VALUES (?1, ?2, '', '', '', ?3, ?3, 'team', 1, 1)
      ON CONFLICT (id) DO UPDATE SET hlc = ?2, updated_at = ?3, tombstone = 1, user_edited = 1)sql",
            id, hlc, time_text(wall_now()));
  });
  removed_.insert(id);
}

void PulledEntities::settle_names() {
  for (const std::string& id : written_) claim_name(id, name_of(db_, id));
  for (const std::string& name : former_names_) correct_what_was_read(name);
  for (const std::string& id : removed_) {
    if (!is_live(db_, id)) pass_on(id, name_of(db_, id));
  }
}

// All devices of the team must choose alike between two entities that it knows. Of any other it would only
// see that its own one is gone.
void PulledEntities::claim_name(const std::string& id, const std::string& name) {
  if (const auto other = live_entity_named(db_, name); other && is_live(db_, id)) {
    *other < id&& team_knows(db_, team_, *other) ? merge(*other, id) : merge(id, *other);
  }
  db_.run("UPDATE entities SET normalized_name = ? WHERE id = ?", name, id);
}

// What our files call by the name that somebody has corrected is that entity, unless a person here has said
// otherwise.
void PulledEntities::correct_what_was_read(const std::string& former_name) {
  const auto read = live_entity_named(db_, former_name);
  const auto corrected = live_entity_once_named(db_, former_name);
  if (read && corrected && read != corrected && !is_user_edited(db_, *read)) merge(*corrected, *read);
}

void PulledEntities::merge(const std::string& survivor, const std::string& loser) {
  merge_entity_into(db_, survivor, loser);
  if (!team_knows(db_, team_, loser)) return;
  const EditStamp stamp = make_edit_stamp(db_, node_);
  db_.run("UPDATE entities SET hlc = ?, updated_at = ? WHERE id = ?", stamp.hlc, stamp.now, loser);
  record_sync_event(db_, stamp, team_, {"delete", "entity", loser, std::nullopt});
}

// A merge that another device has made comes here as the loser's deletion. What our files say about the loser
// belongs to the survivor, whom the next reading would find under that name.
void PulledEntities::pass_on(const std::string& deleted, const std::string& name) {
  if (name.empty()) return;
  auto heir = live_entity_named(db_, name);
  if (!heir) heir = live_entity_once_named(db_, name);
  if (heir) merge_entity_into(db_, *heir, deleted);
}

}  // namespace quorva
