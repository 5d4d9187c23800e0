// The lasting mark of folders that are being read. When the program is killed before the first file has
// ended, only this tells that the person wants the folder read. Any thread may call, and none of these fails.
#pragma once

#include <string>

#include "db/engine/database.h"

namespace quorva {

void remember_begun_reading(const Connection& db, const std::string& folder);
void forget_begun_reading(const Connection& db, const std::string& folder);

// Whether files below the folder were ever read, or were to be read when the program ended.
bool was_reading_begun(const Connection& db, const std::string& folder);

}  // namespace quorva
