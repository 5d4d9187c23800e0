// A socket for a Server under test, at a port that is free.
#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>

namespace quorva::service {

inline int listen_anywhere() {
  const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  sockaddr_in address{
      .sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
  bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address);
  listen(socket, 5);
  return socket;
}

}  // namespace quorva::service
