// The service's end of one websocket. Made, used and let go by the thread of the server only.
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>

#include "service/http/server.h"

namespace quorva::service {

class Socket {
 public:
  // Neither is called once this object has gone or close() was called, and both may let it go.
  struct Listener {
    std::function<void(std::string_view text)> heard;
    std::function<void()> closed;
  };

  Socket(SoupWebsocketConnection* connection, Listener listener);
  ~Socket();  // Closes it.
  Socket(const Socket&) = delete;

  void limit_messages(size_t bytes);  // A longer one closes the socket.
  void send(const std::string& text);
  void close(int code);

 private:
  bool is_open() const;

  SoupWebsocketConnection* const connection_;
  const Listener listener_;
};

}  // namespace quorva::service
