// The rule syncs that failed, noted for each rule that they carried. The pages show them until a run is
// clean.
#pragma once

#include <string>

#include "base/phrase.h"
#include "db/engine/database.h"

namespace quorva::sync {

inline constexpr const char* kNoRule = "batch";  // In place of an id, when the sync carried no rule.

// Its retry is due after two minutes, after twice as long with each further failure, and after an hour at
// most (exponential back-off).
void record_sync_failure(const Connection& db, const std::string& rule_id, const Sentence& error);

// Lets the rules whose retry is due wait for a sync again, and drops those failures. Answers whether there
// were any.
bool take_due_failures(const Connection& db);

void clear_sync_failures(const Connection& db);

}  // namespace quorva::sync
