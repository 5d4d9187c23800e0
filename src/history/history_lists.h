// What the pages read of History. Nothing here changes anything, and nothing waits for a run that moves
// files. A failure is an Error whose text says what could not be read.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "db/ledger/file_operations.h"
#include "db/ledger/file_tracing.h"
#include "db/ledger/session_history.h"
#include "json/record.h"
#include "json/sentence.h"

namespace quorva {

struct SortHistory {
  std::vector<HistoryEntry> sessions;
  int64_t total = 0;  // Of all that is finished, whatever was searched for.
  int64_t limit = 0;
  int64_t offset = 0;
  static const json::Record record;
};
SortHistory get_sort_history(Database& db, std::optional<uint32_t> limit, std::optional<uint32_t> offset,
                             std::optional<std::string> search, const std::optional<std::string>& order);

struct SessionOperation {
  FileOperation operation;
  std::string current_path = {};  // Of what is back, where it had come to. Only when asked for.
  Sentence why_it_stays = {};  // As the last undo has told it. Of what is back, that it keeps its new name.
  static const json::Record record;
};
struct SessionDetails {
  std::string session_id;
  std::vector<SessionOperation> operations;
  uint64_t operation_count = 0;
  static const json::Record record;
};
// Files that aren't where the ledger has them are looked for in the folder that was sorted.
SessionDetails get_session_details(Database& db, const std::string& session_id,
                                   std::optional<bool> finds_files = false);

struct FileHistory {
  std::string file_name;
  std::vector<FoundOperation> operations;
  uint64_t operation_count = 0;
  static const json::Record record;
};
FileHistory get_file_history(Database& db, const std::string& file_name);

struct PathHistory {
  std::string file_path;
  std::vector<HistoryStep> history;
  uint64_t history_count = 0;
  static const json::Record record;
};
PathHistory get_file_history_by_path(Database& db, const std::string& file_path);

struct FileMoveMatch {
  FoundOperation found;
  std::string current_path;
  bool current_path_exists = false;
  static const json::Record record;
};
struct FileMoves {
  std::string query;
  std::vector<FileMoveMatch> matches;
  static const json::Record record;
};
FileMoves find_file_moves(Database& db, const std::string& query, std::optional<uint32_t> limit);

std::optional<SortSession> get_undoable_session(Database& db);

// Whether somebody sorts the same again and again, so that an automation could do it.
struct SortRepeat {
  int64_t folder_match_count = 0;  // Without the last one.
  int64_t prompt_match_count = 0;
  bool should_suggest_automation = false;
  static const json::Record record;
};
SortRepeat check_sort_repeat(Database& db, const std::string& folder_path,
                             const std::optional<std::string>& prompt);

struct LastMonth {
  int64_t files_last30d = 0;
  int64_t sorts_last30d = 0;
  int64_t automated_files_last30d = 0;
  static const json::Record record;
};
LastMonth get_usage_digest(Database& db);

}  // namespace quorva
