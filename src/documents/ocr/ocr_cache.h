// What text recognition found in files, so that none is recognised twice. An empty text says that it ran and
// found nothing. Nothing here throws: without its row a file is only recognised again.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

// A row answers only while all of this is the same.
struct OcrCacheKey {
  std::string path;
  int64_t mtime = 0;
  uint64_t size = 0;
  std::string languages;  // Their fingerprint.
};
OcrCacheKey ocr_cache_key(const std::filesystem::path& file, std::string languages);  // As it is on disk now.

std::optional<std::string> ocr_cache_select(const Connection& db, const OcrCacheKey& key);
void ocr_cache_upsert(const Connection& db, const OcrCacheKey& key, std::string_view text);

enum class OcrCacheState { kMissing, kBlank, kText };
// For the file as it is now, under the languages as they are set now.
OcrCacheState ocr_cache_lookup_for_file(Database& database, const std::filesystem::path& file);

std::optional<std::string> non_blank_text(std::optional<std::string> text);

}  // namespace quorva
