// The user's choices and small facts to remember: a text for each key. What a key means, and what holds when
// it was never written, is up to the one who owns it.
#pragma once

#include "db/engine/database.h"

namespace quorva {

std::optional<std::string> read_setting(const Connection& db, std::string_view key);
// For what goes on all the same: one that can't be read counts as never written.
std::optional<std::string> read_setting_if_readable(const Connection& db, std::string_view key);
void write_setting(const Connection& db, std::string_view key, std::string_view value);

}  // namespace quorva
