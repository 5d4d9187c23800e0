/*
 * Walks a folder and gives its files rows in the search index before anyone opens them. Names
 * gather in memory and go to the database a thousand at a time, and a last store takes the rest.
 * Only then is the index asked which files below the folder are still unread, so the answer
 * includes what was just stored. A stop ends the walk early, but names met until then are still
 * stored.
 */
#include "knowledge/reading/known_names.h"

#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "db/engine/quick_commits.h"
#include "db/index/file_index.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"

namespace quorva {

namespace {
constexpr size_t kStoredTogether = 1000;
}

void KnownNames::add(const std::string& path) {
  const std::string_view name = search_name(path);
  if (name.starts_with('.') || is_system_junk_file(name) || to_valid_utf8(path) != path) return;
  const auto facts = file_facts_behind_links(path);
  if (!facts) return;
  files_.emplace_back(path, facts->modified, facts->size);
  if (files_.size() == kStoredTogether) store();
}

void KnownNames::store() {
  if (files_.empty()) return;
  const Connection db(database_);
  const QuickCommits quick(db);
  db.transaction([&] {
    // Asked on the connection and in the transaction that would write. A no drops the batch, as
    // the list is emptied afterwards either way.
    if (!is_wanted_(db)) return;
    for (const FileState& file : files_) {
      const auto added = db.try_run("INSERT OR IGNORE INTO file_search (path, name) VALUES (?, ?)", file.path,
                                    search_name(file.path));
      // The insert ignores paths that have a row, so a count of 1 means that this call added it.
      if (added == 1) new_.push_back(file.path);
      note_unread_file(db, file.path, file.mtime, file.size);
    }
  });
  files_.clear();
}

LearnedNames learn_names_below(Database& database, const std::string& folder,
                               const KnownNames::IsWanted& is_wanted, const Run& run) {
  KnownNames names(database, is_wanted);
  try {
    walk(folder, {}, [&](const WalkEntry& entry) {
      if (run.stopped()) return WalkStep::kStop;
      if (entry.error || entry.name().starts_with('.')) return WalkStep::kSkip;
      if (entry.kind == FileKind::kFile) names.add(entry.path.native());
      return WalkStep::kOn;
    });
    names.store();
    // '0' is the character after '/', so for "/a/b" the range holds "/a/b/x" but neither "/a/bc"
    // nor "/a/b0". Files without a row in file_index count as unread, as do those whose row says
    // kNeverRead.
    std::vector<std::string> unread = Connection(database).all(
        "SELECT path FROM file_search WHERE path > ? AND path < ?"
        " AND NOT EXISTS (SELECT 1 FROM file_index WHERE file_path = path AND extraction_version != ?)",
        [](const Row& row) { return row.text(0); }, folder + "/", folder + "0", kNeverRead);
    return {std::move(unread), names.take_new()};
  } catch (const DatabaseError& error) {
    log_warn("[search-index] some names are not known yet: {}", error.what());
    return {};
  }
}

}  // namespace quorva
