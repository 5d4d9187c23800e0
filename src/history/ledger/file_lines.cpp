#include "history/ledger/file_lines.h"

#include <fmt/format.h>

#include <algorithm>
#include <ranges>
#include <set>
#include <utility>

#include "base/clock.h"
#include "base/number_text.h"
#include "base/paths.h"
#include "base/text.h"
#include "db/ledger/whole_ledger.h"
#include "files/paths/drives.h"
#include "files/paths/file_names.h"
#include "history/ledger/identity.h"
#include "history/ledger/kept_names.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr FileLines::Item kRoot = 0;
constexpr FileLines::Item kOtherSystem = 1;

template <class Map, class Key>
std::optional<typename Map::mapped_type> value_at(const Map& map, const Key& key) {
  const auto found = map.find(key);
  return found == map.end() ? std::nullopt : std::optional(found->second);
}

// As long as a run may pause between two rows. Later, a person may have done something.
std::string soon_after(const std::string& time) {
  return time_text(parse_time(time).value_or(WallTime()) + std::chrono::seconds(10));
}

}  // namespace

FileLines::FileLines() {
  things_.resize(2, {.is_folder = true});
}

// Each time one more name may be known, as that of a folder in a renamed one.
FileLines FileLines::read(Database& db, const FoundFolders& found) {
  constexpr int kMostRounds = 10;
  const FolderNames names = FolderNames::read(db);
  AllRenamed renamed;
  std::set<std::string, std::less<>> others(found.others.begin(), found.others.end());
  for (int round = 1;; ++round) {
    FileLines lines = read(db, names, found, renamed, others);
    lines.find_renamed_folders(db, found);
    const bool is_all_known =
        std::ranges::equal(lines.renamed_ | std::views::keys, renamed | std::views::keys) &&
        lines.others_ == others;
    if (is_all_known || round == kMostRounds) return lines;
    renamed = std::move(lines.renamed_);
    others = std::move(lines.others_);
  }
}

FileLines FileLines::read(const Connection& db, const FolderNames& names, const FoundFolders& found,
                          AllRenamed renamed, std::set<std::string, std::less<>> others) {
  FileLines lines;
  lines.renamed_ = std::move(renamed);
  lines.others_ = std::move(others);
  lines.names_ = names;
  std::set<std::string_view> have_new_names;
  for (const auto& [folder, _] : lines.renamed_) have_new_names.insert(folder.identity);
  for (LedgerSession& session : list_ledger_sessions(db)) {
    ByText<std::vector<Made>> made;
    for (std::string& folder : session.created_folders)
      made.emplace(names.one_for_all(std::move(folder)), std::vector<Made>());
    FolderRights removed;
    for (const auto& [folder, rights] : session.removed_folders)
      removed.emplace(names.one_for_all(folder), rights);
    std::multimap<std::string, Note> notes;
    for (const auto& [met, text] : session.renamed_folders) {
      if (met.starts_with(kGone)) {
        lines.gone_.insert(met.substr(kGone.size()));
        continue;
      }
      if (met.starts_with(kRights)) {
        if (const auto rights = parse_number<uint32_t>(text))
          lines.rights_.insert_or_assign(met.substr(kRights.size()), *rights);
        continue;
      }
      const std::string& folder = met == kSortedFolder ? session.folder : met;
      for (const std::string_view note : split(text, '\n')) {
        const size_t mark = note.find_first_of("0123456789"), since = note.find(kSince);
        if (mark == note.npos) continue;  // It isn't known any more.
        const size_t end = std::min(since, note.find(kInPlaceOf));
        std::string identity = found.now(std::string(note.substr(mark, end - mark)));
        if (have_new_names.contains(identity)) lines.old_names_.insert(names.one_for_all(folder));
        if (end < since) identity += note.substr(end, since - end);
        notes.emplace(since == note.npos ? "" : note.substr(since + kSince.size()),
                      Note{names.one_for_all(folder), std::move(identity), note.starts_with(kMadeAgain)});
      }
    }
    const std::string& sorted = session.renamed_folders[std::string(kSortedFolder)];
    Session& own = lines.sessions_[session.id] = {.folder = std::move(session.folder),
                                                  .folder_identity = found.now(sorted),
                                                  .parent = std::move(session.parent_id),
                                                  .began = session.created_at,
                                                  .undone_at = std::move(session.undone_at),
                                                  .last_row_at = std::move(session.created_at),
                                                  .made_folders = std::move(made),
                                                  .removed_folders = std::move(removed),
                                                  .notes = std::move(notes)};
    take_notes(own, "");
  }
  std::multimap<std::string, Session*> undos;  // By when they began. Nothing else moves meanwhile.
  for (auto& [_, session] : lines.sessions_) {
    if (!session.made_again.empty()) undos.emplace(session.last_row_at, &session);
  }
  std::multimap<std::string, Renamed> replaced;  // By when another folder got its place.
  for (const auto& [renamed_folder, since] : lines.renamed_) {
    if (!since.empty()) replaced.emplace(since, renamed_folder);
  }
  const auto let_replaced_leave = [&](const std::string& until) {
    for (; !replaced.empty() && replaced.begin()->first < until; replaced.erase(replaced.begin())) {
      const auto folder = lines.folder_with(replaced.begin()->second.identity);
      if (folder) lines.let_renamed_leave(*folder);
    }
  };
  each_operation(db, [&](FileOperation row) {
    let_replaced_leave(row.created_at);
    const Session* own = &lines.sessions_[row.session_id];
    for (auto undo = undos.begin(); undo != undos.end() && undo->first <= row.created_at;) {
      if (undo->second == own) {  // A run that goes on.
        ++undo;
        continue;
      }
      lines.see_empty_ones(*undo->second);
      undo = undos.erase(undo);
    }
    const bool is_undo = row.operation_type == "undo_move";
    const bool is_revert = row.operation_type == "revert_move";
    const auto known = value_at(found.of_rows, row.id);
    const std::string identity = known ? *known : found.now(row.identity.value_or(""));
    lines.add({.id = std::move(row.id),
               .session = row.session_id,
               .by = is_undo     ? By::kUndo
                     : is_revert ? By::kRevert
                                 : By::kRun,
               .from = std::move(row.source_path),
               .to = std::move(row.target_path),
               // What puts a folder back has rows of the same kind as for a file, but they tell no size.
               .is_folder = row.operation_type == "folder_move" || ((is_undo || is_revert) && !row.file_size),
               .is_set_aside = row.operation_type == "duplicate_move",
               .undone = row.undone,
               .size = row.file_size,
               .hash = std::move(row.file_hash).value_or(""),
               .name = std::move(row.file_name),
               .created_at = std::move(row.created_at),
               .identity = identity,
               .number = row.number});
  });
  for (const auto& [_, undo] : undos) lines.see_empty_ones(*undo);
  let_replaced_leave(stored_now());  // It may lie in the one that has its place.
  for (const auto& [last, since] : lines.renamed_) {
    if (!last.is_there) continue;
    const Place place = lines.place_at(last.path);
    const auto folder = lines.folder_with(last.identity);
    const bool was_moved_since = folder && lines.last_seen_.at(last.identity).step != last.last_seen;
    if (folder && !was_moved_since && !lines.lies_in(place.folder, *folder))
      lines.put_renamed(*folder, place);
  }
  lines.follow_marks();
  return lines;
}

void FileLines::add(Step step) {
  const int number = static_cast<int>(steps_.size());
  const auto own = sessions_.try_emplace(std::string(step.session)).first;
  step.session = running_ = own->first;
  Session& session = own->second;
  step.from = names_.one_for_all(std::move(step.from));
  step.to = names_.one_for_all(std::move(step.to));
  if (session.last_row_at.empty()) session.last_row_at = step.created_at;
  take_notes(session, step.created_at);
  meet_folders(session, step);
  Place from = place_at(step.from);
  const auto replaced = replaced_files_.find(step.identity);
  if (replaced != replaced_files_.end() && !is_kept_copy(name_in(step.from), replaced->second.name))
    others_.insert(replaced->first);
  step.item = item_that_leaves(step, from);
  if (step.is_folder && things_[step.item].place != from) {  // A person had put it there.
    put_folder(step.item, step.from);
    from = things_[step.item].place;
  }
  if (!step.identity.empty())
    step.is_folder ? see_folder(step.item, step.identity) : identify(step.item, step.identity);
  step.from_folder = from.folder;
  session.steps.push_back(number);
  session.count_standing += step.stands();
  std::vector<std::string_view> may_be_new;
  if (!session.made_again.empty()) may_be_new = folder_ancestors(step.to);
  for (const std::string_view folder : may_be_new | std::views::reverse) {
    const auto guest = put_made_again(session, folder);
    if (!guest) continue;
    Thing& thing = things_[*guest];
    if (!thing.own_place) thing.own_place = thing.place;
    put_folder(*guest, std::string(folder));
    if (thing.own_place == thing.place) thing.own_place.reset();
  }
  note_folders(session, step);
  const size_t known = things_.size();
  const Place to = place_at(step.to);
  step.to_folder = to.folder;
  for (Item folder = known; folder < things_.size() && step.by != By::kRun; ++folder) {
    // Made within one that stands in for another.
    things_[folder].fates.push_back({.session = step.session, .step = number, .created_at = step.created_at});
  }
  for (const std::string_view folder : may_be_new) {
    const auto made = session.made_again.extract(std::string(folder));
    const Item item = made ? folder_at(folder) : kRoot;  // Else one is elsewhere that had its place.
    // An undo may only have put something there, and a run has removed it again if it isn't listed.
    const bool is_sure = step.by == By::kRun && session.made_folders.contains(folder);
    const std::string* identity = things_[item].identity;
    const bool is_there = identity && !things_[item].removed && !gone_.contains(*identity);
    if (!made || (!is_sure && is_there)) continue;
    see_folder(item, made.mapped());
  }
  session.last_row_at = step.created_at;

  Thing& thing = things_[step.item];
  const auto was_home = [&](int each) {  // The person had taken it there, so that its undo has moved nothing.
    const std::string& undone_at = this->session(steps_[each].session).undone_at;
    return step.by == By::kRun && steps_[each].undone && !undone_at.empty() && undone_at < step.created_at;
  };
  while (thing.top != kNone && was_home(thing.top)) thing.top = steps_[thing.top].before;
  step.before = thing.top;
  step.after = step.by == By::kRun ? number : top_after(thing, step);
  thing.top = step.after;
  if (thing.steps.empty() && thing.own_place) thing.first_folder = thing.own_place->folder;
  thing.steps.push_back(number);
  thing.last_seen.reset();
  thing.made_as.clear();
  put(step.item, to);
  for (Item folder = to.folder; folder > kOtherSystem; folder = things_[folder].place.folder)
    things_[folder].removed.reset();
  if (step.is_folder && !step.identity.empty()) last_seen_.find(step.identity)->second.place = to;
  step.identity = {};
  steps_.push_back(std::move(step));
  by_id_.emplace(steps_.back().id, number);
  running_ = {};
}

void FileLines::identify(Item item, std::string_view identity) {
  Identities& identities = things_[item].is_folder ? folders_by_identity_ : files_by_identity_;
  const auto known = identities.emplace(identity, item).first;
  if (known->second != item) things_[std::exchange(known->second, item)].identity = nullptr;
  // Some editors save a new file, and keep the old one under another name. That one is a file of its own
  // then. And a folder that is gone may have been made anew.
  const std::string*& own = things_[item].identity;
  if (own && own != &known->first) identities.erase(identities.find(*own));
  own = &known->first;
  if (const auto rights = things_[item].is_folder ? value_at(rights_, identity) : std::nullopt)
    things_[item].rights = rights;
}

FileLines::Item FileLines::item_that_leaves(const Step& step, const Place& from) {
  const Identities& identities = step.is_folder ? folders_by_identity_ : files_by_identity_;
  if (const auto same = value_at(identities, step.identity)) return *same;
  auto there = value_at(places(step.is_folder), from);
  if (there && !step.is_folder) there = whose_content_lies_at(step, from, *there);
  // If that one is elsewhere, it is another one.
  if (there && step.is_folder && !step.identity.empty())
    there = unless_replaced(let_renamed_leave(*there), step.identity);
  const auto goes_home = [&] {  // Edited since, but it is the one that a run had taken from there.
    return std::ranges::any_of(things_[*there].steps, [&](int each) {
      return steps_[each].by == By::kRun && steps_[each].from == step.to;
    });
  };
  if (there && has_own_way(step, *there)) {
    things_[*there].is_lost = true;
    return add_thing(from, false);
  }
  // A person may have put another file there, which went to its own home.
  const bool is_it = there && (step.is_folder || step.hash.empty() ||
                               steps_[last_step(*there)].hash == step.hash || goes_home());
  if (step.by != By::kRun && !is_it) {
    if (const auto item = moved_by_hand(step)) return *item;
  }
  return there ? *there : add_thing(from, step.is_folder);
}

bool FileLines::was_copied_since(int step, Item folder) const {
  const std::string* identity = things_[folder].identity;
  return identity && !was_born_before(*identity, soon_after(end_of_run(step, "")));
}

// In copied folders two may have changed places: then what they hold tells which is which.
FileLines::Item FileLines::whose_content_lies_at(const Step& step, const Place& from, Item file) {
  const std::string& last = steps_[last_step(file)].hash;
  const auto is_in_copy = [&](Item each) {  // Of a sorted folder.
    const int sorted = last_step(each);
    return steps_[sorted].by == By::kRun && was_copied_since(sorted, things_[each].place.folder);
  };
  if (step.by != By::kRun || last.empty() || last == step.hash || !is_in_copy(file)) return file;
  note_left();
  const auto same = value_at(left_contents_, step.hash).value_or(std::vector<int>());
  const auto own = std::ranges::find_if(same, [&](int each) {
    const Item other = steps_[each].item;
    return !things_[other].is_lost && steps_[last_step(other)].hash == step.hash && is_in_copy(other) &&
           !is_kept_copy(name_in(step.from), things_[other].place.name);  // By an editor.
  });
  if (own == same.end()) return file;
  const Item other = steps_[*own].item;
  const Place place = things_[other].place;
  put(other, from);
  put(file, place);
  return other;
}

// A run took another file from its place. If it has moved since, it wasn't there any more: so it was another
// one, unless it is what an editor has kept. Nor has any editor saved one that is older than the move.
bool FileLines::has_own_way(const Step& step, Item file) {
  const std::string* identity = things_[file].identity;
  if (step.is_folder || step.by != By::kRun || step.identity.empty() || !identity) return false;
  replaced_files_.emplace(*identity, Replaced{file, std::string(name_in(step.from))});
  return others_.contains(*identity) ||
         was_born_before(std::string(step.identity), steps_[last_step(file)].created_at);
}

// When a run goes on, its rows may lead to other folders than before, though these have the same names.
void FileLines::take_notes(Session& session, const std::string& time) {
  for (auto next = session.notes.begin(); next != session.notes.end() && next->first <= time;
       next = session.notes.erase(next)) {
    const auto& [name, identity, was_made] = next->second;
    if (was_made) {
      session.made_again.insert_or_assign(name, identity);
      session.met_folders.erase(name);
      session.met_by.erase(name);
    } else {
      session.met_folders.insert_or_assign(name, identity);
    }
  }
}

// Those out of which, or into which, the step leads, where its run has found them: a person may have put them
// there since. If another one had that place, it is elsewhere.
void FileLines::meet_folders(Session& session, const Step& step) {
  for (const std::string* place : {&step.from, &step.to}) {
    if (session.met_folders.empty()) return;
    const std::vector<std::string_view> around = folder_ancestors(*place);
    for (const std::string_view path : around | std::views::reverse)
      meet_folder(session, path);  // Outer first.
  }
  while (step.is_folder) {  // What lies in it goes along.
    const auto inner = session.met_folders.lower_bound(step.from);
    if (inner == session.met_folders.end() || !is_within(inner->first, step.from)) break;
    meet_folder(session, std::string(inner->first));
  }
}

void FileLines::meet_folder(Session& session, std::string_view path) {
  const auto met = session.met_folders.find(std::string(path));
  if (met == session.met_folders.end()) return;
  const auto& [name, identity] = *met;
  auto folder = folder_with(identity);
  if (folder && look_up(folders_, name) != folder) put_seen_folder(*folder, name);
  if (!folder) folder = let_renamed_leave(folder_at(name));
  folder = unless_replaced(*folder, identity);
  see_folder(*folder, identity);
  session.met_by[name] = count();
  session.met_folders.erase(met);
}

// Where a run has removed one, the person may have made another since. That is a thing of its own. Else it
// may be a copy, as on a new disk, and place tells.
FileLines::Item FileLines::unless_replaced(Item folder, std::string_view identity) {
  const std::string* last = last_identity(folder);
  if (!last || *last == identity || (!gone_.contains(*last) && !is_another_by_now(folder))) return folder;
  const Place place = things_[folder].place;
  leave(folder);
  return add_thing(place, true);
}

// Where another folder may have had its place since. Or it was there already: a person had put it there.
// Answers what lies there in a folder that stands in for its own: it belongs to that one all the same.
std::optional<FileLines::Item> FileLines::put_made_again(Session& undo, std::string_view path) {
  const auto made = undo.made_again.find(std::string(path));
  if (made == undo.made_again.end()) return std::nullopt;
  const size_t mark = made->second.find(kInPlaceOf);
  const std::string before = mark == path.npos ? "" : made->second.substr(mark + kInPlaceOf.size());
  if (mark != path.npos) made->second.resize(mark);
  const auto known = folder_with(made->second);
  auto removed = folder_with(before);
  if (removed && !things_[*removed].fates.empty() &&
      was_born_before(made->second, things_[*removed].fates.back().created_at))
    removed.reset();  // It only stands there since: somebody has moved it.
  const auto there = known ? std::nullopt : look_up(folders_, made->first);
  if (there && !removed && was_born_before(made->second, undo.began)) {  // Nor has this undo made it.
    unless_replaced(*there, made->second);
    return std::nullopt;
  }
  const bool has_waited = known && is_name_aside(name_in(path), things_[*known].place.name);
  if (has_waited) return std::nullopt;  // After a kill it got its name back.
  if (known && look_up(folders_, made->first) != known) {
    put_seen_folder(*known, made->first);
    see_folder(*known, made->second);
  } else if (!known && removed) {
    Thing& thing = things_[*removed];
    if (!thing.removed) thing.removed = 0777;  // By another undo, which notes none.
    const Item around = place_at(made->first).folder;
    const bool is_home = around == thing.place.folder;
    if (!is_home && thing.steps.empty()) return removed;
    Place own = thing.place;
    for (int each = thing.top; each != kNone && steps_[each].undone; each = steps_[each].before)
      own = home_place(each);
    if (!is_home && around != own.folder) thing.own_place = own;
    put_folder(*removed, made->first);
    thing.made_as = name_in(path);
  }
  return std::nullopt;
}

// Those that an undo had made again, and into which it has put nothing yet.
void FileLines::see_empty_ones(Session& undo) {
  for (const auto& [path, identity] : undo.made_again) {
    if (const auto guest = put_made_again(undo, path)) {
      identify(*guest, identity);
      things_[*guest].last_seen = place_at(path);
      last_seen_.try_emplace(identity, Sighting{count(), *guest, place_at(path)});
      continue;
    }
    const auto folder = look_up(folders_, path);
    if (!folder || !things_[*folder].removed) continue;
    see_folder(*folder, identity);
    last_seen_.find(identity)->second.step = count() - 1;
    things_[*folder].removed.reset();
  }
}

void FileLines::see_folder(Item folder, std::string_view identity) {
  identify(folder, identity);
  const auto [seen, is_first] = last_seen_.try_emplace(std::string(identity));
  const std::string now = path(folder);
  const Renamed renamed{now, seen->first, seen->second.step};
  const bool is_known = is_first || renamed_.contains({now, seen->first, seen->second.step, true});
  const bool has_stayed = !is_first && seen->second.place == things_[folder].place;
  if (has_stayed) renamed_.erase(renamed);  // It has gone along with a folder that was unknown before.
  if (!is_known && path(seen->second.place) != now) renamed_.try_emplace(renamed);
  seen->second = {count(), folder, things_[folder].place};
}

void FileLines::find_renamed_folders(Database& db, const FoundFolders& found) {
  FoldersBeside listed;
  for (const auto& [identity, seen] : last_seen_) {
    const auto folder = folder_with(identity);
    const std::string place = folder ? path(*folder) : path(seen.place);
    const bool is_away = identity_of(place) != identity && is_drive_away(db, place);
    if (const auto now = is_away ? std::nullopt : find_folder(place, identity, found, listed)) {
      const bool is_back = *now == path(seen.place);
      // Else another one had that place meanwhile, or it was elsewhere for a while.
      if (is_back && folder && *now == path(lies(*folder))) continue;
      const std::string* around = things_[seen.place.folder].identity;
      const bool goes_along =  // Thousands may lie in one.
          !is_back && around && now->filename() == seen.place.name &&
          identity_of(now->parent_path()) == *around &&
          find_folder(path(seen.place.folder), *around, found, listed);
      if (!goes_along) renamed_.try_emplace({*now, identity, seen.step, true});
      continue;
    }
    if (folder && (is_away || things_[*folder].steps.empty())) {  // Whatever has its place stands for it.
      things_[*folder].identity = nullptr;
      things_[*folder].last_identity = &identity;
      folders_by_identity_.erase(identity);
    }
    const bool was_moved = has_standing_steps(seen.folder);
    const std::vector<Fate>& fates = things_[seen.folder].fates;
    const auto is_gone = [&](const Fate& last) {  // Or it went with its run, and no undo has made it again.
      if (last.removed) return last.step >= seen.step;
      return steps_[last.step].by == By::kRun && !stands(last.session);
    };
    const bool was_removed = !fates.empty() && is_gone(fates.back());
    if (is_away || gone_.contains(identity)) continue;
    std::string root;  // One that no run has moved is looked for where runs have worked.
    for (const Item outer : folders_above(was_moved ? kRoot : seen.place.folder)) {
      if (things_[outer].identity) root = path(outer);
    }
    lost_folders_[identity] = {place, root, was_removed};
  }
  for (auto& [renamed, since] : renamed_) {
    const auto seen = last_seen_.find(renamed.identity);
    if (seen == last_seen_.end()) continue;  // A run has just taken back its row.
    const std::string place = path(seen->second.place);
    const auto there = since.empty() ? identity_of(place) : std::nullopt;
    const bool was_moved_there = there && folders_by_identity_.contains(*there);  // Its row tells when.
    const auto other = since.empty() && !was_moved_there ? folder_birth(place) : std::nullopt;
    if (other) since = end_of_run(renamed.last_seen, time_text(*other));
  }
}

// What a run has made has perhaps got that place later: the run that had met the folder there went on.
std::string FileLines::end_of_run(int step, const std::string& born) const {
  if (steps_.empty()) return born;
  step = std::clamp(step, 0, count() - 1);  // An undo may have made it again after all rows, or before.
  const std::vector<int>& steps = sessions_.find(steps_[step].session)->second.steps;
  for (std::string end = std::max(born, steps_[step].created_at);;) {
    const auto next = std::ranges::upper_bound(steps, soon_after(end), {},
                                               [&](int each) { return steps_[each].created_at; });
    if (next == steps.begin() || steps_[*std::prev(next)].created_at <= end) return end;
    end = steps_[*std::prev(next)].created_at;
  }
}

// Another one has its place by now. Answers that one, unless nobody knows where else the folder would be.
FileLines::Item FileLines::let_renamed_leave(Item folder) {
  const std::string* identity = things_[folder].identity;
  const bool is_elsewhere =
      identity && std::ranges::any_of(renamed_, [&](const auto& each) {
        return each.first.identity == *identity && each.first.last_seen == last_seen_.at(*identity).step;
      });
  if (!is_elsewhere) return folder;
  const Place place = things_[folder].place;
  leave(folder);
  const auto other = value_at(folders_, place);
  return other ? *other : add_thing(place, true);
}

// The folder that a person had put there by now.
std::optional<FileLines::Item> FileLines::renamed_to(std::string_view path, const Place& place) const {
  for (const auto& [renamed, since] : renamed_) {
    const auto folder = name_in(renamed.path) == place.name ? folder_with(renamed.identity) : std::nullopt;
    if (!folder || last_seen_.at(renamed.identity).step != renamed.last_seen) continue;
    const bool is_in_use = renamed.last_seen == count() ||
                           (renamed.last_seen >= 0 && steps_[renamed.last_seen].session == running_);
    if (is_in_use) continue;  // It was there a moment ago.
    // The one around them may have moved as well.
    const bool is_it = renamed.path == path || things_[*folder].place.folder == place.folder;
    if (is_it && std::ranges::count(folders_above(place.folder), *folder) == 0) return folder;
  }
  return std::nullopt;
}

// Also by a name that a person has given to it. Adds none.
std::optional<FileLines::Item> FileLines::folder_by_any_name(const std::string& path) const {
  if (path.empty()) return kRoot;
  const auto around =
      path.starts_with('/') ? folder_by_any_name(path.substr(0, path.rfind('/'))) : std::nullopt;
  if (!around) return std::nullopt;
  const Place place = place_in(*around, path);
  const auto found = value_at(folders_, place);
  return found ? found : renamed_to(path, place);
}

void FileLines::note_left() {
  for (; left_known_ < count(); ++left_known_) {
    const Step& each = steps_[left_known_];
    if (each.by != By::kRun) continue;
    left_[each.from].push_back(left_known_);
    left_places_[home_place(left_known_)].push_back(left_known_);
    if (!each.hash.empty()) left_contents_[each.hash].push_back(left_known_);
  }
}

// An undo has found a file where nothing had put it. It is one that a run had taken from where it goes now,
// perhaps with the name that its person has given it since.
std::optional<FileLines::Item> FileLines::moved_by_hand(const Step& step) {
  note_left();
  const std::string& parent = sessions_.find(step.session)->second.parent;
  auto left = value_at(left_, step.to);
  const auto folder = left ? std::nullopt : folder_by_any_name(step.to.substr(0, step.to.rfind('/')));
  if (folder) left = value_at(left_places_, place_in(*folder, step.to));
  if (!left && folder) {
    left = value_at(left_contents_, step.hash);
    if (left)
      std::erase_if(*left, [&](int each) {
        return steps_[each].from_folder != folder || steps_[last_step(steps_[each].item)].by != By::kRun;
      });
  }
  if (!left) return std::nullopt;
  std::optional<Item> equal, own;  // One run may have taken several files from one place.
  for (const int number : *left) {
    const Step& each = steps_[number];
    if (each.is_folder != step.is_folder) continue;
    const bool is_equal = !step.hash.empty() && each.hash == step.hash && each.size == step.size;
    const bool is_own = !parent.empty() && each.session == parent;
    if (is_own && is_equal) return each.item;
    if (is_own && !own) own = each.item;
    if (is_equal) equal = each.item;
  }
  return own ? own : equal;
}

// An undo takes an item back to an earlier place. What had led farther has no part in where it is now.
int FileLines::top_after(const Thing& thing, const Step& step) const {
  if (step.waits()) return thing.top;  // An earlier undo may have let it wait there, too.
  const bool has_stayed = thing.top != kNone && is_restored_name(step.to, steps_[thing.top].to);
  if (has_stayed) return thing.top;  // After a kill something else had its place.
  for (int each = thing.top; each != kNone; each = steps_[each].before) {  // It may leave a later name.
    if (steps_[each].from == step.to) break;
    const bool has_name = only_renames(each) && name_in(steps_[each].to) == name_in(step.to);
    const bool had_name = each == thing.top && name_in(step.from) == name_in(step.to);
    if (has_name && (had_name || !steps_[each].undone)) return each;
  }
  const auto is_back_at = [&](const std::string& place) {
    return place == step.to || is_restored_name(step.to, place);
  };
  std::optional<int> top, top_of_renamed;
  bool are_undone = true;  // It may have lain there more than once. Then their marks tell.
  for (int each = thing.top; each != kNone; each = steps_[each].before) {
    are_undone = are_undone && steps_[each].undone;
    const bool has_new_name = step.is_folder && steps_[each].from_folder == step.to_folder;  // By a person.
    const bool is_back = is_back_at(steps_[each].from) || is_back_at(home(each));
    if (is_back && (!top || are_undone)) top = steps_[each].before;
    if (has_new_name && (!top_of_renamed || are_undone)) top_of_renamed = steps_[each].before;
  }
  if (!top) top = top_of_renamed;
  if (top) return *top;
  for (auto each = thing.steps.rbegin(); each != thing.steps.rend(); ++each) {
    if (is_back_at(steps_[*each].to) || is_back_at(target(*each))) return steps_[*each].after;
    const bool was_before = is_back_at(steps_[*each].from) || is_back_at(home(*each));
    if (was_before && step.by == By::kRevert) return steps_[*each].before;  // By hand, for a while.
  }
  return thing.top;  // It is on its way, see way_back/order.h.
}

void FileLines::leave(Item item) {
  Thing& thing = things_[item];
  Places& all = places(thing.is_folder);
  if (const auto old = all.find(thing.place); old != all.end() && old->second != item) {
    for (Item above = old->second; things_[above].beneath; above = *things_[above].beneath) {
      if (things_[above].beneath != item) continue;
      things_[above].beneath = thing.beneath;
      break;
    }
  } else if (old != all.end() && thing.beneath) {
    old->second = *thing.beneath;
    things_[*thing.beneath].is_lost = false;
  } else if (old != all.end()) {
    all.erase(old);
  }
  if (thing.is_folder) known_folders_.clear();
  thing.beneath.reset();
  thing.is_lost = false;
}

// Where there is another one, a file isn't. A folder that was gone has become one with it.
bool FileLines::put_beside(Item item, const Place& place) {
  Thing& thing = things_[item];
  if (lies_in(place.folder, item)) return false;
  if (!places(thing.is_folder).contains(place)) {
    put(item, place);
    return true;
  }
  if (!thing.is_folder || thing.place == place) return false;
  leave(item);
  thing.place = place;
  return true;
}

// Where a person had put it. What has its old name by then is another one, perhaps even above it.
void FileLines::put_folder(Item folder, const std::string& path) {
  leave(folder);
  put(folder, place_at(path));
}

// Nobody takes it from there to its own place: the person has put it into another one.
void FileLines::put_renamed(Item folder, const Place& place) {
  if (things_[folder].place.folder != place.folder) things_[folder].own_place.reset();
  put(folder, place);
}

// There it may be in one that stands in for its own.
void FileLines::put_seen_folder(Item folder, const std::string& path) {
  Thing& thing = things_[folder];
  const Place place = place_at(path);
  if (thing.last_seen == place) {
    thing.own_place = thing.place;
  } else if (thing.place.folder != place.folder) {  // The person has put it there.
    thing.own_place.reset();
  }
  put_folder(folder, path);
}

bool FileLines::lies_in(Item folder, Item outer) const {
  return things_[outer].is_folder && std::ranges::count(folders_above(folder), outer) > 0;
}

std::optional<FileLines::Item> FileLines::file_with(const std::string& identity) const {
  return value_at(files_by_identity_, identity);
}

std::optional<FileLines::Item> FileLines::folder_with(std::string_view identity) const {
  return value_at(folders_by_identity_, identity);
}

void FileLines::put(Item item, const Place& place) {
  Thing& thing = things_[item];
  Places& all = places(thing.is_folder);
  leave(item);
  thing.is_lost = lies_in(place.folder, item);  // Then the ledger tells nothing of where it is.
  if (thing.is_lost) return;
  thing.place = place;
  const auto [there, is_free] = all.emplace(place, item);
  if (is_free || there->second == item) return;
  things_[there->second].is_lost = true;
  if (thing.is_folder) thing.beneath = there->second;
  there->second = item;
}

// Empty ones out of which no row leads. If a folder was moved to that place since, nobody can tell which it
// was.
void FileLines::note_removed_empty_folders(const std::string& id, Session& session) {
  if (session.steps.empty()) return;
  const int end = session.steps.back();
  for (const auto& [path, rights] : std::exchange(session.removed_folders, {})) {
    const Item folder = folder_at(path);
    Thing& thing = things_[folder];
    if (!thing.steps.empty() && thing.steps.back() > end) continue;
    const auto next = std::ranges::upper_bound(thing.fates, end, {}, &Fate::step);
    if (next == thing.fates.end()) thing.removed = rights;  // Else a run has made it again.
    thing.fates.insert(next,
                       {.session = id, .step = end, .created_at = steps_[end].created_at, .removed = rights});
    for (const auto& [_, undo] : sessions_) {
      const auto made = undo.made_again.find(path);
      if (made == undo.made_again.end() || undo.last_row_at < steps_[end].created_at) continue;
      see_folder(folder, made->second);
      thing.removed.reset();
    }
  }
}

void FileLines::follow_marks() {
  for (auto& [_, session] : sessions_) {
    for (const auto& [path, all] : std::exchange(session.made_folders, {})) {
      for (const Made& made : all) {
        things_[made.folder].was_made = true;
        std::vector<Fate>& fates = things_[made.folder].fates;
        fates.insert(std::ranges::upper_bound(fates, made.fate.step, {}, &Fate::step), made.fate);
      }
    }
  }
  for (auto& [id, session] : sessions_) note_removed_empty_folders(id, session);
  std::vector<bool> was_taken_past(steps_.size());
  for (int undo = 0; undo < std::ssize(steps_); ++undo) {
    if (steps_[undo].by == By::kRun) continue;
    for (const int step : settled_by(undo)) was_taken_past[step] = true;
    for (const int step : led_to(undo)) was_taken_past[step] = false;  // A person had it put back there.
  }
  for (int each = 0; each < std::ssize(steps_); ++each) {
    Step& step = steps_[each];
    if (!step.stands() || step.before == kNone || !steps_[step.before].undone) continue;
    if (was_taken_past[each]) {
      mark_undone({each});
      step.was_left_standing = true;
    } else if (!only_renames(each)) {
      // What was undone had led it round to where it was. Or a person had taken it home, and then put one
      // there.
      while (step.before != kNone && steps_[step.before].undone) step.before = steps_[step.before].before;
      if (step.before != kNone && target_place(step.before) != home_place(each)) step.before = kNone;
    }
  }
  for (Item item = 0; item < things_.size(); ++item) {
    Thing& thing = things_[item];
    int top = thing.top;
    std::optional<Place> place;
    const auto was_called_so = [&](int each) {
      return thing.place.name == name_in(steps_[each].from) || thing.place.name == name_in(steps_[each].to);
    };
    const bool has_old_name =  // With which an undo has made it again.
        thing.made_as == thing.place.name && std::ranges::any_of(thing.steps, was_called_so);
    if (thing.own_place && !has_standing_steps(item)) {
      const Place last_seen = thing.place;
      // A person may have given it a new one.
      if (thing.is_folder && !has_old_name) thing.own_place->name = last_seen.name;
      if (put_beside(item, *thing.own_place)) thing.last_seen = last_seen;
      continue;
    }
    while (top != kNone && steps_[top].undone) {  // It lay at home already.
      place = home_place(top);
      top = steps_[top].before;
    }
    const auto standing = std::ranges::find_if(thing.steps.rbegin(), thing.steps.rend(),
                                               [&](int each) { return steps_[each].stands(); });
    const bool was_taken_back = standing != thing.steps.rend() && *standing > top;
    if (was_taken_back) {
      top = *standing;
      place = target_place(top);
    }
    const Place last_seen = thing.place;
    const std::string_view given = thing.steps.empty() ? "" : name_in(steps_[thing.steps.back()].to);
    const bool has_new_name =  // By a person.
        place && thing.is_folder && thing.place.name != given && !has_old_name;
    if (has_new_name && place->folder == thing.place.folder) {  // It is at home under that one.
      thing.top = top;
      continue;
    }
    if (has_new_name && thing.removed) place->name = thing.place.name;  // With which it comes back.
    if (!place || !put_beside(item, *place)) continue;
    thing.top = top;
    thing.last_seen = last_seen;
  }
}

bool FileLines::Step::waits() const {
  return name_in(to) != name && name_in(to).find(" (moving") != to.npos;
}

std::optional<int> FileLines::find(std::string_view id) const {
  return value_at(by_id_, id);
}

bool FileLines::only_renames(int step) const {
  const Step& own = steps_[step];
  return !own.is_folder && own.from_folder == own.to_folder && own.from != own.to;
}

std::optional<int> FileLines::last_before_copy(int step, std::string_view name_now) const {
  const auto is_new_copy = [&](std::string_view name) {  // Not by a run.
    return !names_before_copy(name, name_in(steps_[step].to)).empty();
  };
  const std::vector<int>& steps = things_[steps_[step].item].steps;
  for (auto next = std::ranges::upper_bound(steps, step); next != steps.end(); ++next) {
    if (is_new_copy(name_in(steps_[*next].from))) return step;
    step = *next;
  }
  return is_new_copy(name_now) ? std::optional(step) : std::nullopt;
}

FileLines::Place FileLines::first_place(Item item) const {
  const Thing& thing = things_[item];
  const Place from = home_place(thing.steps.front());
  return {thing.first_folder.value_or(from.folder), from.name};
}

std::optional<std::string> FileLines::now(Item item) const {
  const Thing& thing = things_[item];
  return thing.is_lost ? std::nullopt : std::optional(path(thing.place));
}

std::optional<std::string> FileLines::last_seen(Item item) const {
  const auto& place = things_[item].last_seen;
  return place ? std::optional(path(*place)) : std::nullopt;
}

std::string FileLines::home(int step) const {
  return path(home_place(step));
}

std::string FileLines::target(int step) const {
  return path(target_place(step));
}

std::vector<int> FileLines::later(int step) const {
  std::vector<int> later;
  for (const int each : things_[steps_[step].item].steps) {
    if (each > step && steps_[each].stands()) later.push_back(each);
  }
  return later;
}

std::vector<int> FileLines::led_to(int step) const {
  std::vector<int> led;
  for (int each = steps_[step].after; each != kNone; each = steps_[each].before) led.push_back(each);
  return led;
}

std::vector<int> FileLines::settled_by(int undo) const {
  const std::vector<int> led = led_to(undo);
  std::vector<int> settled;
  for (int each = steps_[undo].before; each != kNone && std::ranges::count(led, each) == 0;
       each = steps_[each].before)
    settled.push_back(each);
  return settled;
}

std::optional<FileLines::Visit> FileLines::visit(Item item, const std::string& given_place) const {
  const std::vector<int>& steps = things_[item].steps;
  const auto last_visit = [&](const std::string& place) -> std::optional<Visit> {
    for (const int each : steps | std::views::reverse) {
      const Step& step = steps_[each];
      if (step.to == place || target(each) == place) return Visit{target(each), step.to_folder, led_to(each)};
      const bool was_before = step.from == place || home(each) == place;
      if (was_before)
        return Visit{home(each), step.from_folder,
                     step.before == kNone ? std::vector<int>() : led_to(step.before)};
    }
    return std::nullopt;
  };
  const std::string place = names_.one_for_all(given_place);
  auto visit = last_visit(place);
  for (const Step& step : steps_) {  // It may have come from there with its folder.
    if (visit) break;
    if (step.is_folder && is_within(place, step.from))
      visit = last_visit(path(step.item) + place.substr(step.from.size()));
  }
  return visit;
}

std::optional<FileLines::Item> FileLines::item_at(const std::string& given_path) const {
  const std::string path = names_.one_for_all(given_path);
  for (const Places* all : {&files_, &folders_}) {
    const auto found = look_up(*all, path);
    if (found && !things_[*found].steps.empty()) return found;
  }
  return std::nullopt;
}

std::optional<FileLines::Item> FileLines::folder_known_at(const std::string& path) const {
  return look_up(folders_, names_.one_for_all(path));
}

std::optional<FileLines::Item> FileLines::look_up(const Places& places, const std::string& path) const {
  const auto parts = path_parts(path);
  if (parts.empty()) return std::nullopt;
  Item folder = kRoot;
  for (size_t i = 1; i + 1 < parts.size(); ++i) {
    const auto next = value_at(folders_, Place{folder, std::string(parts[i].text)});
    if (!next) return std::nullopt;
    folder = *next;
  }
  return value_at(places, Place{folder, std::string(parts.back().text)});
}

bool FileLines::has_standing_steps(Item item) const {
  return std::ranges::any_of(things_[item].steps, [&](int each) { return steps_[each].stands(); });
}

const FileLines::Session& FileLines::session(std::string_view id) const {
  static const Session kUnknown;
  const auto found = sessions_.find(id);
  return found == sessions_.end() ? kUnknown : found->second;
}

std::vector<int> FileLines::standing_steps_of(const std::string& session) const {
  std::vector<int> standing;
  std::ranges::copy_if(steps_of_session(session), std::back_inserter(standing),
                       [&](int each) { return steps_[each].stands(); });
  return standing;
}

std::string FileLines::folder_of(std::string_view id) const {
  const auto folder = folder_with(session(id).folder_identity);
  return folder ? path(*folder) : names_.one_for_all(folder_then(id));
}

void FileLines::mark_undone(const std::vector<int>& steps) {
  for (const int step : steps) {
    if (!std::exchange(steps_[step].undone, true))
      --sessions_.find(steps_[step].session)->second.count_standing;
  }
}

std::string FileLines::path(Item folder) const {
  return path(things_[folder].place);
}

std::string FileLines::path(const Place& place) const {
  if (place.folder == kOtherSystem) return place.name;
  return path(place, [&](Item folder) -> const Place& { return things_[folder].place; });
}

std::vector<FileLines::Item> FileLines::folders_above(Item folder) const {
  std::vector<Item> above;
  for (; folder > kOtherSystem; folder = things_[folder].place.folder) above.push_back(folder);
  return above;
}

std::vector<fs::path> FileLines::left_folders(const std::vector<int>& steps) const {
  std::set<Item> folders;
  for (const int step : steps) {
    for (const Item folder : folders_above(steps_[step].to_folder)) {
      const auto there = value_at(folders_, things_[folder].place);  // Another one may have its place.
      const bool stays = has_standing_steps(folder) || (there && has_standing_steps(*there));
      if (things_[folder].was_made && !stays) folders.insert(folder);
    }
    const Item item = steps_[step].item;  // One that has stayed, empty, until its own move was undone.
    const bool is_there = value_at(folders_, things_[item].place) == item;
    if (is_there && things_[item].was_made && !has_standing_steps(item)) folders.insert(item);
  }
  const auto is_removed = [&](const Fate& fate) { return fate.removed && stands(fate.session); };
  const auto is_back = [&](Item folder) {  // The person's own, that an undone run had removed.
    const std::vector<Fate>& fates = things_[folder].fates;
    return fates.front().removed && std::ranges::none_of(fates, is_removed);
  };
  std::vector<fs::path> paths;
  for (const Item folder : folders) {
    if (!is_back(folder)) paths.push_back(path(folder));
  }
  return paths;
}

bool FileLines::was_called(Item folder, std::string_view name) const {
  return std::ranges::any_of(things_[folder].fates, [&](const Fate& fate) {
    return fate.name == name && steps_[fate.step].by == By::kRun;
  });
}

bool FileLines::has_lost_place(Item folder) const {
  const auto there = value_at(folders_, things_[folder].place);
  return there && there != folder;
}

std::set<FileLines::Item> FileLines::renamed_folders() const {
  std::set<Item> folders;
  for (const auto& [renamed, since] : renamed_) {
    const auto folder = folder_with(renamed.identity);
    const auto seen = last_seen_.find(renamed.identity);
    if (folder) {
      folders.insert(*folder);
    } else if (seen != last_seen_.end() && things_[seen->second.folder].identity) {
      folders.insert(seen->second.folder);  // A run had removed it, and an undo has made it again.
    }
  }
  return folders;
}

bool FileLines::is_another_by_now(Item folder) const {
  const Thing& thing = things_[folder];
  if (thing.fates.empty()) return false;
  const int last_move = thing.steps.empty() ? kNone : thing.steps.back();
  const std::string* known = last_identity(folder);
  return thing.fates.back().step >= (known ? last_seen_.at(*known).step : last_move);
}

// Under the name that it has in that path.
FileLines::Place FileLines::place_in(Item folder, const std::string& path) {
  return {folder, folder == kOtherSystem ? path : path.substr(path.rfind('/') + 1)};
}

FileLines::Place FileLines::place_at(std::string_view path) {
  if (!path.starts_with('/')) return {kOtherSystem, std::string(path)};
  const size_t slash = path.rfind('/');
  return {folder_at(path.substr(0, slash)), std::string(path.substr(slash + 1))};
}

FileLines::Item FileLines::folder_at(std::string_view path) {
  if (path.empty()) return kRoot;
  if (const auto known = value_at(known_folders_, path)) return *known;
  const Place place = place_at(path);
  const auto there = value_at(folders_, place);
  const auto renamed = there ? std::nullopt : renamed_to(path, place);
  if (renamed) put_renamed(*renamed, place);
  const Item folder = there ? *there : renamed ? *renamed : add_thing(place, true);
  known_folders_.emplace(path, folder);
  return folder;
}

FileLines::Item FileLines::add_thing(const Place& place, bool is_folder) {
  const Item item = static_cast<Item>(things_.size());
  things_.push_back({.place = place, .is_folder = is_folder});
  places(is_folder)[place] = item;
  return item;
}

// A run has made a folder just before a row that leads there, and has removed one after its last row from
// there. When it went on with an entry, the same path may have been an older folder at first.
void FileLines::note_folders(Session& session, const Step& step) {
  if (!session.made_folders.empty()) {
    const size_t known = things_.size();
    const std::vector<std::string_view> around = folder_ancestors(step.to);
    for (std::string_view folder : around | std::views::reverse) {  // Outer ones first.
      const auto made = session.made_folders.find(folder);
      const bool was_there = is_within(step.from, folder);  // What it moves comes out of it.
      if (made == session.made_folders.end() || was_there) continue;
      const auto met = session.met_by.find(folder);
      const bool was_just_met = met != session.met_by.end() && met->second == count();
      const bool is_again = session.made_again.contains(std::string(folder));
      const bool is_first = made->second.empty() || is_again;
      Item item = folder_at(folder);
      if (is_first && met == session.met_by.end()) item = let_renamed_leave(item);
      // It was moved there, or a person has renamed the one that the run makes. Else that is as good as this.
      const bool is_gone =
          things_[item].removed && (old_names_.contains(folder) || !things_[item].steps.empty());
      if (is_gone && step.by == By::kRun) {
        const Place place = things_[item].place;
        leave(item);
        item = add_thing(place, true);
      }
      const bool is_new = item >= known || things_[item].removed || (is_again && step.by == By::kRun);
      if (!is_new && !made->second.empty()) continue;
      std::erase_if(made->second, [](const Made& each) { return !each.is_sure; });
      const Fate fate{.session = step.session,
                      .step = count(),
                      .created_at = step.created_at,
                      .name = std::string(name_in(folder)),
                      .around = things_[item].place.folder};
      made->second.push_back({item, fate, is_new && !was_just_met});
    }
  }
  for (Item folder = step.from_folder; folder > kOtherSystem; folder = things_[folder].place.folder) {
    std::vector<Fate>& fates = things_[folder].fates;  // It was still there.
    if (!things_[folder].removed || fates.empty() || fates.back().session != step.session) continue;
    fates.back().step = count();
    fates.back().created_at = step.created_at;
  }
  if (session.removed_folders.empty()) return;
  for (std::string_view folder : folder_ancestors(step.from)) {
    const auto removed = session.removed_folders.find(std::string(folder));
    if (removed == session.removed_folders.end()) continue;
    const auto note = [&](FolderRights::iterator each) {
      meet_folder(session, each->first);
      const Item item = folder_at(each->first);
      things_[item].removed = each->second;
      things_[item].fates.push_back(
          {.session = step.session, .step = count(), .created_at = step.created_at, .removed = each->second});
      return session.removed_folders.erase(each);
    };
    note(removed);
    // With the empty ones in it, out of which nothing has moved.
    const std::string inside = std::string(folder) + "/";
    for (auto each = session.removed_folders.lower_bound(inside);
         each != session.removed_folders.end() && each->first.starts_with(inside);)
      each = note(each);
  }
}

fs::path restored_name(const fs::path& place, int number) {
  const std::string mark = number == 1 ? "restored" : fmt::format("restored {}", number);
  return place.parent_path() / marked_name(place.filename().native(), mark);
}

bool is_restored_name(const fs::path& path, const fs::path& place) {
  const std::string& name = path.native();
  const size_t mark = name.find(" (restored"), end = name.find(')', mark);
  if (end == name.npos) return false;
  const std::string first = restored_name(place, 1);
  // A photo's edits are called after that: "a (restored).jpg.xmp"
  return name.starts_with(first.substr(0, first.rfind(')'))) ||
         name.substr(0, mark) + name.substr(end + 1) == place.native();
}

namespace {

// Perhaps without the extension. Empty for no copy.
std::string_view name_of_copy(std::string_view name) {
  constexpr std::string_view kEnds[] = {"~", ".bak", ".backup", ".old", ".orig", ".save"};
  const auto is_between = [&](std::string_view begin, std::string_view end) {
    return name.size() > begin.size() + end.size() && name.starts_with(begin) && name.ends_with(end);
  };
  if (is_between("#", "#")) return name.substr(1, name.size() - 2);
  if (is_between(".", ".swp")) return name.substr(1, name.size() - 5);
  const auto end = std::ranges::find_if(kEnds, [&](std::string_view each) { return is_between("", each); });
  return end == std::end(kEnds) ? std::string_view() : name.substr(0, name.size() - end->size());
}

}  // namespace

std::set<std::string> names_before_copy(std::string_view name, std::string_view own) {
  std::set<std::string> names;
  if (name == own) return names;
  const size_t extension = own.rfind('.');
  if (const std::string_view first = name_of_copy(name); !first.empty()) {
    names.emplace(first);
    if (extension != own.npos) names.insert(std::string(first) + std::string(own.substr(extension)));
  }
  // "taxes.txt.~2~". But people themselves put words before a name: "my taxes.txt".
  const bool goes_on = extension != own.npos && name.starts_with(own);
  if (goes_on || name == "Backup of " + std::string(own)) names.emplace(own);
  return names;
}

bool is_kept_copy(std::string_view name, std::string_view own) {
  return names_before_copy(name, own).contains(std::string(own));
}

bool is_name_aside(std::string_view name, std::string_view own) {
  const size_t mark = name.rfind(" (moving"), end = name.find(')', mark);
  return end != name.npos && marked_name(own, name.substr(mark + 2, end - mark - 2)) == name;
}

}  // namespace quorva
