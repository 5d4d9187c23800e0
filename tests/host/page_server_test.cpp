/*
 * Runs a `PageServer` on the loopback address and talks to it in plain HTTP over real sockets. A
 * page first opens an event stream under its name, then posts its calls; the post returns only a
 * status, and the answer itself comes down the stream along with the desktop's events. The fixture
 * takes the port and the token out of the server's URL, since both are needed to build a request
 * that gets through.
 */
#include "host/page_server.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>

#include "host/line_desktop.h"

namespace quorva {
namespace {

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// One connection to the server, and what comes back as it comes.
class Connection {
 public:
  Connection(uint16_t port, const std::string& request) : socket_(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    EXPECT_EQ(connect(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    send(request);
  }
  ~Connection() { close(socket_); }

  void send(const std::string& request) {
    EXPECT_EQ(write(socket_, request.data(), request.size()), static_cast<ssize_t>(request.size()));
  }

  // Everything up to and with `end`.
  std::string read_until(std::string_view end) {
    // Reads byte by byte so that nothing after `end` is taken from the socket; the next call goes
    // on from there. If the connection closes first, what came until then is returned.
    std::string text;
    for (char c; !text.ends_with(end) && read(socket_, &c, 1) == 1;) text += c;
    return text;
  }

 private:
  int socket_;
};

class PageServerTest : public testing::Test {
 protected:
  void SetUp() override {
    table.quick("echo", {"text"}, [](std::string text) { return text; });
    table.open();
    desktop.add_listener([&](const std::string& line) { server.send_to_all(line); });
    const std::string url = server.url();  // http://127.0.0.1:PORT/?token=TOKEN
    // `stoi` stops at the slash: from ":8080/?token=ab" it gets 8080, and the token is what
    // follows the first equals sign.
    port = static_cast<uint16_t>(std::stoi(url.substr(url.rfind(':') + 1)));
    token = url.substr(url.find('=') + 1);
    own_host = "Host: 127.0.0.1:" + std::to_string(port) + "\r\n";
  }

  std::string status(const std::string& request_line, const std::string& headers,
                     const std::string& body = "") {
    Connection connection(port, request_line + " HTTP/1.1\r\n" + headers +
                                    "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body);
    // "HTTP/1.1 " is 9 characters long, so the three after it are the status code.
    return connection.read_until("\r\n").substr(9, 3);
  }

  LineDesktop desktop;
  CommandTable table{desktop};
  LineCalls calls{table, desktop.dialogs()};
  // Port 0 lets the system choose a free one, which the URL then names.
  PageServer server{calls, 0};
  uint16_t port = 0;
  std::string token, own_host;
};

TEST_F(PageServerTest, APageGetsAnswersAndEventsThroughItsStream) {
  Connection stream(port, "GET /events?page=a&token=" + token + " HTTP/1.1\r\n" + own_host + "\r\n");
  // The event below is sent only once the stream's headers are here, so the page is known to be
  // listening.
  EXPECT_THAT(stream.read_until("\r\n\r\n"), HasSubstr("text/event-stream"));

  desktop.send(Event<int>{"counted"}, 7);
  EXPECT_THAT(stream.read_until("\n\n"), HasSubstr(R"(data: {"event":"counted","payload":7})"));

  const std::string call = R"({"id":1,"command":"echo","args":{"text":"hello"}})";
  EXPECT_EQ(status("POST /call?page=a&token=" + token, own_host, call), "200");
  EXPECT_THAT(stream.read_until("\n\n"), HasSubstr(R"(data: {"id":1,"result":"hello"})"));
  EXPECT_EQ(status("POST /call?page=b&token=" + token, own_host, call), "409");  // No stream, so no answer.
}

TEST_F(PageServerTest, APageSendsManyCallsOverOneConnection) {
  Connection stream(port, "GET /events?page=a&token=" + token + " HTTP/1.1\r\n" + own_host + "\r\n");
  stream.read_until("\r\n\r\n");
  const std::string call =
      "POST /call?page=a&token=" + token + " HTTP/1.1\r\n" + own_host + "Content-Length: 2\r\n\r\n{}";
  Connection connection(port, call);
  EXPECT_THAT(connection.read_until("\r\n\r\n"), HasSubstr("200"));
  // The same socket again: the server must have read exactly the 2 bytes of the first body and
  // left the connection open.
  connection.send(call);
  EXPECT_THAT(connection.read_until("\r\n\r\n"), HasSubstr("200"));
}

TEST_F(PageServerTest, OnlyItsOwnPagesReachTheCore) {
  const std::string call = "POST /call?page=a&token=" + token;
  const std::string own_origin = "Origin: http://127.0.0.1:" + std::to_string(port) + "\r\n";
  // Here 409 is the good outcome: the request passed the checks on host, origin and token and
  // failed only because page a has no stream. The refused ones get 403.
  EXPECT_EQ(status(call, own_host + own_origin), "409");
  EXPECT_EQ(status(call, own_host + "Origin: http://example.com\r\n"), "403");
  EXPECT_EQ(status(call, own_host + "Origin: null\r\n"), "403");
  EXPECT_EQ(status(call, "Host: example.com:" + std::to_string(port) + "\r\n"), "403");
  EXPECT_EQ(status("POST /call?page=a&token=" + token.substr(1), own_host), "403");
  EXPECT_EQ(status("GET /events?page=a", own_host), "403");
}

TEST_F(PageServerTest, EveryRouteShowsThePages) {
  // Pages are given out without a token, and a route such as `/info` gets one too, but an unknown
  // asset is a 404.
  EXPECT_EQ(status("GET /", own_host), "200");
  EXPECT_EQ(status("GET /info?path=%2Fa", own_host), "200");
  EXPECT_EQ(status("GET /assets/nothing.js", own_host), "404");
}

TEST(PageServerPort, ATakenPortIsRefused) {
  LineDesktop desktop;
  CommandTable table(desktop);
  LineCalls calls(table, desktop.dialogs());
  PageServer first(calls, 0);
  const std::string url = first.url();
  // `first` still holds its port here, so the second server must throw from its constructor.
  EXPECT_THROW(PageServer(calls, static_cast<uint16_t>(std::stoi(url.substr(url.rfind(':') + 1)))), Error);
}

}  // namespace
}  // namespace quorva
