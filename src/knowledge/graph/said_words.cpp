/*
 * Keeps the words of each account in `entity_words`, one row for each field, and in
 * `team_entities` which ids a team knows as one entity. Writing goes through say(), which lets
 * only a newer stamp replace a word; joining uses it too, so the newest word of either side
 * survives. An id must be met in a team before it can be joined there. The pairs of
 * namesakes_in_team() are candidates for join_in_team().
 */
#include "knowledge/graph/said_words.h"

#include <algorithm>

#include "knowledge/cards/entity_names.h"

namespace quorva {
namespace {

std::string first_text(const Row& row) {
  return row.text(0);
}

// A stamp that can't be parsed becomes the default one instead of an error.
HlcStamp stamp_in(const std::string& hlc) {
  return parse_if_hlc(hlc).value_or(HlcStamp());
}

}  // namespace

std::string stamp_of_files(const std::string& entity_id) {
  // At time 0 the ids decide between two such stamps, whatever order the words arrive in.
  return HlcStamp{0, 0, entity_id}.text();  // Different for each, so that all computers prefer the same.
}

Words words_of(const Connection& db, std::string_view account, std::string_view id) {
  Words words;
  db.each(
      "SELECT field, hlc, text FROM entity_words WHERE account = ? AND entity_id = ?",
      [&](const Row& row) {
        words[row.text(0)] = {stamp_in(row.text(1)), row.text(2)};
      },
      account, id);
  return words;
}

std::string text_of(const Words& words, std::string_view field, std::string_view otherwise) {
  const auto word = words.find(field);
  return word == words.end() ? std::string(otherwise) : word->second.text;
}

bool say(const Connection& db, std::string_view account, std::string_view id, std::string_view field,
         const std::string& hlc, std::string_view text) {
  const auto before =
      db.first("SELECT hlc FROM entity_words WHERE account = ? AND entity_id = ? AND field = ?", first_text,
               account, id, field);
  // The same stamp again is no news either, so a word that arrives twice is written once.
  if (before && stamp_in(hlc) <= stamp_in(*before)) return false;
  db.run("INSERT OR REPLACE INTO entity_words (account, entity_id, field, hlc, text) VALUES (?, ?, ?, ?, ?)",
         account, id, field, hlc, text);
  return true;
}

std::optional<std::string> id_in_team(const Connection& db, std::string_view team, std::string_view id) {
  return db.first("SELECT known_as FROM team_entities WHERE team = ? AND entity_id = ?", first_text, team,
                  id);
}

void meet_in_team(const Connection& db, std::string_view team, std::string_view id,
                  std::string_view read_name) {
  // A new id is first known as itself. Meeting it again leaves `known_as` alone, so a join is not
  // undone, and fills in `read_name` only where it was still empty.
  db.run(R"sql(
           INSERT INTO team_entities (team, entity_id, known_as, read_name) VALUES (?1, ?2, ?2, ?3)
           ON CONFLICT DO UPDATE SET read_name = excluded.read_name WHERE read_name = '')sql",
         team, id, read_name);
}

void join_in_team(const Connection& db, std::string_view team, std::string_view id, std::string_view other) {
  const auto one = id_in_team(db, team, id), two = id_in_team(db, team, other);
  // Nothing to do where one of them was never met, or where both are already known under the same
  // id.
  if (!one || !two || one == two) return;
  // The smaller id survives, whichever comes first in the call: joining "b2" with "a1" keeps "a1",
  // so devices that join in another order agree. Both names refer into `one` and `two`, which must
  // outlive them.
  const auto& [survivor, loser] = std::minmax(*one, *two);
  for (const auto& [field, word] : words_of(db, team, loser)) {
    say(db, team, survivor, field, word.stamp.text(), word.text);
  }
  db.run("DELETE FROM entity_words WHERE account = ? AND entity_id = ?", team, loser);
  // Moves the ids that were joined to the loser earlier as well. If c is known as b, and b is
  // joined to a, then b and c are both known as a: one look-up is enough, without a chain to
  // follow.
  db.run("UPDATE team_entities SET known_as = ? WHERE team = ? AND known_as = ?", survivor, team, loser);
}

std::vector<std::string> read_names_in_team(const Connection& db, std::string_view team,
                                            std::string_view id) {
  // Left to itself, SQLite looks at all that the team knows.
  std::vector<std::string> names = db.all(
      "SELECT read_name FROM team_entities INDEXED BY idx_team_entities_known_as"
      " WHERE team = ? AND known_as = ? AND read_name <> ''"
      " GROUP BY read_name ORDER BY min(entity_id)",
      first_text, team, id);
  if (names.empty()) names.emplace_back();
  return names;
}

std::vector<std::pair<std::string, std::string>> namesakes_in_team(const Connection& db,
                                                                   std::string_view team) {
  std::vector<std::pair<std::string, std::string>> namesakes;
  std::map<std::string, std::string> called, read;
  // Pairs each later entity with the first of that name: a, b and c of one name give (a, b) and
  // (a, c). An entity without a name matches nobody.
  const auto look_up = [&](std::map<std::string, std::string>& known, const std::string& name,
                           const std::string& id) {
    const auto [namesake, is_first] = known.emplace(name, id);
    if (!name.empty() && !is_first && namesake->second != id) namesakes.emplace_back(namesake->second, id);
  };
  // Gives one row for each id that is known as the entity, so an entity may come several times and
  // a pair may repeat. Joining it again does nothing. Entities that the team has deleted are left
  // out.
  db.each(
      R"sql(
        SELECT name.entity_id, name.text, team_entities.read_name
        FROM entity_words name JOIN entity_words life USING (account, entity_id)
        JOIN team_entities ON team_entities.team = name.account AND known_as = name.entity_id
        WHERE name.account = ? AND name.field = 'name' AND life.field = 'life' AND life.text = 'live')sql",
      [&](const Row& row) {
        // Corrected names and read names are looked up apart: a name that one entity has now
        // doesn't match what another was once read as.
        look_up(called, normalized_name(row.text(1)), row.text(0));
        look_up(read, normalized_name(row.text(2)), row.text(0));
      },
      team);
  return namesakes;
}

}  // namespace quorva
