/*
 * Pairs the members of the folder merge types with their JSON names: the clusters, the plan that
 * holds them and the result of carrying it out. A member can be renamed in C++ by changing its
 * pointer here, but changing a quoted name changes the JSON that the other side reads or writes.
 */
#include "sort/folder_merge.h"

namespace quorva {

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

const json::Record ConsolidationResult::record{
    "ConsolidationResult",
    json::field("clustersMerged", &ConsolidationResult::clusters_merged),
    json::field("filesMoved", &ConsolidationResult::files_moved),
    json::field("foldersRemoved", &ConsolidationResult::folders_removed),
    json::field("statusMessage", &ConsolidationResult::status_message),
    json::field("sessionId", &ConsolidationResult::session_id),
};

}  // namespace quorva
