// Signals of the desktop's library whose handler needs something of its own.
#pragma once

#include <glib-object.h>

#include <utility>

namespace quorva {

// `handler` gets a pointer to `data` as its last argument; the data goes when the object does.
template <class Data>
void connect_with(gpointer object, const char* signal, GCallback handler, Data data) {
  g_signal_connect_data(
      object, signal, handler, new Data(std::move(data)),
      [](gpointer data, GClosure*) { delete static_cast<Data*>(data); }, GConnectFlags{});
}

}  // namespace quorva
