/*
 * Puts a refused move into words: a taken place has a phrase of its own, anything else is told
 * with its cause.
 */
#include "history/ledger/failures.h"

namespace quorva {

Sentence reason_of_failed_move(const LedgerMove& move, const LedgerMoveResult& result) {
  const Sentence::Facts facts{{"file", move.from.native()}, {"place", move.to.native()}};
  if (result.error == std::errc::file_exists) return {kPlaceTaken, facts};
  return {kMoveBackFailed, {facts[0], facts[1], {"cause", result.reason}}};
}

}  // namespace quorva
