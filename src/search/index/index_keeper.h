// Whether the search indexes are sound, and their repair. The full integrity check takes seconds for a large
// index and the search page asks at every visit, so it runs only when something gives reason for it: counts
// that differ, a failed probe, or a search that has failed since the last check.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>

#include "base/task.h"
#include "db/index/search_index.h"
#include "json/record.h"

namespace quorva::search {

// One small read of each index and of the tables below them. Throws Error.
void probe_search_index(const Connection& db);

struct SearchIndexReport {
  int64_t content_rows = 0;
  int64_t indexed_rows = 0;
  std::optional<uint64_t> restored_paths;  // After a repair.
  SearchIndexHealth status{};
  static const json::Record record;
};

// Any thread may call it. Everything waits for the work that the start does on the index.
class IndexKeeper {
 public:
  IndexKeeper(Database& database, const SearchIndexGate& gate) : database_(database), gate_(gate) {}

  // Runs `search(Database&)`, and remembers when it fails.
  template <class Search>
  auto run(Search search) {
    gate_.wait();
    try {
      return search(database_);
    } catch (const Error&) {
      has_failed_search_ = true;
      throw;
    }
  }

  // What the start does on the index, before anybody may search: files that it lacks are added.
  SearchIndexReport look_after();

  SearchIndexReport health();  // Mends what it can. Never fails.
  SearchIndexReport repair();  // Builds the index of files anew. Throws Error.

  // Returns when the index was built anew since the last call, or false when `run` is stopped. It lacks words
  // then that only the files themselves still have.
  bool wait_for_repair(const Run& run);

 private:
  SearchIndexReport mend();
  SearchIndexReport report(SearchIndexHealth status) const;

  Database& database_;
  const SearchIndexGate& gate_;
  std::atomic<bool> has_failed_search_ = false;
  std::atomic<bool> was_repaired_ = false;
};

}  // namespace quorva::search
