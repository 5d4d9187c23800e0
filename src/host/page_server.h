// Shows the pages in a browser on this computer, over the same
// commands and events as in the program's windows.
//
//   GET /...                         the page at that route
//   GET /events?token=...&page=ID    everything that the core tells the page ID, as a stream
//   POST /call?token=...&page=ID     one line for the core; its answer comes through the page's stream
//
// Only this computer can reach it, and only whoever knows the address with its random token can call.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "host/line_calls.h"

namespace quorva {

class PageServer {
 public:
  PageServer(LineCalls& calls, uint16_t port);  // Port 0 takes a free one. Throws Error.
  ~PageServer();

  std::string address() const;  // "http://127.0.0.1:8000"
  std::string url() const;      // With the token.
  void send_to_all(const std::string& line);

 private:
  struct Server;
  std::shared_ptr<Server> server_;
};

}  // namespace quorva
