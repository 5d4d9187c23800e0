/*
 * Ties the members of the sort, move and rename structs to their JSON keys, one static table for a
 * struct. Sentences are bound twice, once by field and once by phrase_field, so one member feeds
 * two keys and the two can't disagree. The tables hold no logic: the code that runs an operation
 * fills the structs.
 */
#include "sort/apply/apply_records.h"

namespace quorva {

// The keys are spelled out and the members are given by pointer, so a member can get a new name in
// C++ without any change for the pages, while a changed key breaks them.
const json::Record SortApplyResult::record{
    "SortApplyResult",
    json::field("newFolders", &SortApplyResult::new_folders),
    json::field("foldersCreated", &SortApplyResult::folders_created),
    json::field("foldersRemoved", &SortApplyResult::folders_removed).omit_empty(),
    json::field("movedFiles", &SortApplyResult::moved_files),
    json::field("renamedFiles", &SortApplyResult::renamed_files),
    json::field("newNames", &SortApplyResult::new_names).omit_empty(),
    json::field("skippedFiles", &SortApplyResult::skipped_files),
    json::field("skipped", &SortApplyResult::skipped).omit_empty(),
    json::phrase_field("skippedPhrases", &SortApplyResult::skipped),
    json::field("failedFiles", &SortApplyResult::failed_files),
    json::field("notMoved", &SortApplyResult::not_moved).omit_empty(),
    json::phrase_field("notMovedPhrases", &SortApplyResult::not_moved),
    json::field("statusMessage", &SortApplyResult::status_message),
    json::phrase_field("statusMessagePhrase", &SortApplyResult::status_message),
    json::field("cancelled", &SortApplyResult::cancelled),
    json::field("restoreIncomplete", &SortApplyResult::restore_incomplete),
    json::field("backupCreated", &SortApplyResult::backup_created),
    json::field("backupSkipCause", &SortApplyResult::backup_skip_cause),
    json::field("backupTotalBytes", &SortApplyResult::backup_total_bytes),
    json::field("backupLimitBytes", &SortApplyResult::backup_limit_bytes),
    json::field("sessionId", &SortApplyResult::session_id),
};

// willBackUp and skipCause exclude each other: preflight_sort_backup sets one of the two in each
// of its branches.
const json::Record BackupPreflight::record{
    "BackupPreflight",
    json::field("totalBytes", &BackupPreflight::total_bytes),
    json::field("fileCount", &BackupPreflight::file_count),
    json::field("limitBytes", &BackupPreflight::limit_bytes),
    json::field("willBackUp", &BackupPreflight::will_back_up),
    json::field("skipCause", &BackupPreflight::skip_cause),
    json::field("freeBytes", &BackupPreflight::free_bytes),
    json::field("canOverride", &BackupPreflight::can_override),
    json::field("overrideBlocked", &BackupPreflight::override_blocked),
};

// Only numberIfTaken is marked as defaulted. Its initial value in the struct is false, so a taken
// name leads to no number unless the request asks for one.
const json::Record MoveRequest::record{
    "MoveRequest",
    json::field("sourcePath", &MoveRequest::source_path),
    json::field("targetFolder", &MoveRequest::target_folder),
    json::field("numberIfTaken", &MoveRequest::number_if_taken).defaulted(),
};

// errors holds the sentences, and errorPhrases reads the same list, so the entries of both match
// by index.
const json::Record MoveResult::record{
    "MoveResult",
    json::field("sessionId", &MoveResult::session_id),
    json::field("movedItems", &MoveResult::moved_items),
    json::field("skippedItems", &MoveResult::skipped_items),
    json::field("failedItems", &MoveResult::failed_items),
    json::field("errors", &MoveResult::errors),
    json::phrase_field("errorPhrases", &MoveResult::errors),
    json::field("cancelled", &MoveResult::cancelled),
};

// isFolder starts as false, so a request has to say that it means a folder.
const json::Record RenameRequest::record{
    "RenameRequest",
    json::field("sourcePath", &RenameRequest::source_path),
    json::field("newName", &RenameRequest::new_name),
    json::field("isFolder", &RenameRequest::is_folder).defaulted(),
};

// sessionId is optional in the struct, unlike the three counts, which start at 0.
const json::Record RenameResult::record{
    "RenameResult",
    json::field("sessionId", &RenameResult::session_id),
    json::field("renamedFiles", &RenameResult::renamed_files),
    json::field("skippedFiles", &RenameResult::skipped_files),
    json::field("failedFiles", &RenameResult::failed_files),
    json::field("errors", &RenameResult::errors),
    json::phrase_field("errorPhrases", &RenameResult::errors),
    json::field("cancelled", &RenameResult::cancelled),
};

}  // namespace quorva
