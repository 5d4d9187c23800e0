#include "relay/relay.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <openssl/evp.h>
#include <openssl/sha.h>

#include <atomic>
#include <future>
#include <mutex>

#include "account/failures.h"
#include "base/clock.h"
#include "db/settings.h"
#include "net/endpoints.h"
#include "tests/net/raw_server.h"
#include "tests/sandbox.h"

namespace quorva::relay {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Property;
using testing::ResultOf;
using testing::Throws;
using testing::ThrowsMessage;

std::string http_answer(int status, std::string_view body) {
  return fmt::format("HTTP/1.1 {} X\r\nContent-Length: {}\r\n\r\n{}", status, body.size(), body);
}

std::string enrolled_at(const std::string& relay_url) {
  return http_answer(200, json::to_json_string(EnrollResp{"device-1", "the-secret", 1, "desk", relay_url}));
}

void accept_websocket(RawServer::Caller& caller, const std::string& request) {
  constexpr std::string_view kName = "Sec-WebSocket-Key: ";
  const std::string key =
      request.substr(request.find(kName) + kName.size(), 24) + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
  unsigned char hash[SHA_DIGEST_LENGTH], proof[32];
  SHA1(reinterpret_cast<const unsigned char*>(key.data()), key.size(), hash);
  EVP_EncodeBlock(proof, hash, sizeof hash);
  caller.send(fmt::format(
      "HTTP/1.1 101 X\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: {}\r\n\r\n",
      reinterpret_cast<const char*>(proof)));
}

class RelayTest : public testing::Test {
 protected:
  RelayTest() {
    setenv("XDG_DATA_HOME", home.path().c_str(), 1);
    tokens.use("old", "refresh");
  }

  std::unique_ptr<Relay> start(const RawServer& service) {
    set_service_address(service.url());
    return std::make_unique<Relay>(ToolSources{*db, index, nullptr}, tokens, nullptr);
  }

  Sandbox home;
  std::shared_ptr<Database> db = Database::open(home / "quorva.db", {});
  SearchIndexGate gate;
  search::IndexKeeper index{*db, gate};
  Tokens tokens{
      home / "auth.json", "", [](auto&&...) {
        return json::from_json<TokenResponse>(
            R"({"access_token":"new","refresh_token":"next","token_type":"Bearer","expires_in":900})");
      }};
};

TEST_F(RelayTest, AnEnrolmentRenewsTheSignInAndKeepsItsSecretUnreadable) {
  const RawServer service([](RawServer::Caller& caller) {
    const bool is_renewed = caller.read_request().find("Bearer new") != std::string::npos;
    caller.send(is_renewed ? enrolled_at("ws://127.0.0.1:1/socket") : http_answer(401, ""));
  });
  EXPECT_EQ(json::to_json_string(start(service)->enroll({})),
            R"({"opted_in":true,"enrolled":true,"device_name":"desk"})");
  EXPECT_THAT(*read_setting(db, "relay_device_secret"), Not(HasSubstr("the-secret")));
  EXPECT_EQ(stored_enrolment(db)->device_secret, "the-secret");
}

TEST_F(RelayTest, AnEnrolmentThatFailsStoresNothing) {
  struct Case {
    std::string answer;
    const char* why;
    const Phrase& phrase;
  };
  const Case cases[] = {
      {"", "Enrollment request failed: ", kServiceSilent},
      {http_answer(503, R"({"detail":"Later."})"), "Enrollment failed (503). Later.", kServiceSays},
      {http_answer(200, R"({"relay_device_id":"1"})"),
       "Could not parse the enrollment response: missing field `device_secret`", kServiceUnreadable},
      {enrolled_at("ws://relay.example/socket"), "It must begin with wss://.", kNoSafeAddress},
  };
  for (const auto& [answer, why, phrase] : cases) {
    const RawServer service([&answer = answer](RawServer::Caller& caller) {
      caller.read_request();
      caller.send(answer);
    });
    EXPECT_THAT([&] { start(service)->enroll({}); },
                Throws<Error>(AllOf(Property(&Error::what, HasSubstr(why)),
                                    ResultOf([&](const Error& error) { return error.is(phrase); }, true))));
    EXPECT_FALSE(relay_status(db).enrolled);
  }
}

TEST_F(RelayTest, NoTokenGoesToAnotherComputerWithoutTls) {
  const RawServer service([](RawServer::Caller&) {});
  setenv("QUORVA_API_BASE", "http://relay.example", 1);
  EXPECT_THAT([&] { start(service)->enroll({}); },
              ThrowsMessage<Error>(HasSubstr("It must begin with https://.")));
  unsetenv("QUORVA_API_BASE");
}

TEST_F(RelayTest, ASignOutDuringTheEnrolmentWinsAndWaitsForNobody) {
  std::unique_ptr<Relay> relay;
  std::promise<std::string> farewell;
  std::once_flag is_heard;  // The sign-out and the end of the enrolment may each send it.
  const RawServer service([&](RawServer::Caller& caller) {
    const std::string request = caller.read_request();
    if (request.starts_with("POST /api/v2/relay/enroll")) {
      relay->disconnect_without_waiting();
      caller.send(enrolled_at("ws://127.0.0.1:1/socket"));
    } else {
      std::call_once(is_heard, [&] { farewell.set_value(request); });
      caller.wait_until_gone();
    }
  });
  relay = start(service);
  EXPECT_FALSE(relay->enroll({}).enrolled);
  EXPECT_THAT(farewell.get_future().get(),
              AllOf(HasSubstr("/api/v2/relay/disconnect"), HasSubstr("the-secret")));
  relay.reset();
}

TEST_F(RelayTest, ASilentRelayIsCalledAnewAndTheEndWaitsForNoPause) {
  FixedClock clock(wall_now());
  std::atomic<int> connections = 0;
  const RawServer service([&](RawServer::Caller& caller) {
    accept_websocket(caller, caller.read_request());
    if (++connections == 1) caller.wait_until_gone();
  });
  store_enrolment(db, {"device-1", "the-secret", 1, "desk", "ws://127.0.0.1:1/socket"});
  const auto relay = start(service);
  relay->resume();
  while (connections == 0) std::this_thread::yield();
  while (connections < 2) {
    clock.advance(1s);
    std::this_thread::sleep_for(1ms);
  }
  // Time stands still from here on, so the pause after the second connection would never end.
}

TEST_F(RelayTest, AnEnrolmentThatCannotBeUsedIsDroppedAtTheStart) {
  const RawServer service([](RawServer::Caller&) { ADD_FAILURE() << "The secret went out."; });
  const std::pair<const char*, std::function<std::string(std::string)>> changes[] = {
      {"relay_device_secret", [](std::string secret) { return secret.erase(secret.size() - 8, 4); }},
      {"relay_service", [](std::string) { return "https://former.example"; }},
  };
  for (const auto& [key, change] : changes) {
    store_enrolment(db, {"device-1", "the-secret", 1, "desk", "ws://127.0.0.1:1/socket"});
    write_setting(db, key, change(*read_setting(db, key)));
    start(service)->resume();
    EXPECT_FALSE(relay_status(db).enrolled) << key;
  }
}

}  // namespace
}  // namespace quorva::relay
