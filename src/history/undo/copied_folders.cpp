/*
 * Recognises folders that are gone by their copies, which hold the same files under the same names
 * but have another identity. The constructor matches the lost folders to items of the ledger and
 * collects what each held. Then find looks for them, outer ones first, so that the copy of an
 * outer folder leads to those inside it. What it finds waits in the found folders of the context
 * until keep_copies writes it to the ledger.
 */
#include "history/undo/copied_folders.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <optional>
#include <set>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/log.h"
#include "base/paths.h"
#include "db/ledger/whole_ledger.h"
#include "files/paths/file_paths.h"
#include "history/ledger/folder_sample.h"
#include "history/ledger/identity.h"
#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using Item = FileLines::Item;

constexpr size_t kMostKnown = 20;  // Files of each folder.

class CopiedFolders {
 public:
  CopiedFolders(Database& db, UndoContext& context, const std::map<std::string, FileLines::LostFolder>& gone)
      : db_(db), context_(context), lines_(*context.lines) {
    for (const auto& [identity, folder] : gone) {
      auto item = lines_.folder_with(identity);
      // The place is asked only when the identity is unknown to the ledger.
      if (!item) item = lines_.folder_known_at(folder.place);
      const std::string* last = item ? lines_.last_identity(*item) : nullptr;
      const bool is_it = item && (!last || *last == identity);  // Another one may have had its place since.
      if (is_it) gone_.push_back({identity, folder, *item, {}});
    }
    // Outer ones first, and of two with one place the one that lay there last.
    std::ranges::sort(gone_, [](const Gone& one, const Gone& other) {
      const size_t length = one.folder.place.size(), other_length = other.folder.place.size();
      return length == other_length ? one.folder.last_seen > other.folder.last_seen : length < other_length;
    });
    // From here on gone_ must neither grow nor be sorted again, as by_item_ and around_ point into
    // it. When two share an item, the first in the order above gets it.
    for (Gone& each : gone_) by_item_.emplace(each.item, &each);
    find_what_they_held();
  }

  bool find() {
    for (const Gone& each : gone_) {
      const auto copy = find_copy(each);
      const auto identity = copy ? identity_of(*copy) : std::nullopt;
      if (!identity) continue;
      log_info("Undo: a folder is known by its copy");
      // Stored at once, because find_copy looks here for the folders around the next ones, and
      // is_new refuses a copy that is already taken.
      copies_.emplace(each.folder.place, *copy);
      context_.found_folders.places[*identity] = *copy;
      context_.found_folders.copies[each.identity] = *identity;
    }
    return !copies_.empty();
  }

 private:
  struct Gone {
    std::string identity;
    FileLines::LostFolder folder;
    Item item = 0;
    FolderSample held;  // As the ledger knows.
  };

  void find_what_they_held() {
    // This has to be complete before the samples are read below, since has_left asks it which
    // files a run has taken away.
    for (int step = 0; step < lines_.count(); ++step) {
      if (!gone_around(lines_.at(step).from_folder).empty()) left_.insert(lines_.home(step));
    }
    // Later steps come first, so the newest sample that yields a file fills a folder, and older
    // ones then find it filled.
    std::map<int, FolderSample, std::greater<>> beside_empty_ones;  // By the steps that led there.
    for (Item item = 0; item < lines_.count_items(); ++item) {
      const auto now = lines_.steps_of(item).empty() ? std::nullopt : lines_.now(item);
      if (!now) continue;
      const FileLines::Step& last = lines_.at(lines_.last_step(item));
      if (!lines_.is_folder(item)) {
        // Empty files are all equal and would prove nothing about a folder.
        if (last.size.value_or(0) > 0 && !last.hash.empty())
          note(lines_.belongs(item).folder, *now, {static_cast<uint64_t>(*last.size), last.hash});
        continue;
      }
      if (gone_around(item).empty()) continue;
      FolderSample sample = folder_sample_of(last.hash);
      if (!sample.empty() && sample.begin()->first.starts_with(kBeside)) {
        beside_empty_ones.emplace(lines_.last_step(item), std::move(sample));
        continue;
      }
      for (const auto& [name, content] : sample) {
        const std::string file = *now + "/" + name;
        if (!has_left(file, *now)) note(item, file, content);
      }
    }
    // The person may have changed these files at any time since, so they only tell where nothing else does.
    for (const auto& [step, sample] : beside_empty_ones) {
      const Item folder = lines_.at(step).to_folder;
      const std::string around = lines_.path(folder);
      for (Gone* each : gone_around(folder)) {
        if (!each->held.empty()) continue;
        for (const auto& [name, content] : sample) {
          const std::string file = around + "/" + name.substr(kBeside.size());
          if (!has_left(file, around)) note(*each, file, content);
        }
      }
    }
  }

  // Alone, or with a folder around it that lies in this one.
  bool has_left(const std::string& file, const std::string& folder) const {
    // For the file "/a/b/c/d.txt" and the folder "/a/b", the file and "/a/b/c" count, but "/a/b"
    // doesn't. Comparing lengths is enough, as all ancestors of a file lie on one path.
    return left_.contains(file) || std::ranges::any_of(folder_ancestors(file), [&](std::string_view each) {
             return each.size() > folder.size() && left_.contains(std::string(each));
           });
  }

  void note(Item folder, const std::string& file, const ContentFingerprint& content) {
    for (Gone* each : gone_around(folder)) note(*each, file, content);
  }
  void note(Gone& folder, const std::string& file, const ContentFingerprint& content) const {
    // The file must lie below the place. With "/a/b", the file "/a/b/c/d.txt" is kept as
    // "c/d.txt", a name that can be looked up in any other folder. The content noted first for a
    // name stays.
    const std::string place = lines_.path(folder.item);
    if (folder.held.size() < kMostKnown) folder.held.emplace(file.substr(place.size() + 1), content);
  }

  // The folder itself, too.
  const std::vector<Gone*>& gone_around(Item folder) {
    // The answer is kept for each item, as many files share their folders. References into this
    // map stay valid when others are added.
    const auto [known, is_new] = around_.try_emplace(folder);
    if (!is_new) return known->second;
    std::vector<Gone*> all;
    for (const Item each : lines_.folders_above(folder)) {
      if (const auto gone = by_item_.find(each); gone != by_item_.end()) all.push_back(gone->second);
    }
    return around_[folder] = std::move(all);
  }

  // Three tries, from the surest to the widest: inside the copy of a folder around it, at its old
  // place, and wherever files with the noted names lie.
  std::optional<fs::path> find_copy(const Gone& gone) {
    const fs::path place = gone.folder.place;
    for (fs::path around = place.parent_path(); around.has_relative_path(); around = around.parent_path()) {
      const auto copy = copies_.find(around);
      if (copy == copies_.end()) continue;
      // If "/a/b" was found at "/x/b", then "/a/b/c" is expected at "/x/b/c". There a folder of
      // which no files are known is accepted too. Only the nearest copied folder is tried.
      const fs::path inner = copy->second / place.lexically_relative(around);
      if (is_new(gone, inner) && (gone.held.empty() || holds_copies(gone, inner))) return inner;
      break;
    }
    const fs::path there = resolve_links(place);  // The copy may lie on another disk.
    if (is_new(gone, there) && holds_copies(gone, there)) return there;
    std::set<fs::path> others;
    for (const auto& [name, _] : gone.held) {
      const std::string end = "/" + name;
      // A file "/x/b/c/d.txt" that is known as "c/d.txt" points to the folder "/x/b". The set
      // keeps each folder once, however many files point to it.
      for (const fs::path& file : context_.locator.files_named(fs::path(name).filename())) {
        if (file.native().ends_with(end))
          others.insert(file.native().substr(0, file.native().size() - end.size()));
      }
    }
    std::erase_if(others, [&](const fs::path& each) {
      return !may_lie_at(gone, each) || !is_new(gone, each) || !holds_copies(gone, each);
    });
    return others.size() == 1 ? std::optional(*others.begin()) : std::nullopt;  // Else nobody can tell.
  }

  // What was there before is a folder of its own, however equal, and so is what already stands for another
  // one.
  bool is_new(const Gone& gone, const fs::path& folder) const {
    // Without a time of birth nobody can tell whether the folder is newer than the lost one, so it
    // is refused.
    const auto identity = folder_birth(folder) ? identity_of(folder) : std::nullopt;
    // An identity that the ledger doesn't know passes; one that belongs to another item doesn't.
    return identity && !was_born_before(*identity, gone.folder.last_seen) &&
           lines_.folder_with(*identity).value_or(gone.item) == gone.item &&
           std::ranges::none_of(copies_, [&](const auto& copy) { return copy.second == folder; });
  }

  // Not the files themselves: a person may have put these into a folder that has its own place.
  bool holds_copies(const Gone& gone, const fs::path& folder) const {
    // A single noted file that the ledger knows by its own identity is enough to refuse the
    // folder.
    return holds_most_of(folder, gone.held) && std::ranges::none_of(gone.held, [&](const auto& file) {
             return lines_.file_with(identity_of(folder / file.first).value_or("")).has_value();
           });
  }

  // A copy elsewhere in the home folder may be the person's backup.
  bool may_lie_at(const Gone& gone, const fs::path& folder) {
    const fs::path place = gone.folder.place;
    const bool was_moved = lines_.has_standing_steps(gone.item);
    // Climbs to the outermost folder that is missing. If "/a" is there but "/a/b" isn't, the place
    // "/a/b/c" gives "/a/b", and folders directly in "/a" count as beside it.
    fs::path renamed = place;
    while (renamed.has_relative_path() && !file_facts(renamed.parent_path())) renamed = renamed.parent_path();
    const bool is_beside = folder.parent_path() == renamed.parent_path();
    // A folder that no run has moved must also keep the start of its name: "Photos" may be found
    // as "Photos 2", but not as "Old Photos".
    if (!was_moved) return is_beside && folder.filename().native().starts_with(place.filename().native());
    // For a moved folder, the whole session folder of a run that moved it and isn't undone is
    // allowed as well.
    const auto is_of_its_run = [&](int step) {
      const FileLines::Step& run = lines_.at(step);
      return run.by == FileLines::By::kRun && !run.undone &&
             is_within(folder.native(), lines_.folder_of(run.session));
    };
    return is_beside || std::ranges::any_of(lines_.steps_of(gone.item), is_of_its_run);
  }

  Database& db_;
  UndoContext& context_;
  const FileLines& lines_;
  // Owns the entries. The pointers in the two maps below are good only while it stays as the
  // constructor left it.
  std::vector<Gone> gone_;
  std::unordered_map<Item, Gone*> by_item_;
  std::unordered_map<Item, std::vector<Gone*>> around_;
  std::unordered_set<std::string> left_;  // Places out of which runs have taken something.
  std::map<fs::path, fs::path> copies_;
};

}  // namespace

bool find_copies(Database& db, UndoContext& context,
                 const std::map<std::string, FileLines::LostFolder>& gone) {
  // What is found lies in the context only, and the ledger is unchanged until keep_copies.
  return !gone.empty() && CopiedFolders(db, context, gone).find();
}

void keep_copies(Database& db, FoundFolders& found) {
  if (found.copies.empty() && found.of_rows.empty()) return;
  const Connection open(db);
  open.transaction([&] {
    for (const auto& [folder, copy] : found.copies) follow_copy_in_ledger(open, folder, copy);
    for (const auto& [row, identity] : found.of_rows) set_identity(open, row, identity);
  });
  // Cleared only after the transaction, so that when it throws, everything is still there for
  // another call.
  found.copies.clear();
  found.of_rows.clear();
}

}  // namespace quorva
