// Whether all is sound that the search and People & topics read, and its repair. The look takes seconds when
// many files are known and the search page asks at every visit, so it is taken once, and again when there is
// reason for it: damage that anybody has met since, or a search that has failed.
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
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
      needs_check_ = true;
      throw;
    }
  }

  // What the start does on the index, before anybody may search: files that it lacks are added.
  void look_after();

  SearchIndexReport health();  // Mends what it can. Never fails. A repair is told once to whoever asks here.
  SearchIndexReport repair();  // Throws Error when something is damaged still.

  // Returns when something was made anew since the last call, or false when `run` is stopped. The index lacks
  // words then that only the files themselves still have.
  bool wait_for_repair(const Run& run);

 private:
  void check();
  SearchIndexReport report(SearchIndexHealth status) const;

  Database& database_;
  const SearchIndexGate& gate_;
  std::atomic<bool> needs_check_ = true;
  std::atomic<bool> was_repaired_ = false;
  std::mutex checking_;  // For what follows.
  size_t damage_met_ = 0;
  bool is_repair_untold_ = false;
};

}  // namespace quorva::search
