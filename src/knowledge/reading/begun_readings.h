// The lasting marks of folders that the person wants read, and of those whose reading goes on: when the
// program ends meanwhile, only these tell that they shall be read to their end. Watched folders have one
// more. Any thread may call, and none of these fails.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/clock.h"
#include "db/engine/database.h"

namespace quorva {

void remember_begun_reading(const Connection& db, const std::string& folder);
void forget_begun_reading(const Connection& db, const std::string& folder);
// At the start of the program: those whose reading its end has cut off.
std::vector<std::string> begun_readings(const Connection& db);
void begin_wanted_readings_again(const Connection& db);  // Damage has taken some of what they gave.

// Whether files below the folder were ever read, or were to be. All of them may have gone and be forgotten
// since, so whoever sees that it holds for a watched folder notes it down.
bool is_reading_wanted(const Connection& db, const std::string& folder);
void remember_wanted_reading(const Connection& db, const std::string& folder);
// Of a folder and all below it, except those that stay.
void forget_wanted_readings(const Connection& db, const std::string& above,
                            const std::function<bool(const std::string& folder)>& stays);
// A reading that finds its own mark gone has been forgotten together with its folder, and ends.
bool has_wanted_mark(const Connection& db, const std::string& folder);

// Until when all that came to a watched folder was heard of. What is newer at the next start came while
// nobody watched. Nothing when it was never looked over.
void note_heard_until(const Connection& db, const std::string& folder, WallTime time);
std::optional<WallTime> heard_until(const Connection& db, const std::string& folder);

void move_reading_marks(const Connection& db, const std::string& from, const std::string& to);  // All kinds.

}  // namespace quorva
