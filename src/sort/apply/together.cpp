/*
 * Replaces the `may_move` of files that belong together and go to the same folder, so that asking
 * for one asks for its group. The group is looked at once, at the first question, and its answer
 * is shared by all members. Later only `hold` can change it, from free to held.
 */
#include "sort/apply/together.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "os/file_facts.h"
#include "sort/planners/companions.h"

namespace quorva {
namespace fs = std::filesystem;

struct Together::Group {
  struct Member {
    fs::path file;
    std::function<bool()> may_move;
    std::optional<fs::path> free_place;

    // A place that was free when planned but is taken by now keeps the file, just like a refusal
    // by its own check.
    bool stays() const { return (may_move && !may_move()) || (free_place && file_facts(*free_place)); }
  };
  std::vector<Member> members;
  bool is_checked = false;
  std::optional<fs::path> held;

  // Before the first of them moves. Later they no longer lie side by side.
  bool may_move() {
    if (held || std::exchange(is_checked, true)) return !held;
    const auto staying = std::ranges::find_if(members, &Member::stays);
    if (staying != members.end()) held = staying->file;
    return !held;
  }
};

void Together::keep(std::vector<LedgerMove>& moves) {
  std::vector<fs::path> files;
  files.reserve(moves.size());
  for (const LedgerMove& move : moves) files.push_back(move.from);
  const auto owners = owners_of_companions(files);

  // The member copies the file's own check before that is wrapped. With the wrapped one in it, the
  // group would ask itself without end.
  const auto join = [&](const std::shared_ptr<Group>& group, LedgerMove& move) {
    group->members.push_back(
        {move.from, move.may_move, move.is_free ? std::optional(move.to) : std::nullopt});
    groups_[move.from] = group;
    move.may_move = [group, own = std::move(move.may_move)] { return group->may_move() && (!own || own()); };
  };
  for (size_t i = 0; i < moves.size(); ++i) {
    if (!owners[i]) continue;
    LedgerMove& owner = moves[*owners[i]];
    if (owner.to.parent_path() != moves[i].to.parent_path()) continue;
    // The owner joins with its first companion: a film with two subtitles makes one group of
    // three.
    if (!groups_.contains(owner.from)) join(std::make_shared<Group>(), owner);
    join(groups_.at(owner.from), moves[i]);
  }
}

void Together::hold(const fs::path& file) {
  const auto found = groups_.find(file);
  if (found != groups_.end() && !found->second->held) found->second->held = file;
}

std::optional<fs::path> Together::held_by(const fs::path& file) const {
  const auto found = groups_.find(file);
  return found == groups_.end() || found->second->held == file ? std::nullopt : found->second->held;
}

}  // namespace quorva
