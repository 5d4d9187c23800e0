/*
 * Keeps the row ids of files that were looked for in vain, in memory and in a setting. The
 * constructor loads them, `add_from` takes in what an undo or a check has found and drops rows
 * that no longer stand, and `contains` holds an id against the disk before it calls the file gone.
 * The ids compared are those of last steps, so a file that moves again needs no clearing.
 */
#include "history/undo/gone_files.h"

#include <algorithm>
#include <filesystem>
#include <system_error>

#include "base/log.h"
#include "db/settings.h"
#include "files/paths/drives.h"
#include "history/ledger/failures.h"
#include "history/ledger/identity.h"
#include "history/undo/moved_file_trace.h"
#include "json/record.h"
#include "os/file_facts.h"
#include "os/file_manager.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr const char* kToldGone = "files_told_gone";  // A JSON array of the ids of rows.

// The next folder above it that is left can be read, so nothing is hidden there.
bool can_be_looked_for(const fs::path& place) {
  // Starts as an error so that the loop is entered. Opening a folder then clears or sets it: if
  // `/a/b` is missing but `/a` opens, `/a/b/c.txt` can be looked for; if `/a` refuses to be read,
  // it can't.
  std::error_code error = std::make_error_code(std::errc::no_such_file_or_directory);
  const auto is_missing = [&] {  // Or a file lies in its place.
    return error == std::errc::no_such_file_or_directory || error == std::errc::not_a_directory;
  };
  for (fs::path folder = place; is_missing() && folder.has_relative_path();) {
    folder = folder.parent_path();
    fs::directory_iterator(folder, error);
  }
  return !error;
}

}  // namespace

std::set<std::string> GoneFiles::rows_told(const Connection& db) {
  try {
    const auto rows =
        json::from_json<std::vector<std::string>>(read_setting_if_readable(db, kToldGone).value_or("[]"));
    return {rows.begin(), rows.end()};
  } catch (const json::ReadError& error) {
    log_warn("What is known of deleted files is damaged: {}", error.what());
    return {};
  }
}

GoneFiles::GoneFiles(Database& db, const FileLines& lines) : db_(db), lines_(lines), rows_(rows_told(db)) {}

bool GoneFiles::was_looked_for_in_vain(const WayBack& way) {
  using End = WayBack::End;
  return way.end == End::kDeleted || (way.end == End::kFailed && tells_that(way.reason));
}

bool GoneFiles::tells_that(const Sentence& reason) {
  constexpr const Phrase* kAll[] = {&kFileGone, &kFolderNotFound, &kTracedButGone, &kOtherInPlace};
  return std::ranges::count(kAll, reason.code, &Phrase::code) > 0;
}

// The facts are gone through in order, and the first occupied place decides. With none occupied, a
// reason that said another one was in place turns into not found, and names the last path among
// the facts.
Sentence GoneFiles::as_it_is_now(const Sentence& reason, bool is_folder, const std::set<std::string>& left) {
  if (!tells_that(reason)) return reason;
  std::string place;
  for (const Fact& fact : reason.facts) {
    const auto* path = std::get_if<std::string>(&fact.value);
    if (!path || !path->starts_with('/')) continue;
    place = *path;
    if (file_facts(place) && !left.contains(place))
      return {kOtherInPlace, {{"file", std::string(FileLines::name_in(place))}, {"place", place}}};
  }
  if (reason.code != kOtherInPlace.code) return reason;
  return is_folder ? Sentence(kFolderNotFound, {{"folder", place}}) : Sentence(kFileGone, {{"file", place}});
}

bool GoneFiles::contains(FileLines::Item file) const {
  const FileLines::Step& last = lines_.at(lines_.last_step(file));
  if (!rows_.contains(last.id)) return false;
  const fs::path place = lines_.now(file).value_or(last.to);
  const std::string* identity = lines_.identity(file);
  // A file with its old identity is there whatever it holds, so this is asked before contents are
  // compared.
  const bool is_back = identity && identity_of(place) == *identity;  // Also when it was edited before.
  if (is_back || !can_be_looked_for(place) || is_drive_away(db_, place.parent_path())) return false;
  const auto is_there = [&](const fs::path& path) {  // A person may have put it back there.
    if (!last.is_folder) return is_recorded(last, path);
    // A folder the ledger doesn't know may still be this one, copied or made anew, so only one
    // known as another item is ruled out.
    const auto known = lines_.folder_with(identity_of(path).value_or(""));  // Perhaps as another one.
    return is_recorded(last, path) && known.value_or(file) == file && holds_what_it_held(lines_, file, path);
  };
  return std::ranges::none_of(lines_.steps_of(file), [&](int step) {
    return is_there(lines_.home(step)) || is_there(lines_.target(step));
  });
}

bool GoneFiles::contains_all_left_of(const std::string& run) const {
  const std::vector<int> left = lines_.standing_steps_of(run);
  return !left.empty() && std::ranges::all_of(left, [&](int step) { return contains(lines_.at(step).item); });
}

void GoneFiles::add_from(const UndoContext& context) {
  std::set<std::string> rows = rows_;
  for (const auto& [item, way] : context.ways) {
    if (was_looked_for_in_vain(way)) rows.insert(lines_.at(lines_.last_step(item)).id);
  }
  std::erase_if(rows, [&](const std::string& row) {
    const auto step = lines_.find(row);
    return !step || !lines_.has_standing_steps(lines_.at(*step).item);
  });
  if (rows == rows_) return;
  // Taken over before it is stored: if writing fails, this object still knows them, and only the
  // next one reads the old list.
  rows_ = std::move(rows);
  try {
    write_setting(db_, kToldGone, json::to_json_string(std::vector(rows_.begin(), rows_.end())));
  } catch (const DatabaseError& error) {
    log_warn("Could not store which files are gone: {}", error.what());
  }
}

}  // namespace quorva
