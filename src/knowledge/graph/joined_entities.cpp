/*
 * Works out what a row shows from the words said in the personal account and in teams, and folds
 * rows that mean the same entity into one. A merge passes on the loser's data, points its ids at
 * the survivor and then shows the survivor, which gathers the words of all ids it now stands for.
 * Showing a live row leaves its normalized name NULL; settle_names works through these NULLs and
 * merges namesakes, which may produce new ones. What was read lies in separate columns and must be
 * saved before a row is first marked as edited.
 */
#include "knowledge/graph/joined_entities.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>
#include <vector>

#include "base/clock.h"
#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/entity_text_row.h"
#include "knowledge/graph/said_words.h"

namespace quorva {
namespace {

std::string first_text(const Row& row) {
  return row.text(0);
}

bool is_live(const Connection& db, const std::string& id) {
  return db.exists("SELECT 1 FROM entities WHERE id = ? AND tombstone = 0", id);
}

// What files call so is the one that had the name first.
void note_former_name(const Connection& db, const std::string& id, const std::string& name) {
  if (name.empty()) return;
  // On a conflict the name changes hands only when its present holder is a tombstone or has no
  // row.
  db.run(R"sql(
           INSERT INTO entity_former_names AS former (normalized_name, entity_id) VALUES (?, ?)
           ON CONFLICT DO UPDATE SET entity_id = excluded.entity_id
           WHERE NOT EXISTS (SELECT 1 FROM entities WHERE id = former.entity_id AND tombstone = 0))sql",
         name, id);
}

// All that is said of one row.
class Shown {
 public:
  // Personal words of all joined ids are gathered first, since which team words count depends on
  // the newest personal deletion.
  Shown(const Connection& db, const std::string& id) {
    struct TeamWords {
      std::string team;
      Words words;
      bool was_seen;  // When the person has deleted the row.
    };
    std::vector<TeamWords> by_teams;
    HlcStamp deleted_here;
    for (const std::string& member : ids_of(db, id)) {
      Words own = words_of(db, kPersonalAccount, member);
      for (const auto& [field, word] : own) newest = std::max(newest, word.stamp);
      const auto deletion = own.extract(std::string(kLife));
      if (deletion) deleted_here = std::max(deleted_here, deletion.mapped().stamp);
      // The life word is already taken out, so a personal word about any other field makes the row
      // live.
      is_live = is_live || !own.empty();
      for (const auto& [field, word] : own) take(said_, field, word);
      db.each(
          "SELECT DISTINCT account FROM entity_words WHERE entity_id = ? AND account <> ?",
          [&](const Row& row) {
            by_teams.push_back({row.text(0), words_of(db, row.text(0), member), !deletion.empty()});
            for (const auto& [field, word] : by_teams.back().words) newest = std::max(newest, word.stamp);
          },
          member, kPersonalAccount);
    }
    std::set<std::string>
        told;  // Of that deletion. What they had said before it, and the person learns only now, stays.
    for (const auto& [team, words, _] : by_teams) {
      const auto life = words.find(kLife);
      if (life != words.end() && life->second.text == kDeleted && life->second.stamp == deleted_here)
        told.insert(team);
    }
    Words corrected;
    for (const auto& [team, words, was_seen] : by_teams) {
      const auto life = words.find(kLife);
      // As a rule, a team's live word needs a later stamp than the person's deletion: with a
      // deletion at 50, life at 40 is dropped and life at 60 brings the row back. The test is
      // skipped for an id that carries no personal deletion itself, in a team that holds that very
      // deletion under its stamp.
      const bool counts = was_seen || !told.contains(team);
      if (life == words.end() || life->second.text != kLive) continue;
      if (counts && life->second.stamp <= deleted_here) continue;
      is_live = true;
      // Corrections and mere readings are kept apart because what files here say ranks between
      // them when the row is shown.
      for (const auto& [field, word] : words)
        take(word.is_correction() ? corrected : read_elsewhere_, field, word);
    }
    // merge() moves over just the fields that said_ lacks, so a personal name stamped 5 stays
    // although a team's correction is stamped 9.
    said_.merge(corrected);
  }

  std::optional<std::string> said(std::string_view field) const { return find(said_, field); }
  std::optional<std::string> read_elsewhere(std::string_view field) const {
    return find(read_elsewhere_, field);
  }

  bool is_live = false;
  // The latest stamp of all words looked at, shown or not. It becomes the row's hlc.
  HlcStamp newest;

 private:
  static void take(Words& newest, const std::string& field, const Word& word) {
    // emplace() leaves a known word in place, so the stamps decide. On equal stamps the first one
    // stays.
    Word& known = newest.emplace(field, word).first->second;
    if (word.stamp > known.stamp) known = word;
  }
  static std::optional<std::string> find(const Words& words, std::string_view field) {
    const auto word = words.find(field);
    return word == words.end() ? std::nullopt : std::optional(word->second.text);
  }

  Words said_, read_elsewhere_;
};

}  // namespace

std::vector<std::string> ids_of(const Connection& db, const std::string& id) {
  return db.all(
      "SELECT ?1 AS id, 0 AS place UNION ALL SELECT id, 1 FROM entities WHERE joined_to = ?1 ORDER BY place, "
      "id",
      first_text, id);
}

std::string entity_here(const Connection& db, const std::string& id) {
  const auto joined_to = db.first(
      "SELECT joined_to FROM entities WHERE id = ?", [](const Row& row) { return row.maybe_text(0); }, id);
  // The outer optional is empty without a row, the inner one when the row is joined to nothing;
  // both answer the id itself. One step is enough, because a merge also repoints the ids that were
  // joined to the loser.
  return joined_to.value_or(std::nullopt).value_or(id);
}

std::string read_name(const Connection& db, std::string_view id) {
  // Until a row is edited, its name column is what was read. In an edited row without a saved
  // reading the name may be a correction, so the answer is empty.
  return db
      .first("SELECT COALESCE(read_name, iif(user_edited, '', name)) FROM entities WHERE id = ?", first_text,
             id)
      .value_or("");
}

bool was_read_as(const Connection& db, const std::string& id, const std::string& name) {
  return std::ranges::any_of(ids_of(db, id), [&](const std::string& member) {
    return normalized_name(read_name(db, member)) == name;
  });
}

std::string name_for_team(const Connection& db, std::string_view team, const std::string& id) {
  const auto known = id_in_team(db, team, id);
  return known ? text_of(words_of(db, team, *known), kName) : read_name(db, id);
}

std::optional<std::string> id_for_team(const Connection& db, std::string_view team, const std::string& id) {
  // The id must have a row here.
  const std::string shown =
      normalized_name(*db.first("SELECT name FROM entities WHERE id = ?", first_text, id));
  const std::vector<std::string> members = ids_of(db, id);
  std::set<std::string> known_names;  // That were read. What the team has deleted goes on under the same id.
  for (const std::string& member : members) {
    if (!id_in_team(db, team, member)) continue;
    for (const std::string& name : read_names_in_team(db, team, *id_in_team(db, team, member)))
      known_names.insert(normalized_name(name));
  }
  const auto count_files = [&](const std::string& name) {
    return *db.first(
        "SELECT count(*) FROM entity_mentions WHERE entity_id = ? AND read_name = ?",
        [](const Row& row) { return row.integer(0); }, id, name);
  };
  std::optional<std::string> best;
  std::tuple<bool, bool, bool, int64_t> best_fit;
  for (const std::string& member : members) {
    const auto known = id_in_team(db, team, member);
    const std::string name = normalized_name(name_for_team(db, team, member));
    // An id new to the team is a candidate only with a name read here that the team has not
    // already read for another of these ids. Otherwise the team would meet the same entity twice.
    if (!known && (name.empty() || known_names.contains(name))) continue;
    const bool is_live = known && text_of(words_of(db, team, *known), kLife) == kLive;
    // Tuples compare from left to right: the shown name outweighs being live in the team, then
    // being known there, then the number of files. So (true, false, false, 1) beats (false, true,
    // true, 9). On a tie the earlier member stays, and the row's own id comes first.
    const std::tuple fit(name == shown, is_live, known.has_value(), count_files(name));
    if (best && fit <= best_fit) continue;
    best = known.value_or(member);
    best_fit = fit;
  }
  return best;
}

void introduce_to_team(const Connection& db, std::string_view team, const std::string& id) {
  if (id_in_team(db, team, id)) return;
  const std::string name = read_name(db, id);
  meet_in_team(db, team, id, name);
  // Without a name read here, the team gets the id but no words about it.
  if (name.empty()) return;
  const std::string hlc = stamp_of_files(id);
  say(db, team, id, kLife, hlc, kLive);
  say(db, team, id, kName, hlc, name);
  // An edited row without saved properties gives '{}', so that a correction does not pass for
  // something read.
  db.each(
      "SELECT COALESCE(read_kind, kind), COALESCE(read_properties, iif(user_edited, '{}', properties), '{}')"
      " FROM entities WHERE id = ?",
      [&](const Row& row) {
        say(db, team, id, kKind, hlc, row.text(0));
        say(db, team, id, kProperties, hlc, row.text(1));
      },
      id);
}

void keep_what_was_read(const Connection& db, const std::string& id) {
  // Once a row is marked as edited its columns may hold corrections, so such a row is left alone.
  db.run(
      "UPDATE entities SET read_name = name, read_kind = kind, read_properties = properties"
      " WHERE id = ? AND user_edited = 0",
      id);
}

void show_entity(const Connection& db, const std::string& id) {
  const Shown shown(db, id);
  if (shown.newest == HlcStamp()) return;  // Nobody has said anything: it is as it was read.
  const auto name = [&] {
    return normalized_name(*db.first("SELECT name FROM entities WHERE id = ?", first_text, id));
  };
  // Both are taken before the update, which overwrites the name and the tombstone.
  const std::string before = name();
  const bool was_live = is_live(db, id);
  // A live row gets NULL as its normalized name, the mark by which settle_names finds it. A
  // tombstone keeps its old one.
  swap_entity_text_row(db, id, [&] {
    // While it was deleted, another may have got its name.
    db.run(R"sql(
             UPDATE entities SET tombstone = ?1, normalized_name = iif(?1, normalized_name, NULL), user_edited = 1,
               hlc = ?2, updated_at = ?3 WHERE id = ?4)sql",
           !shown.is_live, shown.newest.text(), time_text(wall_now()), id);
    // A tombstone keeps its name, kind and properties. For a live row the first value present
    // wins: what was said, what was read here, what was read elsewhere, and last the present
    // value.
    if (!shown.is_live) return;
    db.run(R"sql(
             UPDATE entities SET name = COALESCE(?2, read_name, ?3, name),
               kind = COALESCE(?4, read_kind, ?5, kind), properties = COALESCE(?6, read_properties, ?7, properties)
             WHERE id = ?1)sql",
           id, shown.said(kName), shown.read_elsewhere(kName), shown.said(kKind), shown.read_elsewhere(kKind),
           shown.said(kProperties), shown.read_elsewhere(kProperties));
  });
  if (was_live && name() != before) note_former_name(db, id, before);
}

void settle_names(const Connection& db) {
  // A join may set the survivor's name back to NULL, but it also turns one live row into a
  // tombstone, so the loop ends.
  while (const auto id =
             db.first("SELECT id FROM entities WHERE normalized_name IS NULL LIMIT 1", first_text)) {
    const std::string name =
        normalized_name(*db.first("SELECT name FROM entities WHERE id = ?", first_text, *id));
    const auto namesake =
        db.first("SELECT id FROM entities WHERE normalized_name = ? AND tombstone = 0", first_text, name);
    if (namesake && is_live(db, *id)) join_entities(db, *id, *namesake);
    // Asked again because the join may have made this row the loser. If it is still live, it keeps
    // its NULL for another round, which finds the name free or meets the next namesake.
    if (!namesake || !is_live(db, *id)) {
      db.run("UPDATE entities SET normalized_name = ? WHERE id = ?", name, *id);
    }
  }
}

void pass_on_entity(const Connection& db, const std::string& heir, const std::string& loser) {
  // Saved before the mentions move. Afterwards nothing would tell which of the two names a file
  // had used, and id_for_team counts files by that name.
  for (const std::string& id : {heir, loser}) {
    keep_what_was_read(db, id);
    db.run("UPDATE entity_mentions SET read_name = ? WHERE entity_id = ? AND read_name IS NULL",
           normalized_name(read_name(db, id)), id);
  }
  // A mention that the heir already has would collide, so IGNORE leaves it with the loser and the
  // next statement removes it.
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
  // A relationship between the two now runs from the heir to itself.
  db.run("DELETE FROM relationships WHERE source_entity_id = ?1 AND target_entity_id = ?1", heir);
  db.run("UPDATE entity_former_names SET entity_id = ?1 WHERE entity_id = ?2", heir, loser);
  // This must come before the loser's relay_excluded is cleared below. The heir is excluded if
  // either was, and its own saved reading goes before the loser's.
  db.run(R"sql(
           UPDATE entities SET relay_excluded = max(entities.relay_excluded, loser.relay_excluded),
             read_name = COALESCE(entities.read_name, loser.read_name),
             read_kind = COALESCE(entities.read_kind, loser.read_kind),
             read_properties = COALESCE(entities.read_properties, loser.read_properties)
           FROM (SELECT * FROM entities WHERE id = ?2) AS loser WHERE entities.id = ?1)sql",
         heir, loser);
  swap_entity_text_row(db, loser, [&] {
    db.run("UPDATE entities SET tombstone = 1, relay_excluded = 0 WHERE id = ?", loser);
  });
}

void merge_entity_into(const Connection& db, const std::string& survivor, const std::string& loser) {
  pass_on_entity(db, survivor, loser);
  // The second condition repoints ids joined earlier: with a joined to b, merging b into c leaves
  // both at c. It has to precede show_entity, which reads the words of the ids that point at the
  // survivor.
  db.run("UPDATE entities SET joined_to = ?1 WHERE id = ?2 OR joined_to = ?2", survivor, loser);
  note_former_name(db, survivor,
                   normalized_name(*db.first("SELECT name FROM entities WHERE id = ?", first_text, loser)));
  show_entity(db, survivor);
}

// What a person has edited keeps its id, and so do the older ids of a team: others here know them by those.
void join_entities(const Connection& db, const std::string& id, const std::string& other) {
  // False sorts before true, so an edited row outranks an unedited one, and between equals the
  // smaller id survives. The two must be different rows, since the loser ends as a tombstone.
  const auto rank = [&](const std::string& one) {
    return std::tuple(!db.exists("SELECT 1 FROM entities WHERE id = ? AND user_edited = 1", one), one);
  };
  const bool other_stays = rank(other) < rank(id);
  merge_entity_into(db, other_stays ? other : id, other_stays ? id : other);
}

}  // namespace quorva
