// The lasting mark of folders that are being read. When the program ends meanwhile, only this tells that the
// person wants the folder read to its end. Any thread may call, and none of these fails.
#pragma once

#include <string>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

void remember_begun_reading(const Connection& db, const std::string& folder);
void forget_begun_reading(const Connection& db, const std::string& folder);

// At the start of the program: those whose reading its end has cut off.
std::vector<std::string> begun_readings(const Connection& db);

// Whether files below the folder were ever read, or were to be read when the program ended.
bool was_reading_begun(const Connection& db, const std::string& folder);

}  // namespace quorva
