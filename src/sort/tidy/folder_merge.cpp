/*
 * Maps the types of a folder merge to the names of their JSON fields, so a change here changes
 * what is read and written for plans, results and errors.
 */
#include "sort/tidy/folder_merge.h"

namespace quorva {

// canonicalIndex and fileCounts go by the order of folders, so whoever reorders the folders must
// adjust both. suggestedCanonical is a bare name, while folders holds paths.
const json::Record FolderCluster::record{
    "FolderCluster",
    json::field("folders", &FolderCluster::folders),
    json::field("fileCounts", &FolderCluster::file_counts),
    json::field("sampleNames", &FolderCluster::sample_names),
    json::field("suggestedCanonical", &FolderCluster::suggested_canonical),
    json::field("canonicalIndex", &FolderCluster::canonical_index),
};

const json::Record FolderConsolidationPlan::record{
    "FolderConsolidationPlan",
    json::field("clusters", &FolderConsolidationPlan::clusters),
};

// The files that stayed are given under two keys from the same member, so the two can't disagree.
const json::Record ConsolidationResult::record{
    "ConsolidationResult",
    json::field("clustersMerged", &ConsolidationResult::clusters_merged),
    json::field("filesMoved", &ConsolidationResult::files_moved),
    json::field("foldersRemoved", &ConsolidationResult::folders_removed),
    json::field("notMoved", &ConsolidationResult::not_moved).omit_empty(),
    json::phrase_field("notMovedPhrases", &ConsolidationResult::not_moved),
    json::field("statusMessage", &ConsolidationResult::status_message),
    json::field("sessionId", &ConsolidationResult::session_id),
};

// Only message and step are set for each failure. The others are optional, as an early refusal
// knows no system code or count of files.
const json::Record ConsolidationError::record{
    "ConsolidationError",
    json::field("message", &ConsolidationError::message),
    json::field("step", &ConsolidationError::step),
    json::field("sessionId", &ConsolidationError::session_id).omit_empty(),
    json::field("recoveryIncomplete", &ConsolidationError::recovery_incomplete).omit_empty(),
    json::field("osError", &ConsolidationError::os_error).omit_empty(),
    json::field("filesMoved", &ConsolidationError::files_moved).omit_empty(),
    json::field("planned", &ConsolidationError::planned).omit_empty(),
};

}  // namespace quorva
