/*
 * Turns clusters of look-alike folders into a list of file moves, without moving anything itself.
 * Each call of add checks one cluster and notes in goes_into_ which folder takes in each of the
 * others. plan then walks the noted folders and asks last_place where each file ends up. It has to
 * come after the last add, because a later cluster can send a kept folder further and so change
 * the place of files from earlier ones.
 */
#include "sort/tidy/merge_moves.h"

#include <fmt/format.h>

#include <algorithm>
#include <unordered_set>

#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "files/paths/file_paths.h"
#include "files/paths/protected_folders.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"
#include "os/file_facts.h"
#include "sort/tidy/program_folders.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

bool is_folder(const fs::path& path) {
  const auto facts = file_facts(path);
  return facts && facts->kind == FileKind::kFolder;
}

// A repository or package is one thing: two of them can't be mixed, and nothing else belongs into it.
bool is_one_thing(const fs::path& folder) {
  return is_app_library_folder(folder.filename()) || is_checkout(folder);
}

// Gives one spelling per folder, so that lookups in goes_into_ and the comparison with the kept
// folder work on strings. "/r/a/" and "/r/./a" both become "/r/a": after a trailing slash there is
// no filename, and the parent is the folder itself.
std::string plain(const fs::path& folder) {
  const fs::path normal = folder.lexically_normal();
  return normal.has_filename() ? normal : normal.parent_path();
}

}  // namespace

MergeMoves::MergeMoves(const fs::path& root) : root_(root), real_root_(resolve_links(root)) {}

// The first cluster that merges a folder decides where it goes, as emplace refuses a second entry.
// A cluster counts in clusters_ if it added at least one folder.
void MergeMoves::add(const FolderCluster& cluster) {
  std::vector<std::string> folders;
  for (const std::string& folder : cluster.folders) folders.push_back(plain(folder));
  if (const auto reason = reason_to_skip(folders, cluster.canonical_index)) return log_warn("{}", *reason);
  const std::string& kept = folders[cluster.canonical_index];
  const size_t known = merged_.size();
  for (const std::string& folder : folders) {
    // emplace stands last, so neither the kept folder nor one that is gone leaves an entry in
    // goes_into_.
    const bool is_new = folder != kept && is_folder(folder) && goes_into_.emplace(folder, kept).second;
    if (is_new) merged_.push_back(folder);
  }
  if (merged_.size() > known) ++clusters_;
}

std::vector<LedgerMove> MergeMoves::plan() {
  std::vector<LedgerMove> moves;
  std::unordered_set<std::string> planned;  // A merged folder may lie in another.
  for (const std::string& folder : merged_) {
    // left_ is added to and not cleared, so a second call of plan would list the folders again.
    left_.push_back(folder);
    walk(folder, {}, [&](const WalkEntry& entry) {
      if (entry.error || to_valid_utf8(entry.name()) != entry.name()) return WalkStep::kSkip;
      if (entry.kind == FileKind::kFolder) {
        if (stays_whole(entry.path)) return WalkStep::kSkip;
        left_.push_back(entry.path);
      }
      // With "/r/a" and "/r/a/b" both merged, two walks meet "/r/a/b/f". The set lets the first
      // one plan the move and the second pass over it.
      if (entry.kind == FileKind::kFile && planned.insert(entry.path).second) {
        moves.push_back({.from = entry.path, .to = last_place(entry.path)});
      }
      return WalkStep::kOn;
    });
  }
  return moves;
}

std::optional<std::string> MergeMoves::reason_to_skip(const std::vector<std::string>& folders,
                                                      uint64_t kept) const {
  // Comes first, as folders[kept] is read further down.
  if (kept >= folders.size()) return "Skipping cluster: canonical_index out of range";
  for (const std::string& folder : folders) {
    if (const auto reason = reason_to_leave(folder))
      return fmt::format("Skipping cluster: it names {}", *reason);
    // A folder counts as within itself, so one hit is normal. A second means that another folder
    // of the cluster holds it, or that it is named twice.
    const auto holds_it = [&](const std::string& other) { return is_within(folder, other); };
    if (std::ranges::count_if(folders, holds_it) > 1)
      return "Skipping cluster: its folders lie in each other";
  }
  if (is_folder(folders[kept])) return std::nullopt;
  return fmt::format("Canonical folder not found, skipping cluster: {}", folders[kept]);
}

std::optional<std::string_view> MergeMoves::reason_to_leave(const fs::path& folder) const {
  const fs::path real = resolve_links(folder);
  // Both the path as written and the one with links resolved must lie inside, as a link in the
  // root can lead out of it. The root itself is refused too, which also makes sure that the climb
  // below ends at real_root_.
  const bool lies_inside = is_within(folder.native(), root_.native()) &&
                           is_within(real.native(), real_root_.native()) && real != real_root_;
  if (!lies_inside) return "a folder outside the one being tidied";
  // Judges just the part below the root, so names above it don't matter: for the root "/home/x"
  // and the folder "/home/x/a/b" it is "/a/b".
  if (path_is_in_reserved_folder(("/" / real.lexically_relative(real_root_)).native())) {
    return "a folder of files that were set aside";
  }
  if (classify_protected_folder(folder) || classify_protected_folder(real)) return "a protected folder";
  for (fs::path above = real; above != real_root_; above = above.parent_path()) {
    if (is_one_thing(above)) return "a repository or package, or a folder in one";
  }
  if (must_stay_together(folder)) return "a folder with a program or a photo catalog";
  return std::nullopt;
}

// Also looks at where the contents would land. The added name "file" makes the folder one of the
// ancestors that last_place searches, and the parent of the answer is the target folder. If that
// is a repository or package, nothing may be mixed into it.
bool MergeMoves::stays_whole(const fs::path& folder) const {
  return is_reserved_folder_name(folder.filename().native()) || classify_protected_folder(folder) ||
         is_one_thing(folder) || is_one_thing(last_place(folder / "file").parent_path());
}

// Where merged folders lie in each other, each of them takes a file further.
fs::path MergeMoves::last_place(const fs::path& path) const {
  // With "/r/b" going into "/r/a" and "/r/a/x" into "/r/a/y", the file "/r/b/x/f" becomes
  // "/r/a/x/f" in the first step and "/r/a/y/f" in the second.
  std::string place = path;
  // Never in a circle, whatever the clusters say.
  for (size_t step = 0; step < merged_.size(); ++step) {
    const auto folders = folder_ancestors(place);
    const auto merged = std::ranges::find_if(
        folders, [&](std::string_view folder) { return goes_into_.contains(std::string(folder)); });
    if (merged == folders.end()) break;
    // The ancestor found is the beginning of place, so its length tells where the rest of the path
    // starts.
    place = goes_into_.at(std::string(*merged)) + place.substr(merged->size());
  }
  return place;
}

}  // namespace quorva
