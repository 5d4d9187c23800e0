#include "history/ledger/moved_items.h"

#include <algorithm>
#include <unordered_map>

#include "base/clock.h"
#include "base/log.h"
#include "db/index/file_graph.h"
#include "db/index/file_index.h"

namespace quorva {
namespace {

// Others wait for the database meanwhile.
constexpr size_t kAtOnce = 1000;

// Whether the index knows any file there. Most folders that are sorted were never read.
using KnownFolders = std::unordered_map<std::string, bool>;

void follow(const Connection& db, const MovedItem& item, std::string_view now, KnownFolders& known) {
  const auto& [from, to, is_folder] = item;
  if (is_folder) {
    rekey_folder_in_index(db, from, to, now);
    return known.clear();
  }
  const auto [folder, is_new] = known.try_emplace(from.substr(0, from.rfind('/')));
  if (is_new) folder->second = knows_paths_below(db, folder->first);
  if (!folder->second) return;
  rekey_file_in_graph(db, from, to, now);
  rename_indexed_path(db, from, to);
  known[to.substr(0, to.rfind('/'))] = true;
}

}  // namespace

void follow_moved_items(Database& db, const std::vector<MovedItem>& items) {
  const std::string now = time_text(wall_now());
  for (size_t begin = 0; begin < items.size(); begin += kAtOnce) {
    const size_t end = std::min(begin + kAtOnce, items.size());
    try {
      Connection open(db);
      open.transaction([&] {
        KnownFolders known;  // Others may write between two transactions.
        for (size_t i = begin; i < end; ++i) follow(open, items[i], now, known);
      });
    } catch (const DatabaseError& error) {
      log_warn("The index keeps the old places of {} moved item(s): {}", end - begin, error.what());
    }
  }
}

}  // namespace quorva
