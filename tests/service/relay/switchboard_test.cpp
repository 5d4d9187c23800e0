// The relay's timing and its doubts about devices, with the service's real door and a test in the devices'
// place.
#include <fmt/format.h>
#include <glib.h>
#include <gmock/gmock.h>

#include <atomic>
#include <future>
#include <thread>

#include "net/http.h"
#include "net/websocket.h"
#include "os/file_descriptor.h"
#include "service/relay/assistants/grants.h"
#include "service/relay/calls.h"
#include "service/relay/devices/devices.h"
#include "tests/sandbox.h"
#include "tests/service/listen_anywhere.h"

namespace quorva::service {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

constexpr const char* kNotRunning = "Quorva is not running on the connected computer.";

class SwitchboardTest : public testing::Test {
 protected:
  SwitchboardTest() {
    add_relay_calls(server, office);
    door = std::thread([this] {
      while (!is_over) g_main_context_iteration(nullptr, true);
    });
  }
  ~SwitchboardTest() override {
    is_over = true;
    g_main_context_wakeup(nullptr);
    door.join();
  }

  std::unique_ptr<WebSocket> open_socket() {
    return std::make_unique<WebSocket>(websocket_url(server.address() + "/api/v2/relay/socket"),
                                       quorva::Run());
  }

  static std::string register_message(const relay::DeviceProof& proof) {
    return json::to_json_string(proof).replace(0, 1, R"({"type":"register",)");
  }

  std::unique_ptr<WebSocket> connect_device() {
    auto socket = open_socket();
    socket->send(register_message(add_device(office.database, ann, "desk")));
    EXPECT_EQ(socket->receive({}), R"({"type":"registered"})");
    return socket;
  }

  static int close_code_of(WebSocket& socket) {
    try {
      while (true) socket.receive({});
    } catch (const WebSocketError& closed) {
      return closed.close_code;
    }
  }

  // What the assistant reads.
  std::future<std::string> call_tool() {
    HttpRequest request =
        json_post(server.address() + "/mcp",
                  R"({"jsonrpc":"2.0","id":1,"method":"tools/call","params":{"name":"kg_stats"}})");
    request.headers.push_back(bearer(token));
    return std::async(std::launch::async, [request] { return send(request, {}).text(); });
  }

  static std::string result_for(const std::string& call, const std::string& text) {
    return fmt::format(R"({{"type":"tool_result","id":{},"ok":true,"result":"{}"}})",
                       *json::parse(call).count_at("/id"), text);
  }

  FixedClock clock{wall_now()};
  const Sandbox folder;
  Office office{folder.path()};
  const int listening = listen_anywhere();
  Server server{listening, folder.path()};
  const std::string ann = office.accounts.create("ann@example.com", "a long password", "", "").id;
  std::string token;
  std::atomic<bool> is_over = false;
  std::thread door;

  void SetUp() override {
    token = use_grant_code(office.database, start_grant(office.database, ann, {}), {})->access_token;
  }
};

TEST_F(SwitchboardTest, WhoDoesNotProveToBeADeviceIsHungUpOn) {
  const relay::DeviceProof device = add_device(office.database, ann, "desk");
  const std::pair<std::string, int> cases[] = {
      {register_message({device.relay_device_id, "guessed"}), relay::kRevoked},
      {R"({"type":"tool_result","id":1,"ok":true,"result":1})", 1008},
      {R"({"type":"register"})", 1008},
      {"[{", 1008},
  };
  for (const auto& [message, code] : cases) {
    const auto socket = open_socket();
    socket->send(message);
    EXPECT_EQ(close_code_of(*socket), code) << message;
  }

  const auto wordy = open_socket();
  wordy->send(register_message(device) + std::string(5000, ' '));
  EXPECT_THROW(wordy->receive({}), WebSocketError);

  const auto silent = open_socket();
  const auto registered = connect_device();
  clock.advance(10s);
  EXPECT_EQ(close_code_of(*silent), 1008);
  clock.advance(20s);
  EXPECT_EQ(registered->receive({}), R"({"type":"ping"})");
}

TEST_F(SwitchboardTest, WhoOpensManySocketsWithoutRegisteringGetsNoMore) {
  const auto registered = connect_device();
  std::vector<std::unique_ptr<WebSocket>> silent(100);
  for (auto& socket : silent) socket = open_socket();
  EXPECT_THROW(open_socket()->receive({}), WebSocketError);

  silent.front()->send(register_message(add_device(office.database, ann, "laptop")));
  EXPECT_EQ(silent.front()->receive({}), R"({"type":"registered"})");
  EXPECT_TRUE(connect_device());
  while (!silent.empty()) silent.pop_back();  // A thread lets go first of the socket that it has made last.
}

TEST_F(SwitchboardTest, AMessageInEndlessFragmentsIsCutOff) {
  const std::string host = server.address().substr(std::string_view("http://").size());
  sockaddr_in address{};
  socklen_t size = sizeof address;
  getsockname(listening, reinterpret_cast<sockaddr*>(&address), &size);
  const FileDescriptor line(::socket(AF_INET, SOCK_STREAM, 0));
  ASSERT_EQ(connect(line.get(), reinterpret_cast<sockaddr*>(&address), size), 0);
  const auto say = [&](const std::string& bytes) {
    return ::send(line.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL) > 0;
  };
  say("GET /api/v2/relay/socket HTTP/1.1\r\nHost: " + host +
      "\r\nConnection: Upgrade\r\nUpgrade: websocket\r\nSec-WebSocket-Version: 13\r\n"
      "Sec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\r\n\r\n");
  char answer[12];
  ASSERT_EQ(recv(line.get(), answer, sizeof answer, MSG_WAITALL), std::ssize(answer));
  ASSERT_EQ(std::string_view(answer, sizeof answer), "HTTP/1.1 101");

  // Frames of 2,048 bytes under a mask of zeros, none of them the last. Socket buffers hold a few thousand.
  const std::string rest_of_frame = std::string("\xfe\x08") + std::string(1 + 4 + 2048, '\0');
  int frames = 0;
  while (frames < 50'000 && say(char(frames == 0 ? 2 : 0) + rest_of_frame)) ++frames;
  EXPECT_LT(frames, 50'000);
}

TEST_F(SwitchboardTest, OnlyTheSocketThatWasAskedMayAnswerAndItsAnswerMayBeLong) {
  const auto older = connect_device();
  const auto newer = connect_device();
  auto answer = call_tool();
  const std::string call = newer->receive({});
  older->send(result_for(call, "forged"));
  older->send("Hang up on me, so that I know that you have read the other.");
  close_code_of(*older);

  const std::string long_text(200'000, 'x');
  newer->send(result_for(call, long_text));
  newer->send("The same here.");
  close_code_of(*newer);
  EXPECT_NE(answer.get().find(long_text), std::string::npos);
}

TEST_F(SwitchboardTest, ACallEndsWhenItsSocketClosesOrAfterThirtySeconds) {
  auto device = connect_device();
  auto unanswered = call_tool();
  device->receive({});
  clock.advance(30s);
  EXPECT_THAT(unanswered.get(), HasSubstr(kNotRunning));

  auto cut_off = call_tool();
  while (device->receive({}).find("tool_call") == std::string::npos) {
  }
  device.reset();
  EXPECT_THAT(cut_off.get(), HasSubstr(kNotRunning));
}

TEST_F(SwitchboardTest, ADeviceThatSleepsOrWasRevokedLosesItsLine) {
  auto device = connect_device();
  for (int ping = 0; ping < 2; ++ping) {
    clock.advance(30s);
    device->receive({});
  }
  clock.advance(30s);
  EXPECT_EQ(close_code_of(*device), 1001);

  device.reset();
  device = connect_device();
  office.accounts.remove(ann);
  clock.advance(30s);
  EXPECT_EQ(close_code_of(*device), relay::kRevoked);
}

TEST_F(SwitchboardTest, CodesAndTokensRunOut) {
  const std::string code = start_grant(office.database, ann, {});
  clock.advance(2min);
  EXPECT_FALSE(use_grant_code(office.database, code, {}));
  EXPECT_THAT(call_tool().get(), HasSubstr(kNotRunning));
  clock.advance(13min);
  EXPECT_THAT(call_tool().get(), HasSubstr("invalid_token"));
}

}  // namespace
}  // namespace quorva::service
