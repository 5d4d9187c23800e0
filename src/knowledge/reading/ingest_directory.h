// One run over a folder: reads what is new or changed in it. With content analysis off it does nothing.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "bridge/events.h"
#include "json/sentence.h"
#include "knowledge/reading/ingestion.h"

namespace quorva {

struct IngestDirectoryRequest {
  std::string directory;
  std::string device_id;
  std::optional<uint64_t> max_concurrent;
  std::optional<std::string> extraction_hints;
  std::optional<uint32_t> max_depth;
  std::optional<std::string> refresh_empty_before;
  std::vector<std::string>
      followed_by;  // Folders whose turn is next. When the program ends, its start reads them.
  static const json::Record record;
};

struct IngestionProgress {
  uint64_t processed = 0;
  uint64_t total = 0;
  std::string current_file;  // Its name; empty at the end.
  uint64_t entities_found = 0;
  uint64_t remaining = 0;
  std::string directory;  // As it was asked for.
  static const json::Record record;
};
inline constexpr Event<IngestionProgress> kIngestionProgress{"ingestion-progress"};

struct IngestDirectoryResult {
  uint64_t total_files = 0;
  uint64_t processed = 0;
  uint64_t entities_found = 0;
  uint64_t relationships_found = 0;
  // A line for each file that failed. Where no model answers, that sentence stands once for all its files.
  std::vector<Sentence> errors;
  uint64_t remaining = 0;  // That another run could do something for.
  bool stopped_early = false;
  static const json::Record record;
};

// Throws Error without consent, and when the disk is full. No other failure of a file ends the run.
IngestDirectoryResult ingest_directory(Ingestion& ingestion, const IngestDirectoryRequest& request,
                                       const Run& run);

}  // namespace quorva
