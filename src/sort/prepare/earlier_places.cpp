#include "sort/prepare/earlier_places.h"

#include <filesystem>

#include "base/text.h"
#include "files/read/folder_browsing.h"
#include "os/file_facts.h"

namespace quorva {
namespace {

constexpr int kMostMoves = 300;
constexpr size_t kMostNames = 100;  // Some 1,000 tokens.
constexpr size_t kMostInFolder = 3;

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
    if (folder == "." || names == kMostNames || to_valid_utf8(file.native()) != file.native()) continue;
    std::vector<std::string>& there = places[folder];
    if (there.size() == kMostInFolder || !file_facts(file)) continue;
    there.push_back(file.filename());
    ++names;
  }
  return places;
}

}  // namespace quorva
