/*
 * Splits the moves by whether their source is listed as unreadable: those are taken out of the
 * caller's list, each leaving a sentence with its file name and cause, and the others remain to be
 * moved.
 */
#include "sort/apply/without_backup.h"

#include "base/text.h"
#include "os/system_error.h"
#include "sort/plan/reasons.h"

namespace quorva {

std::vector<Sentence> leave_without_backup(std::vector<LedgerMove>& moves,
                                           const UnreadableFiles& unreadable) {
  std::vector<Sentence> reasons;
  std::erase_if(moves, [&](const LedgerMove& move) {
    const auto found = unreadable.find(move.from);
    if (found == unreadable.end()) return false;
    reasons.push_back(
        {kFileNotBackedUp,
         {{"file", to_valid_utf8(move.from.filename().native())}, {"cause", sentence_of(found->second)}}});
    return true;
  });
  return reasons;
}

}  // namespace quorva
