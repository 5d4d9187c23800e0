// The walk back through History that tells who has put a file where it lies, so that an automation knows its
// own output. A file is followed through whatever has moved it since. One that was put back by an undo, or
// edited, is a new one.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

// Whether one of the file's last 16 moves belongs to an entry whose prompt passes the test. Throws
// DatabaseError: without History's answer a run could change a file a second time.
bool was_placed_by(Database& db, const std::string& path, uint64_t size,
                   const std::function<bool(std::string_view prompt)>& is_own_entry);

}  // namespace quorva
