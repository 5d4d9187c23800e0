// The pre-pass: before a sort by contents, up to 500 of its files that are still unread are read.
#pragma once

#include <string>
#include <vector>

#include "files/paths/watched_folders.h"
#include "knowledge/reading/ingestion.h"
#include "sort/prepare/preparation.h"

namespace quorva {

// Never fails: the summary tells what became of each file. When the run is stopped, or failures follow each
// other, the files that have begun are finished and the others passed over.
ContentReadSummary prepare_files_for_sort(Ingestion& ingestion, const WatchedFolders& watched,
                                          const std::vector<std::string>& paths, const std::string& device_id,
                                          const Run& run);

}  // namespace quorva
