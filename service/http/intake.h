// Accepts connections, speaks TLS on them, and limits each request while it comes in.
//
// libsoup could listen by itself. But it reads a body of any size, waits for ever for a caller who says
// nothing, keeps the memory of every handshake that fails, and reads on as long as more comes, while
// everybody else waits. For the thread of the server only.
#pragma once

#include <libsoup/soup.h>

#include <cstddef>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "service/http/sharing.h"

namespace quorva::service {

inline constexpr size_t kLargestBody = 16 << 20;  // Of any call.

class Intake {
 public:
  // What is known of a request by its headers. A larger body is refused before it is read. Others are read in
  // pieces, and each waits for its turn.
  struct Expected {
    size_t largest_body;
    std::string line;  // See lines.h.
  };
  using Expect = std::function<Expected(SoupServerMessage*)>;
  using InTurn = std::function<void(const std::string& line, std::function<void()> read_piece)>;

  // Hands the connections of this socket to the server. Throws Error.
  Intake(SoupServer* server, int listening_socket, const std::optional<Sharing>& sharing, Expect expect,
         InTurn in_turn);
  ~Intake();
  Intake(const Intake&) = delete;

  uint16_t port() const { return port_; }

 private:
  class Arrival;
  struct Network {
    size_t arrivals = 0;  // Requests that are not read yet.
    size_t handshakes = 0;
    std::deque<std::shared_ptr<Arrival>> waiting;  // For their handshake.
  };
  using Networks = std::map<std::string, Network>;

  void accept(GSocketConnection* connection);
  void start_handshakes(Network& network);
  void hand_over(GIOStream* stream, std::shared_ptr<Arrival> arrival);

  SoupServer* const server_;
  const Expect expect_;
  const InTurn in_turn_;
  GTlsCertificate* const certificate_;  // None behind a reverse proxy, and for Quorva's own service.
  GSocketService* const listener_ = g_socket_service_new();
  uint16_t port_ = 0;
  const std::shared_ptr<Networks> networks_ = std::make_shared<Networks>();
  std::shared_ptr<Arrival> handed_over_;  // Until libsoup has made its message, which it does at once.
};

// Of a message that came in this way.
GSocket* socket_of(SoupServerMessage* message);

// What a network address counts as: with IPv6 one household has a whole /64.
std::string network_of(const std::string& address);

}  // namespace quorva::service
