// The next files of a Space's queue that are worth a question. Much can happen to a file while it waits, so
// each is looked at again.
#pragma once

#include <string>
#include <vector>

#include "base/task.h"
#include "db/ai_step.h"
#include "rules/language/rule.h"
#include "spaces/list/space.h"
#include "spaces/on_change/loop_table.h"

namespace quorva::ai_step {

// At most `budget` files, oldest first; their rows go on waiting, as do those of files that are open for
// writing. The rows of files that need no model are closed. Throws DatabaseError.
std::vector<LeftoverEntry> next_batch(Database& db, const spaces::Space& space, const AiStepConfig& config,
                                      const std::vector<std::string>& filed_folders, size_t budget,
                                      spaces::AutomationLoopTable& loops);

// Takes those out that a rule would file or claim by now: it may have been made or changed while they waited.
std::vector<LeftoverEntry> take_files_of_rules(Database& db, std::vector<LeftoverEntry>& batch,
                                               const std::string& root, const std::vector<rules::Rule>& rules,
                                               const Run& run);

}  // namespace quorva::ai_step
