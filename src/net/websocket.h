// A websocket client (RFC 6455) for texts. It stands on libsoup, because Debian's libcurl speaks none; only
// programs that use it load that library.
//
//   WebSocket socket("wss://example.com/line", run);
//   socket.send("Hello");
//   const std::string answer = socket.receive(run.child(10s));
//
// One thread makes it, uses it and lets it go. Every wait ends at once when its run is stopped; Stopped is
// thrown then. As in net/http.h, certificates are always checked, no redirect is followed, and this computer
// is never reached through a proxy.
#pragma once

#include <memory>
#include <string>

#include "base/error.h"
#include "base/task.h"

namespace quorva {

// "wss://example.com/x" for "https://example.com/x", "ws:" for "http:", and back. Other texts stay.
std::string websocket_url(const std::string& http_url);
std::string http_url(const std::string& websocket_url);

// There is no connection, or none any more. Its text is for the log.
class WebSocketError : public Error {
 public:
  explicit WebSocketError(const std::string& text, int close_code = 0)
      : Error(Sentence(text)), close_code(close_code) {}
  int close_code;  // What the other side gave as its reason; 0 when it gave none.
};

class WebSocket {
 public:
  WebSocket(const std::string& url, const Run& run);  // Throws WebSocketError.
  ~WebSocket();                                       // Closes it, and waits for nobody.

  // The text is UTF-8. What does not fit the line at once goes during the next receive(), which also tells
  // when the line is broken.
  void send(const std::string& text);
  // The next text, of at most 1 MiB. Throws WebSocketError when there will be none.
  std::string receive(const Run& run);

 private:
  struct Line;
  std::unique_ptr<Line> line_;
};

}  // namespace quorva
