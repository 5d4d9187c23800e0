/*
 * Lists what lies in a folder in three ways: with details of each entry, as a tree of folders, or
 * as the names of the folders directly in it. Each way resolves the folder first and then walks a
 * single level at a time; the tree gets deeper through its own stack of folders. For the details,
 * the mentions in the folder are fetched from the database once, and `describe` looks up each file
 * among them.
 */
#include "files/read/folder_browsing.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <utility>

#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"
#include "os/file_facts.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using Mentions = std::map<std::string, std::vector<EntityTag>>;

// Throws when the folder, or a link on the way to it, can't be resolved. Paths built from the
// result start at the real place.
fs::path canonical_folder(const fs::path& folder) {
  std::error_code error;
  fs::path real = fs::canonical(folder, error);
  if (error) throw Error(sentence_of(error));
  return real;
}

// What lies in the folder, by the bytes of the names. Throws Error when it can't be listed.
std::vector<WalkEntry> entries_of(const fs::path& folder, bool show_hidden) {
  std::vector<WalkEntry> entries;
  walk(folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
    // Depth 0 is the folder itself: a failure there ends the whole call, while one at an entry
    // below only leaves that entry out.
    if (entry.error && entry.depth == 0) throw Error(sentence_of(entry.error));
    if (!entry.error && (show_hidden || !entry.name().starts_with('.'))) entries.push_back(entry);
    return WalkStep::kOn;
  });
  return entries;
}

// A folder that pages offer as a place for files.
bool is_own_folder(const WalkEntry& entry) {
  return entry.kind == FileKind::kFolder && entry.name() != ".quorva_undo" &&
         !is_reserved_folder_name(entry.name());
}

// The facts are asked anew, so an entry that vanished since the walk gives nothing, and
// browse_directory leaves it out.
std::optional<DirectoryEntry> describe(const WalkEntry& entry, const Mentions& mentions) {
  const auto facts = file_facts(entry.path);
  if (!facts) return std::nullopt;
  DirectoryEntry described;
  described.name = entry.name();
  described.path = entry.path.native();
  // A link is no folder here, even if it leads to one, because its kind is kLink.
  described.is_directory = facts->kind == FileKind::kFolder;
  if (facts->modified >= WallTime()) {
    described.modified = time_text(std::chrono::floor<std::chrono::seconds>(facts->modified));
  }
  // Folders end here: they keep size 0 and get no extension, so the dot in "Taxes.2024" means
  // nothing.
  if (described.is_directory) return described;

  described.size = facts->size;
  if (const std::string_view extension = name_extension(entry.name()); !extension.empty()) {
    described.extension = extension;
  }
  std::error_code dangling;
  // The mentions of a link are those of the file it leads to. With the error code, a link to
  // nothing doesn't throw.
  const fs::path real = facts->kind == FileKind::kLink ? fs::canonical(entry.path, dangling) : entry.path;
  const auto found = mentions.find(kg_path::key(real.native()));
  if (found != mentions.end()) described.entities = found->second;
  return described;
}

}  // namespace

std::vector<DirectoryEntry> browse_directory(Database& database, const fs::path& folder, bool show_hidden) {
  check_folder_exists(folder);
  std::error_code error;
  const fs::path real = fs::canonical(folder, error);
  if (error) throw Error(kFolderUnresolved, {{"cause", sentence_of(error)}});
  const Mentions mentions = mentions_in_folder(database, real.native());

  std::vector<DirectoryEntry> entries;
  for (const WalkEntry& entry : entries_of(real, show_hidden)) {
    if (auto described = describe(entry, mentions)) entries.push_back(std::move(*described));
  }
  // false sorts before true, so the folder "zeta" (false, "zeta") comes before the file "Alpha"
  // (true, "alpha"). The sort is stable: names that differ only in case stay in the order of the
  // walk.
  std::ranges::stable_sort(entries, {}, [](const DirectoryEntry& entry) {
    return std::pair(!entry.is_directory, to_lower(entry.name));
  });
  log_info("browse_directory: {} entries in {}", entries.size(), folder.native());
  return entries;
}

// The limit cuts the list before it is sorted. With more folders than max_entries, the result
// holds the first ones met, not the first by name.
std::vector<std::string> list_folder_tree(const fs::path& folder, uint32_t max_depth, size_t max_entries) {
  struct Waiting {
    fs::path folder;
    std::string below;  // The way to it, with a "/" at its end.
    uint32_t depth;
  };
  std::vector<Waiting> waiting = {{canonical_folder(folder), "", 0}};
  std::vector<std::string> tree;
  while (!waiting.empty() && tree.size() < max_entries) {
    // Moved out rather than referred to, because the walk below pushes onto `waiting`, which may
    // move its elements and would leave a reference dangling.
    const Waiting next = std::move(waiting.back());
    waiting.pop_back();
    walk(next.folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
      if (entry.error || !is_own_folder(entry) || entry.name().starts_with('.')) return WalkStep::kOn;
      tree.push_back(next.below + std::string(entry.name()));
      // With a max_depth of 2, "Letters" is queued (0 + 1 < 2), while "Letters/2024" is listed but
      // not queued (1 + 1 = 2).
      if (next.depth + 1 < max_depth) waiting.push_back({entry.path, tree.back() + "/", next.depth + 1});
      return tree.size() < max_entries ? WalkStep::kOn : WalkStep::kStop;
    });
  }
  std::ranges::sort(tree);
  return tree;
}

// Even with show_hidden, ".quorva_undo" and the reserved folders stay out, because is_own_folder
// refuses them.
std::vector<std::string> list_top_level_subdirs(const fs::path& folder, bool show_hidden) {
  std::vector<std::string> names;
  for (const WalkEntry& entry : entries_of(canonical_folder(folder), show_hidden)) {
    if (is_own_folder(entry)) names.emplace_back(entry.name());
  }
  return names;
}

const json::Record DirectoryEntry::record{
    "DirectoryEntry",
    json::field("name", &DirectoryEntry::name),
    json::field("path", &DirectoryEntry::path),
    json::field("isDirectory", &DirectoryEntry::is_directory),
    json::field("size", &DirectoryEntry::size),
    json::field("modified", &DirectoryEntry::modified),
    json::field("extension", &DirectoryEntry::extension),
    json::field("entities", &DirectoryEntry::entities),
};

}  // namespace quorva
