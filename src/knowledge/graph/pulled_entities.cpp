/*
 * Takes in a team's entity changes in two phases. Writing, removing and joining record the team's
 * words at once and note the ids that need more work; settle() then brings the rows here up to
 * date, joins those that prove to be the same and passes on what merged entities held. Until
 * settle() has run, rows may not show what was said, so it has to follow the other calls.
 */
#include "knowledge/graph/pulled_entities.h"

#include "base/clock.h"
#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/edit_stamp.h"
#include "knowledge/graph/entity_edits.h"
#include "knowledge/graph/joined_entities.h"
#include "knowledge/graph/said_words.h"

namespace quorva {
namespace {

std::string first_text(const Row& row) {
  return row.text(0);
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

}  // namespace

// Answers the id by which the team knows it. Here it gets a row, which is shown in the end.
std::string PulledEntities::meet(const std::string& id, const std::string& read_name,
                                 const PulledEntity& entity) {
  // A new row starts as a nameless tombstone marked as edited, so it is not live until show_entity
  // finds a reason, and nothing in it passes for something read here. An existing row stays as it
  // is.
  db_.run(R"sql(
            INSERT OR IGNORE INTO entities (id, kind, name, normalized_name, source_file_path, created_by,
              created_at, updated_at, visibility, tombstone, user_edited)
            VALUES (?1, '', '', '', ?2, ?3, ?4, ?4, 'team', 1, 1))sql",
          id, entity.source_file_path, entity.created_by, time_text(wall_now()));
  // This matters for a row that already existed: its reading is saved before settle() shows the
  // team's words over it.
  keep_what_was_read(db_, id);
  meet_in_team(db_, team_, id, read_name);
  met_.insert(id);
  return *id_in_team(db_, team_, id);
}

bool PulledEntities::write(const PulledEntity& entity) {
  const std::string known =
      meet(entity.id, entity.former_name.empty() ? entity.name : entity.former_name, entity);
  bool is_news = say(db_, team_, known, kLife, entity.hlc, kLive);
  const auto say_field = [&](std::string_view field, const std::string& text) {
    const bool is_changed = !entity.changed || entity.changed->contains(std::string(field));
    // The operator |= calls say() even after earlier news, where || would skip the remaining
    // fields. An unchanged field gets the files' stamp, as in introduce_to_team, and not the time
    // of this edit.
    is_news |= say(db_, team_, known, field, is_changed ? entity.hlc : stamp_of_files(entity.id), text);
  };
  say_field(kKind, entity.kind);
  say_field(kName, entity.name);
  say_field(kProperties, entity.properties);
  // The team knows this id under another one, so settle() calls tell_joined for the pair.
  if (is_news && known != entity.id) late_.insert(entity.id);
  return is_news;
}

bool PulledEntities::remove(const std::string& id, const std::string& hlc) {
  return say(db_, team_, meet(id, ""), kLife, hlc, kDeleted);
}

bool PulledEntities::remove_perhaps_merged(const std::string& id, const std::string& hlc) {
  const std::string known = meet(id, "");
  // Another id that the team knows as the same one shows that the entity was joined there, so the
  // deletion is not recorded.
  const bool is_joined = db_.exists(
      "SELECT 1 FROM team_entities WHERE team = ? AND known_as = ? AND entity_id <> ?", team_, known, id);
  if (is_joined || !remove(id, hlc)) return false;
  // Whether its data goes to an heir is decided in settle(), once the deletion has been shown.
  merged_.insert(id);
  return true;
}

void PulledEntities::forget_read(const std::string& kind, const std::string& fingerprint,
                                 const std::string& hlc) {
  forgotten_[{kind, fingerprint}] = hlc;
}

bool PulledEntities::join(const std::string& id, const std::string& other) {
  // Both ids are met before the comparison, so each has a row here even when the team already
  // holds them as one.
  if (meet(id, "") == meet(other, "")) return false;
  join_in_team(db_, team_, id, other);
  join_here(id, other);
  return true;
}

void PulledEntities::settle() {
  // Earlier versions have brought it back.
  for (const std::string& id : late_) tell_joined(db_, node_, team_, id, *id_in_team(db_, team_, id));
  join_namesakes();
  // A join may have put another row in charge of this id, and that is the one to show.
  for (const std::string& id : met_) show_entity(db_, entity_here(db_, id));
  for (const std::string& id : met_) join_what_was_read(id);
  for (const std::string& id : merged_) {
    // Other words may keep the entity live, and a joined one has already passed on its data. Both
    // are left alone.
    if (!is_live(db_, id) && entity_here(db_, id) == id) pass_on(id);
  }
  settle_names(db_);
  // This comes after the joins, so that rows they have marked as edited are spared.
  if (!forgotten_.empty()) delete_what_was_read();
}

void PulledEntities::join_namesakes() {
  // A join can bring out further namesakes, so the list is fetched until it is empty. Within one
  // list, earlier pairs may settle later ones: after (a, b) and (b, c), the pair (a, c) is already
  // one and is skipped.
  for (auto pairs = namesakes_in_team(db_, team_); !pairs.empty(); pairs = namesakes_in_team(db_, team_)) {
    for (const auto& [id, other] : pairs) {
      const auto known = id_in_team(db_, team_, id), other_known = id_in_team(db_, team_, other);
      if (known == other_known) continue;
      tell_joined(db_, node_, team_, *known, *other_known);
      join_here(id, other);
    }
  }
}

void PulledEntities::join_here(const std::string& id, const std::string& other) {
  const std::string one = entity_here(db_, id), two = entity_here(db_, other);
  if (one != two) join_entities(db_, one, two);
}

// What our files call by the name that others have read is the same, whatever anybody calls it by now, and
// also when somebody has deleted it.
void PulledEntities::join_what_was_read(const std::string& id) {
  for (const std::string& read : read_names_in_team(db_, team_, *id_in_team(db_, team_, id))) {
    const std::string name = normalized_name(read);
    if (name.empty()) continue;
    const std::vector<std::string> same = db_.all(
        "SELECT COALESCE(joined_to, id) FROM entities WHERE normalized_name = ?1"
        " UNION SELECT entity_id FROM entity_former_names WHERE normalized_name = ?1",
        first_text, name);
    for (const std::string& other : same) {
      // The query also finds rows that bear the name through a correction. Files here did not call
      // them so, and they are not joined.
      if (was_read_as(db_, other, name)) join_here(id, other);
    }
    // When no live row holds the former name, it goes to this entity, replacing a deleted holder.
    if (live_entity_once_named(db_, name)) continue;
    db_.run("INSERT OR REPLACE INTO entity_former_names (normalized_name, entity_id) VALUES (?, ?)", name,
            entity_here(db_, id));
  }
}

// What our files say about the loser belongs to the survivor, whom the next reading would find under that
// name.
void PulledEntities::pass_on(const std::string& deleted) {
  const std::string name =
      normalized_name(*db_.first("SELECT name FROM entities WHERE id = ?", first_text, deleted));
  if (name.empty()) return;
  // A present name goes before a former one. The deleted row is a tombstone, so it cannot find
  // itself.
  auto heir = live_entity_named(db_, name);
  if (!heir) heir = live_entity_once_named(db_, name);
  // Unlike in merge_entity_into, the deleted id is not joined to the heir; just the data held here
  // moves.
  if (heir) pass_on_entity(db_, *heir, deleted);
}

void PulledEntities::delete_what_was_read() {
  std::map<std::string, std::string> deleted;  // With their stamps.
  db_.each("SELECT id, kind, name FROM entities WHERE tombstone = 0 AND user_edited = 0",
           [&](const Row& row) {
             const auto found = forgotten_.find({row.text(1), name_fingerprint(row.text(2))});
             if (found != forgotten_.end()) deleted.emplace(row.text(0), found->second);
           });
  // Deleting waits until the query is done, so the table does not change while it is being read.
  for (const auto& [id, hlc] : deleted) delete_entity_as(db_, id, hlc);
}

}  // namespace quorva
