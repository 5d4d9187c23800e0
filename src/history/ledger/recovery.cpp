#include "history/ledger/recovery.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <iterator>
#include <map>
#include <optional>
#include <ranges>
#include <span>
#include <string>
#include <system_error>
#include <unordered_set>
#include <vector>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/log.h"
#include "base/paths.h"
#include "db/ledger/file_operations.h"
#include "db/ledger/renamed_folders.h"
#include "db/ledger/session_history.h"
#include "db/ledger/sort_sessions.h"
#include "files/move/move.h"
#include "files/paths/drives.h"
#include "files/paths/file_names.h"
#include "files/read/fingerprint.h"
#include "history/ledger/empty_folders.h"
#include "history/ledger/file_lines.h"
#include "history/ledger/identity.h"
#include "history/ledger/kept_names.h"
#include "history/ledger/moved_items.h"
#include "os/file_facts.h"
#include "os/folders.h"
#include "os/remove.h"
#include "os/rename.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using Rows = std::vector<FileOperation>;

enum class Moved { kNo, kYes, kUnknown };

// What went to another disk is another file there.
bool holds_the_same(const FileOperation& row, const fs::path& path) {
  const auto fingerprint = file_content_fingerprint(path);
  return fingerprint && fingerprint->hash == row.file_hash &&
         static_cast<int64_t>(fingerprint->size) == row.file_size;
}

// Whether it lies where it was to go. A person may have put something else there.
bool has_come(const FileOperation& row) {
  const auto there = file_facts(row.target_path);
  if (!there || !row.identity || identity_of(row.target_path) == row.identity) return there.has_value();
  return there->kind != FileKind::kFolder && (!row.file_hash || holds_the_same(row, row.target_path));
}

Moved has_moved(const FileOperation& row) {
  const auto source = file_facts(row.source_path);
  const auto target = file_facts(row.target_path);
  const Moved if_gone = has_come(row) ? Moved::kYes : Moved::kUnknown;
  if (!source) return if_gone;
  const bool is_another = row.identity && identity_of(row.source_path) != row.identity;
  if (row.identity && !is_another) return Moved::kNo;  // Whatever a person has put where it was to go.
  if (!row.file_size || !row.file_hash) {              // A folder, or what can't be read.
    if (is_another) return if_gone;
    return target && !is_placeholder(row.target_path) ? Moved::kYes : Moved::kNo;
  }
  if ((!is_another || !target) && holds_the_same(row, row.source_path)) return Moved::kNo;  // Or its copy.
  return if_gone;  // Somebody has changed it, or has put a new file in the place of the one that moved.
}

void throw_if(std::error_code error) {
  if (error) throw Error(sentence_of(error));
}

// Files move one after another, so no more than one can have been on its way.
void clean_up_after(std::span<const FileOperation> planned) {
  const auto begun = std::ranges::find_if(
      planned, [](const FileOperation& row) { return file_facts(row.target_path).has_value(); });
  if (begun == planned.end()) return;
  throw_if(clean_up_unfinished_move(begun->source_path, begun->target_path,
                                    parse_time(begun->created_at).value_or(WallTime())));
}

bool is_of_undo(const Rows& rows) {
  return !rows.empty() &&
         (rows.back().operation_type == "undo_move" || rows.back().operation_type == "revert_move");
}

// Whether it is still to move. The person may have put its folder elsewhere since. When in doubt, something
// is left to undo: whoever looks for it then will find it, wherever it is.
bool has_stayed(Moved moved, bool is_of_undo) {
  return moved == Moved::kNo || (moved == Moved::kUnknown && is_of_undo);
}

bool are_folders_missing(const fs::path& source, const fs::path& target) {
  return !file_facts_behind_links(source.parent_path()) && !file_facts_behind_links(target.parent_path());
}

// A person may have dragged a sorted folder elsewhere since. There is no time to look everywhere.
FileLines find_lines(Database& db) {
  constexpr int kDeepest = 2;
  FileLines lines = FileLines::read(db);
  if (lines.lost_folders().empty()) return lines;
  FoundFolders found;
  std::error_code error;
  const auto options = fs::directory_options::skip_permission_denied;
  for (fs::recursive_directory_iterator each(home_folder(), options, error), end; !error && each != end;
       each.increment(error)) {
    if (each->path().filename().native().starts_with('.') || each.depth() == kDeepest)
      each.disable_recursion_pending();
    const bool is_folder = each->symlink_status(error).type() == fs::file_type::directory;
    const auto identity = is_folder ? identity_of(each->path()) : std::nullopt;
    if (identity && lines.lost_folders().contains(*identity)) found.places.emplace(*identity, each->path());
  }
  return found.places.empty() ? std::move(lines) : FileLines::read(db, found);
}

// A person may have given another name to a folder around it since.
Moved has_moved_in(const FileLines& lines, const FileOperation& row) {
  const int step = lines.find(row.id).value();
  if (row.identity && identity_of(lines.home(step)) == row.identity) return Moved::kNo;
  if (row.identity && identity_of(lines.target(step)) == row.identity) return Moved::kYes;
  return Moved::kUnknown;
}

// Nobody can tell while their drive isn't there. Not each is known as one: then all of the run's folder is
// missing.
bool is_away(Database& db, const FileOperation& row) {
  const fs::path source = row.source_path, target = row.target_path;
  if (is_drive_away(db, source.parent_path()) || is_drive_away(db, target.parent_path())) return true;
  const fs::path sorted = get_session_folder_path(db, row.session_id).value_or("");
  return are_folders_missing(source, target) && !file_facts_behind_links(sorted) &&
         has_moved_in(find_lines(db), row) == Moved::kUnknown;
}

// The first of the moves that never happened, as the disk tells.
Rows::iterator first_planned(Rows& rows, Database& db) {
  auto first = rows.end();
  std::optional<FileLines> lines;
  for (auto row = rows.end(); row != rows.begin() && !std::prev(row)->undone;) {
    --row;
    if (row->operation_type == "folder_move" && row + 1 != rows.end()) break;  // The next ones came later.
    Moved moved = has_moved(*row);
    if (moved == Moved::kUnknown && !lines) lines = find_lines(db);
    if (moved == Moved::kUnknown) moved = has_moved_in(*lines, *row);
    // Another run may have taken it back since, before this one went on.
    if (moved == Moved::kYes || was_moved_on(db, *row)) break;
    if (has_stayed(moved, is_of_undo(rows))) first = row;
  }
  return first;
}

// Takes the rows of moves that never happened off the end, and answers them.
std::vector<std::string> drop_planned_moves(Database& db, Rows& rows) {
  if (!rows.empty() && is_away(db, rows.back())) throw system_error(ENOENT);
  const auto first = first_planned(rows, db);
  clean_up_after(std::span(first, rows.end()));

  std::vector<std::string> dropped;
  std::ranges::transform(first, rows.end(), std::back_inserter(dropped), &FileOperation::id);
  rows.erase(first, rows.end());
  return dropped;
}

// The person's own folders that an undo had made again for what never came there. The next one would take
// them for others.
std::vector<std::string> made_for_nothing(const FileLines& lines, const RenamedFolders& made,
                                          const std::string& begun) {
  std::vector<std::string> folders;
  for (const auto& [path, note] : made) {
    const std::string identity(identity_in(note));
    const auto folder = note.starts_with(kMadeAgain) ? lines.folder_with(identity) : std::nullopt;
    const auto is_removed = [&](const auto& fate) { return fate.removed && lines.stands(fate.session); };
    if (folder && !was_born_before(identity, begun) && std::ranges::any_of(lines.fates(*folder), is_removed))
      folders.push_back(path);
  }
  return folders;
}

// Another run may have moved a folder to where this one had made its own, or a person one of theirs.
std::vector<std::string> remove_empty_folders(Database& db, const std::string& session, const Rows& rows,
                                              const RenamedFolders& made) {
  std::vector<std::string> gone;
  std::vector<std::string> folders = get_created_folders(db, session);
  if (folders.empty() && (!rows.empty() || made.empty())) return gone;
  const FileLines lines = FileLines::read(db);
  const std::string begun = get_session_created_at(db, session).value_or("");
  if (rows.empty()) std::ranges::copy(made_for_nothing(lines, made, begun), std::back_inserter(folders));
  RenamedFolders notes;
  std::ranges::sort(folders, std::greater());  // Inner ones first.
  for (const std::string& folder : folders) {
    const auto known = lines.item_at(folder);
    const auto identity = identity_of(folder);
    const auto note = made.find(folder);
    const std::string own(note == made.end() ? "" : identity_in(note->second));
    const bool is_another = own.empty() ? known && lines.has_standing_steps(*known) : identity != own;
    if (is_another || (identity && was_born_before(*identity, begun))) continue;
    const std::error_code error = remove_empty_folder(folder);
    const bool is_in_use = error == std::errc::directory_not_empty || error == std::errc::file_exists ||
                           error == std::errc::not_a_directory;
    if (is_in_use) {  // The run was to note with its next rows which one it had made.
      const auto last = std::ranges::find_if(
          rows.rbegin(), rows.rend(), [&](const auto& row) { return is_within(row.target_path, folder); });
      if (identity && last != rows.rend())
        notes.emplace(folder, std::string(kMadeAgain) + *identity + std::string(kSince) + last->created_at);
      continue;
    }
    if (error != std::errc::no_such_file_or_directory) throw_if(error);
    gone.push_back(folder);
    if (identity) notes.emplace(std::string(kGone) + *identity, std::string(kGone) + *identity);
  }
  record_renamed_folders(db, session, std::move(notes));
  return gone;
}

fs::path place_aside(const fs::path& place) {
  return place.parent_path() / marked_name(place.filename().native(), "moving");
}

// What had taken the file from where this undo puts it back.
std::optional<int> first_undone(const FileLines& lines, FileLines::Item item, const std::string& undo) {
  const std::string& run = lines.undone_by(undo);
  for (const int each : lines.steps_of(item)) {
    const FileLines::Step& step = lines.at(each);
    if (step.stands() && (run.empty() || step.session == run)) return each;
  }
  return std::nullopt;
}

// A run that was letting files change places may have put others into its place, and into theirs. Answers
// their rows; the last of them can go back first.
std::vector<const FileOperation*> moved_in_behind(const FileLines& lines, const Rows& rows,
                                                  const FileOperation& aside) {
  std::vector<const FileOperation*> others;
  std::string_view place = aside.source_path;
  for (const FileOperation& row : rows | std::views::drop(&aside - rows.data() + 1)) {
    const int step = lines.find(row.id).value();
    const bool is_there = row.target_path == place && lines.last_step(lines.at(step).item) == step &&
                          row.identity && identity_of(row.target_path) == row.identity;
    if (!is_there) continue;
    others.push_back(&row);
    place = row.source_path;
  }
  return others;
}

// The rows of what an earlier start had put back, but could no longer tell.
std::vector<std::string> put_back_before(const FileLines& lines, const Rows& rows) {
  std::vector<std::string> back;
  for (const FileOperation& row : rows) {
    const auto step = lines.find(row.id);
    const bool is_last = step && lines.last_step(lines.at(*step).item) == *step;
    const bool is_back = is_last && row.identity && identity_of(row.source_path) == row.identity &&
                         !file_facts(row.target_path);
    if (is_back) back.push_back(row.id);
  }
  return back;
}

// False when it can't go there. Whatever else the disk refuses the next start may do.
bool can_rename(const fs::path& from, const fs::path& to) {
  constexpr std::errc kLasting[] = {std::errc::file_exists,       std::errc::no_such_file_or_directory,
                                    std::errc::not_a_directory,   std::errc::cross_device_link,
                                    std::errc::permission_denied, std::errc::operation_not_permitted,
                                    std::errc::filename_too_long};
  const std::error_code error = rename_to_free_name(from, to);
  if (std::ranges::none_of(kLasting, [&](std::errc each) { return error == each; })) throw_if(error);
  return !error;
}

// Files and folders step aside for others, also a file for the folder of its name into which it goes then.
// Nobody wants to find "taxes (moving)": what an undo moves goes home, and all else gets its name back. If
// those places are taken or gone by now, what an undo moves gets a name that may stay.
void end_exchanges(Database& db, const std::string& session, const Rows& rows) {
  const auto may_be_aside = [](const FileOperation& row) {
    return row.target_path.find("(moving", row.target_path.rfind('/')) != std::string::npos &&
           row.operation_type != "folder_move";  // So a person has called it.
  };
  if (std::ranges::none_of(rows, may_be_aside)) return;
  const FileLines lines = FileLines::read(db);
  take_back_file_operations(db, put_back_before(lines, rows));
  for (const FileOperation& row : rows | std::views::reverse) {
    if (!may_be_aside(row)) continue;
    const int step = lines.find(row.id).value();
    const FileLines::Item item = lines.at(step).item;
    const auto first = first_undone(lines, item, session);
    auto home = first ? std::optional(lines.home(*first)) : std::nullopt;
    // An undo in one folder alone leaves earlier runs as they are. Then a later place is the one, or one in
    // the folder that stands in for the one around it.
    const fs::path folder = fs::path(row.target_path).parent_path();
    for (const int each : lines.steps_of(item)) {
      const fs::path place = folder / FileLines::name_in(lines.home(each));
      if (row.target_path == place_aside(place)) home = place;
    }
    const bool is_aside =
        row.target_path == place_aside(row.source_path) || (home && row.target_path == place_aside(*home));
    if (!is_aside || lines.last_step(item) != step || !file_facts(row.target_path)) continue;
    if (!has_come(row)) continue;  // The person's own.
    const auto goes_to = [&](const std::string& place) {
      const PendingFileOperation next{.id = random_uuid(),
                                      .file_name = row.file_name,
                                      .source_path = row.target_path,
                                      .target_path = place,
                                      .file_size = row.file_size,
                                      .file_hash = row.file_hash,
                                      .identity = row.identity};
      insert_file_operation(db, session, row.operation_type, next);
      const bool has_moved = can_rename(next.source_path, next.target_path);
      if (!has_moved) take_back_file_operations(db, {next.id});
      return has_moved;
    };
    if (is_of_undo(rows) && home && goes_to(*home)) continue;
    const fs::path around = fs::path(row.source_path).parent_path();  // The person may have made another one.
    const std::string* known = lines.last_identity(lines.at(step).from_folder);
    const bool is_there = !known || identity_of(around) == *known;
    // A name that the person has given it may have been free only while another had its own.
    const std::vector<int>& steps = lines.steps_of(item);
    const bool was_put_there =
        steps.size() > 1 && lines.target_place(steps[steps.size() - 2]) == lines.home_place(step);
    const bool may_go_back = !is_of_undo(rows) || (is_there && (was_put_there || !home));
    const auto goes_back = [&](const FileOperation& moved) {
      if (!can_rename(moved.target_path, moved.source_path)) return false;
      take_back_file_operations(db, {moved.id});
      return true;
    };
    if (!is_of_undo(rows)) {
      for (const FileOperation* other : moved_in_behind(lines, rows, row) | std::views::reverse)
        if (!goes_back(*other)) break;
    }
    if (may_go_back && goes_back(row)) continue;
    if (is_of_undo(rows)) {
      const std::string own = home.value_or(row.source_path);
      if (!goes_to(restored_name(own, 1))) goes_to(restored_name(own, 2));
    }
  }
}

// The run tells the index about its moves only at its end.
std::vector<MovedItem> moved_items(const Rows& rows) {
  std::unordered_set<std::string_view> targets;
  for (const FileOperation& row : rows) targets.insert(row.target_path);
  std::vector<MovedItem> items;
  for (const FileOperation& row : rows) {
    const bool is_new_file = !targets.contains(row.source_path) && file_facts(row.source_path);
    if (row.undone || is_new_file) continue;
    const auto target = file_facts(row.target_path);
    items.push_back({row.source_path, row.target_path, target && target->kind == FileKind::kFolder});
  }
  return items;
}

// The steps that are past when an undo has brought a file to its old folder under a name that a person had
// given it. The lines take it for one that is still on its way.
std::vector<int> past_of_renamed(const FileLines& lines, int undo, const std::string& session) {
  std::vector<int> past;
  const FileLines::Item item = lines.at(undo).item;
  const auto first = first_undone(lines, item, session);
  const FileLines::Place from = lines.home_place(undo), to = lines.target_place(undo);
  const bool keeps_name = from.name == to.name && from.folder != to.folder;  // Else it was on its way.
  const bool is_home = first && keeps_name && lines.at(undo).by == FileLines::By::kUndo &&
                       lines.settled_by(undo).empty() && lines.home_place(*first).folder == to.folder;
  if (!is_home) return past;
  const std::string& run = lines.undone_by(session);
  std::ranges::copy_if(lines.steps_of(item), std::back_inserter(past), [&](int step) {
    const FileLines::Step& own = lines.at(step);
    const bool goes = run.empty() || own.session == run || !lines.only_renames(step);  // Else its name stays.
    return step >= *first && own.stands() && goes;
  });
  return past;
}

// Those that these steps had filled. One to which the person has given a name of its own they may want.
void remove_left_folders(Database& db, const std::vector<int>& steps, const std::string& session) {
  const FileLines lines = FileLines::read(db);  // As the marks are by now.
  std::vector<fs::path> folders = lines.left_folders(steps);
  const auto own = [&](const fs::path& folder) {
    const auto known = lines.folder_known_at(folder);
    return known ? lines.last_identity(*known) : nullptr;
  };
  const auto has_moved = [&](const fs::path& folder) {
    return own(folder) && identity_of(folder) != *own(folder);
  };
  const auto is_of_person = [&](const fs::path& folder) {  // In the place of one that a run had made.
    const auto known = lines.folder_known_at(folder);
    return known && !(lines.was_made(*known) && lines.was_called(*known, folder.filename().native()));
  };
  std::erase_if(folders, [&](const fs::path& each) { return has_moved(each) || is_of_person(each); });
  RenamedFolders gone;
  remove_empty_parent_dirs(std::move(folders), [&](const std::string& identity) {
    const std::string note = std::string(kGone) + identity;
    gone.emplace(note, note);
  });
  record_renamed_folders(db, session, std::move(gone));
}

// Answers the rows of what doesn't lie where they tell: its folder went home, too, and isn't marked yet.
Rows settle_where_it_is(Database& db, const Rows& rows) {
  Rows others;
  const FileLines lines = FileLines::read(db);
  std::vector<int> steps;
  std::vector<std::string> standing;
  for (const FileOperation& row : rows) {
    const int own = lines.find(row.id).value();
    // A person may have given the name of its home to another folder just when it moved.
    const bool is_in_other =
        lines.target(own) != row.target_path && row.identity && identity_of(row.target_path) == row.identity;
    if (is_in_other) others.push_back(row);
    if (is_in_other) continue;
    const std::vector<int> past = past_of_renamed(lines, own, row.session_id);
    std::ranges::copy(past.empty() ? lines.settled_by(own) : past, std::back_inserter(steps));
    if (!past.empty()) continue;
    for (const int step : lines.led_to(own)) {
      std::erase(steps, step);  // It was taken back out of there.
      // And this may lead to where an undone run had put it.
      if (row.operation_type == "revert_move") standing.push_back(lines.at(step).id);
    }
  }
  std::map<FileLines::Item, std::vector<int>> by_item;
  for (const int step : steps) by_item[lines.at(step).item].push_back(step);
  std::vector<OperationKey> settled;
  Reasons told;
  for (auto& [item, own] : by_item) {
    std::ranges::sort(own);
    for (const int step : own) settled.push_back(lines.at(step).key());
    const FileLines::Step &last = lines.at(own.back()), &back = lines.at(lines.last_step(item));
    const std::string_view name = FileLines::name_in(back.from);  // Perhaps of the person.
    const auto old =
        name == FileLines::name_in(last.to) ? std::nullopt : old_name(lines, item, name, back.to);
    if (old) told.emplace_back(last.id, *old);
    std::ranges::move(kept_names(lines, own, back.to), std::back_inserter(told));
  }
  settle_file_operations(db, settled, told);
  let_file_operations_stand(db, standing);
  remove_left_folders(db, steps, rows.front().session_id);
  return others;
}

// An undo marks what it has put back while others still move, so the last marks may be missing.
void settle_what_is_back(Database& db, Rows rows) {
  for (size_t left = rows.size() + 1; is_of_undo(rows) && rows.size() < left;) {
    left = rows.size();
    rows = settle_where_it_is(db, rows);
  }
}

void recover(Database& db, const std::string& session) {
  Rows rows = list_session_operations(db, session);
  const std::vector<std::string> dropped = drop_planned_moves(db, rows);
  const RenamedFolders made = rows.empty() ? recorded_folders(db, session) : RenamedFolders();
  const std::vector<std::string> gone = remove_empty_folders(db, session, rows, made);
  take_back_file_operations(db, dropped);
  end_exchanges(db, session, rows);
  rows = list_session_operations(db, session);
  settle_what_is_back(db, rows);
  // Of an entry that was undone, and with which this run had only begun to go on.
  const bool is_undone =
      !rows.empty() && !is_of_undo(rows) && std::ranges::all_of(rows, &FileOperation::undone);
  Connection open(db);
  open.transaction([&] {
    forget_created_folders(open, session, gone);
    settle_cut_off_session(open, session);
    if (!is_undone) return;
    mark_session_undone(open, session);
    recount_session_files(open, session);
  });
  follow_moved_items(db, moved_items(rows));
  if (!rows.empty() || !dropped.empty())
    log_warn("A run was cut off: {} file(s) had moved, {} had not", rows.size(), dropped.size());
}

}  // namespace

std::vector<std::string> recover_interrupted_runs(Database& db) {
  std::vector<std::string> unclear;
  for (const std::string& session : list_cut_off_sessions(db)) {
    try {
      recover(db, session);
    } catch (const Error& error) {
      log_warn("Could not find out yet how far a run had come that was cut off: {}", error.what());
      unclear.push_back(session);
    }
  }
  return unclear;
}

}  // namespace quorva
