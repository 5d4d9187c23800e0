// Plans a sort and touches nothing: from files and a wish to a folder for each file, perhaps a new name, and
// a reason. What was planned when it is stopped or fails is kept, and asked again for the same it goes on
// from there.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "json/value.h"
#include "llm/service.h"
#include "sort/plan/plan.h"

namespace quorva {

struct PreviewRequest {
  std::vector<json::Value> files;  // See sort/plan/input_files.h.
  std::string prompt;
  bool rename_files = false;
  std::vector<std::string> allowed_folders;  // None: any may be used.
  std::optional<std::string> unmatched_fallback;
  bool leave_unmatched = false;         // Models are told no fallback; they may say that no folder fits.
  bool strict_subfolder_match = false;  // No folders below the allowed ones.
  std::map<std::string, std::string> folder_notes;
  std::string language = "English";  // Of new folders.
  bool scoped = false;               // The wish is about some of the files only.
  bool in_background = false;  // Nobody watches, and the plan is applied at once. Tells nobody how far it is.
};

// Throws Error with what the person should read; "SORT_CANCELLED" when it was stopped.
SortingResult run_sort_preview(Database& db, LLMService& models, PreviewRequest request, const Run& run);

}  // namespace quorva
