#include "knowledge/graph/seen_graph.h"

#include <fmt/format.h>

#include <cerrno>
#include <chrono>
#include <string>
#include <vector>

#include "files/paths/ask_disk.h"
#include "files/paths/drives.h"
#include "os/file_facts.h"

namespace quorva {
namespace {

constexpr std::chrono::seconds kLongestWait{1};  // For a share whose server may be gone.

// An unmounted drive may leave an empty folder behind.
bool is_gone_or_away(Database& db, const std::filesystem::path& folder) {
  if (!folder.is_absolute()) return false;
  if (ask_disk_for(folder).wait_for(kLongestWait) != std::future_status::ready) return false;
  if (file_facts_behind_links(folder)) return is_drive_away(db, folder);
  return errno == ENOENT || errno == ENOTDIR;
}

}  // namespace

std::shared_ptr<Database> seen_graph(Database& db, const WatchedFolders& watched) {
  std::vector<std::string> gone;
  for (const WatchedFolder& folder : watched.list()) {
    if (is_gone_or_away(db, folder.path)) gone.push_back(folder.path);
  }
  if (gone.empty()) return {std::shared_ptr<void>(), &db};

  // Temporary views stand before the tables of the same names, for this connection alone.
  const std::shared_ptr<Database> beside = db.beside();
  const Connection connection(beside);
  connection.run("CREATE TEMP TABLE gone_folders (path TEXT NOT NULL)");
  for (const std::string& folder : gone) connection.run("INSERT INTO gone_folders VALUES (?)", folder);
  const auto hide_in = [&](const std::string& table, const std::string& path) {
    connection.run(fmt::format(
        "CREATE TEMP VIEW {0} AS SELECT * FROM main.{0} WHERE NOT EXISTS (SELECT 1 FROM gone_folders"
        " WHERE {1} >= path || '/' AND {1} < path || '0')",
        table, path));
  };
  hide_in("entity_mentions", "source_file_path");
  hide_in("relationships", "source_file_path");
  hide_in("file_index", "file_path");
  return beside;
}

}  // namespace quorva
