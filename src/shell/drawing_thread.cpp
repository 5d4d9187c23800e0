#include "shell/drawing_thread.h"

#include <glib.h>

namespace quorva {

void on_drawing_thread(std::function<void()> work) {
  auto run = [](gpointer work) -> gboolean {
    (*static_cast<std::function<void()>*>(work))();
    return G_SOURCE_REMOVE;
  };
  auto forget = [](gpointer work) { delete static_cast<std::function<void()>*>(work); };
  g_idle_add_full(G_PRIORITY_DEFAULT, run, new std::function(std::move(work)), forget);
}

}  // namespace quorva
