#include "knowledge/graph/pulled_entities.h"

#include <algorithm>

#include "base/clock.h"
#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/edit_stamp.h"
#include "knowledge/graph/entity_edits.h"
#include "knowledge/graph/entity_text_row.h"
#include "knowledge/graph/hlc.h"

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

std::string PulledEntities::meet(const std::string& id) {
  note_team_knows(db_, team_, id);
  return entity_here(db_, id);
}

std::string PulledEntities::meet(const std::string& id, const std::string& hlc, const TeamWords& words) {
  note_team_words(db_, team_, id, hlc, words);
  return entity_here(db_, id);
}

void PulledEntities::write(const PulledEntity& entity) {
  const std::string name = normalized_name(entity.name), former = normalized_name(entity.former_name);
  const bool is_new = !db_.exists("SELECT 1 FROM entities WHERE id = ?", entity.id);
  const auto once = live_entity_once_named(db_, former);
  const bool is_taken = once && *once != entity.id && name_of(db_, *once) != former;
  // Who has met both keeps them apart. What no colleague knows of is nothing to them.
  if (is_taken && is_new && id_in_team(db_, team_, *once)) rivals_[entity.id] = *once;

  const std::string name_before = name_of(db_, entity.id);
  for (const std::string& before : {name_before, former}) {
    if (before.empty() || before == name) continue;
    if (is_taken && before == former && before != name_before) continue;  // Our files mean that one.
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
}

void PulledEntities::remove_perhaps_merged(const std::string& id, const std::string& hlc) {
  remove(id, hlc);
  merged_.insert(id);
}

void PulledEntities::forget_read(const std::string& kind, const std::string& fingerprint,
                                 const std::string& hlc) {
  forgotten_[{kind, fingerprint}] = hlc;
}

bool PulledEntities::join(const std::string& loser, const std::string& survivor) {
  // Should one be unknown here, its older corrections may still come.
  for (const std::string& id : {loser, survivor}) {
    if (!db_.exists("SELECT 1 FROM entities WHERE id = ?", id)) remove(id, HlcStamp().text());
  }
  const std::string one = meet(survivor), other = meet(loser);
  if (one == other) return false;
  join_corrections(db_, one, other);
  written_.insert(one);
  return true;
}

void PulledEntities::settle_names() {
  for (const auto& [id, rival] : rivals_) {
    const std::string one = entity_here(db_, id), other = entity_here(db_, rival);
    if (one != other && is_live(db_, one) && is_live(db_, other)) join_here(one, other);
  }
  for (const std::string& id : std::set(written_)) claim_name(id);
  for (const std::string& name : former_names_) correct_what_was_read(name);
  for (const std::string& id : merged_) {
    if (!is_live(db_, id) && entity_here(db_, id) == id) pass_on(id, name_of(db_, id));
  }
  if (!forgotten_.empty()) delete_what_was_read();
}

void PulledEntities::claim_name(const std::string& id) {
  const std::string name = name_of(db_, id);
  const auto other = live_entity_named(db_, name);
  if (other && other != id && is_live(db_, id)) join_here(id, *other);
  db_.run("UPDATE entities SET normalized_name = ?1 WHERE normalized_name IS NULL AND id IN (?2, ?3)", name,
          id, other.value_or(id));
}

// What our files call by the name that somebody has corrected is that entity, unless a person here has said
// otherwise.
void PulledEntities::correct_what_was_read(const std::string& former_name) {
  const auto read = live_entity_named(db_, former_name);
  const auto corrected = live_entity_once_named(db_, former_name);
  if (read && corrected && read != corrected && !is_user_edited(db_, *read)) {
    merge_entity_into(db_, *corrected, *read);
  }
}

// All devices of a team must choose alike between two that the team knows. Of any other its members would
// only see that their own one is gone.
void PulledEntities::join_here(const std::string& id, const std::string& other) {
  const auto known = id_in_team(db_, team_, id), other_known = id_in_team(db_, team_, other);
  const bool other_stays = known && other_known && *other_known < *known;
  const std::string& survivor = other_stays ? other : id;
  join_corrections(db_, survivor, other_stays ? id : other);
  written_.insert(survivor);
  if (known && other_known) tell_joined(std::max(*known, *other_known), survivor);
}

void PulledEntities::tell_joined(const std::string& loser, const std::string& survivor) {
  quorva::tell_joined(db_, node_, team_, loser, survivor);
}

// What our files say about the loser belongs to the survivor, whom the next reading would find under that
// name.
void PulledEntities::pass_on(const std::string& deleted, const std::string& name) {
  if (name.empty()) return;
  auto heir = live_entity_named(db_, name);
  if (!heir) heir = live_entity_once_named(db_, name);
  if (heir) pass_on_entity(db_, *heir, deleted);
}

void PulledEntities::delete_what_was_read() {
  std::map<std::string, std::string> deleted;  // With their stamps.
  db_.each("SELECT id, kind, name FROM entities WHERE tombstone = 0 AND user_edited = 0",
           [&](const Row& row) {
             const auto found = forgotten_.find({row.text(1), name_fingerprint(row.text(2))});
             if (found != forgotten_.end()) deleted.emplace(row.text(0), found->second);
           });
  for (const auto& [id, hlc] : deleted) delete_entity_as(db_, id, hlc);
}

}  // namespace quorva
