// Says in words what the database was needed for when it fails:
//
//   or_throw("Failed to get file history", [&] { return find_operations_by_file_name(db, name); })
//
// throws "Failed to get file history: disk I/O error". A phrase gets that as its `cause`.
#pragma once

#include <fmt/format.h>

#include <string_view>
#include <utility>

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

template <class Ask>
auto or_throw(const Phrase& failure, Sentence::Facts facts, Ask ask) {
  try {
    return ask();
  } catch (const DatabaseError& error) {
    facts.emplace_back("cause", error.sentence());
    throw Error(failure, std::move(facts));
  }
}

template <class Ask>
auto or_throw(const Phrase& failure, Ask ask) {
  return or_throw(failure, {}, std::move(ask));
}

}  // namespace quorva
