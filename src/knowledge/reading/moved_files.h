// Files that were renamed, moved or deleted while nobody watched. What is known of a file follows it to its
// new place, with its card and all corrections, so that no model is asked twice about one content. It is
// known again by its size and content_hash. Of several copies each takes what one gone file has left, and a
// copy that was known before keeps its own.
//
// Content analysis must be on: files are opened for this. None of these fails. Any thread may call.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "knowledge/reading/ingestion.h"

namespace quorva {

struct MovedFile {
  std::string from;
  std::string to;
};

// Looks among all files below the folder. They become files of that Space, if one is named.
std::vector<MovedFile> follow_moved_files(Database& database, const std::string& folder,
                                          std::string_view space_id, const Run& run);

// The same for one that has just arrived. Answers whether it was known elsewhere.
bool follow_moved_file(Database& database, const std::string& path, std::string_view space_id);

// Called after that: forgets what is gone from the folder, unless its drive may not be connected. Answers
// what it was.
std::vector<std::string> forget_gone_files(Ingestion& ingestion, const std::string& folder, const Run& run);

}  // namespace quorva
