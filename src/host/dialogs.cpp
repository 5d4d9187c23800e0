/*
 * Pairs callbacks with lists of paths, first with first, through two queues of which at most one
 * holds anything at a time. The mutex guards only the queues and the flag: callbacks run after it
 * is released, so one may itself open or answer a dialog.
 */
#include "host/dialogs.h"

#include <utility>

namespace quorva {

void Dialogs::open(Take take) {
  Paths paths;
  {
    std::lock_guard lock(mutex_);
    // An answer that came early still serves a dialog opened after cancel_all(); without one, that
    // dialog gets the empty list.
    if (answers_.empty() && !nobody_there_) {
      open_.push_back(std::move(take));
      return;
    }
    if (!answers_.empty()) {
      paths = std::move(answers_.front());
      answers_.pop_front();
    }
  }
  take(std::move(paths));
}

void Dialogs::answer(Paths paths) {
  Take take;
  {
    std::lock_guard lock(mutex_);
    if (open_.empty()) {
      answers_.push_back(std::move(paths));
      return;
    }
    take = std::move(open_.front());
    open_.pop_front();
  }
  take(std::move(paths));
}

void Dialogs::cancel_all() {
  std::deque<Take> open;
  {
    std::lock_guard lock(mutex_);
    nobody_there_ = true;
    open.swap(open_);
  }
  for (const Take& take : open) take({});
}

}  // namespace quorva
