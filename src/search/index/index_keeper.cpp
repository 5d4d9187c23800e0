/*
 * Checks the search index when there is reason to, has it mended, and tells each repair to two
 * listeners. health() and repair() wait at the gate, then take turns under one mutex, since
 * check() reads and writes plain fields. A failed search only sets an atomic flag, which the next
 * check() picks up. What check() finds goes out by two separate marks: one for the reports, one
 * for wait_for_repair().
 */
#include "search/index/index_keeper.h"

#include <chrono>
#include <utility>

#include "base/log.h"
#include "db/engine/damage.h"
#include "db/engine/upgrade.h"
#include "search/index/failures.h"

namespace quorva::search {

const json::Record SearchIndexReport::record{
    "SearchIndexReport",
    json::field("contentRows", &SearchIndexReport::content_rows),
    json::field("indexedRows", &SearchIndexReport::indexed_rows),
    json::field("restoredPaths", &SearchIndexReport::restored_paths).omit_empty(),
    json::field("status", &SearchIndexReport::status),
};

namespace {

constexpr std::chrono::seconds kRepairPause{2};  // Between two looks whether there was a repair.

}  // namespace

void probe_search_index(const Connection& db) {
  // The answers don't matter, only that each table can be read: a word that no file has is as good
  // as another.
  try {
    db.exists("SELECT rowid FROM file_names_fts WHERE file_names_fts MATCH 'quorvaindexhealthprobe' LIMIT 1");
    db.exists("SELECT rowid FROM file_texts_fts WHERE file_texts_fts MATCH 'quorvaindexhealthprobe' LIMIT 1");
    db.exists("SELECT name FROM entities_fts WHERE entities_fts MATCH 'quorvaindexhealthprobe' LIMIT 1");
    db.exists("SELECT path FROM file_search LIMIT 1");
    db.exists("SELECT file_path FROM file_index LIMIT 1");
  } catch (const DatabaseError& error) {
    throw Error(kIndexUnavailable, {{"cause", error.sentence()}});
  }
}

void IndexKeeper::look_after() {
  try {
    // An error skips the steps after it, so the former index is dropped only once both others have
    // succeeded.
    backfill_file_search_rows(database_);
    index_missing_names(database_);
    drop_former_search_index(database_);
  } catch (const DatabaseError& error) {
    log_warn("[search-index] not all files are indexed yet: {}", error.what());
  }
}

// Throws Error when the repair fails, and is needed still.
void IndexKeeper::check() {
  // Cleared before the look, not after it: a search that fails meanwhile sets it again, and the
  // next call looks once more.
  const bool has_reason = needs_check_.exchange(false);
  // If the last look ended at 3 damages, the next call returns here while the count is 3, and
  // looks again at 4.
  if (!has_reason && damage_met_ == times_damage_was_met()) return;
  try {
    const SearchIndexHealth found = check_search_index(database_);
    if (found == SearchIndexHealth::kUnrepairable) throw Error(kBeyondRepair);
    if (found == SearchIndexHealth::kRepaired) was_repaired_ = is_repair_untold_ = true;
    probe_search_index(database_);
  } catch (...) {
    needs_check_ = true;
    throw;
  }
  damage_met_ = times_damage_was_met();  // With what the check has met itself.
}

SearchIndexReport IndexKeeper::health() {
  gate_.wait();
  const std::lock_guard turn(checking_);
  try {
    check();
  } catch (const Error& error) {
    log_error("[search-index] the repair failed: {}", error.what());
    return report(SearchIndexHealth::kUnrepairable);
  }
  return report(std::exchange(is_repair_untold_, false) ? SearchIndexHealth::kRepaired
                                                        : SearchIndexHealth::kHealthy);
}

SearchIndexReport IndexKeeper::repair() {
  gate_.wait();
  const std::lock_guard turn(checking_);
  // Forces a look even where nothing has failed since the last one.
  needs_check_ = true;
  try {
    check();
  } catch (const Error& error) {
    if (error.is(kBeyondRepair)) throw;
    throw Error(kRepairFailed, {{"cause", error.sentence()}});
  }
  // The caller learns of it here, so health() needn't tell it again. wait_for_repair() still does.
  is_repair_untold_ = false;
  SearchIndexReport repaired = report(SearchIndexHealth::kRepaired);
  repaired.restored_paths = repaired.content_rows;
  return repaired;
}

bool IndexKeeper::wait_for_repair(const Run& run) {
  while (run.wait_for(kRepairPause)) {
    // Several repairs within one pause count as one.
    if (was_repaired_.exchange(false)) return true;
  }
  return false;
}

SearchIndexReport IndexKeeper::report(SearchIndexHealth status) const {
  const SearchIndexCounts counts = search_index_counts(database_);
  return {counts.rows, counts.indexed, std::nullopt, status};
}

}  // namespace quorva::search
