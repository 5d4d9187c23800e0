/*
 * Passes the work on to on_loop_thread, moved rather than copied.
 */
#include "shell/drawing_thread.h"

#include <utility>

#include "os/event_loop.h"

namespace quorva {

void on_drawing_thread(std::function<void()> work) {
  on_loop_thread(nullptr, std::move(work));
}

}  // namespace quorva
