// Reads one file, also when it was read before, and tells whom and what it names.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "db/index/file_mentions.h"
#include "json/record.h"
#include "knowledge/reading/ingestion.h"

namespace quorva {

struct IngestFileResult {
  std::string file_path;
  std::vector<EntityTag> entities;
  uint64_t relationships_count = 0;
  static const json::Record record;
};

// Empty with content analysis off, and for what is gone or no document. Throws Error when the reading or the
// model fails; the words that it had found are kept.
IngestFileResult ingest_single_file(Ingestion& ingestion, const std::string& path,
                                    const std::string& device_id, const std::optional<std::string>& hints,
                                    const Run& run);

}  // namespace quorva
