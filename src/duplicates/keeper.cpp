/*
 * Decides which file of each group of duplicates stays in place. choose_keeper narrows the group
 * by one rule after another, from names that look like copies through folders and creation times
 * to the path, which settles what is left. keep_companions_together then runs over all groups and
 * needs their keepers and reasons to be set. It lets groups whose files lie in the same places
 * under the same stems keep theirs in one folder.
 */
#include "duplicates/keeper.h"

#include <algorithm>
#include <array>
#include <map>
#include <numeric>
#include <optional>
#include <set>
#include <tuple>
#include <utility>

#include "base/error.h"
#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "os/user_folders.h"

namespace quorva {
namespace {

// The rest of a stem behind another file's whole stem, as cameras and downloads add it: " 2", "-AB-12".
constinit const FixedPattern TWIN_SUFFIX_RE(R"(^(?: [0-9]{1,3}|(?:-[A-Z0-9]+)+)$)");

using Places = std::vector<size_t>;  // In a group's list of files.

constexpr std::array<std::string_view, 8> kWordsOfOldThings = {"backup", "backups", "bak",   "old",
                                                               "temp",   "tmp",     "cache", "trash"};
// Copying a folder takes a while, and some disks note times no finer than this.
constexpr int64_t kClearlyOlderMs = 2000;

std::string lower_stem(const DuplicateFile& file) {
  return to_lower(name_stem(file.name));
}

// Expects the path to end with the name. The slash stays: "a/b/c.txt" gives "a/b/", and a file at
// the top gives an empty text. The view points into the file's own path.
std::string_view folder_of(const DuplicateFile& file) {
  return std::string_view(file.rel_path).substr(0, file.rel_path.size() - file.name.size());
}

std::string lower_folder(const DuplicateFile& file) {
  return to_lower(folder_of(file));
}

// "IMG_1 2" beside "IMG_1"
bool is_twin(std::string_view stem, const std::set<std::string>& lower_stems) {
  // Every space and dash is tried as the cut. "Trip 2024-AB" fails at the space, as " 2024-AB" is
  // no suffix, but at the dash it is a twin if "trip 2024" is in the group. The suffix is matched
  // in its own case, since only capitals count there.
  for (size_t i = stem.find_first_of(" -"); i != std::string_view::npos;
       i = stem.find_first_of(" -", i + 1)) {
    if (TWIN_SUFFIX_RE->matches(stem.substr(i)) && lower_stems.contains(to_lower(stem.substr(0, i))))
      return true;
  }
  return false;
}

Places without_copy_names(const std::vector<DuplicateFile>& files, Places places) {
  std::set<std::string> stems;
  for (const DuplicateFile& file : files) stems.insert(lower_stem(file));
  std::erase_if(places, [&](size_t i) {
    const std::string_view stem = name_stem(files[i].name);
    return is_stem_of_copy(stem) || is_twin(stem, stems);
  });
  return places;
}

Places clearly_oldest(const std::vector<DuplicateFile>& files, const Places& places) {
  std::vector<std::pair<int64_t, size_t>> times;
  for (const size_t i : places) {
    // One unknown time makes the comparison worthless, so all places stay.
    if (!files[i].created_ms) return places;
    times.emplace_back(*files[i].created_ms, i);
  }
  std::ranges::sort(times);
  // Comparing with the second oldest is enough, as the times are sorted. Times of 1000 and 3000
  // choose the first, 1000 and 2999 choose none.
  if (times.size() < 2 || times[1].first - times[0].first < kClearlyOlderMs) return places;
  return {times[0].second};
}

size_t character_count(std::string_view text) {
  // Skips the continuation bytes of UTF-8, so that "é" counts as one character and not two.
  return std::ranges::count_if(text, [](char c) { return (c & 0xc0) != 0x80; });
}

Places first_by_path(const std::vector<DuplicateFile>& files, const Places& places) {
  return {*std::ranges::min_element(places, {}, [&](size_t i) {
    // The shortest name wins, then the path without regard to case. The exact path comes last, so
    // that the choice doesn't depend on the order of files that differ in case alone.
    return std::tuple(character_count(files[i].name), to_lower(files[i].rel_path), files[i].rel_path);
  })};
}

// The worst folder on the way to the file counts.
int rank_of_place(const DuplicateFile& file, const std::vector<std::string>& passing_folders) {
  const auto is_old = [](std::string_view word) { return std::ranges::count(kWordsOfOldThings, word) > 0; };
  // 1 is an ordinary folder, 2 a passing one, 3 one of old things. "downloads/old photos/" gives
  // 3, as the search goes on after a 2. Passing folders must match by their whole name, for old
  // things one word is enough.
  int rank = 1;
  for (const std::string_view folder : split(folder_of(file), '/')) {
    const std::string name = to_lower(folder);
    if (std::ranges::any_of(words(name), is_old)) return 3;
    if (std::ranges::count(passing_folders, name) > 0) rank = 2;
  }
  return rank;
}

Places best_placed(const std::vector<DuplicateFile>& files, const Places& places,
                   const std::vector<std::string>& passing_folders) {
  std::map<int, Places> by_rank;
  for (const size_t i : places) by_rank[rank_of_place(files[i], passing_folders)].push_back(i);
  // The map is sorted, so its first entry has the best rank present. There must be at least one
  // place.
  return by_rank.begin()->second;
}

}  // namespace

std::vector<std::string> passing_folders() {
  std::vector<std::string> folders{"downloads", "desktop",    "inbox",
                                   "unsorted",  "new folder", "_needs review"};
  try {
    for (const UserFolder folder : {UserFolder::kDownloads, UserFolder::kDesktop}) {
      // Whoever wants none of them has the home folder in its place: "/home/ann/"
      const std::string name = user_folder(folder).filename();
      if (!name.empty()) folders.push_back(to_lower(name));
    }
  } catch (const Error&) {
    // Without a home folder there are no others.
  }
  return folders;
}

void choose_keeper(DuplicateGroup& group, const std::vector<std::string>& passing_folders) {
  const std::vector<DuplicateFile>& files = group.files;
  Places left(files.size());
  std::iota(left.begin(), left.end(), 0);
  std::optional<KeeperReason> reason;
  // A rule that would drop every file, as when all have copy names, or that drops none is passed
  // over. The first rule that drops some gives the reason, even if later ones settle the choice:
  // of "IMG_1", "IMG_1 2" and "IMG_7", the second goes for its name, and that remains the reason.
  const auto narrow = [&](Places kept, KeeperReason why) {
    if (kept.empty() || kept.size() == left.size()) return;
    left = std::move(kept);
    if (!reason) reason = why;
  };
  narrow(without_copy_names(files, left), KeeperReason::kCopyName);
  narrow(best_placed(files, left, passing_folders), KeeperReason::kLocation);
  narrow(clearly_oldest(files, left), KeeperReason::kOldest);
  narrow(first_by_path(files, left), KeeperReason::kPath);
  // The last rule leaves exactly one place. The group must not be empty.
  group.keeper_index = left.front();
  group.keeper_reason = reason.value_or(KeeperReason::kPath);
}

void keep_companions_together(std::vector<DuplicateGroup>& groups) {
  using FolderAndStem = std::pair<std::string, std::string>;
  std::map<std::vector<FolderAndStem>, const DuplicateGroup*> leaders;
  for (DuplicateGroup& group : groups) {
    std::vector<FolderAndStem> places;
    for (const DuplicateFile& file : group.files) places.emplace_back(lower_folder(file), lower_stem(file));
    std::ranges::sort(places);
    // The first group with these places leads the later ones. If "IMG_1.jpg" and "IMG_1.mov" both
    // lie in "a/" and "b/", their lists are equal, and the second group follows the first.
    const DuplicateGroup& leader = *leaders.try_emplace(std::move(places), &group).first->second;
    // A keeper chosen for its name or folder stands. Age and path are weaker reasons, which give
    // way to keeping companions together.
    const bool may_follow =
        group.keeper_reason == KeeperReason::kOldest || group.keeper_reason == KeeperReason::kPath;
    if (&leader == &group || !may_follow) continue;

    const std::string folder = lower_folder(leader.files[leader.keeper_index]);
    const auto beside = std::ranges::find(group.files, folder, lower_folder);
    if (beside == group.files.end()) continue;
    group.keeper_index = beside - group.files.begin();
    group.keeper_reason = leader.keeper_reason;
  }
}

}  // namespace quorva
