/*
 * Keeps a JSON map from folder names to notes for each session, and works out from the ledger
 * where a moved folder stands by now. Recording reads the stored map first, settles the names that
 * occur in both, and writes the union back as a whole.
 */
#include "db/ledger/renamed_folders.h"

#include <algorithm>
#include <vector>

#include "base/paths.h"
#include "json/record.h"

namespace quorva {

namespace {

std::string_view last_line(std::string_view text) {
  return text.substr(text.rfind('\n') + 1);
}

}  // namespace

RenamedFolders recorded_folders(const Connection& db, std::string_view session) {
  const auto recorded = db.first(
      "SELECT renamed_folders FROM sort_sessions WHERE id = ?",
      [](const Row& row) { return row.maybe_text(0); }, session);
  return recorded && *recorded ? json::from_json<RenamedFolders>(**recorded) : RenamedFolders();
}

// Takes what stands between the first digit and the nearer of the two later marks: "made 7:42 for
// 7:13" gives "7:42". A note without a digit gives an empty view.
std::string_view identity_in(std::string_view note) {
  note = note.substr(0, std::min(note.find(kSince), note.find(kInPlaceOf)));
  return note.substr(std::min(note.find_first_of("0123456789"), note.size()));
}

bool has_moved_folders(const Connection& db) {
  return db.exists("SELECT 1 FROM file_operations WHERE operation_type = 'folder_move' AND identity > ''");
}

std::optional<std::string> place_of_moved_folder(const Connection& db, std::string_view identity) {
  struct Move {
    int64_t row = 0;
    std::string from, to;
  };
  const auto read = [](const Row& row) { return Move{row.integer(0), row.text(1), row.text(2)}; };
  auto last = db.first(
      R"sql(
        SELECT rowid, source_path, target_path FROM file_operations
        WHERE identity = ? ORDER BY +rowid DESC LIMIT 1)sql",
      read, identity);
  if (!last) return std::nullopt;
  // Say row 5 moved the folder to "/a/b/c" and row 8 moved "/a/b" to "/x": the place becomes "/x"
  // + "/c". Each step takes the earliest row after the last one, so the moves apply in order and
  // the loop ends.
  for (std::string place = last->to;;) {  // It has gone along with those around it.
    std::vector<std::string> around;
    for (const std::string_view folder : folder_ancestors(place)) around.emplace_back(folder);
    const auto next = db.first(
        R"sql(
          SELECT rowid, source_path, target_path FROM file_operations
          WHERE source_path IN (SELECT value FROM json_each(?)) AND rowid > ? ORDER BY rowid LIMIT 1)sql",
        read, json::to_json_string(around), last->row);
    if (!next) return place;
    place = next->to + place.substr(next->from.size());
    last = next;
  }
}

void record_renamed_folders(const Connection& db, std::string_view session, RenamedFolders folders) {
  if (folders.empty()) return;
  RenamedFolders known = recorded_folders(db, session);
  if (!known.empty()) {
    for (auto& [name, note] : folders) {  // The first rows lead to the first one that had this name.
      const auto other = known.find(name);
      if (other == known.end()) continue;
      const bool is_since = note.find(kSince) != note.npos;
      // Another identity under a known name adds a line, and only the last line is compared. A
      // note that falls through both branches replaces the old one.
      if (is_since && identity_in(note) != identity_in(last_line(other->second)))
        note = other->second + "\n" + note;
      else if (is_since || note.starts_with(kMet) || other->second.starts_with(note))
        note = other->second;  // Which may tell more.
    }
    if (std::ranges::includes(known, folders)) return;  // As for each file of a burst.
    // `merge` leaves names that are already there alone, so the notes settled above win and the
    // stored map adds only what is lacking.
    folders.merge(known);
  }
  db.run("UPDATE sort_sessions SET renamed_folders = ?2 WHERE id = ?1", session,
         json::to_json_string(folders));
}

}  // namespace quorva
