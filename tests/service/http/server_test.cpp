/*
 * Tests the server over real sockets on the loopback address. It works only while the default GLib
 * main context is turned, so each test that calls it does so in a loop, with the caller either on
 * another thread or reading without waiting. A FixedClock makes long silences pass at once. Two
 * tests need no server: one for work done beside the main thread, one for the limit on what a
 * request may hold.
 */
#include "service/http/server.h"

#include <glib.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "net/http.h"
#include "os/file_descriptor.h"
#include "os/file_store.h"
#include "service/http/steps.h"
#include "tests/sandbox.h"
#include "tests/service/listen_anywhere.h"

namespace quorva::service {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

TEST(ServerTest, WhoWaitsForAStreamHearsSomethingInTimeAndLearnsHowItEnds) {
  const Sandbox folder;
  FixedClock clock(WallTime(0s));
  Server server(listen_anywhere(), folder.path());
  std::promise<void> heard;
  server.post_stream("/think", [&](const Request&, const EventStream& events) -> Reply {
    clock.advance(15s);
    // Holds the answer back until the caller has read a first line, so the server itself must send
    // that line while the handler is still busy.
    heard.get_future().wait();
    events.send("At last");
    // Status 200 has already gone out by then, so the refusal can reach the caller only as a last
    // event in the stream.
    throw Refusal(502, "The model broke down.");
  });

  auto lines = std::async(std::launch::async, [&] {
    // Run is qualified because inside a test the bare name would find testing::Test::Run.
    HttpResponse answer = send(json_post(server.address() + "/think", "{}"), quorva::Run());
    std::vector<std::string> lines{std::to_string(answer.status())};
    while (const auto line = answer.next_line()) {
      // Only the status is in the list when the first line comes. A promise can be kept just once,
      // and a second set_value would throw.
      if (lines.size() == 1) heard.set_value();
      lines.emplace_back(*line);
    }
    return lines;
  });
  while (lines.wait_for(1ms) != std::future_status::ready) g_main_context_iteration(nullptr, false);
  EXPECT_THAT(lines.get(), ElementsAre("200", ": The answer is being made.", "data: At last",
                                       R"(data: {"error":"The model broke down."})"));
}

// Runs the server until the caller's connection is closed, while the clock runs fast. Answers what came.
std::string say_and_wait(const Server& server, FixedClock* clock, const std::string& said) {
  const FileDescriptor caller(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  // The port follows the last colon, as the scheme has one too.
  const auto port =
      static_cast<uint16_t>(std::stoi(server.address().substr(server.address().rfind(':') + 1)));
  const sockaddr_in address{
      .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
  // This succeeds before the server has accepted anything, since the kernel completes connections
  // to a listening socket by itself.
  EXPECT_EQ(connect(caller.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
  EXPECT_FALSE(write_all(caller.get(), said));
  std::string answer;
  while (answer.find("\r\n\r\n") == answer.npos) {
    g_main_context_iteration(nullptr, false);
    // Without a clock, time stands still for the server, and the loop ends with the blank line
    // after the headers.
    if (clock) clock->advance(1s);
    char bytes[512];
    // The server runs on this same thread, so a recv that waited would keep it from ever
    // answering. EAGAIN only means that nothing has come yet.
    const ssize_t count = recv(caller.get(), bytes, sizeof bytes, MSG_DONTWAIT);
    if (count == 0 || (count < 0 && errno != EAGAIN)) break;
    if (count > 0) answer.append(bytes, static_cast<size_t>(count));
  }
  return answer;
}

TEST(ServerTest, WhoFallsSilentIsHungUpOn) {
  const Sandbox folder;
  FixedClock clock(WallTime(0s));
  const Server server(listen_anywhere(), folder.path());
  // The caller stops before the first byte, in the middle of the headers, and after one of nine
  // promised bytes of the body. An error status or no answer at all will do, but the wait must
  // end.
  for (const char* said :
       {"", "GET /health HTTP/1.1\r\nHo", "POST / HTTP/1.1\r\nHost: a\r\nContent-Length: 9\r\n\r\n{"}) {
    EXPECT_THAT(say_and_wait(server, &clock, said), testing::Not(testing::HasSubstr(" 200 "))) << said;
  }
}

TEST(ServerTest, OthersHaveTheirTurnWhileALargeBodyIsRead) {
  std::promise<void> turn_of_others;
  Steps<int> reading = beside([&] {
    turn_of_others.get_future().wait();
    return 7;
  });
  // The work cannot end before the promise below is kept, so a do_next that waited for it would
  // hang here.
  EXPECT_FALSE(reading.do_next());
  turn_of_others.set_value();
  EXPECT_EQ(std::move(reading).finish(), 7);
}

TEST(ServerTest, NobodyFillsTheMemoryOfASharedServiceWithSmallValues) {
  Request request;
  // Builds "[[],[],[]...]", where three bytes of text make one more value, so the parsed form far
  // outgrows the body.
  request.body = "[[]";
  while (request.body.size() < 2 * kUsualBody) request.body += ",[]";
  request.body += "]";
  EXPECT_NO_THROW(request.read<json::Value>());  // In one's own service.
  request.caller = "192.0.2.1";
  EXPECT_THROW(request.read<json::Value>(), Refusal);
  // The commas lie inside one string that starts with an escaped quote. A check that took that
  // quote for the end of the string would count them as separators and refuse.
  request.body = R"(["\")" + std::string(2 * kUsualBody, ',') + R"("])";
  EXPECT_NO_THROW(request.read<json::Value>());
}

TEST(ServerTest, AWebsocketPassesTheSameGateAsEveryCall) {
  const Sandbox folder;
  Server server(listen_anywhere(), folder.path());
  server.websocket("/socket", [](const Request&, SoupWebsocketConnection*) {});
  const std::string own = "Host: " + server.address().substr(std::string_view("http://").size());
  const std::pair<std::string, const char*> cases[] = {
      {"Host: quorva.example", "403"}, {own + "\r\nOrigin: https://evil.example", "403"}, {own, "101"}};
  for (const auto& [headers, status] : cases) {
    const std::string handshake =
        "GET /socket HTTP/1.1\r\n" + headers +
        "\r\nConnection: Upgrade\r\nUpgrade: websocket\r\nSec-WebSocket-Version: 13\r\n"
        "Sec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\r\n\r\n";
    // In "HTTP/1.1 403 Forbidden" the status is the three characters from the ninth on.
    EXPECT_EQ(say_and_wait(server, nullptr, handshake).substr(9, 3), status) << headers;
  }
}

}  // namespace
}  // namespace quorva::service
