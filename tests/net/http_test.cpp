/*
 * Sends real requests over the loopback address to servers that answer in odd, broken or endless
 * ways, and checks both what they receive and what the caller gets back. Most failures go through
 * outcome(), which turns an answer or an exception into one text to compare. Time limits are
 * tested with FixedClock, so that minutes pass in moments. A getaddrinfo of its own makes a name
 * lookup hang for as long as a test holds name_server.
 */
#include "net/http.h"

#include <dlfcn.h>
#include <gmock/gmock.h>
#include <netdb.h>

#include <atomic>
#include <future>
#include <latch>
#include <mutex>
#include <semaphore>
#include <string>
#include <thread>
#include <vector>

#include "base/clock.h"
#include "base/held_connections.h"
#include "tests/net/raw_server.h"

namespace {
std::mutex name_server;  // While a test holds it, the name server is silent.
}

// The library finds this one before the system's.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
  if (std::string_view(name) == "slow.test") {
    // Waits here while a test holds the mutex. Once that is released, the lookup ends with an
    // unknown name, so no thread stays behind for good.
    const std::lock_guard its_turn(name_server);
    return EAI_NONAME;
  }
  // RTLD_NEXT skips this definition and finds the system's; calling getaddrinfo by name would only
  // call this function again. Being static, it is looked up once.
  static const auto system = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  return system(name, service, hints, found);
}

namespace quorva {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;
using Caller = RawServer::Caller;

// No length is told, so the body lasts until the connection closes, and a test can send as much as
// it likes after this.
constexpr std::string_view kHead = "HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n";

std::vector<std::string> lines_of(HttpResponse& response) {
  std::vector<std::string> lines;
  while (const auto line = response.next_line()) lines.emplace_back(*line);
  return lines;
}

// What a call ended with: its answer, or the kind and text of its failure.
std::string outcome(const HttpRequest& request, const Run& run = {}) {
  // Only these two kinds of exception become text. Others pass through, on which the test with
  // std::range_error relies.
  try {
    return send(request, run).text();
  } catch (const HttpError& error) {
    // The kind is used as an index, so this order has to be that of the enum.
    const char* const kinds[] = {"cannot connect: ", "timed out: ", "other: "};
    return kinds[int(error.kind)] + std::string(error.what());
  } catch (const Stopped&) {
    return "stopped";
  }
}

TEST(HttpTest, WhoeverHoldsTheDatabaseWhileWaitingForAnAnswerEndsTheTest) {
  // Counted before EXPECT_DEATH, so that the process which is to die has the count, too. It has to
  // be taken back afterwards, or the next call would end the tests themselves.
  count_connection();
  EXPECT_DEATH(outcome({.url = "http://127.0.0.1:1"}), "waits while it holds the database");
  forget_connection();
  EXPECT_THAT(outcome({.url = "http://127.0.0.1:1"}), StartsWith("cannot connect"));
}

TEST(HttpTest, ARequestArrivesWholeAndItsAnswerComesBack) {
  std::string seen;
  RawServer server([&](Caller& caller) {
    // Written by the server's thread before it answers, and read by the test only after the answer
    // has come.
    seen = caller.read_request();
    // The interim answer 100 has to be skipped. The 404 comes without a reason, so "Not Found"
    // must be supplied on this side.
    caller.send("HTTP/1.1 100 Continue\r\n\r\nHTTP/1.1 404\r\nContent-Length: 4\r\n\r\nnone");
  });
  HttpRequest request = json_post(server.url() + "/under/path", R"({"a":1})");
  request.headers.push_back(bearer("secret"));
  HttpResponse response = send(request, quorva::Run());
  EXPECT_FALSE(response.ok());
  EXPECT_EQ(response.status_text(), "404 Not Found");
  EXPECT_EQ(response.text(), "none");
  EXPECT_THAT(seen, StartsWith("POST /under/path HTTP/1.1\r\n"));
  EXPECT_THAT(seen, HasSubstr("\r\nAuthorization: Bearer secret\r\n"));
  EXPECT_THAT(seen, HasSubstr("\r\nContent-Type: application/json\r\n"));
  EXPECT_THAT(seen, testing::EndsWith("\r\n\r\n{\"a\":1}"));
}

TEST(HttpTest, LinesAreWholeHoweverTheNetworkCutsThem) {
  // Each piece is a case: a line end with \r, empty lines, spaces in front, a byte that is not
  // UTF-8 and becomes U+FFFD, and a last line without an end, which is not handed on.
  const std::string body = "first\r\n\n  Grüße \xff\n\ndata: 1\n:ping\ndata:2\ndata: [DONE]\ncut sho";
  RawServer server([&](Caller& caller) {
    caller.read_request();
    caller.send(kHead);
    for (const char byte : body) caller.send({&byte, 1});
  });
  HttpResponse response = send({.url = server.url()}, quorva::Run());
  EXPECT_THAT(lines_of(response),
              ElementsAre("first", "Grüße \uFFFD", "data: 1", ":ping", "data:2", "data: [DONE]"));

  // Only lines that start with "data: ", space included, are events: ":ping" and "data:2" are
  // passed over. "[DONE]" is handed on like any other, and nothing after it is one.
  HttpResponse events = send({.url = server.url()}, quorva::Run());
  EXPECT_EQ(events.next_event(), "1");
  EXPECT_EQ(events.next_event(), "[DONE]");
  EXPECT_EQ(events.next_event(), std::nullopt);
}

TEST(HttpTest, ALineIsHandedOnWhileTheServerStillTalks) {
  std::latch heard(1);
  RawServer server([&](Caller& caller) {
    caller.read_request();
    caller.send(std::string(kHead) + "one\n");
    // The second line is sent only after the test has the first. A client that waited for the
    // whole answer would wait forever.
    heard.wait();
    caller.send("two\n");
  });
  HttpResponse response = send({.url = server.url()}, quorva::Run());
  EXPECT_EQ(response.next_line(), "one");
  heard.count_down();
  EXPECT_EQ(response.next_line(), "two");
}

TEST(HttpTest, AnAnswerWithoutATimeLimitMayTakeLongerThanItsConnection) {
  constexpr auto kToConnect = 15s;
  constexpr std::string_view kPieces[] = {kHead, "one\n", "two\n"};
  // Declared before the server, whose thread moves it on: the server is destroyed first and its
  // thread joined by then.
  FixedClock clock(wall_now());
  RawServer server([&](Caller& caller) {
    caller.read_request();
    for (const std::string_view text : kPieces) {
      // The pieces come at 15, 30 and 45 s by this clock. If the limit for connecting also held
      // for the answer, the call would fail.
      clock.advance(kToConnect);
      std::this_thread::sleep_for(10ms);  // A client that wrongly gives up does so before the next piece.
      caller.send(text);
    }
  });
  EXPECT_EQ(send({.url = server.url(), .limits = {.connect = kToConnect}}, quorva::Run()).text(),
            "one\ntwo\n");
}

TEST(HttpTest, AnAnswerThatBreaksOffIsAFailureAfterWhatArrived) {
  RawServer server([](Caller& caller) {
    caller.read_request();
    // Promises 100 bytes and sends 6. The whole line still arrives, but "tw" must not pass for
    // one.
    caller.send("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\none\ntw");
  });
  HttpResponse response = send({.url = server.url()}, quorva::Run());
  EXPECT_EQ(response.next_line(), "one");
  EXPECT_THROW(response.next_line(), HttpError);
  EXPECT_THROW(response.text(), HttpError);
  // The gentler way of reading gives an empty text where text() throws.
  EXPECT_EQ(response.text_if_readable(), "");
}

TEST(HttpTest, AnAnswerWithoutAnEndStopsAtItsLimits) {
  constexpr size_t kKilo = 1024;
  RawServer server([&](Caller& caller) {
    caller.read_request();
    caller.send(std::string(kHead) + "one\n" + std::string(300 * kKilo, 'x'));
  });
  // The body is 300 KiB and one short line. Reading by lines meets the line limit at 100 KiB,
  // before the body's 200 KiB could matter; reading it whole meets the body limit.
  const HttpRequest request{.url = server.url(), .limits = {.line = 100 * kKilo, .body = 200 * kKilo}};
  HttpResponse lines = send(request, quorva::Run());
  EXPECT_EQ(lines.next_line(), "one");
  EXPECT_THROW(lines.next_line(), HttpError);
  HttpResponse whole = send(request, quorva::Run());
  EXPECT_THROW(whole.text(), HttpError);
  // Without limits of its own the request takes all of it: 4 bytes for "one\n" and 307,200 for the
  // rest.
  EXPECT_EQ(send({.url = server.url()}, quorva::Run()).text().size(), 300 * kKilo + 4);
}

TEST(HttpTest, FailuresTellWhatFailed) {
  EXPECT_THAT(outcome({.url = "http://127.0.0.1:1"}), StartsWith("cannot connect: "));
  for (const char* no_address : {"nonsense://x", "http://a b"})
    EXPECT_THAT(outcome({.url = no_address}), StartsWith("other: ")) << no_address;
  // Reads and returns without an answer, which closes the connection.
  const RawServer rude([](Caller& caller) { caller.read_request(); });
  EXPECT_EQ(outcome({.url = rude.url()}), "other: the connection was lost");
}

TEST(HttpTest, ARefusalIsReadInWhateverItWasWritten) {
  const RawServer server([](Caller& caller) {
    caller.read_request();
    // The byte F1 is ñ in ISO 8859-1 and not valid UTF-8 here, so the text has to be converted by
    // the charset in the header.
    caller.send(
        "HTTP/1.1 599\r\nContent-Type: text/html; charset=iso-8859-1\r\nContent-Length: 3\r\n\r\nNo\xf1");
  });
  HttpResponse response = send({.url = server.url()}, quorva::Run());
  EXPECT_EQ(response.status_text(), "599 <unknown status code>");
  EXPECT_EQ(response.text_if_readable(), "Noñ");
}

TEST(HttpTest, AProxyIsNotAskedForThisComputer) {
  const RawServer proxy([](Caller& caller) {
    caller.read_request();
    caller.send(std::string(kHead) + "from the proxy");
  });
  const RawServer server([](Caller& caller) {
    caller.read_request();
    caller.send(std::string(kHead) + "from the server");
  });
  // The environment belongs to the whole process, so it is unset at the end, or later tests would
  // be sent to a proxy that is gone.
  setenv("http_proxy", proxy.url().c_str(), 1);
  EXPECT_EQ(outcome({.url = server.url()}), "from the server");
  EXPECT_EQ(outcome({.url = "http://localhost:" + std::to_string(server.port())}), "from the server");
  // This name need not exist: the request goes to the proxy, and its answer shows that the setting
  // was in force for the two calls before.
  EXPECT_EQ(outcome({.url = "http://elsewhere.test"}), "from the proxy");
  unsetenv("http_proxy");
}

// A port where nobody accepts and the queue is full: the system lets everybody wait.
class FullPort {
 public:
  FullPort() : socket_(::socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{
        .sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t length = sizeof address;
    bind(socket_.get(), reinterpret_cast<sockaddr*>(&address), length);
    // Even with a backlog of 0 Linux lets a connection into the queue, so the callers below have
    // to fill it.
    listen(socket_.get(), 0);
    getsockname(socket_.get(), reinterpret_cast<sockaddr*>(&address), &length);
    port_ = ntohs(address.sin_port);
    for (FileDescriptor& caller : queue_) {
      // Nonblocking, because connecting to the full queue would otherwise hang the constructor.
      caller = FileDescriptor(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0));
      connect(caller.get(), reinterpret_cast<sockaddr*>(&address), length);
    }
  }
  std::string url() const { return "http://127.0.0.1:" + std::to_string(port_); }

 private:
  FileDescriptor socket_;
  // Kept open as long as the port is needed, so that their places in the queue stay taken.
  FileDescriptor queue_[3];
  uint16_t port_ = 0;
};

// One address for each phase in which a call can hang: looking up the name, connecting, waiting
// for the answer, waiting for the rest of it, and reading one that does not end.
class HangingCallTest : public testing::Test {
 protected:
  // First, so that it is destroyed last. The counters also stand before the servers, whose threads
  // use them until they are joined.
  std::unique_lock<std::mutex> no_names{name_server};
  std::counting_semaphore<> asked{0};  // So many requests have reached a server.
  std::atomic<int> said = 0;           // So many lines has the one that talks on sent.
  FullPort full;
  RawServer silent{[this](Caller& caller) {
    caller.read_request();
    asked.release();
    caller.wait_until_gone();
  }};
  RawServer falls_silent{[this](Caller& caller) {
    caller.read_request();
    asked.release();
    caller.send(std::string(kHead) + "one\ntw");
    caller.wait_until_gone();
  }};
  RawServer talks_on{[this](Caller& caller) {
    caller.read_request();
    asked.release();
    caller.send(kHead);
    while (said < 1'000'000'000 && caller.send("and so on\n")) ++said;
  }};
};

// Were a stop not heard, or had it to wait for the other side, this would hang.
TEST_F(HangingCallTest, AStopEndsACallInEveryPhase) {
  for (const std::string& url :
       {std::string("http://slow.test"), full.url(), silent.url(), falls_silent.url(), talks_on.url()}) {
    // One run is stopped before its call starts, the other in the middle of it.
    const quorva::Run early, late;
    early.stop("user");
    EXPECT_EQ(outcome({.url = url}, early), "stopped") << url;
    auto call = std::async([&] { return outcome({.url = url}, late); });
    // A timeout is what is wanted here: the call still hangs when the stop comes.
    EXPECT_EQ(call.wait_for(30ms), std::future_status::timeout) << url;
    late.stop("user");
    EXPECT_EQ(call.get(), "stopped") << url;
  }
}

TEST_F(HangingCallTest, EveryPhaseHasItsTimeLimit) {
  struct Row {
    std::string url;
    bool is_heard;  // By a server.
    HttpLimits limits;
    const char* failure;
  };
  // Connecting, with the name lookup, ends after its own 15 s, however long the other limits are.
  // Silence counts against idle, before the answer as well as within it. The server that talks on
  // keeps idle from running out, so only total can end that call.
  const Row rows[] = {
      {"http://slow.test", false, {.total = 600s}, "cannot connect: timed out after 15 s"},
      {full.url(), false, {.idle = 180s}, "cannot connect: timed out after 15 s"},
      {silent.url(), true, {.idle = 180s}, "timed out: timed out after 180 s"},
      {falls_silent.url(), true, {.idle = 180s}, "timed out: timed out after 180 s"},
      {talks_on.url(), true, {.total = 600s, .idle = 180s}, "timed out: timed out after 600 s"},
  };
  for (const auto& [url, is_heard, limits, failure] : rows) {
    FixedClock clock(wall_now());
    auto call = std::async(std::launch::async, [&] { return outcome({.url = url, .limits = limits}); });
    // Takes the one signal that this call caused, so none is left over for the next row.
    if (is_heard) asked.acquire();  // Or it would still be connecting when the time passes.
    // Each round waits a real millisecond and then moves the clock by 10 s: 15 s are over after
    // two steps at the earliest, 180 s after eighteen.
    for (int said_before = 0; call.wait_for(1ms) != std::future_status::ready;) {
      // However busy the computer is, time passes only while the one that talks on does so.
      if (url != talks_on.url() || said > std::exchange(said_before, said)) clock.advance(10s);
    }
    EXPECT_EQ(call.get(), failure) << url;
  }
}

TEST(HttpTest, AStreamedBodyHasItsLengthOnceAndNoType) {
  for (const size_t size : {0, 5, 300'000}) {
    std::string seen;
    RawServer server([&](Caller& caller) {
      seen = caller.read_request();
      // The header is written in lower case and with spaces around its value; it is found by
      // another spelling and comes back as "7".
      caller.send("HTTP/1.1 429\r\nretry-after:  7 \r\nContent-Length: 0\r\n\r\n");
    });
    // Fills whatever room it is offered and never ends by itself, so only the length told
    // beforehand can end the body.
    const auto endless = [](std::span<char> piece) {
      std::ranges::fill(piece, 'x');
      return piece.size();
    };
    const HttpResponse response =
        send({.url = server.url(), .method = "PUT", .streamed_body = StreamedBody{size, endless}}, {});
    EXPECT_EQ(response.header("Retry-After"), "7");
    EXPECT_EQ(response.header("Backoff"), std::nullopt);
    EXPECT_THAT(seen, StartsWith("PUT / "));
    EXPECT_THAT(seen, HasSubstr("Content-Length: " + std::to_string(size) + "\r\n"));
    // The first place found is also the last, so Content-Length is there once and no Content-Type
    // beside it.
    EXPECT_EQ(seen.find("Content-"), seen.rfind("Content-"));
    EXPECT_EQ(seen.substr(seen.find("\r\n\r\n") + 4), std::string(size, 'x'));
  }
}

TEST(HttpTest, AStreamedBodyThatFailsOrEndsEarlyEndsTheRequest) {
  RawServer server([](Caller& caller) { caller.wait_until_gone(); });
  const auto put = [&](std::function<size_t(std::span<char>)> read) {
    return outcome(
        {.url = server.url(), .method = "PUT", .streamed_body = StreamedBody{10, std::move(read)}});
  };
  // A source that gives 0 bytes has ended. The server was promised 10, so the request cannot be
  // completed.
  EXPECT_EQ(put([](std::span<char>) -> size_t { return 0; }), "other: The body ended before its length");
  // An exception from the source reaches the caller as it is, not wrapped in an HttpError.
  EXPECT_THROW(put([](std::span<char>) -> size_t { throw std::range_error("the disk"); }), std::range_error);
}

TEST(HttpTest, AddressesOfThisComputer) {
  for (const char* url : {"http://localhost:1", "http://LOCALHOST", "https://127.0.0.1/x", "http://127.1",
                          "http://[::1]:8", "http://a.localhost", "localhost:1234"}) {
    EXPECT_TRUE(is_on_this_computer(url)) << url;
  }
  for (const char* url : {"http://localhost.evil.test", "http://127.0.0.1@evil.test", "http://128.0.0.1",
                          "http://127.0.0.1.evil.test", "http://evil.test/#localhost", ""}) {
    EXPECT_FALSE(is_on_this_computer(url)) << url;
  }
}

}  // namespace
}  // namespace quorva
