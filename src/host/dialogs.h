// Brings open dialogs and their answers together, whichever comes first.
#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

namespace quorva {

class Dialogs {
 public:
  using Paths = std::vector<std::string>;  // None when the user cancels.
  using Take = std::function<void(Paths)>;

  void open(Take take);
  void answer(Paths paths);
  void cancel_all();  // Nobody is there any more: open and later dialogs are cancelled.

 private:
  std::mutex mutex_;
  std::deque<Take> open_;
  std::deque<Paths> answers_;
  bool nobody_there_ = false;
};

}  // namespace quorva
