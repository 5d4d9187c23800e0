/*
 * Finds the files below a folder that were indexed with their words only, and has them read
 * through Ingestion, a few at once. The two steps share one flag that ends the run: once it is
 * false it stays so, and the files that remain are passed over instead of read. They also share
 * the count for the progress events. None of this needs a lock, because the steps are never called
 * at the same time.
 */
#include "knowledge/reading/missing_cards.h"

#include <vector>

#include "base/log.h"
#include "base/paths.h"
#include "knowledge/reading/failure_streak.h"
#include "knowledge/reading/ingest_directory.h"
#include "knowledge/reading/reading_memory.h"

namespace quorva {
namespace {

constexpr size_t kAtOnce = 4;

std::vector<std::string> files_without_card(const Connection& db, const std::string& folder) {
  try {
    return db.all(
        "SELECT file_path FROM file_index WHERE file_path >= ? AND file_path < ? AND extraction_version = ?"
        " AND content_hash IS NOT NULL",
        [](const Row& row) { return row.text(0); }, folder + "/", folder + "0", kWordsOnlyVersion);
  } catch (const DatabaseError& error) {
    log_warn("[ingest] cards are missing until the folder is read again: {}", error.what());
    return {};
  }
}

}  // namespace

bool read_missing_cards(Ingestion& ingestion, const std::string& folder, const ReadingOrder& order,
                        const std::function<bool()>& may_go_on, Events& events, const Run& run) {
  const std::vector<std::string> files = files_without_card(ingestion.database(), folder);
  if (files.empty()) return true;
  log_info("[ingest] {} files still lack their cards", files.size());
  bool goes_on = true;
  FailureStreak streak;
  uint64_t ended = 0;
  const auto tell = [&](std::string_view file) {
    events.send(kIngestionProgress, {ended, files.size(), std::string(file), 0, 0, folder});
  };
  const ReadingSteps steps{
      .starts =
          [&](size_t file) {
            goes_on = goes_on && !run.stopped() && may_go_on();
            // Asked again just before the reading, as the card may have come since the list was
            // made.
            if (!goes_on || has_card(ingestion.database(), files[file])) return ReadingSteps::kPassOver;
            tell(search_name(files[file]));
            return ReadingSteps::kRead;
          },
      .ends =
          [&](size_t, const auto& outcome) {
            // Files passed over count too, so the progress reaches the total. With ten files, the
            // first four to start show 0 of 10.
            ++ended;
            if (outcome && streak.stops_at(*outcome)) goes_on = false;
          },
      .are_cut_off = true,
  };
  ingestion.read_files(files, kAtOnce, order, steps, run);
  tell("");
  // A stop may come after the last file has started, when the flag no longer changes.
  return goes_on && !run.stopped();
}

}  // namespace quorva
