#include "history/ledger/placed_by.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "db/ledger/file_operations.h"
#include "files/read/fingerprint.h"

namespace quorva {
namespace {

constexpr int kMostMovesBack = 16;

}  // namespace

bool was_placed_by(Database& db, const std::string& path, uint64_t size,
                   const std::function<bool(std::string_view prompt)>& is_own_entry) {
  std::vector<std::string> hashes;  // That it had on the way.
  std::optional<LastMoveInto> move = operations_into_path(db, path, std::nullopt);
  for (int back = 0; move && back < kMostMovesBack; ++back) {
    if (move->file_size && std::cmp_not_equal(*move->file_size, size)) return false;
    if (move->session_type == "undo" || move->session_type == "revert") return false;
    if (move->file_hash) hashes.push_back(*move->file_hash);
    if (is_own_entry(move->prompt.value_or(""))) {
      // Only now is it opened. One that can't be, because it lies in the cloud, is judged by its size.
      const auto now = file_content_fingerprint(path);
      return !now || std::ranges::count(hashes, now->hash) == std::ssize(hashes);
    }
    move = operations_into_path(db, move->source_path, move->created_at);
  }
  return false;
}

}  // namespace quorva
