/*
 * Keeps one row of recognised text for a path and finds it only while the file's time and size and
 * the languages still match. A changed file just misses, and the next result overwrites its old
 * row.
 */
#include "documents/ocr/ocr_cache.h"

#include <algorithm>

#include "base/text.h"
#include "documents/ocr/languages.h"
#include "os/file_facts.h"

namespace quorva {

OcrCacheKey ocr_cache_key(const std::filesystem::path& file, std::string languages) {
  // A file whose facts cannot be read gets default ones instead of an error. Times are cut to
  // whole seconds, and those before 1970 become 0.
  const FileFacts facts = file_facts_behind_links(file).value_or(FileFacts());
  return {file, std::max<int64_t>(unix_millis(facts.modified) / 1000, 0), facts.size, std::move(languages)};
}

std::optional<std::string> ocr_cache_select(const Connection& db, const OcrCacheKey& key) {
  try {
    return db.first(
        "SELECT text FROM ocr_cache WHERE path = ?1 AND mtime = ?2 AND size = ?3 AND langs = ?4",
        [](const Row& row) { return row.text(0); }, key.path, key.mtime, key.size, key.languages);
  } catch (const DatabaseError&) {
    return std::nullopt;  // As good as no row.
  }
}

void ocr_cache_upsert(const Connection& db, const OcrCacheKey& key, std::string_view text) {
  // The conflict is on the path alone, so new languages replace the text of the old ones.
  db.try_run(
      "INSERT INTO ocr_cache (path, mtime, size, text, created_at, langs) "
      "VALUES (?1, ?2, ?3, ?4, datetime('now'), ?5) "
      "ON CONFLICT(path) DO UPDATE SET mtime = ?2, size = ?3, text = ?4, created_at = datetime('now'), langs "
      "= ?5",
      key.path, key.mtime, key.size, text, key.languages);
}

OcrCacheState ocr_cache_lookup_for_file(Database& database, const std::filesystem::path& file) {
  std::string languages = ocr_langs::fingerprint(database);
  const OcrCacheKey key = ocr_cache_key(file, std::move(languages));
  const auto text = ocr_cache_select(database, key);
  if (!text) return OcrCacheState::kMissing;
  return trim(*text).empty() ? OcrCacheState::kBlank : OcrCacheState::kText;
}

std::optional<std::string> non_blank_text(std::optional<std::string> text) {
  // Blank and missing come out alike here; only OcrCacheState keeps them apart.
  return text && !trim(*text).empty() ? std::move(text) : std::nullopt;
}

}  // namespace quorva
