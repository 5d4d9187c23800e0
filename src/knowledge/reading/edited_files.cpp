#include "knowledge/reading/edited_files.h"

#include <vector>

#include "base/log.h"
#include "db/index/file_index.h"
#include "knowledge/reading/permission.h"
#include "knowledge/reading/reading_memory.h"

namespace quorva {
namespace {

bool is_edited(Database& database, const std::string& path, WallTime before, const OcrConditions& ocr) {
  const auto facts = file_facts_behind_links(path);
  return facts && facts->modified < before && indexed_content(database, path) == IndexedContent::kOutdated &&
         classify_for_ingest(database, {path, facts->modified, facts->size}, ocr) == IngestClass::kIngest;
}

}  // namespace

void read_edited_files(Ingestion& ingestion, const std::string& folder, WallTime before,
                       const ReadingOrder& order, const Run& run) {
  Database& database = ingestion.database();
  try {
    const OcrConditions ocr(database);
    const std::vector<std::string> known = Connection(database).all(
        "SELECT file_path FROM file_index WHERE file_path >= ? AND file_path < ?",
        [](const Row& row) { return row.text(0); }, folder + "/", folder + "0");
    for (const std::string& path : known) {
      if (run.stopped() || !is_content_analysis_enabled(database)) return;
      if (is_edited(database, path, before, ocr)) ingestion.read_words(path, order, run);
    }
  } catch (const DatabaseError& error) {
    log_warn("[ingest] edited files are found by their earlier words: {}", error.what());
  }
}

}  // namespace quorva
