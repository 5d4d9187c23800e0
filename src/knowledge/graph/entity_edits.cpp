/*
 * Carries out a person's edits and deletions of entities and records them for the team or for
 * nobody. The two public functions find the device and the team first, then open a transaction,
 * check that the entity is live and hand over to PersonsEdit. That one keeps words for each
 * account: the team's under the id that the team knows, the person's own under the local id. Then
 * it writes sync events and brings the shown entity up to date. An entity can have a different id
 * after an update, since namesakes are merged.
 */
#include "knowledge/graph/entity_edits.h"

#include <map>

#include "account/team_policy.h"
#include "base/clock.h"
#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/edit_stamp.h"
#include "knowledge/graph/entity_text_row.h"
#include "knowledge/graph/entity_views.h"
#include "knowledge/graph/joined_entities.h"
#include "knowledge/graph/said_words.h"

namespace quorva {

const json::Record EntityEdit::record{
    "EntityEdit",
    json::field("id", &EntityEdit::id),
    json::field("kind", &EntityEdit::kind),
    json::field("name", &EntityEdit::name),
    json::field("properties", &EntityEdit::properties),
    json::field("visibility", &EntityEdit::visibility),
    json::field("joinNamesake", &EntityEdit::join_namesake),
    json::field("team", &EntityEdit::team),
};

namespace {

void require_live_entity(const Connection& db, std::string_view id) {
  if (!db.exists("SELECT 1 FROM entities WHERE id = ? AND tombstone = 0", id)) throw Error(kEntityNotFound);
}

// What the edit says anew, by its fields. Pages send all that they show.
using Changes = std::map<std::string, std::string, std::less<>>;

// An edit that repeats the present values gives an empty map. update() still stamps the entity
// then, but marks no field as changed.
Changes changes_of(const EntityEdit& edit, const EntityRecord& before) {
  Changes changes;
  if (edit.name && edit.name != before.name) changes.emplace(kName, *edit.name);
  if (edit.kind && edit.kind != before.kind) changes.emplace(kKind, *edit.kind);
  if (edit.properties && edit.properties != before.properties) {
    changes.emplace(kProperties, json::to_json_string(*edit.properties));
  }
  return changes;
}

std::optional<std::string> namesake_of(const Connection& db, const EntityEdit& edit) {
  const auto other = db.first(
      "SELECT id FROM entities WHERE normalized_name = ? AND tombstone = 0 AND id != ?",
      [](const Row& row) { return row.text(0); }, normalized_name(edit.name.value_or("")), edit.id);
  // Thrown before update() has written anything. Joining two entities needs the person's clear
  // consent.
  if (other && !edit.join_namesake.value_or(false)) throw Error(kEntityNameTaken);
  return other;
}

struct Told {
  std::string kind, name, properties;  // As one account has them.
  std::string read_name;
};

// All of it, for earlier versions, and which of it is new. Colleagues who have read the same name know it
// under an id of their own, so a new name goes with the one that was read.
std::string payload_of(const Told& told, const Changes& changes) {
  json::Value::Array changed;
  for (const auto& [field, text] : changes) changed.emplace_back(field);
  // Properties that can't be parsed are sent as null. `changed` may be an empty list: the receiver
  // then gets the whole state, with nothing marked as new.
  json::Value::Object payload{{"kind", told.kind},
                              {"name", told.name},
                              {"properties", json::parse_if_json(told.properties).value_or(nullptr)},
                              {"changed", std::move(changed)}};
  if (!told.read_name.empty() && told.read_name != told.name) {
    payload.insert_or_assign("former_name", told.read_name);
  }
  return json::to_json_string(json::Value(std::move(payload)));
}

// Colleagues find by it what they have read themselves. The name stays here: perhaps nobody else has it.
std::string payload_of_deletion(const std::string& kind, const std::string& read_name) {
  json::Value::Object payload{{"kind", kind}};
  if (!read_name.empty()) payload.insert_or_assign("name_fingerprint", name_fingerprint(read_name));
  return json::to_json_string(json::Value(std::move(payload)));
}

// One edit, told to the team in which the person works.
class PersonsEdit {
 public:
  // Keeps references only, so the connection and both strings must outlive it.
  PersonsEdit(const Connection& db, const std::string& node, const std::string& team)
      : db_(db), node_(node), team_(team) {}

  // Returns the id under which the entity lives afterwards, which callers must use instead of the
  // one in the edit.
  std::string update(const EntityEdit& edit) {
    const Changes changes = changes_of(edit, get_entity(db_, edit.id));
    const auto namesake = namesake_of(db_, edit);
    // Stands before the first change to the row, as in delete_entity_as().
    keep_what_was_read(db_, edit.id);
    const auto known = id_to_tell(edit.id, changes.contains(kName));
    // Where the team calls the other one something else, it hears of the new name alone.
    const bool is_namesake_there = namesake && is_called_so_in_team(*namesake, *edit.name);
    const auto known_namesake = is_namesake_there ? id_to_tell(*namesake, false) : std::nullopt;
    if (namesake) {
      // Done before the merge, while the query doesn't yet reach the namesake through `joined_to`.
      // The loop below skips the name for the same reason, so words about the namesake's name
      // aren't dropped with the old ones.
      forget_own_words(edit.id, kName);
      merge_entity_into(db_, edit.id, *namesake);
    }

    const EditStamp stamp = make_edit_stamp(db_, node_);
    // An edit without a visibility keeps the present one.
    db_.run(
        "UPDATE entities SET user_edited = 1, hlc = ?, updated_at = ?, visibility = COALESCE(?, visibility)"
        " WHERE id = ?",
        stamp.hlc, stamp.now, edit.visibility, edit.id);
    for (const auto& [field, text] : changes) {
      if (!namesake || field != kName) forget_own_words(edit.id, field);
      // Each change is said to one account: to the team under its id when it is to hear of it,
      // else to the personal one. All of them share the stamp of the row.
      say(db_, known ? team_ : kPersonalAccount, known.value_or(edit.id), field, stamp.hlc, text);
    }
    if (known) tell_team(*known, stamp, changes);
    // The team knew both under separate ids. It first gets the namesake's state with a newer stamp
    // and no changes, and then the news that the two ids are one.
    if (known && known_namesake && known != known_namesake) {
      tell_team(*known_namesake, make_edit_stamp(db_, node_), {});
      tell_joined(db_, node_, team_, *known, *known_namesake);
    }
    show_entity(db_, edit.id);
    settle_names(db_);
    // Asked last, because the merge or settle_names() can have moved the entity to another id.
    std::string id = entity_here(db_, edit.id);
    if (!known) note_for_nobody(id, stamp, changes);
    return id;
  }

  void remove(const std::string& id) {
    const auto known = id_to_tell(id, false);
    // Read while the entity is still there, as the events below need it.
    const std::string kind = read_kind(known.value_or(id)).value_or("");
    std::string hlc;
    // Whatever the team has joined to it goes as well.
    for (const std::string& name :
         known ? read_names_in_team(db_, team_, *known) : std::vector{read_name(db_, id)}) {
      const EditStamp stamp = make_edit_stamp(db_, node_);
      hlc = stamp.hlc;
      record_sync_event(db_, stamp, known ? team_ : "",
                        {"delete", "entity", known.value_or(id), payload_of_deletion(kind, name)});
    }
    if (known) say(db_, team_, *known, kLife, hlc, kDeleted);
    for (const std::string_view field : {kName, kKind, kProperties}) forget_own_words(id, field);
    // Every id joined to this one is marked as well, so none of them lives on in the personal
    // account.
    for (const std::string& seen : ids_of(db_, id)) say(db_, kPersonalAccount, seen, kLife, hlc, kDeleted);
    delete_entity_as(db_, id, hlc);
  }

 private:
  // Nothing when the team isn't meant to hear of it: there is none, or it would hear first what another one
  // calls it.
  std::optional<std::string> id_to_tell(const std::string& id, bool is_renamed) {
    if (team_ == kPersonalAccount) return std::nullopt;
    auto known = id_for_team(db_, team_, id);
    // A renamed entity that the team doesn't know is told under its local id. Without a rename the
    // team hears nothing of it.
    if (!known && is_renamed) known = id;
    if (known) introduce_to_team(db_, team_, *known);
    return known;
  }

  bool is_called_so_in_team(const std::string& id, const std::string& name) const {
    const auto known = id_for_team(db_, team_, id);
    // Letter case and curled apostrophes make no difference here, just as in the search for a
    // namesake.
    return known && normalized_name(name_for_team(db_, team_, *known)) == normalized_name(name);
  }

  void tell_team(const std::string& known, const EditStamp& stamp, const Changes& changes) {
    // Said before the words are read. update() has stored its changes by then, so the event
    // carries the new values, with "topic" and "{}" where the team has no kind or properties.
    say(db_, team_, known, kLife, stamp.hlc, kLive);
    const Words words = words_of(db_, team_, known);
    const Told told{text_of(words, kKind, "topic"), text_of(words, kName), text_of(words, kProperties, "{}"),
                    read_names_in_team(db_, team_, known).front()};
    record_sync_event(db_, stamp, team_, {"update", "entity", known, payload_of(told, changes)});
  }

  // Takes the values from the entity as it is shown, so it must follow show_entity(). The event
  // has no team.
  void note_for_nobody(const std::string& id, const EditStamp& stamp, const Changes& changes) {
    const EntityRecord entity = get_entity(db_, id);
    const Told told{entity.kind, entity.name, json::to_json_string(entity.properties), read_name(db_, id)};
    record_sync_event(db_, stamp, "", {"update", "entity", id, payload_of(told, changes)});
  }

  // Of the personal account: the person has newer ones.
  void forget_own_words(const std::string& id, std::string_view field) {
    // Reaches the entity and those joined directly to it. The parameters are numbered because the
    // id is used twice.
    db_.run(
        "DELETE FROM entity_words WHERE account = ?1 AND field = ?2"
        " AND entity_id IN (SELECT ?3 UNION ALL SELECT id FROM entities WHERE joined_to = ?3)",
        kPersonalAccount, field, id);
  }

  // By which colleagues find it among what they have read.
  std::optional<std::string> read_kind(const std::string& id) {
    return db_.first(
        "SELECT COALESCE(read_kind, kind) FROM entities WHERE id = ?",
        [](const Row& row) { return row.text(0); }, id);
  }

  const Connection& db_;
  const std::string& node_;
  const std::string& team_;
};

}  // namespace

EntityRecord update_entity(Database& database, const EntityEdit& edit) {
  // Both are found before the connection is opened, since the device id may have to be read from
  // the disk.
  const std::string node = own_node_id(), team = edit.team ? *edit.team : present_team();
  const Connection db(database);
  return db.transaction([&] {
    require_live_entity(db, edit.id);
    return get_entity(db, PersonsEdit(db, node, team).update(edit));
  });
}

void delete_entity(Database& database, const std::string& id, const std::optional<std::string>& meant) {
  const std::string node = own_node_id(), team = meant ? *meant : present_team();
  const Connection db(database);
  db.transaction([&] {
    require_live_entity(db, id);
    PersonsEdit(db, node, team).remove(id);
  });
}

// The row stays as a tombstone. The caller supplies the stamp, so that the row and the words about
// its deletion agree, and also the transaction.
void delete_entity_as(const Connection& db, const std::string& id, const std::string& hlc) {
  keep_what_was_read(db, id);
  swap_entity_text_row(db, id, [&] {
    db.run("UPDATE entities SET tombstone = 1, user_edited = 1, updated_at = ?, hlc = ? WHERE id = ?",
           time_text(wall_now()), hlc, id);
  });
}

}  // namespace quorva
