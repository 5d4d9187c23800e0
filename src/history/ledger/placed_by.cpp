#include "history/ledger/placed_by.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "files/read/fingerprint.h"

namespace quorva {

std::vector<HistoryStep> PlacedBy::moves_to(const std::string& path) {
  std::vector<HistoryStep> moves = file_history_by_path(db_, path);
  std::ranges::reverse(moves);
  const bool has_gone_back = std::ranges::any_of(moves, [](const HistoryStep& move) {
    return move.operation.undone || move.session.session_type == "undo" ||
           move.session.session_type == "revert";
  });
  if (!has_gone_back) return moves;
  if (!lines_) lines_ = FileLines::read(db_);
  std::unordered_set<std::string_view> standing;
  if (const auto item = lines_->item_at(path)) {
    for (const int each : lines_->led_to(lines_->last_step(*item))) {
      if (!lines_->at(each).undone) standing.insert(lines_->at(each).id);
    }
  }
  std::erase_if(moves, [&](const HistoryStep& move) { return !standing.contains(move.operation.id); });
  return moves;
}

bool PlacedBy::was_placed_by(const std::string& path, uint64_t size,
                             const std::function<bool(std::string_view prompt)>& is_own_entry) {
  std::vector<std::string> hashes;  // That it had on the way.
  for (const HistoryStep& move : moves_to(path)) {
    if (move.file_size && std::cmp_not_equal(*move.file_size, size)) return false;
    if (move.file_hash) hashes.push_back(*move.file_hash);
    if (!is_own_entry(move.session.prompt.value_or(""))) continue;
    // Only now is it opened. One that can't be, because it lies in the cloud, is judged by its size.
    const auto now = file_content_fingerprint(path);
    return !now || std::ranges::count(hashes, now->hash) == std::ssize(hashes);
  }
  return false;
}

}  // namespace quorva
