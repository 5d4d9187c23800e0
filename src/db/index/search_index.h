// What files are searched by. file_search has a row for each known path, with its name and the excerpt that a
// model sees. Beside it stand two full-text indexes (FTS5) without a copy of their text: file_names_fts over
// names and folders, kept in step by triggers, and file_texts_fts over all words of the files' texts. Here
// they are written, looked after and put right; search/index asks them.
#pragma once

#include <cstdint>
#include <future>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "json/type.h"

namespace quorva {

class Run;

// Stores a file's text: its excerpt, and all words for the search. Throws when the index is damaged.
void upsert_file_text(const Connection& db, std::string_view path, std::string_view excerpt,
                      std::string_view text);
inline void upsert_file_excerpt(const Connection& db, std::string_view path, std::string_view excerpt) {
  upsert_file_text(db, path, excerpt, excerpt);
}

// What a model has said of the file is searched like its text: its kind and summary, which people remember.
// So is its title, which for a photo tells when and where it was taken.
// Called when these have changed.
void index_summary(const Connection& db, std::string_view path);

// Called before that, and without the database's lock. What stands behind the first part of a long text
// enters here, piece by piece, so that nobody waits for it.
void index_rest_of_text(Database& database, std::string_view path, std::string_view text);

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

// Looks through all that the search and People & topics read, and makes anew what is damaged. The look takes
// seconds when many files are known, and holds nobody up; a repair does. Nobody may
// hold the database. Throws Error when the repair fails: then all is as it was.
SearchIndexHealth check_search_index(Database& database);

// Clears what was forgotten out of the database's files, where it stands on in the full-text indexes, in the
// log (-wal), and in what a rescue has kept aside. Takes a while when very many files are known, and lets
// others at the database in between. Throws Error.
void clear_forgotten_words(Database& database);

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

// Index what the rows of file_search have and the indexes lack, after an update of Quorva or a repair. Names
// are quick, and searches wait for them; the words of the excerpts take minutes when very many files are
// known. Both let others at the database in between, and go on where an earlier try was cut off.
void index_missing_names(Database& database);
void index_missing_words(Database& database, const Run& run);

// The index of earlier versions, which knew names and excerpts only, and what a repair that was cut off has
// left.
void drop_former_search_index(Database& database);

}  // namespace quorva
