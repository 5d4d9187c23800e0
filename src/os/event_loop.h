// Work for the thread that runs a GLib loop, handed over by any other. It runs in the order in which it came.
#pragma once

#include <functional>

typedef struct _GMainContext GMainContext;

namespace quorva {

// Without a context it is the loop of the main thread.
void on_loop_thread(GMainContext* context, std::function<void()> work);

}  // namespace quorva
