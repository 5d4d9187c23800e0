#include "history/undo/moved_file_trace.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <iterator>
#include <ranges>
#include <set>
#include <tuple>
#include <unordered_set>

#include "base/clock.h"
#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "db/ledger/whole_ledger.h"
#include "files/move/move.h"
#include "files/paths/drives.h"
#include "files/read/fingerprint.h"
#include "history/ledger/folder_sample.h"
#include "history/ledger/identity.h"
#include "history/ledger/linked_folder.h"
#include "history/undo/gone_files.h"
#include "history/undo/saved_files.h"
#include "history/way_back/after_undo.h"
#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using Kind = TraceOutcome::Kind;

constexpr size_t kMostExtraRoots = 6;

bool is_folder(const fs::path& path) {
  const auto facts = file_facts_behind_links(path);
  return facts && facts->kind == FileKind::kFolder;
}

bool lies_in(const std::string& path, const std::vector<fs::path>& folders) {
  return std::ranges::any_of(folders,
                             [&](const fs::path& folder) { return is_within(path, folder.native()); });
}

// --- Copies that the duplicate finder has set aside: another equal file may lie in their place ---

bool knows_what_was_set_aside(Database& db, UndoContext& context) {
  if (!std::exchange(context.has_read_set_aside, true)) {
    try {
      const auto copies = set_aside_duplicate_fingerprints(db);
      context.set_aside.emplace(copies.begin(), copies.end());
    } catch (const DatabaseError& error) {
      log_warn("Could not read what Find duplicates set aside: {}", error.what());
    }
  }
  return context.set_aside.has_value();
}

// Or in what may be a copy of that folder by its name, such as "_Duplicates copy".
bool lies_among_duplicates(const fs::path& file) {
  return to_lower(file.parent_path().native()).find("/_duplicates") != std::string::npos;
}

// Whether the last run that moved the file has set it aside. Then others hold the same.
bool was_set_aside(const FileLines& lines, int step) {
  const std::vector<int> later = lines.later(step);
  return lines.at(later.empty() ? step : later.back()).is_set_aside;
}

// --- Recognizing a file by what it holds ---

// However equal they are: another file of the ledger, or what was given to one.
bool is_known_other(const UndoContext& context, FileLines::Item item, const fs::path& path) {
  if (const auto given = context.given.find(path); given != context.given.end()) return given->second != item;
  const auto known = context.lines->file_with(identity_of(path).value_or(""));
  return known && *known != item;
}

// What holds the content of this file, and lies where another one with other content should be, is this one.
bool is_of_another(const UndoContext& context, FileLines::Item item, const fs::path& path) {
  if (is_known_other(context, item, path)) return true;
  const FileLines& lines = *context.lines;
  const auto there = lines.item_at(path);
  if (!there || there == item) return false;
  const FileLines::Step& own = lines.at(lines.last_step(item));
  if (own.is_folder || own.hash.empty()) return true;
  const std::string& other = lines.at(lines.last_step(*there)).hash;
  return other.empty() || own.hash == other;
}

using Content = std::optional<ContentFingerprint>;

// Read once: thousands may have the same name and size. Nothing is known of a file whose content lies with a
// cloud service.
const Content& content_of(UndoContext& context, const std::string& file) {
  const auto [known, is_new] = context.contents.try_emplace(file);
  if (is_new) known->second = file_content_fingerprint(file);
  return known->second;
}

// Whether what lies there is older than the run, and isn't the file that it has moved.
bool was_beside_it(const FileLines& lines, const FileLines::Step& step, const fs::path& place) {
  const std::string* own = lines.identity(step.item);
  const auto identity = own ? identity_of(place) : std::nullopt;
  return identity && *identity != *own && was_born_before(*identity, step.created_at);
}

bool may_be_it(UndoContext& context, const FileLines::Step& step, const fs::path& path,
               const std::vector<fs::path>& near) {
  const auto facts = file_facts(path);
  if (!facts || facts->kind != FileKind::kFile) return false;
  const auto size = static_cast<int64_t>(facts->size);
  if (size != step.size) return false;
  // One that nobody has touched since before the run was not moved by anybody: it is another one.
  const WallTime time = parse_time(step.created_at).value_or(WallTime());
  if (!may_be_touched_since(path, time) || was_beside_it(*context.lines, step, path)) return false;
  // What a run has put there is its own file, however equal.
  if (is_of_another(context, step.item, path)) return false;

  const bool is_elsewhere = is_cloud_placeholder(path);
  if (!step.hash.empty() && size > 0) {
    if (!is_elsewhere && !is_content_of(step, content_of(context, path))) return false;
  } else if (!lies_in(path, near)) {
    return false;
  }

  // The one that was kept was there before. What has come since is a copy of this file.
  const auto identity = identity_of(path);
  const bool is_new = identity && !was_born_before(*identity, step.created_at);
  const auto copies = context.set_aside->lower_bound({size, ""});
  const bool is_copied = copies != context.set_aside->end() && copies->first == size;
  if (is_new || !is_copied || lies_among_duplicates(path) || same_file_path(path, step.from)) return true;
  const Content& content = content_of(context, path);
  return content && !context.set_aside->contains({size, content->hash});
}

// How well a path fits the place where a file should be. Whoever copies a folder keeps the names in it, and
// puts the copy beside it.
std::tuple<bool, ptrdiff_t, ptrdiff_t> likeness(const std::string& path, const std::string& place) {
  const auto ends = std::ranges::mismatch(path | std::views::reverse, place | std::views::reverse).in1;
  const auto begins = std::ranges::mismatch(path, place).in1;
  return {lies_among_duplicates(path) == lies_among_duplicates(place),
          std::ranges::count(ends.base(), path.end(), '/'), begins - path.begin()};
}

std::optional<fs::path> search_by_content(UndoContext& context, int number,
                                          const std::vector<fs::path>& within,
                                          const std::vector<fs::path>& near) {
  const FileLines& lines = *context.lines;
  const FileLines::Step& step = lines.at(number);
  const FileLines::Step& last = lines.at(lines.last_step(step.item));  // Of a later run, perhaps.
  const bool is_set_aside = was_set_aside(lines, number), has_content = !last.hash.empty() && last.size > 0;
  const auto is_other = [&](const fs::path& path) {  // However equal it is.
    return lines.file_with(identity_of(path).value_or("")).has_value();
  };
  using Found = std::pair<decltype(likeness("", "")), fs::path>;
  std::vector<Found> found;
  for (const std::string_view name :
       std::set{FileLines::name_in(last.to), FileLines::name_in(step.to), std::string_view(step.name)}) {
    for (const fs::path& path :
         context.locator.files_like(std::string(name), last.size.value_or(-1), is_other)) {
      const bool may_lie_there = lies_in(path, within) && (!is_set_aside || lies_among_duplicates(path));
      if (!may_lie_there || context.given.contains(path)) continue;
      const Content content = has_content ? content_of(context, path) : std::nullopt;
      if (!content || content->hash == last.hash) found.emplace_back(likeness(path, last.to), path);
    }
  }
  std::ranges::stable_sort(found, std::greater(), &Found::first);
  const auto is_it = [&](const Found& each) { return may_be_it(context, last, each.second, near); };
  const auto first = std::ranges::find_if(found, is_it);
  if (first == found.end()) return std::nullopt;
  const bool is_clear = has_content || std::find_if(std::next(first), found.end(), is_it) == found.end();
  return is_clear ? std::optional(first->second) : std::nullopt;
}

// The person has only given another name to a folder around the file, and has not moved it. The old name may
// be that of a new folder.
bool is_in_renamed(const fs::path& before, const fs::path& file) {
  const fs::path now = file.parent_path();
  const auto facts = file_facts(file);
  const auto birth = folder_birth(before);
  const bool is_new = facts && birth && facts->changed < *birth;
  if (!is_new && file_facts(before)) return false;
  fs::path renamed = before;
  while (renamed.has_relative_path() && !file_facts(renamed.parent_path())) renamed = renamed.parent_path();
  const fs::path around = renamed.parent_path();
  if (now == around || !is_within(now.native(), around.native())) return false;
  const fs::path new_name = around / *now.lexically_relative(around).begin();
  return now.lexically_relative(new_name) == before.lexically_relative(renamed);
}

// All folders in which the files of these steps lie, or have lain. And those to which something belongs that
// lies in another one.
std::unordered_set<std::string> folders_around(const FileLines& lines, const std::vector<int>& steps) {
  std::unordered_set<std::string> paths;
  std::unordered_set<FileLines::Item> items, folders;
  const auto add = [&](FileLines::Item folder) {
    for (const FileLines::Item each : lines.folders_above(folder)) {
      if (!folders.insert(each).second) break;  // With those above it.
      paths.insert(lines.path(each));
    }
  };
  for (const int step : steps) {
    const FileLines::Item item = lines.at(step).item;
    if (lines.at(step).undone || !items.insert(item).second) continue;
    add(lines.is_folder(item) ? item : lines.belongs(item).folder);
    for (const int each : lines.steps_of(item)) {
      add(lines.at(each).from_folder);
      add(lines.at(each).to_folder);
      for (const std::string_view folder : folder_ancestors(lines.at(each).from))
        paths.emplace(folder);  // As it was called then: another one may have its place.
      if (lines.is_folder(item)) paths.insert({lines.home(each), lines.target(each)});
    }
  }
  const AfterUndo after(lines, steps);
  for (FileLines::Item item = 1; item < lines.count_items(); ++item) {
    if (const auto home = after.home_of_guest(item)) add(home->folder);
  }
  return paths;
}

}  // namespace

size_t count_moved_files(const std::vector<FileOperation>& operations) {
  std::unordered_set<std::string_view> places;
  size_t files = 0;
  for (const FileOperation& operation : operations) {
    if (!places.erase(operation.source_path)) ++files;
    places.insert(operation.target_path);
  }
  return files;
}

bool is_there(const fs::path& path, bool is_folder) {
  const auto facts = is_folder ? file_facts(path) : file_facts_behind_links(path);
  return facts && (facts->kind == FileKind::kFolder) == is_folder;
}

bool is_deleted_from_duplicates(const FileLines& lines, int step) {
  const FileLines::Step& last = lines.at(lines.last_step(lines.at(step).item));  // Of a later run, perhaps.
  return last.is_set_aside && lines.identity(last.item) && is_folder(lines.folder_of(lines.at(step).session));
}

std::optional<fs::path> volume_top_folder(const fs::path& path) {
  if (!path.is_absolute()) return std::nullopt;
  std::vector<std::string> names;
  for (const fs::path& name : path.parent_path().relative_path()) names.push_back(name);

  // How many names lead to the volume: "/mnt/disk", "/media/ann/stick", "/run/media/ann/stick".
  size_t root = 0;
  if (!names.empty() && names[0] == "home") root = 1;
  if (!names.empty() && names[0] == "mnt") root = 2;
  if (!names.empty() && names[0] == "media") root = 3;
  if (names.size() > 1 && names[0] == "run" && names[1] == "media") root = 4;
  if (names.size() < root) return std::nullopt;  // Among the volumes, in none of them.

  fs::path folder = path.root_path();
  for (size_t i = 0; i < std::min(root + 1, names.size()); ++i) folder /= names[i];
  return folder;
}

bool is_content_of(const FileLines::Step& step, const Content& content) {
  return content && content->hash == step.hash && static_cast<int64_t>(content->size) == step.size;
}

bool is_recorded(const FileLines::Step& step, const fs::path& path) {
  const auto facts = file_facts_behind_links(path);
  const bool is_folder = facts && facts->kind == FileKind::kFolder;
  if (!facts || is_folder != step.is_folder) return false;
  return is_folder || is_content_of(step, file_content_fingerprint(path));
}

bool holds_what_it_held(const FileLines& lines, FileLines::Item folder, const fs::path& place) {
  const int moved = lines.last_step(folder);
  const FolderSample sample = folder_sample_of(lines.at(moved).hash);
  if (lines.at(moved).hash.empty()) {  // It was empty, and a person may have made another one.
    const FolderSample there = sample_folder(place);
    return there.empty() || std::ranges::any_of(there, [&](const auto& file) {
             return lines.item_at(lines.path(folder) + "/" + file.first).has_value();
           });
  }
  // Where all was copied, those that runs have taken out count, too. Else a person has made another one.
  const auto sorted = folder_birth(lines.folder_of(lines.at(moved).session));
  const bool is_copied = sorted && time_text(*sorted) > lines.at(moved).created_at;
  std::unordered_set<std::string> left;
  for (int step = moved + 1; is_copied && step < lines.count(); ++step) left.insert(lines.home(step));
  return sample.empty() || std::ranges::any_of(sample, [&](const auto& file) {
           const auto& [name, content] = file;
           return left.contains(lines.path(folder) + "/" + name) ||
                  file_content_fingerprint(place / name) == content;
         });
}

void add_search_roots(UndoContext& context, const std::vector<int>& steps) {
  std::vector<fs::path> roots;
  for (const int step : steps) {
    const FileLines::Step& own = context.lines->at(step);
    for (const std::string* place : {&own.from, &own.to}) {
      if (roots.size() == kMostExtraRoots || lies_in(*place, context.standing_roots) ||
          lies_in(*place, roots))
        continue;
      const auto top = volume_top_folder(*place);
      const bool holds_home = top && !context.standing_roots.empty() &&
                              is_within(context.standing_roots.front().native(), top->native());
      if (top && !holds_home) roots.push_back(*top);
    }
  }
  if (!roots.empty()) log_info("Undo: also searching {} folder(s)", roots.size());
  context.extra_roots = std::move(roots);
}

std::unordered_set<std::string> folders_of_runs(const FileLines& lines, const std::vector<int>& steps) {
  std::set<std::string_view> runs;
  for (const int step : steps) runs.insert(lines.at(step).session);
  const auto is_of_these = [&](const FileLines::Fate& fate) { return runs.contains(fate.session); };
  std::unordered_set<std::string> folders;
  for (FileLines::Item folder = 0; folder < lines.count_items(); ++folder) {
    if (std::ranges::any_of(lines.fates(folder), is_of_these)) folders.insert(lines.path(folder));
  }
  return folders;
}

// Unless an editor has kept them, each has its own way home.
bool find_replaced_files(UndoContext& context, const std::vector<int>& steps) {
  const FileLines& lines = *context.lines;
  if (!context.looks_far || lines.replaced_files().empty()) return false;
  std::unordered_set<FileLines::Item> files;
  std::unordered_set<std::string> sorted;
  for (const int step : steps) {
    files.insert(lines.at(step).item);
    sorted.insert(lines.folder_of(lines.at(step).session));
  }
  std::set<std::string>& others = context.found_folders.others;
  const size_t known = others.size();
  for (const auto& [identity, replaced] : lines.replaced_files()) {
    const std::string folder = lines.folder_of(lines.at(lines.last_step(replaced.file)).session);
    const bool may_go_home = steps.empty() || sorted.contains(folder);  // Where an earlier undo had left it.
    if (!files.contains(replaced.file) && !may_go_home) continue;
    context.locator.look_into(folder, context.run);
    const auto found = context.locator.file_with(identity);
    if (found && !is_kept_copy(found->filename().native(), replaced.name)) others.insert(identity);
  }
  return others.size() > known;
}

bool look_for_files_of(Database& db, UndoContext& context, const std::vector<int>& steps) {
  add_search_roots(context, steps);
  const bool are_others_found = find_replaced_files(context, steps);
  if (context.lines->lost_folders().empty()) return are_others_found;
  std::unordered_set<std::string> around = folders_around(*context.lines, steps);
  around.merge(folders_of_runs(*context.lines, steps));
  const auto is_needed = [&](const std::string& folder) { return around.contains(folder); };
  return find_lost_folders(db, context, is_needed) || are_others_found;
}

bool find_lost_folders(Database& db, UndoContext& context,
                       const std::function<bool(const std::string& folder)>& is_needed) {
  if (!context.looks_far) return false;
  const std::map<std::string, FileLines::LostFolder> lost = context.lines->lost_folders();
  std::set<std::string_view> needed;
  std::vector<fs::path> roots;
  bool is_told = false;  // To the person, unless a run may have removed it.
  for (const auto& [identity, folder] : lost) {
    if (context.gone_folders.contains(identity) || !is_needed(folder.place) ||
        is_drive_away(db, folder.place))
      continue;
    needed.insert(identity);
    if (!folder.root.empty()) {
      roots.push_back(folder.root);
      continue;
    }
    is_told = is_told || !folder.may_be_gone;
    roots.insert(roots.end(), context.extra_roots.begin(), context.extra_roots.end());
    std::ranges::copy(context.standing_roots | std::views::reverse, std::back_inserter(roots));
  }
  if (roots.empty()) return false;
  if (is_told) emit_undo_progress(context, "searching", 0, 0);
  for (const fs::path& root : roots) {
    if (is_folder(root)) context.locator.look_into(root, context.run);
    if (context.run.stopped()) return false;
  }
  bool are_found = false;
  for (const auto& [identity, folder] : lost) {  // They may lie in each other.
    auto found = context.locator.folder_with(identity);
    // What a person has dragged out of the sorted folder stays there, also with the folder around it.
    if (found && !folder.root.empty() && !is_within(found->native(), folder.root)) found.reset();
    are_found = are_found || found;
    if (!found && needed.contains(identity)) context.gone_folders.insert(identity);
    if (!found) continue;
    context.found_folders.places[identity] = *found;
  }
  return are_found;
}

void keep_identities(Database& db, FoundFolders& found) {
  if (found.copies.empty() && found.of_rows.empty()) return;
  const Connection open(db);
  open.transaction([&] {
    for (const auto& [folder, copy] : found.copies) follow_copy_in_ledger(open, folder, copy);
    for (const auto& [row, identity] : found.of_rows) set_identity(open, row, identity);
  });
  found.copies.clear();
  found.of_rows.clear();
}

namespace {

// The sorted folder, Spaces and other disks. What a person has put elsewhere is to stay there.
std::vector<fs::path> folders_near(const UndoContext& context, std::vector<fs::path> sorted) {
  std::ranges::copy(context.extra_roots, std::back_inserter(sorted));
  std::ranges::copy(context.standing_roots | std::views::drop(1), std::back_inserter(sorted));
  return sorted;
}

// `search` looks among what lies in some folders, of which the second ones are near.
TraceOutcome search_everywhere(Database& db, UndoContext& context, int step, const auto& search) {
  const FileLines& lines = *context.lines;
  const FileLines::Step& own = lines.at(step);
  if (!context.looks_far || !knows_what_was_set_aside(db, context) || context.run.stopped()) return {};

  std::vector<fs::path> sorted;
  if (fs::path folder = lines.folder_of(own.session); is_folder(folder)) sorted.push_back(std::move(folder));
  const std::vector<fs::path> near = folders_near(context, sorted);

  std::optional<fs::path> found;
  if (!sorted.empty() && !own.hash.empty() && own.size > 0) {
    context.locator.look_into(sorted.front(), context.run);
    if (context.run.stopped()) return {};
    found = search(sorted, near);
  }
  if (!found) {
    if (!context.has_searched) emit_undo_progress(context, "searching", 0, 0);
    context.has_searched = true;
    std::vector<fs::path> everywhere = near;
    if (!context.standing_roots.empty()) everywhere.push_back(context.standing_roots.front());
    for (const fs::path& root : everywhere) {
      if (is_folder(root)) context.locator.look_into(root, context.run);
    }
    if (context.run.stopped()) return {};
    found = search(everywhere, near);
  }
  if (!found) return {};
  const fs::path last = lines.target(lines.last_step(own.item));
  const std::string* identity = lines.identity(own.item);
  const bool is_only_renamed =  // Also where a rule had put it outside.
      identity && found->parent_path() == last.parent_path() && identity_of(*found) == *identity;
  const bool is_near = is_only_renamed || lies_in(*found, near) || is_in_renamed(last.parent_path(), *found);
  return {is_near ? Kind::kFound : Kind::kOutside, *found};
}

// By their sizes. Thousands of edited files may lie in one folder.
const std::multimap<int64_t, fs::path>& files_in(UndoContext& context, const fs::path& folder) {
  const auto [known, is_new] = context.files_by_size.try_emplace(folder);
  std::error_code error;
  for (auto entry = is_new ? fs::directory_iterator(folder, error) : fs::directory_iterator();
       !error && entry != fs::directory_iterator(); entry.increment(error)) {
    const auto facts = file_facts(entry->path());
    if (facts && facts->kind == FileKind::kFile) known->second.emplace(facts->size, entry->path());
  }
  return known->second;
}

// Under another name in the same folder. Then what has the file's name is another one.
std::optional<fs::path> find_beside(UndoContext& context, const FileLines::Step& last,
                                    const fs::path& place) {
  if (last.size.value_or(0) == 0) return std::nullopt;  // Empty files are all alike.
  const auto [first, end] = files_in(context, place.parent_path()).equal_range(*last.size);
  for (auto file = first; file != end; ++file) {
    const fs::path& path = file->second;
    if (path != place && is_content_of(last, content_of(context, path)) &&
        !is_of_another(context, last.item, path))
      return path;
  }
  return std::nullopt;
}

// Thousands of files may be gone, and as many edited.
bool was_told_gone(const Connection& db, UndoContext& context, const FileLines::Step& last) {
  if (!context.told_gone) context.told_gone = GoneFiles::rows_told(db);
  return context.told_gone->contains(last.id);
}

// A person may have let it change places with another one, which has gone home since.
std::optional<fs::path> find_in_other_place(UndoContext& context, const std::string& identity) {
  const FileLines& lines = *context.lines;
  if (!context.known_places) {
    context.known_places.emplace();
    for (int step = 0; step < lines.count(); ++step) {
      if (lines.at(step).is_folder) continue;
      for (const std::string& place : {lines.target(step), lines.home(step)}) {
        if (const auto there = identity_of(place)) context.known_places->emplace(*there, place);
      }
    }
  }
  const auto place = context.known_places->find(identity);
  return place == context.known_places->end() ? std::nullopt : std::optional<fs::path>(place->second);
}

// It has a second name by now, and so no identity of its own when a later run moved it from where a person
// had put it: the ledger knows it as another one.
void find_later_rows(UndoContext& context, const FileLines::Step& last) {
  const FileLines& lines = *context.lines;
  const std::string* identity = lines.identity(last.item);
  const auto& known = context.found_folders.of_rows;
  const bool is_found = identity && std::ranges::count(known | std::views::values, *identity) > 0;
  if (!identity || is_found || last.hash.empty()) return;
  const auto own_place = lines.now(last.item);
  if (own_place && identity_behind(*own_place) == *identity) return;  // Another name has moved.
  if (!context.first_rows) {
    context.first_rows.emplace();
    for (FileLines::Item item = 1; item < lines.count_items(); ++item) {
      if (lines.identity(item) || lines.steps_of(item).empty()) continue;
      const int first = lines.steps_of(item).front();
      context.first_rows->emplace(lines.at(first).hash, first);
    }
  }
  std::vector<const FileLines::Step*> later;
  const auto [first, end] = context.first_rows->equal_range(last.hash);
  for (auto each = first; each != end; ++each) {
    const FileLines::Step& row = lines.at(each->second);
    const bool is_later = each->second > lines.last_step(last.item) && row.session != last.session;
    const auto now = is_later ? lines.now(row.item) : std::nullopt;
    if (now && identity_behind(*now) == *identity) later.push_back(&row);
  }
  if (later.size() > 1) {  // The one that is called so, else nobody can tell.
    std::erase_if(
        later, [&](const auto* row) { return FileLines::name_in(row->from) != FileLines::name_in(last.to); });
  }
  if (later.size() != 1) return;
  context.knows_more_files |= context.found_folders.of_rows.emplace(later.front()->id, *identity).second;
}

// Of several names (hard links) the one that is most like what it had, and not that of another file of the
// ledger.
std::optional<fs::path> find_own_name(const UndoContext& context, FileLines::Item file,
                                      std::vector<fs::path> names) {
  const FileLines& lines = *context.lines;
  std::erase_if(names, [&](const fs::path& name) {
    const auto there = lines.item_at(name);
    return there && there != file && !lines.identity(*there);
  });
  const fs::path now = lines.now(file).value_or("");
  const auto nearness = [&](const fs::path& name) {
    return std::tuple(name == now, name.filename() == now.filename(),
                      name.parent_path() == now.parent_path());
  };
  const auto nearest = std::ranges::max_element(names, {}, nearness);
  return nearest == names.end() ? std::nullopt : std::optional(*nearest);
}

// As no file that a run has ever moved. Most differ in their sizes already.
bool is_new_content(UndoContext& context, const fs::path& file, uint64_t size) {
  const FileLines& lines = *context.lines;
  if (!context.known_contents) {
    context.known_contents.emplace();
    for (int step = 0; step < lines.count(); ++step) {
      const FileLines::Step& each = lines.at(step);
      if (each.size) context.known_contents->emplace(std::pair(*each.size, each.hash), each.item);
    }
  }
  const auto same_size = context.known_contents->lower_bound({static_cast<int64_t>(size), ""});
  if (same_size == context.known_contents->end() || same_size->first.first != static_cast<int64_t>(size))
    return true;
  const Content& content = content_of(context, file);
  return content && !context.known_contents->contains(std::pair(same_size->first.first, content->hash));
}

// Then it is that one, and not `file` after an edit: two may have changed places. Empty ones are all alike.
bool holds_what_another_held(UndoContext& context, FileLines::Item file, const fs::path& place) {
  const FileLines& lines = *context.lines;
  const Content& content = content_of(context, place);
  if (!content || content->size == 0 || is_new_content(context, place, content->size)) return false;
  const auto [first, end] =
      context.known_contents->equal_range({static_cast<int64_t>(content->size), content->hash});
  const auto others = std::ranges::subrange(first, end) | std::views::values;
  const auto is_elsewhere = [&](FileLines::Item other) {
    return !is_content_of(lines.at(lines.last_step(other)),
                          content_of(context, lines.now(other).value_or("")));
  };
  return std::ranges::count(others, file) == 0 && std::ranges::any_of(others, is_elsewhere);
}

// Since the step. Whoever copies a home keeps this time, while all that lies there is born anew.
bool was_written_since(const fs::path& file, const FileLines::Step& step) {
  const auto facts = file_facts(file);
  return facts && time_text(facts->modified + kBirthTick) >= step.created_at;
}

// With the folder in which the file should be, as on a new disk. Then no time tells which of two files was
// there first.
bool is_in_copied_home(const UndoContext& context, int step) {
  const FileLines& lines = *context.lines;
  const FileLines::Item folder = lines.target_place(step).folder;
  const auto home = context.standing_roots.empty() ? std::nullopt : folder_birth(context.standing_roots[0]);
  return home && time_text(*home) > lines.at(step).created_at &&
         (!lines.identity(folder) || lines.was_copied_since(step, folder));
}

// A person may have kept `equal` as a copy and gone on with the file itself, which an editor has saved anew
// since.
bool may_be_older_copy(UndoContext& context, FileLines::Item file, const fs::path& equal) {
  const FileLines& lines = *context.lines;
  const auto copy = own_file_details(equal);
  const int last = lines.last_step(file);
  if (!lines.identity(file) || !copy || !copy->created || is_in_copied_home(context, last)) return false;
  const fs::path place = lines.target(last);
  const auto is_where_it_was = [&](const fs::path& other) {  // As a download that comes again.
    return std::ranges::any_of(lines.steps_of(file), [&](int each) { return lines.home(each) == other; });
  };
  const auto may_be_it = [&](const fs::path& other) {
    if (other == equal || other.extension() != place.extension() || is_where_it_was(other)) return false;
    const auto details = own_file_details(other);
    const auto identity = details ? identity_of(other, *details) : std::nullopt;
    return identity && details->created >= copy->created && was_written_since(other, lines.at(last)) &&
           lines.item_at(other).value_or(file) == file && !lines.file_with(*identity) &&
           is_new_content(context, other, details->size);
  };
  return std::ranges::any_of(context.locator.files_named(place.filename()), may_be_it) ||
         std::ranges::any_of(files_in(context, place.parent_path()) | std::views::values, may_be_it);
}

}  // namespace

bool was_moved_on(const FileLines& lines, int step) {
  const FileLines::Step& own = lines.at(step);
  const auto is_later_run = [&](int each) {
    const FileLines::Step& other = lines.at(each);
    return each > step && other.by == FileLines::By::kRun && !other.undone && other.session != own.session &&
           !lines.only_renames(each);
  };
  if (std::ranges::any_of(lines.steps_of(own.item), is_later_run)) return true;
  const auto around = lines.folders_above(lines.at(lines.last_step(own.item)).to_folder);
  const auto moved = std::ranges::find_if(around, [&](FileLines::Item folder) {
    return std::ranges::any_of(lines.steps_of(folder), is_later_run);
  });
  if (moved == around.end()) return false;
  // A person may have put that one, or the file's own folder in it, elsewhere since.
  const std::set<FileLines::Item> renamed = lines.renamed_folders();
  return std::none_of(around.begin(), std::next(moved),
                      [&](FileLines::Item folder) { return renamed.contains(folder); });
}

bool may_be_taken_out(const FileLines& lines, FileLines::Item item) {
  const auto goes_on = [&](int step, int next) { return lines.at(step).to == lines.at(next).from; };
  const std::vector<int>& steps = lines.steps_of(item);
  return lines.is_folder(item) || std::ranges::adjacent_find(steps, std::not_fn(goes_on)) != steps.end();
}

bool was_taken_out(const UndoContext& context, int step) {
  const FileLines& lines = *context.lines;
  const FileLines::Step& own = lines.at(step);
  const FileLines::Item item = own.item;
  const std::string& sorted = lines.folder_then(own.session);
  const auto goes_farther = [&](int each) {  // The run itself.
    const FileLines::Step& other = lines.at(each);
    return other.session == own.session && (!is_within(other.from, sorted) || !is_within(other.to, sorted));
  };
  if (std::ranges::any_of(lines.steps_of(item), goes_farther)) return false;
  const std::vector<fs::path> near = folders_near(context, {lines.folder_of(own.session)});
  const std::string now = lines.path(lines.lies(item));
  if (lies_in(now, near) || !is_there(now, lines.is_folder(item))) return false;  // Files are searched then.
  const auto was_removed = [](const FileLines::Fate& fate) { return fate.removed.has_value(); };
  if (std::ranges::any_of(lines.fates(item), was_removed)) return false;  // An undo has made it there.
  const std::vector<int>& steps = lines.steps_of(item);
  for (auto each = std::ranges::lower_bound(steps, step); each != steps.end(); ++each) {
    const auto next = std::next(each);
    const FileLines::Place place = next == steps.end() ? lines.lies(item) : lines.home_place(*next);
    if (place.folder != lines.target_place(*each).folder && !lies_in(lines.path(place), near)) return true;
  }
  return false;
}

int step_before_taken_out(const UndoContext& context, int step) {
  const FileLines::Item item = context.lines->at(step).item;
  const bool was_first = may_be_taken_out(*context.lines, item) && was_taken_out(context, step);
  return was_first ? step : context.lines->last_step(item);
}

bool is_away_with_run(const FileLines& lines, FileLines::Item folder) {
  const auto& fates = lines.fates(folder);
  if (fates.empty() || was_removed_since(lines, folder)) return !fates.empty();
  const auto stands = [&](const auto& fate) { return lines.stands(fate.session); };
  const bool was_undone = !stands(fates.back()) && !fates.back().removed;
  return was_undone || (!fates.front().removed && std::ranges::none_of(fates, stands));
}

bool was_removed_since(const FileLines& lines, FileLines::Item folder) {
  const auto& fates = lines.fates(folder);
  return !fates.empty() && fates.back().removed && lines.stands(fates.back().session);
}

TraceOutcome find_moved_file(Database& db, UndoContext& context, int step) {
  const FileLines& lines = *context.lines;
  const FileLines::Step& own = lines.at(step);
  const FileLines::Item item = own.item;
  const FileLines::Step& last = lines.at(lines.last_step(item));
  const std::vector<int>& steps = lines.steps_of(item);
  const std::string home = lines.home(step);
  const auto now = lines.now(item), last_seen = lines.last_seen(item);
  const auto found_at = [&](const fs::path& place, Kind kind = Kind::kFound) {
    const bool is_home =
        place == home ||
        std::ranges::any_of(steps, [&](int each) {  // Or where the first, undone run had found it.
          const FileLines::Step& other = lines.at(each);
          const bool is_first = each < step && other.before == FileLines::kNone;
          return is_first && other.undone && lines.home(each) == place;
        });
    if (is_home) return TraceOutcome{Kind::kAlreadyHome, place};
    if (place != now && place != last_seen) return TraceOutcome{kind, place};
    return TraceOutcome{was_moved_on(lines, step) ? Kind::kMovedOn : Kind::kAtTarget, place};
  };
  // Whatever it is called and holds by now. What else lies in its places may be a copy.
  const std::string* identity = lines.identity(item);
  const auto found_same = [&](const fs::path& place, Kind kind = Kind::kFound) {
    const auto last_own = lines.last_before_copy(step, place.filename().native());
    const auto saved = last_own ? find_saved_file(context, place, *last_own) : std::nullopt;
    if (!saved) return found_at(place, kind);
    if (saved->place.empty()) return TraceOutcome{Kind::kNotFound, now.value_or("")};
    for (const int each : steps) {
      if (each <= *last_own) context.found_folders.of_rows.emplace(lines.at(each).id, saved->identity);
    }
    context.knows_more_files = true;
    return found_at(saved->place, kind);
  };
  find_later_rows(context, last);
  if (context.knows_more_files) return {Kind::kNotFound, now.value_or("")};  // All is looked at anew.
  if (identity) {
    if (const auto place = find_in_other_place(context, *identity)) return found_same(*place);
    const TraceOutcome same = search_everywhere(db, context, step, [&](const auto&, const auto&) {
      return find_own_name(context, item, context.locator.files_with(*identity));
    });
    if (same.kind != Kind::kNotFound) return found_same(same.path, same.kind);
  }

  std::optional<TraceOutcome> edited;
  for (const auto& place : {now, last_seen}) {
    if (!place || !is_there(*place, own.is_folder) || is_known_other(context, item, *place)) continue;
    TraceOutcome found = found_at(*place);
    if (last.hash.empty() || is_content_of(last, content_of(context, *place))) return found;
    const auto beside = identity ? std::nullopt : find_beside(context, last, *place);
    if (beside) return {Kind::kFound, *beside};
    if (holds_what_another_held(context, item, *place) || wrong_link_around(*place, lines)) continue;
    found.is_modified = true;
    if (!edited) edited = found;
  }
  // Editors save a new file, too. Else another one has its place.
  const bool is_another =
      edited && (was_told_gone(db, context, last) || was_beside_it(lines, own, edited->path));
  if (edited && !is_another) return *edited;

  // Where nobody has looked for the file itself, an equal one tells nothing.
  const bool is_known_by_content = !was_set_aside(lines, step) && (!identity || context.looks_far);
  // A person may have taken it back to where it has lain.
  for (auto each = steps.rbegin(); is_known_by_content && each != steps.rend(); ++each) {
    for (const std::string& place : {lines.target(*each), lines.home(*each)}) {
      if (is_content_of(last, content_of(context, place)) && !is_of_another(context, item, place))
        return found_at(place);
    }
  }
  if (is_known_by_content && now && knows_what_was_set_aside(db, context)) {  // Or given it another name.
    const auto beside = find_beside(context, last, *now);
    if (beside && may_be_it(context, last, *beside, {}) && !may_be_older_copy(context, item, *beside))
      return {Kind::kFound, *beside};
  }
  const TraceOutcome found = search_everywhere(db, context, step, [&](const auto& within, const auto& near) {
    return search_by_content(context, step, within, near);
  });
  if (found.kind != Kind::kNotFound && !may_be_older_copy(context, item, found.path))
    return found_at(found.path, found.kind);
  return {Kind::kNotFound, now.value_or("")};
}

}  // namespace quorva
