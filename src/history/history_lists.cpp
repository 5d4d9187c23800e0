#include "history/history_lists.h"

#include <algorithm>
#include <unordered_map>

#include "base/paths.h"
#include "base/text.h"
#include "db/ledger/renamed_folders.h"
#include "history/ledger/empty_folders.h"
#include "history/ledger/failures.h"
#include "history/ledger/file_lines.h"
#include "history/ledger/identity.h"
#include "history/ledger/kept_names.h"
#include "history/undo/file_locator.h"
#include "history/undo/gone_files.h"
#include "history/undo/moved_file_trace.h"
#include "history/undo/undo_session.h"
#include "os/file_facts.h"
#include "os/file_manager.h"

namespace quorva {

const json::Record SortHistory::record{
    "SortHistory",
    json::field("sessions", &SortHistory::sessions),
    json::field("total", &SortHistory::total),
    json::field("limit", &SortHistory::limit),
    json::field("offset", &SortHistory::offset),
};

const json::Record SessionOperation::record{
    "SessionOperation",
    json::flat(&SessionOperation::operation),
    json::field("currentPath", &SessionOperation::current_path).omit_empty(),
    json::field("whyItStays", &SessionOperation::why_it_stays).omit_empty(),
    json::phrase_field("whyItStaysPhrase", &SessionOperation::why_it_stays),
};

const json::Record SessionDetails::record{
    "SessionDetails",
    json::field("sessionId", &SessionDetails::session_id),
    json::field("operations", &SessionDetails::operations),
    json::field("operationCount", &SessionDetails::operation_count),
};

const json::Record FileHistory::record{
    "FileHistory",
    json::field("fileName", &FileHistory::file_name),
    json::field("operations", &FileHistory::operations),
    json::field("operationCount", &FileHistory::operation_count),
};

const json::Record PathHistory::record{
    "PathHistory",
    json::field("filePath", &PathHistory::file_path),
    json::field("history", &PathHistory::history),
    json::field("historyCount", &PathHistory::history_count),
};

const json::Record FileMoveMatch::record{
    "FileMoveMatch",
    json::flat(&FileMoveMatch::found),
    json::field("currentPath", &FileMoveMatch::current_path),
    json::field("currentPathExists", &FileMoveMatch::current_path_exists),
};

const json::Record FileMoves::record{
    "FileMoves",
    json::field("query", &FileMoves::query),
    json::field("matches", &FileMoves::matches),
};

const json::Record SortRepeat::record{
    "SortRepeat",
    json::field("folderMatchCount", &SortRepeat::folder_match_count),
    json::field("promptMatchCount", &SortRepeat::prompt_match_count),
    json::field("shouldSuggestAutomation", &SortRepeat::should_suggest_automation),
};

const json::Record LastMonth::record{
    "LastMonth",
    json::field("filesLast30d", &LastMonth::files_last30d),
    json::field("sortsLast30d", &LastMonth::sorts_last30d),
    json::field("automatedFilesLast30d", &LastMonth::automated_files_last30d),
};

namespace {

constexpr uint32_t kSessionsOnAPage = 50;
constexpr uint32_t kUsualMatches = 100;
constexpr uint32_t kMostMatches = 500;

// The path by which the ledger knows a file that a person has moved since, alone or with a folder.
std::optional<std::string> path_in_ledger(Database& db, const std::string& path) {
  for (const std::string_view folder : folder_ancestors(path)) {
    const auto identity = identity_of(folder);
    const auto known = identity ? place_of_moved_folder(db, *identity) : std::nullopt;
    if (known) return *known + path.substr(folder.size());
  }
  const auto identity = identity_of(path);
  if (!identity) return std::nullopt;
  const FileLines lines = FileLines::read(db);
  const auto file = lines.file_with(*identity);
  if (!file) return std::nullopt;
  const FileLines::Step& last = lines.at(lines.last_step(*file));  // The sorted folder may have a new name.
  const auto rows = list_session_operations(db, std::string(last.session));
  return std::ranges::find(rows, last.id, &FileOperation::id)->target_path;
}

// Some files step aside for others of the same run: from "taxes" over "taxes (moving)" to "taxes/taxes". To
// people that is one move, and no place to go back to. Oldest first.
template <class Row>
void leave_out_names_between(std::vector<Row>& rows) {
  const auto is_between = [](const std::string& path) {
    const size_t name = path.rfind('/');
    return path.find(" (moving)", name) != path.npos || path.find(" (renaming)", name) != path.npos;
  };
  for (size_t i = rows.size(); i-- > 0;) {
    const FileOperation& first = rows[i].operation;
    if (!is_between(first.target_path)) continue;
    const auto next = std::find_if(rows.begin() + i, rows.end(), [&](Row& row) {
      const FileOperation& other = row.operation;
      return other.source_path == first.target_path && other.session_id == first.session_id;
    });
    if (next == rows.end()) continue;
    next->operation.source_path = first.source_path;
    rows.erase(rows.begin() + i);
  }
}

// What a run has moved, each once, from its first place to its last: a merge of folders may have moved a file
// before the sort did, and some step aside on their way.
std::vector<FileOperation> list_moved_things(Database& db, const std::string& session) {
  std::vector<FileOperation> rows = list_session_operations(db, session);
  // Another file may have come to the same place since, and the run has gone on with that one.
  const auto are_one = [&](size_t one, size_t other) {
    const auto &first = rows[one].identity, &second = rows[other].identity;
    return !first || !second || *first == *second;
  };
  std::unordered_map<std::string, size_t> going_on;  // By the place from where: the next row, and
  std::vector<size_t> last(rows.size());             // the last one of each.
  for (size_t i = rows.size(); i-- > 0;) {
    const auto next = going_on.find(rows[i].target_path);
    const bool goes_on = next != going_on.end() && are_one(i, next->second);
    last[i] = goes_on ? last[next->second] : i;
    if (goes_on) going_on.erase(next);
    going_on[rows[i].source_path] = i;
    FileOperation& end = rows[last[i]];
    if (end.undone && !rows[i].undone) {  // Put back only halfway, it lies where this row had put it.
      end.id.clear();
      last[i] = i;
    } else if (goes_on) {
      end.source_path = rows[i].source_path;
      rows[i].id.clear();
    }
  }
  std::erase_if(rows, [](const FileOperation& row) { return row.id.empty(); });
  return rows;
}

bool is_run(const HistoryEntry& entry) {
  return entry.session.session_type != "undo" && entry.session.session_type != "revert";
}

void count_each_once(Database& db, std::vector<HistoryEntry>& entries) {
  for (HistoryEntry& entry : entries) {
    if (entry.ops_total <= entry.session.file_count) continue;
    const std::vector<FileOperation> things = list_moved_things(db, entry.session.id);
    entry.ops_total = std::ssize(things);
    entry.ops_restored = std::ranges::count(things, true, &FileOperation::undone);
    if (is_run(entry))
      entry.folders_moved = std::ranges::count(things, "folder_move", &FileOperation::operation_type);
  }
}

// These two count as undone, though nothing has put them back. A copy that was deleted from _Duplicates:
bool is_deleted_copy(const FileLines& lines, int step) {
  const FileLines::Item item = lines.at(step).item;
  const int last = lines.last_step(item);  // Perhaps of a later run.
  if (!lines.at(last).is_set_aside || lines.at(last).stands()) return false;
  if (std::ranges::count(lines.led_to(last), step) == 0) return false;  // An undo had put it back.
  const std::string* identity = lines.identity(item);
  const std::string home = lines.home(step);  // The person may have taken it there.
  return identity ? identity_of(home) != *identity : !file_facts(home);
}

// And an empty folder that was of no more use, as the run that had made it was undone.
bool has_gone_with_run(const FileLines& lines, int step) {
  const FileLines::Item item = lines.at(step).item;
  if (!lines.is_folder(item) || was_removed_since(lines, item) || !is_away_with_run(lines, item))
    return false;
  const auto now = lines.now(item);
  const std::string* identity = lines.identity(item);  // Another one may have its place by now.
  return !now || !is_there(*now, true) || (identity && identity_of(*now) != *identity);
}

// And a folder that another run had removed before its move was undone. What was put back stays so, whatever
// removes it then.
bool comes_back_later(const FileLines& lines, int step) {
  const FileLines::Item item = lines.at(step).item;
  if (!was_removed_since(lines, item)) return false;
  const auto now = lines.now(item);  // Something of that run may have come home to it.
  const int removed = lines.fates(item).back().step;
  return !(now && is_there(*now, true)) && std::ranges::none_of(lines.steps_of(item), [&](int each) {
    return each < removed && std::ranges::count(lines.settled_by(each), step) > 0;
  });
}

bool is_back(const FileLines& lines, int step) {
  return lines.at(step).undone && !comes_back_later(lines, step) && !is_deleted_copy(lines, step) &&
         !has_gone_with_run(lines, step);
}

void leave_out_what_is_gone(Database& db, const FileLines& lines, HistoryEntry& entry) {
  for (const FileOperation& row : list_moved_things(db, entry.session.id)) {
    const auto step = row.undone ? lines.find(row.id) : std::nullopt;
    if (!step) continue;
    const bool is_deleted = is_deleted_copy(lines, *step);
    entry.copies_deleted += is_deleted;
    entry.ops_restored -= is_deleted || comes_back_later(lines, *step);
  }
}

// As the undo has told it, whatever becomes of them later.
void count_what_was_told(Database& db, HistoryEntry& entry) {
  if (!is_run(entry) || entry.ops_restored == 0) return;
  const Reasons told = why_they_stay(db, entry.session.id);
  const auto count = [&](const Phrase& phrase) {
    return std::ranges::count(told, phrase.code, [](const auto& each) { return each.second.code; });
  };
  entry.names_kept = count(kKeepsNewName);
  entry.empty_folders_gone = count(kEmptyFolderGone);
  entry.ops_total -= entry.empty_folders_gone;
  entry.ops_restored -= entry.empty_folders_gone;
}

bool may_be_unchanged(const HistoryEntry& entry) {
  return entry.only_renamed && entry.names_kept > 0;
}

// What a person has put elsewhere, too, has come home.
void count_unchanged(Database& db, const FileLines& lines, HistoryEntry& entry) {
  for (const auto& [row, why] : why_they_stay(db, entry.session.id)) {
    const auto step = why.code == kKeepsNewName.code ? lines.find(row) : std::nullopt;
    entry.unchanged += step && std::ranges::none_of(lines.steps_of(lines.at(*step).item), [&](int each) {
                         return each > *step && lines.at(each).by != FileLines::By::kRun;
                       });
  }
}

// What only the ways of the files tell, which take a while to read.
void follow_files(Database& db, std::vector<HistoryEntry>& entries) {
  const bool are_any_set_aside = std::ranges::any_of(entries, &HistoryEntry::duplicates_set_aside);
  const auto may_lack_some = [&](const HistoryEntry& entry) {
    return (are_any_set_aside || entry.folders_moved > 0) && entry.ops_restored > 0;
  };
  const bool are_any_gone = !GoneFiles::rows_told(db).empty();
  if (!are_any_gone && std::ranges::none_of(entries, may_lack_some) &&
      std::ranges::none_of(entries, may_be_unchanged))
    return;
  const FileLines lines = FileLines::read(db);
  const GoneFiles gone(db, lines);
  for (HistoryEntry& entry : entries) {
    if (are_any_gone) entry.is_gone = gone.contains_all_left_of(entry.session.id);
    if (may_lack_some(entry)) leave_out_what_is_gone(db, lines, entry);
    if (may_be_unchanged(entry)) count_unchanged(db, lines, entry);
  }
}

// Damage can cost rows. The entry still tells how many files have moved, and its undos how many went back.
void count_lost_rows(Database& db, HistoryEntry& entry, int64_t standing) {
  const int64_t files = entry.session.file_count;
  const int64_t put_back = count_files_put_back(db, entry.session.id);
  entry.ops_restored = std::min(std::max(entry.ops_restored, put_back), files - entry.copies_deleted);
  entry.ops_lost = std::max<int64_t>(files - entry.ops_restored - entry.copies_deleted - standing, 0);
  if (entry.ops_total > 0) entry.ops_total = files;  // Without any row there is nothing to undo.
}

// An undo has told what had its place then. That may have gone since, and the file may have moved on or
// turned up again.
void tell_what_is_still_true(SessionOperation& row, const FileLines& lines, const GoneFiles& gone) {
  Sentence& why = row.why_it_stays;
  const auto step = GoneFiles::tells_that(why) ? lines.find(row.operation.id) : std::nullopt;
  if (step && lines.at(*step).stands()) {
    const FileLines::Item item = lines.at(*step).item;
    why = gone.contains(item) ? GoneFiles::as_it_is_now(why, lines.is_folder(item)) : Sentence();
    const std::string home = lines.home(*step);  // To which the person has taken it then.
    const bool is_home = why.empty() && !lines.is_folder(item) && !file_facts(row.current_path);
    if (is_home && file_facts(home)) row.current_path = home;
  }
  const auto path_told = [&](const char* name) {
    const auto fact = std::ranges::find(why.facts, name, &Fact::name);
    return fact == why.facts.end() ? nullptr : std::get_if<std::string>(&fact->value);
  };
  const std::string *file = path_told("file"), *taken = path_told("place");
  const bool was_outside = why.code == kOnlyOutside.code || why.code == kFolderOutside.code;
  if (was_outside && taken && !file_facts(*taken)) why = {};  // It has left that place.
  if (why.code != kStaysBesideOther.code || !file || !taken) return;
  const std::optional<std::string>& identity = row.operation.identity;  // Another may have its old place.
  if ((identity && identity_of(*file) == identity) || (!file_facts(row.current_path) && file_facts(*file)))
    row.current_path = *file;  // Not in the run's folder.
  const bool is_true = file_facts(row.current_path) && file_facts(*taken);
  why = is_true ? Sentence(kStaysBesideOther, {{"file", row.current_path}, {"place", *taken}}) : Sentence();
}

// Where a person has put it since, in the folder of its run.
std::string find_in(const std::string& folder, const FileLines& lines, FileLines::Item item,
                    std::string place, FileLocator& locator) {
  const std::string* identity = lines.identity(item);
  if (!identity || identity_of(place) == *identity) return place;
  locator.look_into(folder, {});
  const auto found = lines.is_folder(item) ? locator.folder_with(*identity) : locator.file_with(*identity);
  return found ? found->native() : place;
}

void find_files(Database& db, const std::string& session_id, std::vector<SessionOperation>& rows) {
  const FileLines lines = FileLines::read(db);
  const std::string folder = lines.folder_of(session_id);
  FileLocator locator;
  for (SessionOperation& row : rows) {
    const auto step = lines.find(row.operation.id);
    if (!step) continue;
    const FileLines::Item item = lines.at(*step).item;
    row.current_path = lines.target(*step);
    if (row.operation.undone) {
      const bool has_gone = row.why_it_stays.code == kEmptyFolderGone.code;
      const bool comes_later = comes_back_later(lines, *step);
      if (comes_later) {
        row.why_it_stays = {kComesBackLater, {{"folder", row.operation.file_name}}};
      } else if (!has_gone && row.why_it_stays.code != kKeepsNewName.code &&
                 row.why_it_stays.code != kGetsOldName.code) {
        row.why_it_stays = {};  // What was said of a removed folder, which is back.
        if (has_gone_with_run(lines, *step)) row.why_it_stays = Sentence(kEmptyFolderGone);  // Since then.
      }
      const bool is_deleted = is_deleted_copy(lines, *step);
      if (is_deleted) {
        row.current_path = lines.target(lines.last_step(item));
        row.why_it_stays = {kFileGone, {{"file", row.current_path}}};
      }
      row.operation.undone = !has_gone && !comes_later && !is_deleted;
      if (!row.operation.undone) continue;
    }
    const std::vector<int>& steps = lines.steps_of(item);
    const auto next =
        std::ranges::find_if(steps, [&](int each) {  // Not if it has only got a name that it keeps.
          const FileLines::Step& other = lines.at(each);
          return each > *step && other.stands() && !lines.only_renames(each);
        });
    const bool has_left_again = row.operation.undone && next != steps.end();
    if (has_left_again) row.current_path = lines.home(*next);
    if (has_left_again || lines.at(*step).by != FileLines::By::kRun) continue;
    row.current_path = lines.now(item).value_or(row.current_path);
    row.current_path = find_in(folder, lines, item, std::move(row.current_path), locator);
  }
  const GoneFiles gone(db, lines);
  for (SessionOperation& row : rows) tell_what_is_still_true(row, lines, gone);
}

std::vector<HistoryEntry> read_entries(Database& db, const HistoryPage& page) {
  std::vector<HistoryEntry> entries = list_sort_history(db, page);
  std::vector<std::pair<size_t, int64_t>> damaged;  // With the rows that are left and stand.
  for (size_t i = 0; i < entries.size(); ++i) {
    const HistoryEntry& entry = entries[i];
    if (is_run(entry) && entry.ops_total < entry.session.file_count) {
      damaged.emplace_back(i, entry.ops_total - entry.ops_restored);
    }
  }
  count_each_once(db, entries);
  for (HistoryEntry& entry : entries) count_what_was_told(db, entry);
  follow_files(db, entries);
  for (const auto& [i, standing] : damaged) count_lost_rows(db, entries[i], standing);
  return entries;
}

}  // namespace

SortHistory get_sort_history(Database& db, std::optional<uint32_t> limit, std::optional<uint32_t> offset,
                             std::optional<std::string> search, const std::optional<std::string>& order) {
  const HistoryPage page{.limit = limit.value_or(kSessionsOnAPage),
                         .offset = offset.value_or(0),
                         .search = std::move(search),
                         .oldest_first = order == "asc"};
  auto sessions = read_history("Failed to get sort history", [&] { return read_entries(db, page); });
  return {.sessions = std::move(sessions),
          .total = read_history("Failed to get session count", [&] { return count_finished_sessions(db); }),
          .limit = page.limit,
          .offset = page.offset};
}

SessionDetails get_session_details(Database& db, const std::string& session_id,
                                   std::optional<bool> finds_files) {
  return read_history("Failed to get session details", [&] {
    SessionDetails details{.session_id = session_id, .operations = {}};
    for (FileOperation& row : list_moved_things(db, session_id))
      details.operations.push_back({std::move(row)});
    details.operation_count = details.operations.size();
    const Reasons told = why_they_stay(db, session_id);
    std::unordered_map<std::string, Sentence> reasons(told.begin(), told.end());
    for (SessionOperation& row : details.operations) row.why_it_stays = reasons[row.operation.id];
    if (finds_files == true) find_files(db, session_id, details.operations);
    return details;
  });
}

FileHistory get_file_history(Database& db, const std::string& file_name) {
  auto operations =
      read_history("Failed to get file history", [&] { return find_operations_by_file_name(db, file_name); });
  const size_t count = operations.size();
  return {file_name, std::move(operations), count};
}

PathHistory get_file_history_by_path(Database& db, const std::string& file_path) {
  auto history = read_history("Failed to trace file history", [&] {
    std::vector<HistoryStep> steps = file_history_by_path(db, file_path);
    const auto known = steps.empty() ? path_in_ledger(db, file_path) : std::nullopt;
    return known ? file_history_by_path(db, *known) : steps;
  });
  leave_out_names_between(history);
  const size_t count = history.size();
  return {file_path, std::move(history), count};
}

FileMoves find_file_moves(Database& db, const std::string& query, std::optional<uint32_t> limit) {
  FileMoves moves{.query = std::string(trim(query)), .matches = {}};
  if (moves.query.empty()) return moves;
  const uint32_t most = std::min(limit.value_or(kUsualMatches), kMostMatches);
  auto found = read_history("Failed to search file moves",
                            [&] { return find_file_moves_rows(db, moves.query, most); });
  std::ranges::reverse(found);
  leave_out_names_between(found);
  std::ranges::reverse(found);
  const FileLines lines = read_history("Failed to search file moves", [&] { return FileLines::read(db); });
  FoldersBeside listed;
  FileLocator locator;
  for (FoundOperation& each : found) {
    const auto step = lines.find(each.operation.id);
    each.operation.undone = each.operation.undone && (!step || is_back(lines, *step));
    std::string path = each.operation.target_path;
    if (step) {
      const FileLines::Item item = lines.at(*step).item;
      path = lines.now(item).value_or("");
      // A person may have given another name to a folder around it.
      const std::string* identity = lines.identity(item);
      if (const auto there = identity ? find_folder(path, *identity, {}, listed) : std::nullopt)
        path = *there;
      path = find_in(lines.folder_of(lines.at(*step).session), lines, item, std::move(path), locator);
    }
    const bool exists = !path.empty() && file_facts_behind_links(path);
    moves.matches.push_back({std::move(each), std::move(path), exists});
  }
  return moves;
}

std::optional<SortSession> get_undoable_session(Database& db) {
  return read_history("Failed to get undoable session", [&] { return list_undoable_sessions(db); });
}

SortRepeat check_sort_repeat(Database& db, const std::string& folder_path,
                             const std::optional<std::string>& prompt) {
  const auto earlier = [](auto count) -> int64_t {
    try {
      return std::max<int64_t>(count() - 1, 0);
    } catch (const DatabaseError&) {
      return 0;  // Then nothing is suggested.
    }
  };
  SortRepeat repeat;
  repeat.folder_match_count = earlier([&] { return count_sorts_of_folder(db, folder_path); });
  if (prompt) repeat.prompt_match_count = earlier([&] { return count_sorts_with_prompt(db, *prompt); });
  repeat.should_suggest_automation = repeat.folder_match_count > 0 || repeat.prompt_match_count > 0;
  return repeat;
}

LastMonth get_usage_digest(Database& db) {
  const UsageDigest digest =
      read_history("Failed to compute usage digest", [&] { return usage_digest_counts(db, 30); });
  return {.files_last30d = digest.moves,
          .sorts_last30d = digest.sorts,
          .automated_files_last30d = digest.automation_moves};
}

}  // namespace quorva
