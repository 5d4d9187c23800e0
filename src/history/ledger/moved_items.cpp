#include "history/ledger/moved_items.h"

#include <algorithm>

#include "base/clock.h"
#include "base/log.h"
#include "db/index/file_graph.h"
#include "db/index/file_index.h"

namespace quorva {
namespace {

// Others wait for the database meanwhile.
constexpr size_t kAtOnce = 1000;

void follow(const Connection& db, const MovedItem& item, std::string_view now) {
  const std::string& from = item.from.native();
  const std::string& to = item.to.native();
  if (item.is_folder) {
    rekey_folder_in_index(db, from, to, now);
  } else {
    rekey_file_in_graph(db, from, to, now);
    rename_indexed_path(db, from, to);
  }
}

}  // namespace

void follow_moved_items(Database& db, const std::vector<MovedItem>& items) {
  const std::string now = time_text(wall_now());
  for (size_t begin = 0; begin < items.size(); begin += kAtOnce) {
    const size_t end = std::min(begin + kAtOnce, items.size());
    try {
      Connection open(db);
      open.transaction([&] {
        for (size_t i = begin; i < end; ++i) follow(open, items[i], now);
      });
    } catch (const DatabaseError& error) {
      log_warn("The index keeps the old places of {} moved item(s): {}", end - begin, error.what());
    }
  }
}

}  // namespace quorva
