// Threads that want to write at the same time share a transaction: whose turn it is writes for all that wait.
// One for several files costs the full-text index little more than one for a single file.
#pragma once

#include <exception>
#include <functional>
#include <mutex>
#include <span>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

class JointWrites {
 public:
  explicit JointWrites(Database& database) : database_(database) {}

  // Returns when all is committed, as by QuickCommits. Throws what `write` throws; then nothing of it is
  // stored. It may run on another thread, and a second time after a failure beside it. Don't call it while
  // you hold a Connection.
  void run(const std::function<void(const Connection&)>& write);

 private:
  struct Wish {
    const std::function<void(const Connection&)>& write;
    bool is_done = false;
    std::exception_ptr failure = nullptr;
  };

  std::vector<Wish*> take_waiting();
  void fulfil(std::span<Wish* const> wishes) const;

  Database& database_;
  std::mutex turn_;  // Guards what becomes of the wishes. Taken before `mutex_` and the database's lock.
  std::mutex mutex_;
  std::vector<Wish*> waiting_;
};

}  // namespace quorva
