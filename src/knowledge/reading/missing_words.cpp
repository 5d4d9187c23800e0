/*
 * Goes through the files marked as lacking words, in the order of their ids, and puts their full
 * text into the search index. Words already at hand are indexed first, which opens no file. Then
 * each file is read, scrubbed of personal data and stored, unless it changed in the meantime. The
 * mark stays on files that are put off, so a later call meets them again.
 */
#include "knowledge/reading/missing_words.h"

#include <optional>
#include <string>
#include <vector>

#include "base/log.h"
#include "base/scrubber.h"
#include "db/index/search_index.h"
#include "documents/ocr/languages.h"
#include "documents/ocr/ocr_cache.h"
#include "documents/text/file_text.h"
#include "knowledge/cards/card_prompt.h"
#include "knowledge/reading/permission.h"
#include "knowledge/reading/reading_memory.h"

namespace quorva {
namespace {

constexpr int kRowsAtOnce = 100;
constexpr std::chrono::seconds kMostForFile{60};

struct Lacking {
  int64_t id = 0;
  std::string path;
  bool is_recognised = false;  // Its words came from a picture.
};

std::vector<Lacking> next_files(const Connection& db, int64_t after, std::string_view folder) {
  return db.all(
      R"sql(
        SELECT id, path, COALESCE(ocr_used, 0) FROM file_search LEFT JOIN file_index ON file_path = path
        WHERE lacks_words = 1 AND id > ? AND (?2 = '' OR substr(path, 1, length(?2)) = ?2) ORDER BY id LIMIT ?)sql",
      [](const Row& row) {
        return Lacking{row.integer(0), row.text(1), row.flag(2)};
      },
      after, folder, kRowsAtOnce);
}

std::optional<std::string> recognised_text(const Connection& db, const std::string& path) {
  return ocr_cache_select(db, ocr_cache_key(path, ocr_langs::fingerprint(db)));
}

void read(Database& database, const Lacking& file, const Run& run) {
  const auto before = file_facts_behind_links(file.path);
  if (!before || is_cloud_placeholder(file.path) ||
      indexed_content(database, file.path) == IndexedContent::kOutdated)
    return;
  std::optional<std::string> text;
  try {
    // Text from a picture is taken from the cache alone, so nothing is recognised anew.
    text = file.is_recognised ? recognised_text(database, file.path)
                              : extract_text(file.path, run.child(kMostForFile));
  } catch (const Stopped&) {
    // Both the caller's stop and the file's own minute end up here. The first leaves the mark for
    // later. After the second the text stays empty, and the mark is taken off below.
    if (run.stopped()) throw;
  } catch (const Error&) {
    // It keeps the words of its excerpt. Trying at each start would give no more.
  }
  if (!text) {
    Connection(database).run("UPDATE file_search SET lacks_words = 0 WHERE id = ?", file.id);
    return;
  }
  const std::string scrubbed = scrub_pii(*text).text;
  index_rest_of_text(database, file.path, scrubbed);
  const Connection db(database);
  const auto now = file_facts_behind_links(file.path);
  const bool is_known = db.exists("SELECT 1 FROM file_search WHERE id = ?", file.id);
  // Words of a file that was edited or forgotten during the reading are not stored under its path.
  if (is_known && now && *now == *before)
    upsert_file_text(db, file.path, head_tail_excerpt(scrubbed), scrubbed);
}

}  // namespace

void read_missing_words(Database& database, std::string_view folder, size_t most, const Run& run) {
  int64_t last = 0;
  size_t count = 0;
  try {
    index_missing_words(database, run);
    for (;;) {
      const std::vector<Lacking> files = next_files(database, last, folder);
      if (files.empty()) break;
      for (const Lacking& file : files) {
        // With `most` at 2, the third file finds the count at 2 and ends the call unread. The
        // permission is asked before each file, so switching it off works midway.
        if (count++ == most || run.stopped() || !is_content_analysis_enabled(database)) return;
        read(database, file, run);
        // Also moves past files that keep their mark. Otherwise the next query would bring them
        // again without end.
        last = file.id;
      }
    }
    if (count > 0) log_info("[search-index] read the words of {} files again", count);
  } catch (const Stopped&) {
    // The next start goes on.
  } catch (const DatabaseError& error) {
    log_warn("[search-index] words wait for the next start: {}", error.what());
  }
}

}  // namespace quorva
