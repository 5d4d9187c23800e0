// The search by file name and first words: file_search has a row for each
// known path, file_fts is the full-text index (FTS5) over those rows, kept in step
// by triggers. Here the index is asked, looked after and put right.
#pragma once

#include <cstdint>
#include <future>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "json/type.h"

namespace quorva {

void upsert_file_excerpt(const Connection& db, std::string_view path, std::string_view excerpt);

// Whether any of the terms stands in a name, an excerpt or a path. Throws when the index can't be asked.
bool filename_index_has_match(const Connection& db, const std::vector<std::string>& terms);

struct FileExcerpt {
  std::string path;
  std::string excerpt;
};
std::vector<FileExcerpt> sample_file_search_rows(const Connection& db, int64_t limit);

struct SearchIndexCounts {
  int64_t rows = -1;  // -1 when they can't be counted.
  int64_t indexed = -1;
};
SearchIndexCounts search_index_counts(const Connection& db);

enum class SearchIndexHealth { kHealthy, kRepaired, kUnrepairable };
template <>
inline constexpr auto json::names_of<SearchIndexHealth> =
    json::names<SearchIndexHealth>({{SearchIndexHealth::kHealthy, "healthy"},
                                    {SearchIndexHealth::kRepaired, "repaired"},
                                    {SearchIndexHealth::kUnrepairable, "unrepairable"}});

// Looks whether the index is sound, and repairs it in place or, when that is not enough, builds it anew. The
// look takes seconds when many files are known, and holds nobody up; a repair does.
SearchIndexHealth check_search_index(Database& database);

// At the start the index is looked after while the person already works. A search by name waits for that,
// before it takes a connection: until then it might miss files.
class SearchIndexGate {
 public:
  // Opens when the work ends, also when it fails: a search then meets the fault itself and waits for nothing.
  template <class Work>
  void open_after(Work work) {
    struct Opening {
      std::promise<void>& opened;
      ~Opening() { opened.set_value(); }
    } at_end{opened_};
    work();
  }
  void wait() const { is_open_.wait(); }

 private:
  std::promise<void> opened_;
  std::shared_future<void> is_open_ = opened_.get_future().share();
};

// An index from before the typeahead has no prefix index, without which a single letter takes long. It is
// built anew, once; when that fails it stays as it is.
void add_prefix_index(const Connection& db);

// Builds both tables anew from the file index, with the excerpts that can still be read. Answers the number
// of paths. When it throws, the old tables stand as before.
int64_t reproject_file_search(const Connection& db);

}  // namespace quorva
