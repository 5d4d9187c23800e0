// How much each account and its teams keep in a shared service: at most 200 MB together. The database itself
// counts it, for every table that names an account or a team, or belongs to one that does; so a new table
// counts by itself. Whoever has no room left can still sign in, and delete.
#pragma once

#include <cstdint>
#include <string>

#include "db/engine/database.h"
#include "service/http/steps.h"

namespace quorva::service {

inline constexpr int64_t kRoom = 200'000'000;  // In bytes.

// When all tables are there. From then on a statement that takes more room fails with
// SQLITE_CONSTRAINT_TRIGGER, and the server tells its caller why.
void limit_room(const Connection& db, int64_t most = kRoom);

// Deletes what an account keeps, and its teams where nobody else is in them. Before the account itself goes:
// with all of it at once, others would wait.
Steps<int64_t> clear_room(Database& database, const std::string& account);

}  // namespace quorva::service
