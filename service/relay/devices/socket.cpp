#include "service/relay/devices/socket.h"

#include <libsoup/soup.h>

#include <exception>
#include <utility>

#include "base/panic.h"

namespace quorva::service {
namespace {

// The function is a copy, since it may end the socket that holds it. No exception may pass through the
// library.
template <class... Arguments>
void tell(std::function<void(Arguments...)> listener, Arguments... arguments) {
  try {
    listener(arguments...);
  } catch (const std::exception&) {
    write_panic_log();
  }
}

}  // namespace

Socket::Socket(SoupWebsocketConnection* connection, Listener listener)
    : connection_(g_object_ref(connection)), listener_(std::move(listener)) {
  const auto heard = +[](SoupWebsocketConnection*, gint, GBytes* bytes, Socket* socket) {
    gsize size = 0;
    const void* data = g_bytes_get_data(bytes, &size);
    tell(socket->listener_.heard, std::string_view(static_cast<const char*>(data), size));
  };
  const auto closed = +[](SoupWebsocketConnection*, Socket* socket) { tell(socket->listener_.closed); };
  g_signal_connect(connection_, "message", G_CALLBACK(heard), this);
  g_signal_connect(connection_, "closed", G_CALLBACK(closed), this);
}

// The connection lives until its closing handshake is over, or the other side would never read the close
// code. The library ends that handshake after five seconds.
Socket::~Socket() {
  close(SOUP_WEBSOCKET_CLOSE_NORMAL);
  if (soup_websocket_connection_get_state(connection_) == SOUP_WEBSOCKET_STATE_CLOSED) {
    g_object_unref(connection_);
  } else {
    g_signal_connect(connection_, "closed", G_CALLBACK(g_object_unref), nullptr);
  }
}

void Socket::limit_messages(size_t bytes) {
  soup_websocket_connection_set_max_incoming_payload_size(connection_, bytes);
}

void Socket::send(const std::string& text) {
  if (is_open()) soup_websocket_connection_send_text(connection_, text.c_str());
}

void Socket::close(int code) {
  g_signal_handlers_disconnect_by_data(connection_, this);
  if (is_open()) soup_websocket_connection_close(connection_, static_cast<gushort>(code), nullptr);
}

bool Socket::is_open() const {
  return soup_websocket_connection_get_state(connection_) == SOUP_WEBSOCKET_STATE_OPEN;
}

}  // namespace quorva::service
