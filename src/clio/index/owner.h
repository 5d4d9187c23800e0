// Whose matters and categories the copy on this computer holds. They outlive a connection that has ended, and
// must never be offered to another account: there the same numbers are other people's matters.
#pragma once

#include "clio/api/clio_auth.h"
#include "db/engine/database.h"

namespace quorva::clio {

// Empties both when they are another account's. Throws Error.
void take_index_for(const Connection& db, const ClioAuth& auth);

}  // namespace quorva::clio
