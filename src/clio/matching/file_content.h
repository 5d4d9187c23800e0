// What the index knows of the content of files whose matters are sought, or why it knows nothing. None of
// this is of an earlier file of that name: scanners reuse theirs.
#pragma once

#include <string>
#include <vector>

#include "clio/matching/clues.h"
#include "db/engine/database.h"
#include "knowledge/reading/content_status.h"

namespace quorva::clio {

struct KnownContent {
  std::vector<EntityRef> entities;  // By kind, then name.
  ContentReadiness readiness{};
  ContentReadinessReason readiness_reason{};
  static const json::Record record;
};
// In the order of the paths. Throws DatabaseError.
std::vector<KnownContent> known_contents(Database& db, const std::vector<std::string>& paths);

// Adds the subject line, and the sentence that a model has written about the file. Both are for a model:
// without the person's leave nothing is added, and no personal numbers are in them.
void add_content_clues(Database& db, FileForMatching& file);

}  // namespace quorva::clio
