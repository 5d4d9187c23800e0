/*
 * Gathers what a folder's past tells about a new sort: its subfolders, names of files that earlier
 * sorts moved there, and the wording of earlier requests. The last two come from the database, and
 * when that fails they answer with nothing instead of throwing a DatabaseError.
 */
#include "sort/prepare/earlier_places.h"

#include <filesystem>

#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/skip_rules.h"
#include "files/read/folder_browsing.h"
#include "os/file_facts.h"

namespace quorva {
namespace {

constexpr int kMostMoves = 300;
constexpr size_t kMostNames = 100;  // Some 1,000 tokens.
constexpr size_t kMostInFolder = 3;

// "The same way as before", in every language of the pages.
constinit const FixedPattern kAsBefore(
    R"((?i)\b(?:(?:like|as) (?:before|last time|always|usual)|(?:the )?same (?:way|order|rules|as)|)"
    R"((?:so )?wie (?:vorher|zuvor|bisher|immer|gehabt|(?:beim )?letzte[sn]? mal)|genauso|)"
    R"(comme (?:avant|d[’']habitude|la derni[eè]re fois|toujours)|(?:de la )?m[eê]me (?:fa[cç]on|mani[eè]re)|)"
    R"((?:como|igual que) (?:antes|siempre|la [uú]ltima vez)|(?:de la )?misma (?:forma|manera))\b|)"
    R"((?:像|跟|和|按|照)(?:之前|以前|上次)|老样子|老樣子|(?:전|이전|지난번|저번|평소)(?:처럼|과 같|하고 같|과 똑같))");

}  // namespace

std::vector<std::string> folders_in(const std::string& sorted_folder) {
  constexpr uint32_t kDeepest = 8;
  constexpr size_t kMost = 2000;
  if (const auto facts = file_facts(sorted_folder); !facts || facts->kind != FileKind::kFolder) return {};
  return list_folder_tree(sorted_folder, kDeepest, kMost);
}

EarlierPlaces earlier_places(Database& db, const std::string& sorted_folder) {
  const std::filesystem::path root(sorted_folder);
  EarlierPlaces places;
  if (sorted_folder.empty()) return places;
  std::vector<std::string> files;
  try {
    // '0' is the character right after '/', so the range holds just the paths that begin with the
    // folder and a slash: "/data/Work/a.pdf" is in, "/data/Works/a.pdf" is out. Unlike with LIKE,
    // a % or _ in the folder's name needs no escaping.
    files = Connection(db).all(
        R"sql(
          SELECT target_path FROM file_operations
          WHERE target_path > ?1 || '/' AND target_path < ?1 || '0' AND operation_type = 'move' AND undone = 0
          ORDER BY created_at DESC
          LIMIT ?2)sql",
        [](const Row& row) { return row.text(0); }, sorted_folder, kMostMoves);
  } catch (const DatabaseError&) {  // The folders' own names have to do.
    return places;
  }
  size_t names = 0;
  for (const std::filesystem::path file : files) {
    const std::string folder = file.parent_path().lexically_relative(root);
    // "." means that the file lies directly in the sorted folder. Once 100 names are gathered, the
    // remaining rows are passed over before the disk is asked about them.
    if (folder == "." || path_is_in_reserved_folder("/" + folder) || names == kMostNames ||
        to_valid_utf8(file.native()) != file.native())
      continue;
    std::vector<std::string>& there = places[folder];
    // The entry exists by now, so a folder whose moved files are all gone stays in the map with an
    // empty list.
    if (there.size() == kMostInFolder || !file_facts(file)) continue;
    there.push_back(file.filename());
    ++names;
  }
  return places;
}

std::string earlier_wish(Database& db, const std::string& sorted_folder, std::string_view wish) {
  if (!kAsBefore->matches(wish)) return "";
  std::vector<std::string> wishes;
  try {
    // Rules, merges and uploads have prompts of their own.
    wishes = Connection(db).all(
        R"sql(
          SELECT prompt FROM sort_sessions
          WHERE folder_path = ? AND status = 'completed' AND session_type = 'sort' AND prompt > ''
            AND prompt NOT LIKE 'Rule: %' AND prompt NOT LIKE '[%' AND prompt <> 'Archived after upload to Clio'
          ORDER BY created_at DESC
          LIMIT 5)sql",
        [](const Row& row) { return row.text(0); }, sorted_folder);
  } catch (const DatabaseError&) {  // The folders and their files have to do.
  }
  std::string said;  // Back to the one that speaks of none before it.
  for (const std::string& earlier : wishes) {
    // Rows come newest first and each goes to the front, so the oldest ends up on top. From "same
    // as before", "by month" and "by type", newest first, this makes "by month" and below it "same
    // as before"; "by type" is never reached.
    said.insert(0, said.empty() ? earlier : earlier + "\n");
    if (!kAsBefore->matches(earlier)) break;
  }
  return said;
}

}  // namespace quorva
