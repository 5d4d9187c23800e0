/*
 * Walks a folder, has files of equal content found, and shapes them into groups that each have a
 * keeper. Search yields the files, groups_among notes which belong together, and find_equal_files
 * returns lists that the later steps thin out, split and describe. The FileGroups object is made
 * before the files are moved into the comparison, and the later steps share it. drop_other_edits
 * has to run before with_sidecars_by_file: a photo it drops is then in no list, so its sidecars
 * drop out as well. A stopped run skips all of this shaping and returns no groups.
 */
#include "duplicates/scan.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <set>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/text.h"
#include "base/thread.h"
#include "duplicates/equal_files.h"
#include "duplicates/keeper.h"
#include "duplicates/progress.h"
#include "files/move/file_groups.h"
#include "files/paths/sidecars.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using EqualGroups = std::vector<std::vector<ScannedFile>>;

class Search {
 public:
  Search(DuplicateScanResult& result, const Run& run)
      : result_(result), run_(run), meter_(run, DuplicatesPhase::kWalking) {}

  // Everything that may have a copy.
  std::vector<ScannedFile> walk_through(const fs::path& folder, uint32_t max_depth) {
    // The walk stays on one volume. An entry that can't be read is counted and passed over, and
    // whatever is neither a folder nor a file, such as a link, is left out without a count.
    walk(folder, {.max_depth = max_depth, .one_volume = true}, [&](const WalkEntry& entry) {
      if (run_.stopped()) return WalkStep::kStop;
      if (entry.error) {
        ++result_.skipped_unreadable;
        return WalkStep::kOn;
      }
      if (entry.kind == FileKind::kFolder) return look_at_folder(entry);
      if (entry.kind == FileKind::kFile) look_at_file(entry);
      return WalkStep::kOn;
    });
    // The files found so far are thrown away, since a partial list could not show which files have
    // copies.
    if (run_.stopped()) return {};
    ask_for_facts();
    meter_.end_phase();
    return std::move(files_);
  }

 private:
  // Folders that the rules skip go uncounted. Others that are not entered, and those with the name
  // of a program folder, count as packages.
  WalkStep look_at_folder(const WalkEntry& folder) {
    const WalkFolder kind = classify_walk_folder(folder.path);
    if (kind == WalkFolder::kSkip) return WalkStep::kSkip;
    if (kind == WalkFolder::kEnter && !is_program_folder_name(folder.name())) return WalkStep::kOn;
    ++result_.skipped_packages;
    return WalkStep::kSkip;
  }

  // Hidden and junk files leave no trace in the result, while program libraries and catalog
  // databases are counted, so the page can tell that they were left out.
  void look_at_file(const WalkEntry& file) {
    const std::string_view name = file.name();
    if (name.starts_with('.') || is_system_junk_file(name) || is_hidden_or_junk_name(name)) return;
    if (is_program_library_file(name) || is_catalog_database_file(name)) {
      ++result_.skipped_packages;
      return;
    }
    files_.push_back({file.path, {}});
    meter_.add(1, 0);
  }

  // Several at once, because this takes longer than the walk.
  void ask_for_facts() {
    std::atomic<uint64_t> unreadable = 0, cloud_only = 0;
    // Each call writes to its own element of files_ alone, so the vector needs no lock. The two
    // counts are shared and therefore atomic.
    share_work("duplicates", files_.size(), [&](size_t i) {
      const auto facts = file_facts(files_[i].path);
      if (!facts) {
        ++unreadable;
      } else if (is_cloud_placeholder(files_[i].path)) {
        ++cloud_only;
      } else {
        files_[i].facts = *facts;
      }
    });
    // Entries without facts still have the default kind, which must differ from kFile for this to
    // drop them. It also drops a path that has become something else since the walk. Cloud-only
    // files leave here too, before the comparison would read them.
    std::erase_if(files_, [](const ScannedFile& file) { return file.facts.kind != FileKind::kFile; });
    result_.files_scanned = files_.size();
    // Added, not set, because the walk has already counted its own errors here.
    result_.skipped_unreadable += unreadable;
    result_.skipped_cloud_only = cloud_only;
  }

  DuplicateScanResult& result_;
  const Run& run_;
  DuplicatesMeter meter_;
  std::vector<ScannedFile> files_;
};

DuplicateFile describe(const ScannedFile& file, const fs::path& folder) {
  const auto details = file_details(file.path);
  return {.path = file.path,
          .rel_path = file.path.lexically_relative(folder),
          .name = file.path.filename(),
          .modified_ms = unix_millis(file.facts.modified),
          .created_ms =
              details && details->created ? std::optional(unix_millis(*details->created)) : std::nullopt};
}

// A file that has several names is there only once. The first name stands for it.
uint64_t drop_extra_hard_links(std::vector<ScannedFile>& files) {
  // A file number is unique only within its volume, so both make the key. Three names of one file
  // leave one entry and return 2. Which name comes first depends on the order that make_groups has
  // sorted them into.
  std::set<std::pair<uint64_t, uint64_t>> seen;
  return std::erase_if(files, [&](const ScannedFile& file) {
    return !seen.emplace(file.facts.volume, file.facts.number).second;
  });
}

// Which files belong to others, such as the edits of a photo.
FileGroups groups_among(const std::vector<ScannedFile>& files) {
  // Only folders with at least one sidecar matter, so FileGroups gets no files from the others and
  // a search without sidecars gives it none at all.
  std::unordered_set<std::string> folders;  // With such files.
  for (const ScannedFile& file : files)
    if (sidecar_of(file.path.filename().native())) folders.insert(file.path.parent_path());
  std::vector<fs::path> beside;
  for (const ScannedFile& file : files)
    if (!folders.empty() && folders.contains(file.path.parent_path())) beside.push_back(file.path);
  return FileGroups(beside);
}

// A photo that was edited in another way is no mere copy. One without edits is.
void drop_other_edits(EqualGroups& equal, FileGroups& together) {
  // Stands for the content of a sidecar by the index of its list: two sidecars with the same
  // number hold the same.
  std::unordered_map<std::string, size_t> contents;
  for (size_t i = 0; i < equal.size(); ++i)
    for (const ScannedFile& file : equal[i])
      if (sidecar_of(file.path.filename().native())) contents.emplace(file.path, i);
  // Sidecars that equal no other get fresh numbers from here on. With 7 lists these are 7, 8 and
  // so on, so they match nothing.
  size_t next_content = equal.size();
  for (std::vector<ScannedFile>& files : equal) {
    std::set<std::pair<std::string, size_t>> edits;
    std::erase_if(files, [&](const ScannedFile& file) {
      std::set<std::pair<std::string, size_t>> own;
      for (const fs::path& companion : together.companions_of(file.path)) {
        const auto content = contents.find(companion);
        // The fixed name "x" takes the photo's own name out of the key, so sidecars of differently
        // named photos can be compared.
        own.emplace(place_beside(companion, file.path, "x"),
                    content == contents.end() ? next_content++ : content->second);
      }
      // The first file with edits sets the measure. If its sidecar has number 3, a copy whose
      // sidecar also has 3 stays, one with 8 is dropped, and one without sidecars stays.
      if (edits.empty()) edits = own;
      return !own.empty() && own != edits;
    });
  }
}

// Edits of several photos may be equal by chance. They are copies only where the photos are, too.
EqualGroups with_sidecars_by_file(EqualGroups equal, FileGroups& together) {
  std::unordered_map<std::string, size_t> groups;  // By the files in them.
  for (size_t i = 0; i < equal.size(); ++i)
    for (const ScannedFile& file : equal[i]) groups.emplace(file.path, i);
  // `count` is fixed beforehand, because the loop appends lists that must not be split again.
  for (size_t i = 0, count = equal.size(); i < count; ++i) {
    std::map<size_t, std::vector<ScannedFile>> sidecars;
    std::erase_if(equal[i], [&](const ScannedFile& file) {
      const auto owner = together.owner_of(file.path);
      if (!owner) return false;
      // Equal sidecars of two photos in list 0 and two in list 5 become two lists of two. A
      // sidecar whose owner is in no list is dropped. Lists that end up with fewer than two files
      // are left out by make_groups.
      if (const auto group = groups.find(*owner); group != groups.end())
        sidecars[group->second].push_back(file);
      return true;
    });
    for (auto& [_, files] : sidecars) equal.push_back(std::move(files));
  }
  return equal;
}

// The copy that stays has the edits, and they stay with it.
void keep_with_companions(std::vector<DuplicateGroup>& groups, FileGroups& together) {
  std::unordered_set<std::string> keepers;
  // Leaves a keeper that passes the test, and otherwise takes the first file that does. If none
  // does, the earlier choice and its reason stand.
  const auto choose = [](DuplicateGroup& group, auto test) {
    if (test(group.files[group.keeper_index])) return;
    const auto better = std::ranges::find_if(group.files, test);
    if (better == group.files.end()) return;
    group.keeper_index = better - group.files.begin();
    group.keeper_reason = KeeperReason::kCompanions;
  };
  for (DuplicateGroup& group : groups) {
    choose(group, [&](const DuplicateFile& file) { return !together.companions_of(file.path).empty(); });
    keepers.insert(group.files[group.keeper_index].path);
  }
  // A second pass, because a sidecar's group may come before its photo's group, and `keepers` is
  // complete only after the first.
  for (DuplicateGroup& group : groups) {
    choose(group, [&](const DuplicateFile& file) {
      const auto owner = together.owner_of(file.path);
      return owner && keepers.contains(*owner);
    });
  }
}

// Three files of 10 bytes give 20. The group must not be empty, or the subtraction would wrap
// around.
uint64_t reclaimable(const DuplicateGroup& group) {
  return (group.files.size() - 1) * group.size;
}

// The largest saving first.
void sort_groups(std::vector<DuplicateGroup>& groups) {
  // Groups that save the same are ordered by their first file, not by their keeper. The unchanged
  // rel_path comes last to settle names that differ only in case.
  std::ranges::sort(groups, [](const DuplicateGroup& one, const DuplicateGroup& other) {
    const uint64_t bytes = reclaimable(one), other_bytes = reclaimable(other);
    if (bytes != other_bytes) return bytes > other_bytes;
    const auto key = [](const DuplicateFile& file) {
      return std::tuple(to_lower(file.name), to_lower(file.rel_path), file.rel_path);
    };
    return key(one.files[0]) < key(other.files[0]);
  });
}

std::vector<DuplicateGroup> make_groups(EqualGroups equal, const fs::path& folder, FileGroups& together,
                                        uint64_t& hard_links) {
  const std::vector<std::string> passing = passing_folders();
  std::vector<DuplicateGroup> groups;
  for (std::vector<ScannedFile>& files : equal) {
    // Gives the files a fixed order, whatever order the comparison left them in. "A.txt" and
    // "a.txt" tie in lower case, so the real path decides.
    std::ranges::sort(files, {}, [](const ScannedFile& file) {
      return std::pair(to_lower(file.path.native()), file.path);
    });
    hard_links += drop_extra_hard_links(files);
    // Names of one single file are no duplicates, but they still count as hard links.
    if (files.size() < 2) continue;
    DuplicateGroup& group = groups.emplace_back();
    group.size = files[0].facts.size;
    for (const ScannedFile& file : files) group.files.push_back(describe(file, folder));
    group.scanned = std::move(files);
    choose_keeper(group, passing);
  }
  sort_groups(groups);
  // The ids follow the sorting, because move_duplicates uses an id as an index into this list. The
  // two steps after it change keepers but not the order, and keep_with_companions comes last so
  // that its choice wins.
  for (size_t i = 0; i < groups.size(); ++i) groups[i].id = i;
  keep_companions_together(groups);
  keep_with_companions(groups, together);
  return groups;
}

}  // namespace

DuplicateScanResult scan_duplicate_files(const fs::path& folder, uint32_t max_depth, const Run& run) {
  const SteadyTime start = steady_now();
  check_scan_root(folder, kDuplicatesRefusals);

  DuplicateScanResult result;
  result.scan_id = random_uuid();
  result.root_path = folder;
  std::vector<ScannedFile> files = Search(result, run).walk_through(folder, max_depth);
  FileGroups together = groups_among(files);
  EqualFiles equal = find_equal_files(std::move(files), run);
  result.skipped_unreadable += equal.unreadable;
  // Asked after the comparison, since a stop during it leaves lists that are not complete.
  result.cancelled = run.stopped();
  if (!result.cancelled) {
    drop_other_edits(equal.groups, together);
    result.groups = make_groups(with_sidecars_by_file(std::move(equal.groups), together), folder, together,
                                result.hard_links_ignored);
  }
  for (const DuplicateGroup& group : result.groups) {
    result.duplicate_files += group.files.size() - 1;
    result.bytes_reclaimable += reclaimable(group);
  }
  result.duration_ms = millis_since(start);
  return result;
}

}  // namespace quorva
