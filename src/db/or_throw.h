// Says in words what the database was needed for when it fails:
//
//   or_throw(kRulesNotRead, [&] { return rule_rows(db); })
//
// throws kRulesNotRead, with what the database says as its `cause`.
#pragma once

#include <utility>

#include "db/engine/database.h"

namespace quorva {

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
