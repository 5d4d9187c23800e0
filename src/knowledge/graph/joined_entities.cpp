#include "knowledge/graph/joined_entities.h"

#include "json/record.h"
#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/edit_stamp.h"
#include "knowledge/graph/entity_text_row.h"
#include "knowledge/graph/hlc.h"

namespace quorva {
namespace {

struct Correction {
  HlcStamp stamp;  // Zero for what was only read.
  bool is_live = false;
  std::string name;
};

Correction correction_of(const Connection& db, const std::string& id) {
  return *db.first(
      "SELECT iif(user_edited, hlc, ''), tombstone, name FROM entities WHERE id = ?",
      [](const Row& row) {
        return Correction{parse_if_hlc(row.text(0)).value_or(HlcStamp()), !row.flag(1), row.text(2)};
      },
      id);
}

}  // namespace

std::string entity_here(const Connection& db, const std::string& id) {
  const auto joined_to = db.first(
      "SELECT joined_to FROM entities WHERE id = ?", [](const Row& row) { return row.maybe_text(0); }, id);
  return joined_to.value_or(std::nullopt).value_or(id);
}

std::optional<std::string> id_in_team(const Connection& db, std::string_view team, const std::string& id) {
  return *db.first(
      "SELECT min(entity_id) FROM entity_teams WHERE team = ?1"
      " AND entity_id IN (SELECT ?2 UNION ALL SELECT id FROM entities WHERE joined_to = ?2)",
      [](const Row& row) { return row.maybe_text(0); }, team, id);
}

void note_team_knows(const Connection& db, std::string_view team, std::string_view id) {
  if (team.empty()) return;
  db.run("INSERT OR IGNORE INTO entity_teams (team, entity_id) VALUES (?, ?)", team, id);
}

void note_team_words(const Connection& db, std::string_view team, std::string_view id, const std::string& hlc,
                     const TeamWords& words) {
  note_team_knows(db, team, id);
  const auto before = db.first(
      "SELECT hlc FROM entity_teams WHERE team = ? AND entity_id = ?",
      [](const Row& row) { return parse_if_hlc(row.text(0)); }, team, id);
  if (!before || parse_if_hlc(hlc) <= *before) return;
  db.run("UPDATE entity_teams SET hlc = ?, name = ?, properties = ? WHERE team = ? AND entity_id = ?", hlc,
         words.name, words.properties, team, id);
}

TeamWords words_for_team(const Connection& db, std::string_view team, const std::string& id) {
  struct Present {
    TeamWords words;
    bool is_corrected = false;
  };
  const Present present = *db.first(
      "SELECT name, COALESCE(properties, '{}'), user_edited FROM entities WHERE id = ?",
      [](const Row& row) {
        return Present{{row.text(0), row.text(1)}, row.flag(2)};
      },
      id);
  if (team.empty() || !present.is_corrected) return present.words;

  TeamWords known{read_name(db, id)};
  if (known.name->empty()) known.name.reset();
  HlcStamp newest;
  db.each(
      "SELECT hlc, name, properties FROM entity_teams WHERE team = ?1 AND name IS NOT NULL"
      " AND entity_id IN (SELECT ?2 UNION ALL SELECT id FROM entities WHERE joined_to = ?2)",
      [&](const Row& row) {
        const HlcStamp stamp = parse_if_hlc(row.text(0)).value_or(HlcStamp());
        if (stamp < newest) return;
        newest = stamp;
        known = {row.text(1), row.text(2)};
      },
      team, id);
  return known;
}

std::string read_name(const Connection& db, std::string_view id) {
  return *db.first(
      "SELECT COALESCE(read_name, iif(user_edited, '', name)) FROM entities WHERE id = ?",
      [](const Row& row) { return row.text(0); }, id);
}

void pass_on_entity(const Connection& db, const std::string& heir, const std::string& loser) {
  db.run("UPDATE OR IGNORE entity_mentions SET entity_id = ?1 WHERE entity_id = ?2", heir, loser);
  db.run("DELETE FROM entity_mentions WHERE entity_id = ?", loser);
  db.run(
      "UPDATE OR REPLACE relationships SET source_entity_id = ?1 WHERE source_entity_id = ?2 AND tombstone = "
      "0",
      heir, loser);
  db.run(
      "UPDATE OR REPLACE relationships SET target_entity_id = ?1 WHERE target_entity_id = ?2 AND tombstone = "
      "0",
      heir, loser);
  db.run("DELETE FROM relationships WHERE source_entity_id = ?1 AND target_entity_id = ?1", heir);
  db.run("UPDATE entity_former_names SET entity_id = ?1 WHERE entity_id = ?2", heir, loser);
  db.run(R"sql(
           UPDATE entities SET relay_excluded = max(entities.relay_excluded, loser.relay_excluded),
             read_name = COALESCE(entities.read_name, iif(entities.user_edited, NULL, entities.name),
                                  loser.read_name, iif(loser.user_edited, NULL, loser.name))
           FROM (SELECT * FROM entities WHERE id = ?2) AS loser WHERE entities.id = ?1)sql",
         heir, loser);
  swap_entity_text_row(db, loser, [&] {
    db.run("UPDATE entities SET tombstone = 1, relay_excluded = 0 WHERE id = ?", loser);
  });
}

void merge_entity_into(const Connection& db, const std::string& survivor, const std::string& loser) {
  pass_on_entity(db, survivor, loser);
  db.run("UPDATE entities SET joined_to = ?1 WHERE id = ?2 OR joined_to = ?2", survivor, loser);
}

void join_corrections(const Connection& db, const std::string& survivor, const std::string& loser) {
  const Correction kept = correction_of(db, survivor), other = correction_of(db, loser);
  merge_entity_into(db, survivor, loser);
  const bool is_newer = other.stamp > kept.stamp;
  if (is_newer) {
    swap_entity_text_row(db, survivor, [&] {
      db.run(other.is_live ? R"sql(
               UPDATE entities SET user_edited = 1, tombstone = 0, normalized_name = NULL,
                 (kind, name, properties, hlc, updated_at) =
                   (SELECT kind, name, properties, hlc, updated_at FROM entities WHERE id = ?2)
               WHERE id = ?1)sql"
                           : R"sql(
               UPDATE entities SET user_edited = 1, tombstone = 1,
                 (hlc, updated_at) = (SELECT hlc, updated_at FROM entities WHERE id = ?2)
               WHERE id = ?1)sql",
             survivor, loser);
    });
  }
  const std::string former = normalized_name((is_newer ? kept : other).name);
  if (former.empty() || former == normalized_name(correction_of(db, survivor).name)) return;
  db.run("INSERT OR REPLACE INTO entity_former_names (normalized_name, entity_id) VALUES (?, ?)", former,
         survivor);
}

void tell_joined(const Connection& db, const std::string& node, const std::string& team,
                 const std::string& loser, const std::string& survivor) {
  const auto known = id_in_team(db, team, survivor);
  if (!known || *known == loser) return;
  const json::Value::Object payload{{"joined_to", *known}};
  record_sync_event(db, make_edit_stamp(db, node), team,
                    {"delete", "entity", loser, json::to_json_string(json::Value(payload))});
}

}  // namespace quorva
