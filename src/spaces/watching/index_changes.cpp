/*
 * Brings the index's rows in line with files that were deleted, renamed or moved with their
 * folder, or whose Space is gone. Events come late, so each step first looks at the disk: rows
 * that already describe the file now at their path are left alone. The changes themselves go
 * through `change_index`, one transaction each, which logs a database error and goes on.
 */
#include "spaces/watching/index_changes.h"

#include <algorithm>
#include <functional>
#include <vector>

#include "base/log.h"
#include "base/paths.h"
#include "db/index/file_graph.h"
#include "db/index/file_index.h"
#include "knowledge/reading/begun_readings.h"
#include "knowledge/reading/moved_files.h"
#include "knowledge/reading/reading_memory.h"
#include "spaces/on_change/automations.h"

namespace quorva::spaces {
namespace {

constexpr size_t kForgottenAtOnce = 500;  // Others wait for the database meanwhile.

void change_index(Database& database,
                  const std::function<void(const Connection&, const std::string& now)>& change) {
  try {
    const Connection db(database);
    db.transaction([&] { change(db, time_text(wall_now())); });
  } catch (const DatabaseError& error) {
    log_warn("Watcher: the index keeps the old place of a file: {}", error.what());
  }
}

std::vector<std::string> known_files_below(const Connection& db, const std::string& folder) {
  try {
    // On an error the list is empty, and the callers then have nothing to change from it.
    return known_paths_below(db, folder);
  } catch (const DatabaseError& error) {
    log_warn("Watcher: the index keeps the old places of some files: {}", error.what());
    return {};
  }
}

// Whether what the index knows under this path is about the file that lies there now.
bool is_in_its_place(Database& db, const std::string& path) {
  const auto facts = file_facts(path);
  return facts && (is_indexed_as(db, path, *facts) || is_own_placing(path, *facts));
}

}  // namespace

bool is_indexed_as(const Connection& db, const std::string& path, const FileFacts& facts) {
  const FileState file(path, facts.modified, facts.size);
  const auto row = file_metadata_row(db, path);
  // Equal time and size are not enough: a row whose file was not read does not count.
  return row && row->was_read && row->mtime_epoch == file.mtime &&
         static_cast<uint64_t>(row->file_size) == file.size;
}

bool is_name_known(const Connection& db, const std::string& path) {
  return db.exists("SELECT 1 FROM file_search WHERE path = ?", path);
}

void forget_file(Ingestion& ingestion, const std::string& path) {
  // By now a new file may lie at the path, indexed already or placed there by the program. Its
  // rows must outlive the late deletion.
  if (is_in_its_place(ingestion.database(), path)) return;
  change_index(ingestion.database(), [&](const Connection& db, const std::string& now) {
    // This needs the path's rows, so it comes before they are forgotten.
    ingestion.left_cards().keep(db, path);
    forget_file_in_index(db, path, now);
  });
}

void follow_rename(Database& database, const std::string& from, const std::string& to) {
  const bool is_indexed = file_metadata_row(database, from).has_value();
  const bool is_left_behind = is_indexed && !is_in_its_place(database, from);
  // Nothing is left to do when the old path has no stale rows and the new one is empty or already
  // described correctly, as after the program's own moves.
  if (!is_left_behind && (!file_facts(to) || is_in_its_place(database, to))) return;
  const auto next = file_facts(from);
  // Two files have swapped names: the old path holds a file again, and the rows of the new path
  // describe exactly that one. Forgetting those rows would lose a file that still exists.
  const bool is_exchange = is_left_behind && next && is_indexed_as(database, to, *next);
  change_index(database, [&](const Connection& db, const std::string& now) {
    if (is_exchange) return exchange_files_in_index(db, from, to, now);
    forget_file_in_index(db, to, now);  // The file that it has replaced.
    if (is_left_behind) rekey_file_in_graph(db, from, to, now);
    // If the old path is indexed and its rows fit the file there now, they stay where they are.
    if (is_left_behind || !is_indexed) rename_indexed_path(db, from, to);  // Of some only the name is known.
  });
}

void follow_folder_rename(Database& database, const std::string& from, const std::string& to) {
  const auto next = file_facts(from);
  if (!next) {
    return change_index(database, [&](const Connection& db, const std::string& now) {
      rekey_folder_in_index(db, from, to, now);
    });
  }
  // The program has moved another folder into its place, and the rows there are that one's.
  if (is_own_placing(from, *next)) return;
  // So may some be of one that the person has put there.
  std::vector<MovedFile> files;
  for (std::string& path : known_files_below(database, from)) {
    // The rest keeps its leading separator: with `/a/in` renamed to `/a/out`, `/a/in/x/y.pdf`
    // becomes `/a/out` and `/x/y.pdf`. Rows without a file at the new path stay, as they may
    // belong to the folder that is there now.
    std::string new_path = to + path.substr(from.size());
    if (file_facts(new_path)) files.push_back({std::move(path), std::move(new_path)});
  }
  change_index(database, [&](const Connection& db, const std::string& now) {
    for (const MovedFile& file : files) {
      rekey_file_in_graph(db, file.from, file.to, now);
      rename_indexed_path(db, file.from, file.to);
    }
  });
}

void forget_files_of_space(Database& database, const Space& gone, const std::vector<Space>& left) {
  const auto is_elsewhere = [&](const std::string& path) {
    return std::ranges::any_of(left, [&](const Space& space) { return is_within(path, space.folder_path); });
  };
  forget_wanted_readings(database, gone.folder_path, is_elsewhere);  // First: it ends those that go on.
  std::vector<std::string> files = known_files_below(database, gone.folder_path);
  // The Space may have had another folder before.
  for (IndexedFile& file : indexed_files_of_space(database, gone.id)) files.push_back(std::move(file.path));
  // Spaces can lie within each other: when `/d` goes and `/d/work` is left, `/d/work/a.pdf` stays
  // in the index.
  std::erase_if(files, is_elsewhere);
  // 1,200 files make three transactions of 500, 500 and 200. One that fails is logged, and the
  // next still runs.
  for (size_t begin = 0; begin < files.size(); begin += kForgottenAtOnce) {
    change_index(database, [&](const Connection& db, const std::string& now) {
      for (size_t i = begin; i < std::min(begin + kForgottenAtOnce, files.size()); ++i)
        forget_file_in_index(db, files[i], now);
    });
  }
}

}  // namespace quorva::spaces
