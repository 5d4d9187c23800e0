// How the AI step knows the files that it has placed, so that it never sorts its own output again: by the
// prompt of its entries in History.
#pragma once

#include <string>
#include <string_view>

#include "history/ledger/placed_by.h"

namespace quorva::ai_step {

std::string history_prompt(std::string_view space_name, std::string_view space_id);

// False for a file that was edited since, or put back by an undo. Throws DatabaseError.
bool placed_by_ai_step(PlacedBy& past, const std::string& path);

}  // namespace quorva::ai_step
