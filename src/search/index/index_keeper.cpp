#include "search/index/index_keeper.h"

#include <chrono>

#include "base/log.h"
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

bool passes_probe(const Connection& db) {
  try {
    probe_search_index(db);
    return true;
  } catch (const Error&) {
    return false;
  }
}

}  // namespace

void probe_search_index(const Connection& db) {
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

SearchIndexReport IndexKeeper::look_after() {
  try {
    backfill_file_search_rows(database_);
    index_missing_names(database_);
    drop_former_search_index(database_);
  } catch (const DatabaseError& error) {
    log_warn("[search-index] not all files are indexed yet: {}", error.what());
    has_failed_search_ = true;
  }
  return mend();
}

SearchIndexReport IndexKeeper::health() {
  gate_.wait();
  return mend();
}

SearchIndexReport IndexKeeper::mend() {
  const bool is_suspect = has_failed_search_.exchange(false);
  const SearchIndexReport glance = report(SearchIndexHealth::kHealthy);
  const bool counts_agree = glance.content_rows >= 0 && glance.content_rows == glance.indexed_rows;
  if (!is_suspect && counts_agree && passes_probe(database_)) return glance;

  SearchIndexHealth status = check_search_index(database_);
  if (!passes_probe(database_)) status = SearchIndexHealth::kUnrepairable;
  if (status == SearchIndexHealth::kRepaired) was_repaired_ = true;
  if (status == SearchIndexHealth::kUnrepairable) has_failed_search_ = true;  // A glance must not acquit it.
  return report(status);
}

SearchIndexReport IndexKeeper::repair() {
  gate_.wait();
  int64_t restored = 0;
  try {
    restored = rebuild_search_index(database_);
  } catch (const DatabaseError& error) {
    throw Error(kRepairFailed, {{"cause", error.sentence()}});
  }
  if (check_search_index(database_) == SearchIndexHealth::kUnrepairable) throw Error(kBeyondRepair);
  probe_search_index(database_);
  has_failed_search_ = false;
  was_repaired_ = true;
  SearchIndexReport repaired = report(SearchIndexHealth::kRepaired);
  repaired.restored_paths = restored;
  return repaired;
}

bool IndexKeeper::wait_for_repair(const Run& run) {
  while (run.wait_for(kRepairPause)) {
    if (was_repaired_.exchange(false)) return true;
  }
  return false;
}

SearchIndexReport IndexKeeper::report(SearchIndexHealth status) const {
  const SearchIndexCounts counts = search_index_counts(database_);
  return {counts.rows, counts.indexed, std::nullopt, status};
}

}  // namespace quorva::search
