// The folders into which a Space's rules and its AI step file things. A file that lies in one of them is
// filed, and no leftover.
#pragma once

#include <string>
#include <vector>

#include "db/ai_step.h"
#include "rules/language/rule.h"

namespace quorva::ai_step {

// Where the enabled rules move files, as far as that is the same for every file: "Invoices" of
// "Invoices/{file.modified.year}". Whole paths; none that holds the Space itself.
std::vector<std::string> rule_move_destinations(const std::string& root,
                                                const std::vector<rules::Rule>& rules);

// Those of them that lie in the Space, counted from its folder, each once.
std::vector<std::string> reserved_rule_folders(const std::string& root,
                                               const std::vector<rules::Rule>& rules);

// The allowed folders, the fallback folder and the rules' destinations, as whole paths.
std::vector<std::string> filed_folders(const std::string& root, const AiStepConfig& config,
                                       const std::vector<rules::Rule>& rules);

}  // namespace quorva::ai_step
