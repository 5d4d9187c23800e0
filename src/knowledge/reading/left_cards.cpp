/*
 * Keeps cards in memory under the size and hash of their files' content, so that a file is known
 * again whatever its path is by then.
 */
#include "knowledge/reading/left_cards.h"

#include "knowledge/graph/stored_card.h"
#include "knowledge/reading/reading_memory.h"

namespace quorva {
namespace {

constexpr size_t kMostKept = 10'000;

}  // namespace

void LeftCards::keep(const Connection& db, const std::string& path) {
  const auto content = db.first(
      "SELECT file_size, content_hash FROM file_index"
      " WHERE file_path = ? AND extraction_version = ? AND content_hash IS NOT NULL",
      [](const Row& row) { return std::pair<uint64_t, std::string>(row.integer(0), row.text(1)); }, path,
      kExtractionVersion);
  if (!content) return;
  ExtractionCard card = stored_card(db, path);
  // Locked only after the database was read, so that nobody waits here for a query.
  const std::lock_guard lock(mutex_);
  // When full, the entry with the smallest size goes, not the oldest, since the map is ordered by
  // content.
  if (cards_.size() >= kMostKept) cards_.erase(cards_.begin());
  cards_.emplace(*content, std::move(card));
}

std::optional<ExtractionCard> LeftCards::take(uint64_t size, const std::string& content_hash) {
  const std::lock_guard lock(mutex_);
  // Removes a single entry: of two kept for equal files, the second stays for the next call.
  const auto card = cards_.extract({size, content_hash});
  return card ? std::optional(card.mapped()) : std::nullopt;
}

}  // namespace quorva
