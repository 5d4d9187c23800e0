// Says in words what the database was needed for when it fails:
//
//   or_throw("Failed to get file history", [&] { return find_operations_by_file_name(db, name); })
//
// throws "Failed to get file history: disk I/O error".
#pragma once

#include <fmt/format.h>

#include <string_view>

#include "db/engine/database.h"

namespace quorva {

template <class Ask>
auto or_throw(std::string_view failure, Ask ask) {
  try {
    return ask();
  } catch (const DatabaseError& error) {
    throw Error(fmt::format("{}: {}", failure, error.what()));
  }
}

}  // namespace quorva
