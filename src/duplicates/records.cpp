/*
 * Ties the fields of the records to the JSON names that pages use. A scan result goes out to the
 * page, a selection comes back with places in its lists, and a move result answers it. A renamed
 * key therefore has to change on the page as well, while a C++ member can be renamed freely.
 */
#include "duplicates/records.h"

namespace quorva {

const json::Record DuplicateFile::record{
    "DuplicateFile",
    json::field("path", &DuplicateFile::path),
    json::field("relPath", &DuplicateFile::rel_path),
    json::field("name", &DuplicateFile::name),
    json::field("modifiedMs", &DuplicateFile::modified_ms),
    json::field("createdMs", &DuplicateFile::created_ms),
};

// `scanned` has no field here on purpose: pages answer with indexes into "files", and the move
// looks up the scanned file at the same index.
const json::Record DuplicateGroup::record{
    "DuplicateGroup",
    json::field("id", &DuplicateGroup::id),
    json::field("size", &DuplicateGroup::size),
    json::field("files", &DuplicateGroup::files),
    json::field("keeperIndex", &DuplicateGroup::keeper_index),
    json::field("keeperReason", &DuplicateGroup::keeper_reason),
};

// After a stopped search "groups" is empty and both "duplicateFiles" and "bytesReclaimable" are 0,
// though the counts of scanned and skipped files may already hold something.
const json::Record DuplicateScanResult::record{
    "DuplicateScanResult",
    json::field("scanId", &DuplicateScanResult::scan_id),
    json::field("rootPath", &DuplicateScanResult::root_path),
    json::field("filesScanned", &DuplicateScanResult::files_scanned),
    json::field("groups", &DuplicateScanResult::groups),
    json::field("duplicateFiles", &DuplicateScanResult::duplicate_files),
    json::field("bytesReclaimable", &DuplicateScanResult::bytes_reclaimable),
    json::field("skippedCloudOnly", &DuplicateScanResult::skipped_cloud_only),
    json::field("skippedUnreadable", &DuplicateScanResult::skipped_unreadable),
    json::field("skippedPackages", &DuplicateScanResult::skipped_packages),
    json::field("hardLinksIgnored", &DuplicateScanResult::hard_links_ignored),
    json::field("cancelled", &DuplicateScanResult::cancelled),
    json::field("durationMs", &DuplicateScanResult::duration_ms),
};

// "skipIndexes" may be left out. Then every file of the group except the keeper is chosen for the
// move.
const json::Record DuplicateSelection::record{
    "DuplicateSelection",
    json::field("groupId", &DuplicateSelection::group_id),
    json::field("keeperIndex", &DuplicateSelection::keeper_index),
    json::field("skipIndexes", &DuplicateSelection::skip_indexes).defaulted(),
};

// One member feeds two keys, so the text and its phrase can't drift apart.
const json::Record DuplicateMoveError::record{
    "DuplicateMoveError",
    json::field("path", &DuplicateMoveError::path),
    json::field("message", &DuplicateMoveError::message),
    json::phrase_field("messagePhrase", &DuplicateMoveError::message),
};

// "moved", "skippedChanged" and "failed" count chosen copies. Files that merely go along with one
// are in none of them.
const json::Record DuplicateMoveResult::record{
    "DuplicateMoveResult",
    json::field("sessionId", &DuplicateMoveResult::session_id),
    json::field("moved", &DuplicateMoveResult::moved),
    json::field("bytesMoved", &DuplicateMoveResult::bytes_moved),
    json::field("skippedChanged", &DuplicateMoveResult::skipped_changed),
    json::field("failed", &DuplicateMoveResult::failed),
    json::field("cancelled", &DuplicateMoveResult::cancelled),
    json::field("duplicatesFolder", &DuplicateMoveResult::duplicates_folder),
    json::field("durationMs", &DuplicateMoveResult::duration_ms),
    json::field("errors", &DuplicateMoveResult::errors),
};

const json::Record DuplicateScanProgress::record{
    "DuplicateScanProgress",
    json::field("phase", &DuplicateScanProgress::phase),
    json::field("processed", &DuplicateScanProgress::processed),
    json::field("total", &DuplicateScanProgress::total),
    json::field("bytesProcessed", &DuplicateScanProgress::bytes_processed),
    json::field("bytesTotal", &DuplicateScanProgress::bytes_total),
};

// The progress has no key of its own: its fields lie flat beside "taskId".
const json::Record DuplicatesProgress::record{
    "DuplicatesProgress",
    json::field("taskId", &DuplicatesProgress::task_id),
    json::flat(&DuplicatesProgress::progress),
};

}  // namespace quorva
