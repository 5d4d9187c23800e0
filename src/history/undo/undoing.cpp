/*
 * Thinks out an undo and carries it out. think() has a Finding work out where things lie and where
 * they go, and tell() turns that into one WayBack for each item; check() stops there, while
 * put_back() has Moving make the changes and thinks again as long as the rest must be decided
 * anew. Step and item numbers hold for one reading of the ledger, so what must outlast
 * read_anew(), such as ways_, actions_, left_out_ and settled_, is kept by row id. Marks for the
 * ledger gather in marks_ until store_marks() writes them, and publish() empties ways_, so
 * counting comes before it.
 */
#include "history/undo/undoing.h"

#include <fcntl.h>
#include <unistd.h>

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <deque>
#include <iterator>
#include <map>
#include <numeric>
#include <ranges>
#include <span>
#include <stdexcept>
#include <system_error>
#include <utility>

#include "base/error.h"
#include "base/log.h"
#include "base/paths.h"
#include "db/ledger/file_tracing.h"
#include "db/ledger/sort_sessions.h"
#include "files/paths/drives.h"
#include "files/paths/sidecars.h"
#include "files/read/fingerprint.h"
#include "history/ledger/empty_folders.h"
#include "history/ledger/failures.h"
#include "history/ledger/identity.h"
#include "history/ledger/kept_names.h"
#include "history/undo/gone_files.h"
#include "history/undo/moved_file_trace.h"
#include "history/undo/undo_session.h"
#include "history/way_back/folder_rights.h"
#include "os/file_facts.h"
#include "os/file_manager.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;

using Kind = TraceOutcome::Kind;
using Reason = Decision::Reason;

namespace {

// Only a damaged ledger, or a fault of this program, brings it about.
bool is_contradiction(const std::exception& fault) {
  // A failed at() throws std::out_of_range, which is a logic_error, so a lookup of something that
  // should be known counts, too. bad_optional_access is no logic_error and has to be named.
  return dynamic_cast<const std::logic_error*>(&fault) || dynamic_cast<const ProgramError*>(&fault) ||
         dynamic_cast<const std::bad_optional_access*>(&fault);
}

// What is told of a place goes along when a folder around that has moved.
void tell_place_in(Sentence& told, const std::unordered_map<std::string, fs::path>& moved_folders) {
  // The phrases whose facts hold paths. A sentence with another code is left as it is.
  constexpr const Phrase* kAllOfPlaces[] = {&kOnlyOutside,    &kFolderOutside, &kFileGone,  &kFolderNotFound,
                                            &kWaitsForFolder, &kGoesHomeToo,   &kNotPutBack};
  const auto phrase = std::ranges::find(kAllOfPlaces, told.code, &Phrase::code);
  if (phrase == std::end(kAllOfPlaces)) return;
  for (Fact& fact : told.facts) {
    auto* place = std::get_if<std::string>(&fact.value);
    if (!place) continue;
    // One replacement for each fact: the first folder around the place that has moved decides.
    // When /a/b now lies at /c/b, the fact /a/b/x.txt becomes /c/b/x.txt.
    for (const std::string_view folder : folder_ancestors(*place)) {
      const auto now = moved_folders.find(std::string(folder));
      if (now == moved_folders.end()) continue;
      place->replace(0, folder.size(), now->second.native());
      break;
    }
  }
  // Built anew from its phrase, so that the text goes with the changed facts.
  told = Sentence(**phrase, std::move(told.facts));
}

// `file` is where it lies, and stays.
Sentence folder_not_made(const fs::path& file, const fs::path& home, const Sentence& cause) {
  // Two sentences, one within the other: the file was not put back because the folder was not
  // made, and that has the cause given.
  const Sentence not_made(kOldFolderNotMade, {{"folder", home.parent_path().native()}, {"cause", cause}});
  return {kNotPutBack, {{"file", file.native()}, {"cause", not_made}}};
}

// A folder, which may go with this undo.
bool will_be_there(const Decision& decision, const std::string& folder) {
  // It must be there now and must not be an item that the plan takes away. The name is compared
  // first, which spares building the whole path of nearly everything else.
  return is_there(folder, true) && std::ranges::none_of(decision.now, [&](const auto& each) {
           const auto& [item, place] = each;
           return place.name == FileLines::name_in(folder) && !decision.wanted.contains(item) &&
                  "/" + path_in(decision.now, place) == folder;
         });
}

}  // namespace

Undoing::Undoing(Database& db, UndoContext& context, std::vector<int> steps,
                 const std::vector<ConflictResolution>& answers)
    : db_(db), context_(context), steps_(std::move(steps)) {
  // When two answers name the same operation, the later one counts.
  for (const ConflictResolution& each : answers) actions_[each.operation_id] = each.action;
  // If the search has found something, the reading of the ledger made before it is out of date.
  if (look_for_files_of(db, context, steps_)) read_anew();
}

void Undoing::check() {
  tell_progress("checking");
  // The same thinking as for the undo itself, so the person is shown what put_back() would do if
  // nothing changed in between. Nothing is moved or marked here.
  const Thought thought = think();
  tell_of_others(thought.finding, thought.plan.decision);
  std::set<std::string> left;  // By what will go home.
  for (const auto& [item, place] : thought.plan.decision.now) {
    const auto wanted = thought.plan.decision.wanted.find(item);
    // What is wanted at the place it has now frees nothing. The rest, moved or removed, leaves its
    // present path, so a reason that speaks of something lying there can take this into account.
    const bool stays = wanted != thought.plan.decision.wanted.end() && wanted->second == place;
    if (!stays) left.insert(thought.finding.path(item));
  }
  tell_what_has_places_of_missing(left);
  publish();
}

UndoResult Undoing::put_back(LedgerRun& ledger) {
  constexpr int kMostSurprises = 3;
  try {
    // Ends after three rounds that brought a surprise. A round that left out at least one more row
    // doesn't count as one: the number of rows is limited, so such rounds come to an end by
    // themselves.
    for (int surprises = 0; surprises < kMostSurprises;) {
      const size_t left_out = left_out_.size();
      const Thought thought = think();
      // Marks are stored after each round, whatever it answers: files have moved by then, and the
      // ledger should say so before it is read again.
      const bool is_all_done = make_changes(thought.finding, thought.plan, ledger);
      store_marks();
      if (is_all_done || context_.run.stopped()) break;
      surprises += left_out_.size() == left_out;
      // The ledger run and what was read both describe the state before these moves, so both start
      // afresh before the next thought.
      ledger.begin_anew();
      look_anew();
    }
  } catch (...) {
    // Part of the files may be home already. Their marks must not be lost with the exception.
    store_marks();
    throw;
  }
  finish();
  return std::move(result_);
}

// --- Think ---

// Nothing has moved by then, whatever is thrown.
Undoing::Thought Undoing::think() {
  // The usual case: everything fits together at the first try. Otherwise the items that can't be
  // made sense of are singled out, and the second try leaves these where they are.
  if (auto thought = try_to_think()) return std::move(*thought);
  find_what_is_unclear();
  if (auto thought = try_to_think()) return std::move(*thought);
  throw ProgramError("Activity contradicts itself");
}

std::optional<Undoing::Thought> Undoing::try_to_think() {
  try {
    Thought thought{.finding = find(), .plan = {}};
    thought.plan = thought.finding.plan();
    // The thought rests on the old reading, which was replaced just now, so it is thrown away.
    // This comes to an end because it happens again only when still more was found.
    if (knows_more_folders(thought.finding)) return try_to_think();
    // Within the try on purpose: way_of() looks things up with at() as well, and a contradiction
    // may first show there.
    tell(thought.finding, thought.plan);
    return thought;
  } catch (const std::exception& fault) {
    // Other faults, such as one of the file system, say nothing about the items and go on to the
    // caller.
    if (!is_contradiction(fault)) throw;
    log_warn("An undo can't be thought out: {}", fault.what());
    return std::nullopt;
  }
}

// Then the ledger is read anew.
bool Undoing::knows_more_folders(const Finding& finding) {
  FoundFolders& found = context_.found_folders;
  const size_t known = found.places.size() + found.copies.size();
  // With items left out, the finding is partial, and its folders and copies are not kept.
  if (unclear_.empty()) {
    found.places.insert(finding.found_folders().begin(), finding.found_folders().end());
    found.copies.insert(finding.copies().begin(), finding.copies().end());
  }
  // Taken and reset in one go, or the next round would read the ledger again for the same news.
  const bool knows_more_files = std::exchange(context_.knows_more_files, false);
  // Entries are added here and not removed, so an equal count means that nothing new was found.
  if (found.places.size() + found.copies.size() == known && !knows_more_files) return false;
  read_anew();
  return true;
}

// Halves what is left until only those stay out that bring the contradiction about.
void Undoing::find_what_is_unclear() {
  constexpr int kMostTries = 200;  // More than a few only when nearly all is damaged.
  std::vector<Item> all(context_.lines->count_items());
  // Items are the numbers from 0 up to the count, so this lists the whole ledger.
  std::iota(all.begin(), all.end(), 0);
  unclear_ = {all.begin(), all.end()};
  std::deque<std::span<const Item>> parts = {all};
  // First everything is left out, then one part after another is let back in, and a part that
  // fails is put out again and halved. With items 0 to 7 and only 5 at fault, the parts tried are
  // 0-7, 0-3, 4-7, 4-5, 6-7, 4 and 5: seven tries, and 5 alone stays out. When the tries run out,
  // the parts that had failed and were not tried in halves remain out. The spans point into `all`,
  // which must not change meanwhile.
  for (int tries = 0; !parts.empty() && tries < kMostTries; ++tries, parts.pop_front()) {
    const std::span<const Item> part = parts.front();
    for (const Item item : part) unclear_.erase(item);
    if (try_to_think()) continue;
    unclear_.insert(part.begin(), part.end());
    if (part.size() == 1) {
      log_error("An undo leaves this where it is: {}", context_.lines->now(part[0]).value_or("(unknown)"));
    } else {
      parts.push_back(part.first(part.size() / 2));
      parts.push_back(part.subspan(part.size() / 2));
    }
  }
}

// --- Find ---

// The steps have other numbers if a run beside this one has taken back rows of moves that failed.
void Undoing::read_anew() {
  // Row ids outlast the reading, step numbers don't. A row that is gone from the ledger drops out
  // of steps_.
  std::vector<std::string> rows;
  for (const int step : steps_) rows.push_back(context_.lines->at(step).id);
  context_.lines = FileLines::read(db_, context_.found_folders);
  steps_.clear();
  for (const std::string& row : rows) {
    if (const auto step = context_.lines->find(row)) steps_.push_back(*step);
  }
}

// What was read of the disk and the ledger is of no use after the first moves.
void Undoing::look_anew() {
  // What the person answered, which rows were left out and what was told so far stay as they are.
  // The rights and free space of folders are looked up afresh by find().
  read_anew();
  settled_steps_.clear();  // Their rows are marked by now.
  unclear_.clear();
  context_.locator = {};
  context_.known_places.reset();
  context_.first_rows.reset();
  context_.files_by_size.clear();
  context_.contents.clear();
  if (look_for_files_of(db_, context_, steps_)) read_anew();
}

Finding Undoing::find() {
  const FileLines& lines = *context_.lines;
  own_.clear();
  searched_.clear();
  context_.given.clear();
  known_folders_.clear();
  free_.clear();
  have_room_.clear();
  groups_ = {};
  // Gathers the standing steps of each item, in the order of steps_, so front() is the oldest and
  // back() the newest. An answer given for one of these rows holds for the whole item.
  for (const int step : steps_) {
    if (lines.at(step).undone) continue;
    Own& own = own_[lines.at(step).item];
    own.steps.push_back(step);
    if (const auto action = actions_.find(lines.at(step).id); action != actions_.end())
      own.action = action->second;
  }
  // A move that has failed for good is not tried again. Its entry in ways_ stays as fail() left
  // it.
  std::erase_if(own_, [&](const auto& each) { return left_out_.contains(newest(each.second).id); });
  std::vector<int> steps, left_standing;
  Finding::Answers answers;
  for (const auto& [item, own] : own_) {
    if (unclear_.contains(item)) continue;
    // Splits the steps of an item in two. With steps 4, 9 and 12 and an answer of 9, step 4 is
    // left standing and 9 and 12 are undone. An answer of 13 leaves all three standing, and then
    // no answer of the person is passed on either.
    const int from = first_to_undo(item, own);
    for (const int step : own.steps) (step < from ? left_standing : steps).push_back(step);
    if (own.steps.back() < from) continue;
    const std::string& row = oldest(own).id;
    if (own.action == UndoAction::kRename || own.action == UndoAction::kRevert)
      answers[row] = Thing::IfTaken::kGoesBeside;
    // When the other file may not be replaced, this one goes beside it under another name, so an
    // overwrite that is refused costs neither of them.
    if (own.action == UndoAction::kOverwrite) {
      answers[row] = may_replace(own) ? Thing::IfTaken::kReplaces : Thing::IfTaken::kGoesBeside;
    }
  }
  // These callbacks refer to this object and to the present reading of the ledger. A Finding is
  // therefore of no use once read_anew() has replaced that reading.
  return Finding(lines, steps, answers,
                 {.search = [this](Item file) { return search(file); },
                  .obstacle = [this](const Finding& finding, Item item,
                                     const fs::path& to) { return obstacle(finding, item, to); },
                  .is_recorded =
                      [&lines](Item item, const fs::path& path) {
                        return lines.is_folder(item)
                                   ? holds_what_it_held(lines, item, path)
                                   : quorva::is_recorded(lines.at(lines.last_step(item)), path);
                      },
                  .left_standing = std::move(left_standing),
                  .gone_folders = context_.gone_folders,
                  .guests_in = context_.others_in,
                  .run_folder = context_.run_folder},
                 unclear_);
}

// Those before it stand, as the person wants.
int Undoing::first_to_undo(Item item, const Own& own) {
  // One past the newest step: no step is as high, so nothing of the item is undone.
  const int none = own.steps.back() + 1;
  if (is_to_stay(item, own)) return none;
  // Whoever asks for the file to come back gets it back from the very first step, even if it was
  // taken out of its sorted place in between.
  if (own.action == UndoAction::kRevert || !may_be_taken_out(*context_.lines, item)) return own.steps.front();
  const auto stands = [&](int step) { return was_taken_out(context_, step); };
  // Looks from the newest step back for one after which the item was taken out. Undoing starts
  // right behind it: with steps 4, 9 and 12 and a match at 9, the answer is 10 and only 12 is
  // undone.
  const auto last = std::ranges::find_if(own.steps.rbegin(), own.steps.rend(), stands);
  // Taken out after its newest step, so nothing is left to undo. The entry in searched_ lets
  // way_of() tell that it lies outside, and search() won't look for it.
  if (last == own.steps.rbegin())
    searched_[item] = {Kind::kOutside, context_.lines->path(context_.lines->lies(item))};
  return last == own.steps.rend() ? own.steps.front() : *last + 1;
}

// Whoever says so of a file that a later run has moved wants it to stay, whether or not its old place is
// taken. That for a photo holds for its edits, too.
bool Undoing::is_to_stay(Item item, const Own& own) {
  const FileLines& lines = *context_.lines;
  // Without answers, or for what no later run has moved on, nothing has to stay for this reason.
  if (actions_.empty() || !was_moved_on(lines, own.steps.back())) return false;
  // An answer of its own goes first. Without one, an edit file takes the answer of the photo that
  // it belongs to.
  const auto photo = own.action ? std::nullopt : groups_.owner_of(lines.now(item).value_or(""));
  const auto other = own_.find(photo ? lines.item_at(*photo).value_or(item) : item);
  // No answer at all is equal to neither of the two, so such an item is undone.
  const auto action = other == own_.end() ? own.action : other->second.action;
  return action == UndoAction::kSkip || action == UndoAction::kKeep;
}

// Only what the check had shown to the person. Something else may lie there by now.
bool Undoing::may_replace(const Own& own) {
  // The last check is read once for each run, even if many files are to be overwritten.
  const auto [known, is_new] = checks_.try_emplace(std::string(oldest(own).session));
  if (is_new) known->second = last_check_of_run(db_, known->first);
  const auto checked = known->second ? parse_time(*known->second) : std::nullopt;
  const fs::path home = context_.lines->home(own.steps.front());
  const auto there = file_facts(home);
  // With a check at 10:00, a file last changed at 9:50 may be replaced and one changed at 10:05
  // may not. Where no time of a check is known, only can_replace() decides. When nothing lies
  // there, the answer is no, as there is nothing to replace.
  return there && (!checked || there->changed <= *checked) && can_replace(oldest(own).item, home);
}

// Only files replace files, but none that another run has put there. And nobody has agreed to lose another
// photo's edits, nor may this one get them. What an editor may have saved is a guess: the other may be it.
bool Undoing::can_replace(Item item, const fs::path& other) {
  const FileLines& lines = *context_.lines;
  const auto there = file_facts(other);
  const auto known = lines.file_with(identity_of(other).value_or(""));
  // The other file was put there by a run whose move still stands, so it has its own way back to
  // go.
  if (known && lines.has_standing_steps(*known)) return false;
  const std::string* identity = lines.identity(item);
  const auto now = identity ? identity_of(lines.now(item).value_or("")) : std::nullopt;
  // What lies at this item's place has another identity than the one recorded, so it may not be
  // the same file. Then it replaces nothing.
  if (now && *now != *identity) return false;
  const bool is_folder = context_.lines->is_folder(item) || (there && there->kind == FileKind::kFolder);
  return !is_folder && groups_.stands_alone(other);
}

std::optional<fs::path> Undoing::search(Item file) {
  const auto [known, is_new] = searched_.try_emplace(file);
  TraceOutcome& found = known->second;
  const auto is_found = [&] { return found.kind != Kind::kNotFound && found.kind != Kind::kOutside; };
  // One search for each file and finding. After a stop the entry stays as it was made, and
  // missing() then tells the file as not reached.
  if (is_new && !context_.run.stopped()) {
    // A file without an entry in own_ makes at() throw, which try_to_think() takes for a
    // contradiction.
    const Own& own = own_.at(file);
    found = find_moved_file(db_, context_, own.steps.front());
    // Records which file this path was given to. find_moved_file() gets the same context for the
    // files after it.
    if (is_found()) context_.given.emplace(found.path, file);
    const fs::path home = context_.lines->home(own.steps.front());
    // A file in its home folder under another name counts here, too, as it may have no move to go
    // through that would record its identity.
    if (is_found() && (found.kind == Kind::kAlreadyHome || found.path.parent_path() == home.parent_path()))
      know_from_now_on(file, found.path);
  }
  return is_found() ? std::optional(found.path) : std::nullopt;
}

// What moves gets a row with its identity. A copy that is home already, under whatever name, gets none. But
// it may go on later, and Activity tells where it is.
void Undoing::know_from_now_on(Item file, const fs::path& place) {
  const FileLines& lines = *context_.lines;
  const auto identity = lines.identity(file) ? identity_of(place) : std::nullopt;
  if (!identity || *identity == *lines.identity(file)) return;
  // Noted for each row of the file. It takes effect with the next read_anew(), which hands
  // found_folders to the ledger's reading.
  for (const int step : lines.steps_of(file))
    context_.found_folders.of_rows.insert_or_assign(lines.at(step).id, *identity);
}

std::optional<Sentence> Undoing::obstacle(const Finding& finding, Item item, const fs::path& to) {
  const Thing& thing = finding.things().at(item);
  const fs::path from = finding.path(thing.place.folder);
  // Told as a missing drive only when the target is away and the present place isn't.
  if (is_away(to) && !is_away(from)) return Sentence(kDriveAway, {{"folder", to.native()}});
  // What is gone isn't moved from anywhere, so rights and room don't matter for it.
  if (thing.is_gone) return std::nullopt;
  // A move changes the folder it goes to and the one it leaves, so both must be writable. The
  // first lock found is the one that is told.
  std::error_code error = folder_at(to).lock;
  if (!error) error = folder_at(from).lock;
  // What changes its folder notes that in itself.
  if (!error && thing.is_folder && from != to) error = folder_at(finding.path(item)).lock;
  // Room is asked for last, because has_room() also sets it aside: a file that can't go for
  // another reason must not use up what the next one needs.
  if (!error && !thing.is_folder && !has_room(item, finding.facts(item), to))
    error = std::make_error_code(std::errc::no_space_on_device);
  if (!error) return std::nullopt;
  return Sentence(kNotPutBack, {{"file", finding.path(item).native()}, {"cause", sentence_of(error)}});
}

bool Undoing::is_away(const fs::path& folder) {
  // Kept for as long as this object lives, and not asked anew between rounds.
  const auto [known, is_new] = are_away_.try_emplace(folder.native());
  if (is_new) known->second = is_drive_away(db_, folder);
  return known->second;
}

// One that isn't there yet is made in the next folder above it.
const Undoing::Folder& Undoing::folder_at(const fs::path& path) {
  const auto [known, is_new] = known_folders_.try_emplace(path.native());
  if (!is_new) return known->second;
  // Climbs to the nearest folder that exists. For /a/b/c with only /a there, the rights, the
  // volume and the free space of /a count.
  fs::path there = path;
  std::error_code error;
  while (!fs::is_directory(there, error) && there.has_relative_path()) there = there.parent_path();
  // Making, removing or renaming an entry needs both write and search rights on the folder.
  // AT_EACCESS asks for the effective user, as the move itself will be judged.
  if (faccessat(AT_FDCWD, there.c_str(), W_OK | X_OK, AT_EACCESS) != 0) known->second.lock = last_error();
  if (const auto facts = file_facts_behind_links(there)) known->second.volume = facts->volume;
  // Read once for each volume: has_room() takes from this number, and a second folder on the same
  // volume must not set it back.
  free_.try_emplace(known->second.volume, fs::space(there, error).available);
  return known->second;
}

// What comes from another disk needs room. As many go as fit.
bool Undoing::has_room(Item file, const FileFacts& facts, const fs::path& folder) {
  const uint64_t volume = folder_at(folder).volume;
  // A move within a volume takes no room, and a file that has its room already is not charged
  // twice.
  if (facts.volume == volume || have_room_.contains(file)) return true;
  // With 10 GB free, files of 6, 5 and 3 GB in this order go like this: 6 fits and leaves 4, 5
  // doesn't fit, and 3 does and leaves 1.
  uint64_t& free = free_.at(volume);
  if (facts.size > free) return false;
  free -= facts.size;
  have_room_.insert(file);
  return true;
}

// --- Tell ---

void Undoing::tell(const Finding& finding, const Plan& plan) {
  runs_with_gaps_.clear();
  // Files come before folders: the gaps that files leave in their runs decide in way_of() whether
  // a folder ends its run.
  for (const bool are_folders : {false, true}) {
    for (const auto& [item, own] : own_) {
      if (context_.lines->is_folder(item) != are_folders) continue;
      // The entry may come from an earlier round. It is told anew except for has_moved, since a
      // file that moved then is home by now.
      WayBack& way = ways_[newest(own).id];
      const bool has_moved = way.has_moved;
      way = way_of(item, own, finding, plan.decision);
      way.has_moved = has_moved;
      if (way.end == End::kBack || way.end == End::kGone) continue;
      // Something of this run stays behind, so the run isn't undone as a whole.
      for (const int step : own.steps) runs_with_gaps_.insert(context_.lines->at(step).session);
    }
  }
  for (const auto& [_, way] : ways_) {
    // Something lies at the home of the file that waits. So the one it waits for may not replace
    // what has its own place, or the two would be torn apart.
    if (!way.waits_for.empty() && file_facts(way.home)) ways_.at(way.waits_for).is_kept = true;
  }
}

// All was told as it was before these moves.
void Undoing::tell_places_now(const Finding& finding, const Moving& moving) {
  std::unordered_map<std::string, fs::path> moved_folders;
  // Collects old and new paths of the folders that moved in this round. With none, each sentence
  // is still right.
  for (const auto& [item, thing] : finding.things()) {
    if (thing.is_folder && !thing.is_gone && moving.has_moved(item))
      moved_folders.emplace(finding.path(item), moving.path(moving.place(item)));
  }
  if (moved_folders.empty()) return;
  for (auto& [_, way] : ways_) {
    // The reason of what is back already names its place after the moves, so it isn't translated.
    if (way.end != End::kBack) tell_place_in(way.reason, moved_folders);
  }
  for (Sentence& other : context_.others.told) tell_place_in(other, moved_folders);
}

// They belong to none of the rows.
void Undoing::tell_of_others(const Finding& finding, const Decision& decision, const Moving* moving) {
  for (const auto& [item, place] : decision.wanted) {
    const Thing& thing = finding.things().at(item);
    // Goes to its own home, which it had not left according to the finding, and is still there to
    // be moved.
    const bool goes_home = thing.left_home == Thing::kNever && thing.home == place && !thing.is_gone;
    // In a check the plan is enough. After the moves it must have moved and arrived.
    const bool has_moved = !moving || (moving->has_moved(item) && moving->is_home(item));
    if (!goes_home || !has_moved || own_.contains(item)) continue;
    const std::string home = "/" + path_in(decision.wanted, place);
    // It is at its home already, so there is nothing to tell.
    if (finding.path(item) == home) continue;
    context_.others.told.push_back({kGoesHomeToo, {{"file", thing.place.name}, {"place", home}}});
    context_.others.folders += thing.is_folder;
    const std::vector<int>& steps = context_.lines->steps_of(item);
    const std::vector<FileLines::Fate>& fates = context_.lines->fates(item);
    // The first step names the run to be counted as settled. An item without steps, which a run
    // has made or removed but not moved, takes the run of its first fate.
    if (!steps.empty()) {
      context_.settled_runs.emplace(context_.lines->at(steps.front()).session);
    } else if (!fates.empty()) {
      context_.settled_runs.emplace(fates.front().session);
    }
  }
  // Sorted as a whole, as sentences of earlier rounds may be in the list already.
  std::ranges::sort(context_.others.told, {}, &Sentence::text);
}

WayBack Undoing::way_of(Item item, const Own& own, const Finding& finding, const Decision& decision) {
  const FileLines& lines = *context_.lines;
  // The cases below are tried in a fixed order: unclear, nothing to undo, not found, an obstacle,
  // to be removed, back home, and last the reasons to stay. Later cases rely on the earlier ones
  // having returned: from the obstacle on, the item is known to the finding.
  WayBack way{.operation_id = newest(own).id,
              .found = found(item, own, finding),
              .home = lines.home(own.steps.front()),
              .then = {},
              .taken = {},
              .reason = {}};
  const auto fail = [&](Sentence reason) {
    way.end = End::kFailed;
    way.reason = std::move(reason);
    return way;
  };
  // The run must have no gaps, either. tell() fills runs_with_gaps_ with the files before it asks
  // for folders.
  const bool ends_a_run =
      finding.after().ends_a_run_of(item) && !runs_with_gaps_.contains(lines.fates(item).back().session);
  const auto goes = [&] {
    way.end = End::kGone;
    way.found = {.path = way.home};  // Nothing has a way to go.
    // The sentence about a folder that comes back later would be wrong when this folder, or
    // another one at the same path, will be there after the undo.
    const bool is_home = decision.wanted.contains(item) || will_be_there(decision, way.home);  // Or another.
    if (was_removed_since(lines, item) && !ends_a_run && !is_home)
      way.reason = {kComesBackLater, {{"folder", newest(own).name}}};
    return way;
  };
  if (unclear_.contains(item)) return fail({kUnclear, {{"file", newest(own).name}}});
  // No step of it is undone. If it was taken outside, missing() says where it is; otherwise it
  // stays without a reason.
  if (!finding.after().first_steps().contains(item)) {
    if (way.found.kind == Kind::kOutside) return missing(way, own);
    way.end = End::kStays;
    return way;
  }
  if (way.found.kind == Kind::kNotFound || way.found.kind == Kind::kOutside) {
    const auto thing = finding.things().find(item);
    const bool is_gone = thing != finding.things().end() && thing->second.is_gone;
    const auto has_its_place = [&](const auto& other) {  // Then that folder stands in for it.
      return other.second == thing->second.home && finding.things().at(other.first).is_folder;
    };
    // A removed folder isn't found on the disk, and yet it comes back when the plan wants it, or
    // when another folder takes the very place of its home.
    const bool comes_back =
        is_gone && (decision.wanted.contains(item) ||
                    (thing->second.comes_back && std::ranges::any_of(decision.wanted, has_its_place)));
    // What has come and gone with a run leaves nothing to look for.
    const bool went_with_run = !lines.fates(item).empty() && (ends_a_run || is_away_with_run(lines, item));
    // Looked for in vain, and nothing in the ledger explains why.
    if (!comes_back && !went_with_run) return missing(way, own);
    return goes();
  }
  if (const Sentence* obstacle = finding.obstacle(item)) return fail(*obstacle);
  const Thing& thing = finding.things().at(item);
  const auto wanted = decision.wanted.find(item);
  // It was found, but the plan has no place for it afterwards: it goes with the undo.
  if (wanted == decision.wanted.end()) return goes();
  way.then = "/" + path_in(decision.wanted, wanted->second);
  const auto stays = decision.stays.find(item);
  if (stays == decision.stays.end()) {
    way.end = End::kBack;
    // The path it really gets may differ from the recorded home, as folders around it may have
    // other names now. The recorded one is kept in `left` for the comparison of names below.
    const std::string left = std::exchange(way.home, way.then);
    // It may go along with its folder, or over to another one of the same name. What counts is its path.
    if (way.then == way.found.path) {
      way.found.kind = Kind::kAlreadyHome;
    } else if (way.found.kind == Kind::kAlreadyHome) {  // Another folder may stand in for its own.
      way.found.kind = wanted->second == thing.place ? Kind::kAtTarget : Kind::kFound;
    }
    // The order sets which reason wins. A kept name is looked for first, the lost old name only if
    // there was none, and a way home that needs explaining replaces both.
    way.reason = kept_name(lines, own.steps.front(), way.home).value_or(Sentence());
    const std::string* lost = way.reason.empty() ? finding.lost_name(item) : nullptr;
    // On a volume without letter case it may be called so already.
    if (lost && !finding.is_still_at(item, way.found.path.parent_path() / FileLines::name_in(way.home)))
      way.reason = old_name(lines, item, *lost, way.home).value_or(Sentence());
    const std::string_view name = FileLines::name_in(left), own_name = FileLines::name_in(way.home);
    // Only to where its person had put it, when an older run stands.
    way.first = finding.after().first_steps().at(item);
    // Older steps are left standing, and the place before the first undone step isn't the one
    // before the oldest.
    const bool goes_halfway =
        way.first > own.steps.front() && lines.home_place(way.first) != lines.home_place(own.steps.front());
    // A person had given its folder another name, and has deleted it since.
    const auto around = finding.things().find(wanted->second.folder);
    const bool makes_other_folder = around != finding.things().end() && around->second.is_gone &&
                                    fs::path(lines.at(own.steps.front()).from).parent_path().filename() !=
                                        decision.wanted.at(around->first).name;
    // The recorded home carries a name that an earlier undo had given it, and now it gets its own
    // again.
    const bool gets_own_name = name != own_name && is_restored_name(name, own_name);
    if (way.leads_home() && (goes_halfway || makes_other_folder || gets_own_name))
      way.reason = {kGoesHomeToo, {{"file", name}, {"place", way.home}}};
    return way;
  }
  const Place home = thing.home.value_or(thing.place);
  const auto is_folder_there = [&](const Place& place) {
    return place.folder == kTopItem || decision.wanted.contains(place.folder);
  };
  const auto around = finding.things().find(home.folder);
  // Two paths for one home: home_now is where it lies on the disk at present, for looking at what
  // is there, and way.home is where it will lie after the undo, for telling.
  fs::path home_now = finding.path(home);
  if (is_folder_there(home)) {
    way.home = "/" + path_in(decision.wanted, home);
  } else if (around != finding.things().end() && around->second.home &&
             is_folder_there(*around->second.home)) {  // Another one has the place of its own.
    way.home = "/" + path_in(decision.wanted, *around->second.home) + "/" + home.name;
    home_now = finding.path(*around->second.home) / home.name;
  } else {
    way.home = home_now;
  }
  switch (stays->second) {
    case Reason::kTaken: {
      // The facts of the other file let the person compare the two. With nothing there yet they
      // stay empty, and is_kept says that overwriting is no choice.
      const auto there = file_facts(home_now);  // What has yet to come there can't be shown, nor replaced.
      way.taken = there.value_or(FileFacts());
      way.is_kept = !there || !can_replace(item, home_now);
      way.reason = {kStaysBesideOther, {{"file", way.then}, {"place", way.home}}};
      way.end = End::kStays;
      return way;
    }
    case Reason::kBelongsTo: {
      const Item other = decision.stays_with.at(item);
      const Sentence cause(kBelongsTo, {{"file", finding.things().at(other).place.name}});
      // Used for its effect on `way`: the reason stays, even when the end is changed below.
      fail({kNotPutBack, {{"file", way.found.path.native()}, {"cause", cause}}});
      const auto own_other = own_.find(other);
      // Only a companion that is part of this undo and stays because its place is taken can be
      // waited for. An answer given for that one then decides for this one as well.
      if (own_other == own_.end() || decision.stays.at(other) != Reason::kTaken) return way;
      way.waits_for = newest(own_other->second).id;
      way.end = End::kStays;  // As that one does.
      return way;
    }
    case Reason::kWithinItself:
      return fail({kWaitsForFolder, {{"folder", way.found.path.native()}}});
    case Reason::kNoFolder:
      break;
  }
  // The folder it belongs into won't be there and no other stands in for it, so this is told like
  // a folder that can't be made.
  const Sentence cause = sentence_of(std::make_error_code(std::errc::not_a_directory));
  return fail(folder_not_made(way.found.path, way.home, cause));
}

TraceOutcome Undoing::found(Item item, const Own& own, const Finding& finding) {
  const FileLines& lines = *context_.lines;
  const auto searched = searched_.find(item);
  const auto thing = finding.things().find(item);
  // An obstacle counts as well: the item was found, though it can't go.
  const bool goes_back = thing != finding.things().end() && (thing->second.home || finding.obstacle(item));
  if (!goes_back || thing->second.is_gone) {
    if (searched != searched_.end() && searched->second.kind == Kind::kOutside) return searched->second;
    // With no way back, the last place known to the ledger is told, or an empty path if there is
    // none.
    return {Kind::kNotFound, lines.now(item).value_or("")};
  }
  // What a search has found says more than the ledger does, so it goes first.
  if (searched != searched_.end()) return searched->second;
  const FileLines::Step& last = lines.at(lines.last_step(item));
  TraceOutcome found{.kind = Kind::kAtTarget, .path = finding.path(item)};
  // The ledger knows folders wherever they are, and files only where a run had put them.
  const bool is_where_person_put_it =
      last.is_folder && lines.lies(item) != lines.target_place(lines.last_step(item));
  // From the strongest statement to the weakest: at home, elsewhere than its last run had put it,
  // moved on by a later run. If none holds, it is where this run had put it.
  if (thing->second.home == thing->second.place) {
    found.kind = Kind::kAlreadyHome;
  } else if (thing->second.place != lines.lies(item) || is_where_person_put_it) {
    found.kind = Kind::kFound;
  } else if (was_moved_on(lines, own.steps.back())) {
    found.kind = Kind::kMovedOn;
  }
  const FileLines::Step& then = newest(own);
  const auto read = context_.contents.find(found.path);
  // A file whose content was not read for another purpose is not read for this one, and then is
  // not called modified.
  const bool is_known = !then.hash.empty() && read != context_.contents.end() && read->second;
  found.is_modified = is_known && !is_content_of(then, read->second);
  return found;
}

WayBack Undoing::missing(WayBack way, const Own& own) {
  const FileLines& lines = *context_.lines;
  const std::string& target = newest(own).to;
  // The target of the run stands in when no better place is known.
  const fs::path place = way.found.path.empty() ? fs::path(target) : way.found.path;
  // When the item is known to lie outside, the drive is not asked for.
  const bool is_away = way.found.kind != Kind::kOutside && this->is_away(place.parent_path());
  way.end = End::kFailed;
  if (context_.run.stopped()) {  // A search that was stopped has found nothing.
    way.end = End::kNotReached;
  } else if (way.found.kind == Kind::kOutside) {
    // Another folder may stand for its own by now.
    const std::string& left = lines.at(step_before_taken_out(context_, own.steps.back())).to;
    way.reason = lines.is_folder(oldest(own).item)
                     ? Sentence(kFolderOutside, {{"folder", left}, {"place", place.native()}})
                     : Sentence(kOnlyOutside, {{"file", left}, {"place", place.native()}});
  } else if (is_away) {
    way.reason = {kDriveAway, {{"folder", place.parent_path().native()}}};
  } else if (is_deleted_from_duplicates(lines, own.steps.front())) {
    way.end = End::kDeleted;
  } else if (was_moved_on(lines, own.steps.back())) {
    // If another file has the target's path by now, the path would point to the wrong one, so the
    // bare name is told.
    const bool is_taken = file_facts(target).has_value();  // By another one, which nobody misses.
    const std::string file = is_taken ? newest(own).name : target;
    way.reason = {kTracedButGone, {{"file", file}, {"place", place.native()}}};
  } else if (lines.is_folder(oldest(own).item)) {
    way.reason = {kFolderNotFound, {{"folder", place.native()}}};
  } else {
    way.reason = {kFileGone, {{"file", place.native()}}};
  }
  return way;
}

// --- Move ---

// False when the rest must be decided anew.
bool Undoing::make_changes(const Finding& finding, const Plan& plan, LedgerRun& ledger) {
  // Stored before the first move, while the identities found still go with the paths.
  keep_identities(db_, context_.found_folders);
  for (const auto& [item, own] : own_) {
    // Deleted on purpose, so nothing is left to put back, and the rows can be marked at once.
    if (ways_.at(newest(own).id).end == End::kDeleted) settle(finding, item);
  }
  store_marks();  // After a kill nothing is left to do for these.
  // Counts over all rounds, as ways_ keeps the entries of earlier ones. done_ does the same, so
  // the progress doesn't fall back when a new round starts.
  all_ = std::ranges::count_if(ways_, [](const auto& way) { return way.second.leads_home(); });
  tell_progress("restoring");
  Moving moving(finding, plan, ledger, context_.run,
                {.prepare = [&](Item item, LedgerMove& move) { prepare(finding, item, move); },
                 .after_each =
                     [&](Item item, bool is_home) {
                       // Settled as soon as it is home, not at the end, so marks can be stored in
                       // batches while others still move.
                       if (is_home && own_.contains(item)) settle(finding, item);
                       report_progress();
                     }});
  const FileLines& lines = *context_.lines;
  RenamedFolders known;
  for (const Item folder : lines.renamed_folders()) {
    // The paths are those before the moves. Folders that are gone, or that the finding doesn't
    // know, are left out.
    const auto there = finding.things().find(folder);
    if (there != finding.things().end() && !there->second.is_gone)
      known.emplace(finding.path(folder), *lines.identity(folder));
  }
  ledger.know_folders(known);
  bool is_clear = true;
  try {
    moving.make_changes();
  } catch (const std::exception& fault) {  // Whatever had stepped aside is back.
    if (!is_contradiction(fault)) throw;
    log_error("An undo could not make all of its changes: {}", fault.what());
    is_clear = false;
  }
  // Done after a contradiction, too: what was moved or removed before it has to be counted and
  // told.
  result_.directories_removed += moving.folders_removed();
  for (const auto& [item, _] : plan.decision.now) {
    // Removed by this undo. Items numbered from count_items() on are not in the ledger and have no
    // identity there to note.
    const bool was_removed = !plan.decision.wanted.contains(item) && moving.is_home(item);
    const std::string* identity =
        was_removed && item < lines.count_items() ? lines.last_identity(item) : nullptr;
    if (identity) ledger.note_gone(*identity);
  }
  give_rights_to_stand_ins(finding, plan.decision, moving);
  // The order matters: sentences of earlier rounds are brought up to date first. Those that
  // tell_of_others() adds name the new places already and must not be translated as if they were
  // old ones.
  tell_places_now(finding, moving);
  tell_of_others(finding, plan.decision, &moving);
  const bool was_cut_off = moving.was_cut_off();
  for (const auto& [item, own] : own_) {
    WayBack& way = ways_.at(newest(own).id);
    if (way.end != End::kBack && way.end != End::kGone) continue;
    // After a stop, what was home already waits for the folders that come back with it.
    if (moving.is_home(item) && (!was_cut_off || moving.has_moved(item))) {
      // A file that counts as home without a move of this round is taken as put back only when it
      // leads home and something is there.
      way.has_moved = way.has_moved || (way.leads_home() && (moving.has_moved(item) || file_facts(way.home)));
      settle(finding, item);
      continue;
    }
    // Neither home nor failed means that the move was not tried, for example after a stop.
    // finish() decides later what becomes of it.
    way.end = End::kNotReached;
    if (const Moving::Failure* failure = moving.failure(item)) fail(way, own, *failure);
  }
  // After a contradiction the rest is decided anew as well, even if Moving itself doesn't ask for
  // it.
  return is_clear && !moving.must_decide_anew();
}

// A folder of a run that has the place of one that was to come back, perhaps a private one.
void Undoing::give_rights_to_stand_ins(const Finding& finding, const Decision& decision,
                                       const Moving& moving) const {
  const FileLines& lines = *context_.lines;
  for (const auto& [item, thing] : finding.things()) {
    // The folder was to come back, but the plan doesn't bring it, since something else has its
    // place.
    const bool stays_away = thing.is_folder && thing.is_gone && !decision.wanted.contains(item);
    const auto rights = stays_away && thing.comes_back ? finding.after().rights(item) : std::nullopt;
    if (!rights) continue;
    for (const auto& [other, place] : decision.wanted) {
      // The one standing in must be a folder at exactly the place where the other had its home.
      const bool stands_in =
          place == thing.home.value_or(thing.place) && finding.things().at(other).is_folder;
      const bool is_of_run = other < lines.count_items() && lines.was_made(other) &&
                             !lines.fates(other).front().removed;  // Else it is the person's own, made again.
      if (!stands_in || !is_of_run) continue;
      give_rights(moving.path(moving.place(other)), *rights);
    }
  }
}

// What nobody has touched since its run holds what it held then, and need not be read again.
void Undoing::prepare(const Finding& finding, Item item, LedgerMove& move) const {
  constexpr std::chrono::seconds kUntilItMoved{10};  // The row is written before.
  const auto own = own_.find(item);
  if (own == own_.end()) return;
  const FileLines::Step& last = newest(own->second);
  const FileFacts& facts = finding.facts(item);
  const auto time = parse_time(last.created_at);
  // The recorded size and content belong to the newest own step. If a later step exists for the
  // item, that step and not this one tells what it held last.
  const bool is_known =
      time && !last.hash.empty() && last.size && context_.lines->last_step(item) == own->second.steps.back();
  const Thing& thing = finding.things().at(item);
  // The name it should have at home, even if it can't get it there.
  move.name = thing.home.value_or(thing.place).name;
  // For a row written at 12:00:00, a file modified before that and last changed at 12:00:02 is
  // taken as untouched, as the move itself may set the time of change. One changed at 12:01:00 is
  // not, and then no known content is passed along.
  if (is_known && facts.modified < *time && facts.changed < *time + kUntilItMoved)
    move.content = {static_cast<uint64_t>(*last.size), last.hash};
}

// It is past all that had moved it since, whichever runs these were.
void Undoing::settle(const Finding& finding, Item item) {
  const Own& own = own_.at(item);
  // Both the callback during the moves and the loop after them may come here with the same item.
  // The second call does nothing, so it isn't counted or marked twice.
  if (!settled_.insert(newest(own).id).second) return;
  const bool leads_home = ways_.at(newest(own).id).leads_home();  // Else it was there already.
  done_ += leads_home;
  const FileLines& lines = *context_.lines;
  const std::vector<int> undone = finding.after().steps_undone(item);
  for (const int step : undone) {
    // Collected for finish(), which marks them in the reading of the ledger, too.
    settled_steps_.push_back(step);
    if (leads_home) context_.settled_runs.emplace(lines.at(step).session);
  }
  mark(item, undone);
}

// Earlier undos may have told another name of it. Then the rows that these had marked tell the one of today.
void Undoing::mark(Item item, const std::vector<int>& undone) {
  const FileLines& lines = *context_.lines;
  std::vector<int> past;
  // Takes the steps of runs that are undone already as well as those undone now. binary_search
  // needs `undone` in ascending order.
  std::ranges::copy_if(lines.steps_of(item), std::back_inserter(past), [&](int step) {
    return lines.at(step).by == FileLines::By::kRun &&
           (lines.at(step).undone || std::ranges::binary_search(undone, step));
  });
  const WayBack& way = ways_.at(newest(own_.at(item)).id);
  Reasons told = way.end == End::kBack ? kept_names(lines, past, way.home) : Reasons();
  const bool gets_old_name = way.end == End::kBack && way.reason.code == kGetsOldName.code;
  // A folder that was removed by a later run gets no such mark, as it can still come back.
  if (gets_old_name || (way.end == End::kGone && !was_removed_since(lines, item))) {
    std::map<std::string_view, int> last;  // Of each run.
    // Later steps overwrite earlier ones of the same run, so each run tells this once, at its last
    // row.
    for (const int step : undone) last[lines.at(step).session] = step;
    for (const auto& [_, step] : last)
      told.emplace_back(lines.at(step).id, gets_old_name ? way.reason : Sentence(kEmptyFolderGone));
  }
  for (const int step : past) {
    const auto own = std::ranges::find(told, lines.at(step).id, &Reasons::value_type::first);
    // An earlier undo has told of this row that it got its old name back. With nothing new to say,
    // marking it again would wipe that out.
    if (own == told.end() && lines.at(step).undone && got_old_name(lines.at(step))) continue;
    marks_.push_back(lines.at(step).key());
    if (own != told.end()) told_with_marks_.push_back(*own);
  }
  // Full batches are written at once, so a kill in the middle loses less than a batch of marks.
  if (marks_.size() >= LedgerRun::kMovesAtOnce) store_marks();
}

// While others still move: so History tells the truth whenever the program is killed. What can't be stored is
// tried again the next time.
void Undoing::store_marks() {
  if (marks_.empty()) return;
  try {
    settle_file_operations(db_, marks_, told_with_marks_);
    // Emptied only after the write went through. On a failure they stay for the next call, and
    // finish() throws if some are still left at the end.
    marks_.clear();
    told_with_marks_.clear();
  } catch (const DatabaseError& error) {
    log_warn("{} operations can't be marked undone yet: {}", marks_.size(), error.what());
  }
}

// By an earlier undo, which has told it.
bool Undoing::got_old_name(const FileLines::Step& step) {
  const auto [known, is_new] = got_old_names_.try_emplace(std::string(step.session));
  // Asked of the database once for each run. If that reading fails, the empty set stays and isn't
  // tried again.
  if (!is_new) return known->second.contains(step.id);
  try {
    for (const auto& [row, why] : why_they_stay(db_, known->first)) {
      if (why.code == kGetsOldName.code) known->second.insert(row);
    }
  } catch (const DatabaseError& error) {  // Activity tells less then. The files go home all the same.
    log_warn("Could not read what was told of {}: {}", known->first, error.what());
  }
  return known->second.contains(step.id);
}

void Undoing::tell_progress(std::string_view phase) {
  emit_undo_progress(context_, phase, done_, all_);
}

void Undoing::report_progress() {
  const SteadyTime now = steady_now();
  // The first report goes out at once. Later ones are dropped until the pause has passed, and
  // finish() sends the last state without waiting.
  if (last_report_ && now - *last_report_ < context_.pause_between_reports) return;
  last_report_ = now;
  tell_progress("restoring");
}

void Undoing::fail(WayBack& way, const Own& own, const Moving::Failure& failure) {
  const auto& [move, result] = failure;
  way.end = End::kFailed;
  // The file itself was not the trouble here, so the sentence speaks of the folder that could not
  // be made.
  if (result.step == LedgerMoveResult::Step::kMakeFolder) {
    way.reason = folder_not_made(move.from, move.to, result.reason);
  } else {
    const Sentence cause = result.error ? reason_of_failed_move(move, result) : result.reason;
    way.reason = {kNotPutBack, {{"file", move.from.native()}, {"cause", cause}}};
  }
  log_warn("Not put back: {} -> {}: {}", move.from.native(), move.to.native(), way.reason.text);
  // A person may just have put something there, or taken it away. Then the next look tells.
  const bool is_new_to_us =
      result.error == std::errc::file_exists || result.error == std::errc::no_such_file_or_directory;
  // A row that is left out is not planned again in later rounds. The two errors excepted here may
  // come from a change on the disk since the finding, so such a row gets another round, which
  // put_back() counts as a surprise if no other row was left out.
  if (!is_new_to_us) left_out_.insert(newest(own).id);
}

void Undoing::finish() {
  if (context_.running) context_.running->set_stage("cleaning_up");
  // GoneFiles and folder_now() read the same lines after this, so they have to know what was
  // undone.
  context_.lines->mark_undone(settled_steps_);
  for (auto& [_, way] : ways_) {
    if (context_.run.stopped()) {  // The folders around them may not have moved yet.
      // A choice between two files can be offered only while both are where the sentence says.
      // After a stop one of them may not have got there.
      if (way.taken && (!file_facts(way.then) || !file_facts(way.home))) way.end = End::kNotReached;
      continue;
    }
    if (way.end != End::kNotReached) continue;
    way.end = End::kStays;  // Each time the person was quicker.
    way.reason = {};
  }
  tell_what_has_places_of_missing();
  // Before publish(), which moves the entries out of ways_.
  count();
  std::ranges::copy(context_.others.told, std::back_inserter(result_.errors));
  // A stop that came when everything was done already is no cancelled undo: at least one item must
  // have been left unreached.
  result_.cancelled = context_.run.stopped() && std::ranges::any_of(ways_, [](const auto& way) {
                        return way.second.end == End::kNotReached;
                      });
  publish();
  note_what_stays();
  if (result_.cancelled) log_info("An undo was stopped after {} files", done_);
  tell_progress("restoring");
  if (context_.running) context_.running->set_stage("finishing");
  // Thrown last, when counts, reasons and ways are complete. The files are where they should be,
  // but the ledger doesn't say so.
  if (!marks_.empty()) throw Error(kNotMarkedUndone);
}

void Undoing::tell_what_has_places_of_missing(const std::set<std::string>& left) {
  const FileLines& lines = *context_.lines;
  // Sentences may have come up rounds ago, so each is held against what lies there now. `left`
  // names the paths that a check expects to become free.
  for (auto& [row, way] : ways_)
    way.reason = GoneFiles::as_it_is_now(way.reason, lines.at(lines.find(row).value()).is_folder, left);
}

void Undoing::publish() {
  const FileLines& lines = *context_.lines;
  // Kept by item from here on, as callers look things up in context_.ways. ways_ must not be read
  // for its contents after this.
  for (auto& [row, way] : ways_) context_.ways[lines.at(lines.find(row).value()).item] = std::move(way);
}

// For whoever looks into Activity later.
void Undoing::note_what_stays() {
  Reasons reasons;
  for (const int step : steps_) {
    const auto way = context_.ways.find(context_.lines->at(step).item);
    // Reads context_.ways, so it has to come after publish(). Each own row of the item gets the
    // same reason.
    const bool is_back = way == context_.ways.end() || way->second.end == End::kBack;
    if (!is_back && way->second.is_told())
      reasons.emplace_back(context_.lines->at(step).id, way->second.reason);
  }
  try {
    note_why_they_stay(db_, reasons);
  } catch (const DatabaseError& error) {
    log_warn("Could not store why {} files stay: {}", reasons.size(), error.what());
  }
}

void Undoing::count() {
  const FileLines& lines = *context_.lines;
  for (const int number : steps_ | std::views::reverse) {
    const FileLines::Step& step = lines.at(number);
    // ways_ is kept by the newest row of each item, so its older rows are passed over and it
    // counts once.
    const auto found = ways_.find(step.id);
    if (found == ways_.end()) continue;
    const WayBack& way = found->second;
    // A person who has answered for this file, or for the one it waits for, knows why it stays and
    // isn't told again as an error.
    const bool was_answered = actions_.contains(way.operation_id) || actions_.contains(way.waits_for);
    if (way.is_told() && !(way.end == End::kStays && was_answered)) result_.errors.push_back(way.reason);
    // Adding a truth value adds 0 or 1. A deleted file raises this number and the next one.
    result_.files_skipped += way.end == End::kStays || way.end == End::kDeleted;
    result_.files_already_deleted += way.end == End::kDeleted;
    result_.files_failed += way.end == End::kFailed;
    result_.folders_staying += way.stays() && step.is_folder;
    result_.folders_not_found += GoneFiles::was_looked_for_in_vain(way) && step.is_folder;
    if (!way.was_put_back()) continue;
    const auto got_mark = [&](int each) {  // An earlier run may have given it another name.
      return is_restored_name(FileLines::name_in(way.then), FileLines::name_in(lines.at(each).from));
    };
    const auto had_it_before = [&] {
      // The oldest own step tells the name it had before this run. A file that was a.txt, was
      // sorted as b.txt and is a.txt again has its name back and does not count as renamed.
      const auto first = std::ranges::find(steps_, step.item, [&](int each) { return lines.at(each).item; });
      return FileLines::name_in(way.then) == FileLines::name_in(lines.at(*first).from);
    };
    const bool was_traced = way.found.kind == Kind::kMovedOn;
    ++result_.files_restored;
    result_.folders_restored += step.is_folder;
    // It counts as renamed when it changes its name on the way, the new one derives from a name it
    // once had, and it did not bear that new one before the run.
    result_.files_renamed += fs::path(way.then).filename() != way.found.path.filename() &&
                             std::ranges::any_of(lines.steps_of(step.item), got_mark) && !had_it_before();
    result_.files_traced += was_traced;
    result_.folders_traced += was_traced && step.is_folder;
  }
}

}  // namespace quorva
