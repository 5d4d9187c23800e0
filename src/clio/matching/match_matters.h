// Proposes a matter, a category and a name for each file. The local index finds the candidates, and a model
// chooses among them, for ten files at a time. Clio is not asked, and nothing is stored.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "clio/matching/reply.h"
#include "db/engine/database.h"
#include "json/record.h"
#include "json/sentence.h"

namespace quorva::clio {

struct ClioMatchStats {
  uint64_t files_with_candidates = 0;
  uint64_t files_with_folder_context = 0;
  uint64_t fallback_batches = 0;  // No file found a matter, so the latest ones were offered.
  uint64_t batches = 0;
  uint64_t candidates_offered = 0;
  static const json::Record record;
};

struct ClioMatchResults {
  std::vector<ClioFileMatch> results;  // In the order of the files.
  ClioMatchStats stats;
  std::optional<Sentence> failure = {};  // Why some of the files have no answer.
  static const json::Record record;
};

using AskModel = std::function<std::string(const LLMRequest&)>;

// Throws Error when the model fails for all of the files.
ClioMatchResults clio_match_matters(Database& db, const std::vector<FileForMatching>& files,
                                    const AskModel& ask);

}  // namespace quorva::clio
