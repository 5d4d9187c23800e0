/*
 * Each caller queues a wish that lies on its own stack, then waits for its turn. Whoever has the
 * turn fulfils wishes from the front, at most eight together, until its own is done, which another
 * thread may already have seen to.
 */
#include "db/engine/joint_writes.h"

#include <algorithm>

#include "db/engine/quick_commits.h"

namespace quorva {
namespace {

constexpr size_t kMostTogether = 8;  // Others wait for the database meanwhile.

}  // namespace

void JointWrites::run(const std::function<void(const Connection&)>& write) {
  Wish wish{write};
  {
    std::lock_guard lock(mutex_);
    waiting_.push_back(&wish);
  }
  std::unique_lock turn(turn_);
  while (!wish.is_done) fulfil(take_waiting());
  turn.unlock();
  if (wish.failure) std::rethrow_exception(wish.failure);
}

std::vector<JointWrites::Wish*> JointWrites::take_waiting() {
  std::lock_guard lock(mutex_);
  const auto end = waiting_.begin() + static_cast<ptrdiff_t>(std::min(waiting_.size(), kMostTogether));
  std::vector<Wish*> taken(waiting_.begin(), end);
  waiting_.erase(waiting_.begin(), end);
  return taken;
}

void JointWrites::fulfil(std::span<Wish* const> wishes) const {
  std::exception_ptr failure;
  try {
    const Connection db(database_);
    // Declared after `db`, so full syncing is back before the lock is released.
    const QuickCommits quick(db);
    db.transaction([&] {
      for (const Wish* wish : wishes) wish->write(db);
    });
  } catch (...) {
    failure = std::current_exception();
  }
  // The whole batch was rolled back, so each wish runs again alone; a single one ends the
  // recursion.
  if (failure && wishes.size() > 1) {  // The others must not suffer for the one that failed.
    for (Wish* const& wish : wishes) fulfil({&wish, 1});
    return;
  }
  for (Wish* wish : wishes) {
    wish->failure = failure;
    wish->is_done = true;
  }
}

}  // namespace quorva
