#include "knowledge/graph/entity_edits.h"

#include <algorithm>

#include "account/team_policy.h"
#include "base/clock.h"
#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/edit_stamp.h"
#include "knowledge/graph/entity_text_row.h"
#include "knowledge/graph/entity_views.h"
#include "knowledge/graph/joined_entities.h"

namespace quorva {

const json::Record EntityEdit::record{
    "EntityEdit",
    json::field("id", &EntityEdit::id),
    json::field("kind", &EntityEdit::kind),
    json::field("name", &EntityEdit::name),
    json::field("properties", &EntityEdit::properties),
    json::field("visibility", &EntityEdit::visibility),
    json::field("joinNamesake", &EntityEdit::join_namesake),
};

namespace {

void require_live_entity(const Connection& db, std::string_view id) {
  if (!db.exists("SELECT 1 FROM entities WHERE id = ? AND tombstone = 0", id)) throw Error(kEntityNotFound);
}

// The edited one goes on, with what is known of the other.
void join_namesake(const Connection& db, const EntityEdit& edit, const std::string& node,
                   const std::string& team) {
  const auto other = db.first(
      "SELECT id FROM entities WHERE normalized_name = ? AND tombstone = 0 AND id != ?",
      [](const Row& row) { return row.text(0); }, normalized_name(edit.name.value_or("")), edit.id);
  if (!other) return;
  if (!edit.join_namesake.value_or(false)) throw Error(kEntityNameTaken);
  const auto known = id_in_team(db, team, edit.id), other_known = id_in_team(db, team, *other);
  merge_entity_into(db, edit.id, *other);
  if (known && other_known) tell_joined(db, node, team, std::max(*known, *other_known), edit.id);
}

void write_edit(const Connection& db, const EntityEdit& edit, const EditStamp& stamp) {
  std::optional<std::string> key;
  if (edit.name) key = normalized_name(*edit.name);
  // So that the next reading finds it again under the name that the files have for it.
  db.run(
      "INSERT OR REPLACE INTO entity_former_names (normalized_name, entity_id)"
      " SELECT normalized_name, id FROM entities WHERE id = ? AND normalized_name != ?",
      edit.id, key);
  std::optional<std::string> properties;
  if (edit.properties) properties = json::to_json_string(*edit.properties);
  db.run(R"sql(
           UPDATE entities SET kind = COALESCE(?2, kind), name = COALESCE(?3, name),
             properties = COALESCE(?4, properties), visibility = COALESCE(?5, visibility),
             normalized_name = COALESCE(?8, normalized_name), updated_at = ?6, hlc = ?7,
             read_name = CASE user_edited WHEN 0 THEN name ELSE read_name END, user_edited = 1
           WHERE id = ?1)sql",
         edit.id, edit.kind, edit.name, properties, edit.visibility, stamp.now, stamp.hlc, key);
}

// Colleagues who have read the same name know it under an id of their own, so a new name goes with the one
// that was read. Others that it had in between may have been given for another team.
std::string payload_of(const std::string& kind, const TeamWords& words, const std::string& read_name) {
  json::Value::Object payload{{"kind", kind},
                              {"name", *words.name},
                              {"properties", json::parse_if_json(words.properties).value_or(nullptr)}};
  if (!read_name.empty() && read_name != words.name) payload.insert_or_assign("former_name", read_name);
  return json::to_json_string(json::Value(std::move(payload)));
}

// What the edit leaves as it is may be a correction that was made for somebody else: the team goes on hearing
// its own words.
void tell_team(const Connection& db, const EditStamp& stamp, const std::string& team,
               const EntityRecord& entity, const TeamWords& words) {
  if (!words.name) return tell_team(db, stamp, "", entity, {entity.name, words.properties});
  const std::string id = id_in_team(db, team, entity.id).value_or(entity.id);
  record_sync_event(db, stamp, team,
                    {"update", "entity", id, payload_of(entity.kind, words, read_name(db, entity.id))});
  note_team_words(db, team, id, stamp.hlc, words);
}

// Colleagues find by it what they have read themselves. The name stays here: perhaps nobody else has it.
std::string payload_of_deletion(const Connection& db, std::string_view id) {
  json::Value::Object payload{{"kind", get_entity(db, id).kind}};
  const std::string name = read_name(db, id);
  if (!name.empty()) payload.insert_or_assign("name_fingerprint", name_fingerprint(name));
  return json::to_json_string(json::Value(std::move(payload)));
}

}  // namespace

EntityRecord update_entity(Database& database, const EntityEdit& edit) {
  const std::string node = own_node_id(), team = present_team();
  const Connection db(database);
  return db.transaction([&] {
    require_live_entity(db, edit.id);
    join_namesake(db, edit, node, team);
    const EditStamp stamp = make_edit_stamp(db, node);
    TeamWords words = words_for_team(db, team, edit.id);
    if (edit.name && edit.name != get_entity(db, edit.id).name) words.name = edit.name;
    if (edit.properties) words.properties = json::to_json_string(*edit.properties);
    swap_entity_text_row(db, edit.id, [&] { write_edit(db, edit, stamp); });
    EntityRecord entity = get_entity(db, edit.id);
    tell_team(db, stamp, team, entity, words);
    return entity;
  });
}

void delete_entity(Database& database, const std::string& id) {
  const std::string node = own_node_id(), team = present_team();
  const Connection db(database);
  db.transaction([&] {
    require_live_entity(db, id);
    const EditStamp stamp = make_edit_stamp(db, node);
    const auto payload = payload_of_deletion(db, id);
    delete_entity_as(db, id, stamp.hlc);
    record_sync_event(db, stamp, team, {"delete", "entity", id_in_team(db, team, id).value_or(id), payload});
  });
}

void delete_entity_as(const Connection& db, const std::string& id, const std::string& hlc) {
  swap_entity_text_row(db, id, [&] {
    db.run("UPDATE entities SET tombstone = 1, user_edited = 1, updated_at = ?, hlc = ? WHERE id = ?",
           time_text(wall_now()), hlc, id);
  });
  db.run("DELETE FROM entity_mentions WHERE entity_id = ?", id);
  db.run("UPDATE relationships SET tombstone = 1 WHERE source_entity_id = ?1 OR target_entity_id = ?1", id);
}

}  // namespace quorva
