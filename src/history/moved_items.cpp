/*
 * Gives the index the new paths of moved files, in one transaction for each batch, so that others
 * get their turn at the database between them.
 */
#include "history/moved_items.h"

#include <algorithm>

#include "base/log.h"
#include "db/file_index.h"

namespace quorva {
namespace {

// Others wait for the database meanwhile.
constexpr size_t kAtOnce = 1000;

void follow(const Connection& db, const MovedItem& item) {
  if (!item.is_folder) rename_indexed_path(db, item.from.native(), item.to.native());
}

}  // namespace

void follow_moved_items(Database& db, const std::vector<MovedItem>& items) {
  for (size_t begin = 0; begin < items.size(); begin += kAtOnce) {
    // 2500 items make batches of 1000, 1000 and 500. One that fails is logged, and the next still
    // gets its try.
    const size_t end = std::min(begin + kAtOnce, items.size());
    try {
      Connection open(db);
      open.transaction([&] {
        for (size_t i = begin; i < end; ++i) follow(open, items[i]);
      });
    } catch (const DatabaseError& error) {
      log_warn("The index keeps the old places of {} moved item(s): {}", end - begin, error.what());
    }
  }
}

}  // namespace quorva
