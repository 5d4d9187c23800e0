// Shows which look-alike folders could become one, and under which name.
#pragma once

#include <filesystem>
#include <vector>

#include "base/task.h"
#include "llm/service.h"
#include "sort/apply/watchers.h"
#include "sort/tidy/folder_merge.h"

namespace quorva {

inline constexpr Phrase kMergesUnreadable{"merge.unreadable", "Cannot read {folder}: {cause}"};
inline constexpr Phrase kMergesInNoFolder{"merge.in_no_folder", "{folder} is not a folder.",
                                          Fixed("Not a directory: {folder}")};

// Of folders that are alike, one that is watched takes in the others. Throws one of these when there is no
// such folder.
FolderConsolidationPlan preview_folder_consolidations(LLMService& models, const std::filesystem::path& folder,
                                                      const std::vector<Watcher>& watchers, const Run& run);

// A model chooses the names where the search could only guess: where several are free of numbers, brackets
// and "copy", or none is. What no model answers keeps its guess.
void pick_canonical_folder_names(LLMService& models, std::vector<FolderCluster>& clusters, const Run& run);

}  // namespace quorva
