/*
 * Asks plan_jointly what would go along with the given moves and keeps only that, without the
 * places it would go to.
 */
#include "files/move/companions.h"

#include "files/move/file_groups.h"

namespace quorva {

std::vector<Companion> find_companions(const std::vector<MeantMove>& moves) {
  std::vector<WantedMove> wanted;
  for (const auto& [from, to] : moves) wanted.push_back({from, to});
  std::vector<Companion> found;
  // Only what goes along with another file has `with` filled.
  for (const JointMove& move : plan_jointly(wanted))
    if (!move.with.empty()) found.push_back({move.from, move.with});
  return found;
}

const json::Record MeantMove::record{
    "MeantMove",
    json::field("from", &MeantMove::from),
    json::field("to", &MeantMove::to),
};

const json::Record Companion::record{
    "Companion",
    json::field("path", &Companion::path),
    json::field("file", &Companion::file),
};

}  // namespace quorva
