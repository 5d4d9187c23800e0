// What is remembered of earlier readings, so that no file is read twice for nothing: its row in the index, an
// attempt that ran to its end, and strikes for failures. All of it lies in the database, where it follows a
// file that moves (db/index/reading_records.h). A question that fails counts as nothing remembered.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "db/engine/database.h"
#include "db/index/file_index.h"
#include "os/file_facts.h"

namespace quorva {

// Of what a reading stores. Files that were read under a lower one are read again.
inline constexpr int64_t kExtractionVersion = 4;
inline constexpr int64_t kUnrecognisedVersion = 1;  // Only a scan's few words of text are in the index.
inline constexpr int64_t kStrikeLimit = 2;

// The state of a file that records are about.
struct FileState {
  FileState(std::string path, WallTime modified, uint64_t size);
  std::string path;
  int64_t mtime = 0;  // In seconds since 1970; 0 for times before.
  uint64_t size = 0;
};

// What was read under other ones may give more now.
struct OcrConditions {
  explicit OcrConditions(const Connection& db);  // As they are now.
  bool is_enabled = false;
  std::string languages;
};

enum class IngestClass {
  kUnchanged,
  kUnreadable,  // Reading it again now would give nothing.
  kWordsOnly,   // Unchanged, and waits for its card.
  kIngest,
};
// Opens the file only when its size is that of its row, and its time is another or can't tell.
IngestClass classify_for_ingest(Database& database, const FileState& file, const OcrConditions& ocr);

// Whether the index has a row for the file as it is now.
bool is_indexed(Database& database, const FileState& file);

// Whether the model has already had its say about the file as it is now.
bool has_card(Database& database, const std::string& path);

// How what the index holds of a file's content fits the file that lies there now.
enum class IndexedContent {
  kCurrent,    // Also of a file that is gone, or that the index has no row for.
  kWordsOnly,  // People and topics may be those of an earlier content.
  kOutdated,   // It was edited since, or another file has taken its name.
};
// Opens the file as seldom as classify_for_ingest().
IndexedContent indexed_content(Database& database, const std::string& path);

// Of a file that has the time and size of its row: whether it was edited after all since it was read.
bool has_hidden_edit(Database& database, const FileState& file);

// Whether it has failed too often as it is now.
bool failures_suppress_retry(const Connection& db, const FileState& file, const OcrConditions& ocr);
// That, or it was read to the end.
bool was_tried(const Connection& db, const FileState& file, const OcrConditions& ocr);

// Whether a file that gave nothing was last read before that time.
bool gave_nothing_before(const Connection& db, std::string_view path, IngestClass known,
                         std::string_view cutoff);

void record_ingest_attempt(const Connection& db, const FileState& file, const OcrConditions& ocr);
void forget_ingest_attempt(const Connection& db, std::string_view path);

// One strike. An error gives none when the file can't be opened at all: that may pass.
enum class FailureKind { kOcrError, kTimeout, kExtractError };
void record_failure(Database& database, const FileState& file, FailureKind kind);
int64_t ingest_failure_strikes(const Connection& db, std::string_view path);

// For a file of which no new text can be stored. Once its time or size have changed, all that was read of the
// one before it is gone: words, kind, summary and people, and what it told about itself, which is read anew.
// A file that was only touched keeps all, since its content_hash is the same; `hash` spares hashing it again.
void forget_earlier_content(Database& database, const FileState& file,
                            const std::optional<std::string>& hash = {});

std::optional<std::string> file_content_hash(const std::string& path);  // XXH64 of all its bytes.

}  // namespace quorva
