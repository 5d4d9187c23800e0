// A server that does with a connection whatever the test says, also what no server should do.
//
//   RawServer server([](RawServer::Caller& caller) {
//     caller.read_request();
//     caller.send("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nhi");
//   });
//   server.url()   // "http://127.0.0.1:40123"
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <thread>

#include "os/file_descriptor.h"

namespace quorva {

// Listens on a free loopback port and hands each connection to the test's function on a thread of
// its own.
class RawServer {
 public:
  class Caller {
   public:
    explicit Caller(int connection) : connection_(connection) {}

    // With its body, when the length of that is told.
    std::string read_request() {
      std::string request;
      // Until the head is complete the length is npos, so it reads on; afterwards it stops at the
      // end of the body or when the other side has gone.
      while (request.size() < length_of(request) && read_more(request)) {
      }
      return request;
    }
    bool send(std::string_view bytes) {  // False when the other side is gone.
      // Without MSG_NOSIGNAL, writing to a closed connection would raise SIGPIPE and end the whole
      // test program.
      return ::send(connection_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL) >= 0;
    }
    void wait_until_gone() {
      std::string ignored;
      while (read_more(ignored)) {
      }
    }

   private:
    bool read_more(std::string& text) {
      char bytes[4096];
      const ssize_t length = recv(connection_.get(), bytes, sizeof bytes, 0);
      if (length > 0) text.append(bytes, size_t(length));
      // An orderly end gives 0 and an error -1; both mean that no more will come.
      return length > 0;
    }
    static size_t length_of(const std::string& request) {
      const size_t head = request.find("\r\n\r\n");
      if (head == std::string::npos) return std::string::npos;
      const size_t told = request.find("Content-Length: ");
      // The name with its colon and space has 16 characters. With the head ending at 60 and a told
      // length of 7 the request has 60 + 4 + 7 = 71 bytes. A match behind the head belongs to the
      // body and does not count, nor does npos.
      return head + 4 + (told < head ? std::stoul(request.substr(told + 16)) : 0);
    }
    FileDescriptor connection_;
  };

  // Connections are served one after another.
  explicit RawServer(std::function<void(Caller&)> serve) : socket_(::socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{
        .sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t length = sizeof address;
    if (bind(socket_.get(), reinterpret_cast<sockaddr*>(&address), length) != 0 ||
        listen(socket_.get(), 8) != 0)
      throw std::runtime_error("no port for the test");
    // Port 0 let the system choose; this learns which one it took.
    getsockname(socket_.get(), reinterpret_cast<sockaddr*>(&address), &length);
    port_ = ntohs(address.sin_port);
    // Started last, when the socket and the port are ready.
    thread_ = std::thread([this, serve = std::move(serve)] {
      for (int connection; (connection = accept(socket_.get(), nullptr, nullptr)) >= 0;) {
        Caller caller(connection);
        serve(caller);
      }
    });
  }
  ~RawServer() {
    // Wakes the thread from accept(), which then fails and ends the loop. A function still serving
    // has to return first, or join() waits for it.
    shutdown(socket_.get(), SHUT_RDWR);
    thread_.join();
  }

  uint16_t port() const { return port_; }
  std::string url() const { return "http://127.0.0.1:" + std::to_string(port_); }

 private:
  FileDescriptor socket_;
  uint16_t port_ = 0;
  std::thread thread_;
};

}  // namespace quorva
