// Puts back everything that History still holds of a folder, or of all folders, newest run first. What
// earlier undos had to leave elsewhere gets its own place if that is free by now. All of it is one entry of
// History.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "history/undo/folder_now.h"
#include "history/undo/undo_context.h"
#include "json/record.h"
#include "json/sentence.h"

namespace quorva {

struct RestoreScope {
  std::optional<std::string> folder;  // With those below it. Without one, all.
  bool automations_only = false;
  std::optional<std::string> checked_at = {};  // In the time of History: no run that began after it.
};

struct RestoreResult {
  std::optional<std::string>
      undo_session_id;  // These two and the duration are absent when there was nothing.
  std::optional<uint64_t> sessions_considered;
  uint64_t sessions_restored = 0;
  uint64_t files_restored = 0;  // With whole folders.
  uint64_t folders_restored = 0;
  uint64_t files_renamed = 0;  // Of those: something else has the old name.
  uint64_t files_skipped = 0;
  uint64_t files_already_deleted = 0;
  uint64_t files_failed = 0;
  uint64_t folders_staying = 0;        // Of those that were skipped or failed,
  uint64_t folders_not_found = 0;      // and of these.
  std::vector<FolderNow> folders_now;  // As in the preview.
  bool cancelled = false;
  std::vector<Sentence> errors;
  std::optional<uint64_t> duration_ms;
  std::string status_message;
  static const json::Record record;
};
RestoreResult restore_everything_sweep(Database& db, const RestoreScope& scope, UndoContext& context);

// What that would do. The four numbers of files that follow `files` add up to it.
struct RestorePreview {
  uint64_t sessions = 0;  // With those of which only something goes on to its own place.
  uint64_t automation_sessions = 0;
  uint64_t duplicates_sessions = 0;
  uint64_t upload_sessions = 0;  // Their files are in Clio, too, and stay there.
  uint64_t sort_sessions = 0;    // All but automations.
  uint64_t files = 0;            // With whole folders.
  uint64_t folders = 0;          // Of those that go back.
  uint64_t files_ready = 0;
  uint64_t files_needing_search = 0;  // Of all these: not where a run had left them. The restore looks, too.
  uint64_t files_whose_spot_is_taken = 0;
  uint64_t files_already_deleted = 0;
  uint64_t files_staying = 0;                // A person has moved or deleted them, or their drive is away.
  uint64_t folders_whose_spot_is_taken = 0;  // Of those files, and
  uint64_t folders_staying = 0;              // of these,
  uint64_t folders_not_found = 0;            // of which some are gone.
  uint64_t only_marked = 0;                  // None of these: at home already, or empty folders that only go.
  std::vector<Sentence> errors;              // Which files stay, and where.
  std::vector<FolderNow> folders_now;        // Of runs in the chosen folder, or that Activity tells so.
  // Around the chosen one: its runs have moved things into that or out of it, too, which stay.
  std::optional<std::string> other_folder;
  std::optional<std::string> oldest_change;
  std::optional<std::string> newest_change;
  std::optional<std::string> checked_at;  // A restore that is given it does no more than this tells.
  static const json::Record record;
};
// Searches for what isn't where the program had put it, as the restore does. That can take a minute.
RestorePreview preview_restore_everything_scan(Database& db, const RestoreScope& scope, UndoContext& context);

// The same as far as that is known without such a search: into the context.
void check_without_search(Database& db, const RestoreScope& scope, UndoContext& context);

}  // namespace quorva
