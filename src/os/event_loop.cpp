#include "os/event_loop.h"

#include <glib.h>

#include <utility>

namespace quorva {

void on_loop_thread(GMainContext* context, std::function<void()> work) {
  const GSourceFunc run = [](gpointer work) -> gboolean {
    (*static_cast<std::function<void()>*>(work))();
    return G_SOURCE_REMOVE;
  };
  const GDestroyNotify forget = [](gpointer work) { delete static_cast<std::function<void()>*>(work); };
  GSource* source = g_idle_source_new();
  g_source_set_priority(source, G_PRIORITY_DEFAULT);
  g_source_set_callback(source, run, new std::function(std::move(work)), forget);
  g_source_attach(source, context);
  g_source_unref(source);
}

}  // namespace quorva
