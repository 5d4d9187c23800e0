// Walks every call that a shared service has, as somebody who sends thirty of them at once, some as large as
// they may be. Somebody else's then waits for one more of them at most. A new call is found by itself.
#include <glib.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <mutex>

#include "base/clock.h"
#include "base/patterns.h"
#include "net/endpoints.h"
#include "os/file_descriptor.h"
#include "service/calls.h"
#include "service/teams/members.h"
#include "service/teams/teams.h"
#include "tests/sandbox.h"
#include "tests/service/listen_anywhere.h"

namespace quorva::service {
namespace {

constexpr size_t kAtOnce = 30;

sockaddr_in address_of(int socket) {
  sockaddr_in address{};
  socklen_t size = sizeof address;
  getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
  return address;
}

// Who talks to a server that runs on the same thread.
class Caller {
 public:
  Caller(const sockaddr_in& service, std::string text) : text_(std::move(text)) {
    EXPECT_EQ(connect(socket_.get(), reinterpret_cast<const sockaddr*>(&service), sizeof service), 0);
    while (g_main_context_iteration(nullptr, false)) {  // Or the next ones would have to knock again.
    }
  }

  // The text up to that length, while the server takes it.
  void say(size_t length) {
    while (said_ < length) {
      const ssize_t count =
          ::send(socket_.get(), text_.data() + said_, length - said_, MSG_DONTWAIT | MSG_NOSIGNAL);
      if (count > 0) said_ += static_cast<size_t>(count);
      g_main_context_iteration(nullptr, false);
      if (count < 0 && errno != EAGAIN) return;
    }
  }
  // Without letting the server read. Answers how much that was.
  size_t say_what_fits() {
    const size_t before = said_;
    for (ssize_t count = 1; count > 0; said_ += static_cast<size_t>(std::max<ssize_t>(count, 0)))
      count = ::send(socket_.get(), text_.data() + said_, text_.size() - said_, MSG_DONTWAIT | MSG_NOSIGNAL);
    return said_ - before;
  }
  void say_all_but_the_last_byte() { say(text_.size() - 1); }
  void say_the_last_byte() { EXPECT_EQ(::send(socket_.get(), &text_.back(), 1, MSG_NOSIGNAL), 1); }

  std::string status() {
    std::string answer;
    char bytes[4096];
    while (answer.find('\r') == answer.npos) {
      g_main_context_iteration(nullptr, false);
      const ssize_t count = recv(socket_.get(), bytes, sizeof bytes, MSG_DONTWAIT);
      if (count == 0 || (count < 0 && errno != EAGAIN)) return "none";
      if (count > 0) answer.append(bytes, static_cast<size_t>(count));
    }
    return answer.substr(0, answer.find('\r')).substr(std::string_view("HTTP/1.1 ").size(), 3);
  }

 private:
  const FileDescriptor socket_{::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)};
  const std::string text_;
  size_t said_ = 0;
};

class GreedyTest : public testing::Test {
 protected:
  struct Person {
    std::string id, token, team;
  };

  GreedyTest() {
    replace_endpoints("ollama=http://127.0.0.1:1;lmstudio=http://127.0.0.1:1");
    add_calls(server, office, models);
  }

  Person person(const std::string& email) {
    const Account account = office.accounts.find_email(email)
                                ? *office.accounts.find_email(email)
                                : office.accounts.create(email, "correct horse battery", "", "");
    const auto teams = teams_of(office.database, account.id);
    const std::string team =
        teams.empty() ? create_team(office.database, account.id, "Team", email).id : teams[0].team;
    return {account.id, office.sign_ins.start(account).access_token, team};
  }

  std::string request(const Server::Call& call, const Person& caller, size_t body_size) const {
    const std::string path =
        Pattern("<.+?>").replace_all(call.route, [&](const PatternMatch&) { return caller.team; });
    std::string head = call.method + " " + path + " HTTP/1.1\r\nHost: " + sharing.address.substr(7) +
                       "\r\nAuthorization: Bearer " + caller.token + "\r\nX-Team-ID: " + caller.team +
                       "\r\nX-Forwarded-For: " + call.route + caller.id + "\r\n";
    if (call.method == "GET") return head + "\r\n";
    std::string body =
        R"({"locked_settings": [], "events": [], "rules": [], "rule_ids": [], "files": [], "messages": [],
                           "device_id": "d", "deviceId": "d", "name": "Mine", "content": "Mine", "filler": ")";
    if (body_size > body.size() + 2) body.append(body_size - body.size() - 2, 'x');
    body += "\"}";
    return head + "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
  }

  // An account that has used more time waits for one that has used less, and on a busy machine chance decides
  // that. Here each turn takes as long as any other.
  const FixedClock clock{wall_now()};
  Sandbox folder;
  const int socket = listen_anywhere();
  const sockaddr_in place = address_of(socket);
  const Sharing sharing{.address = "http://127.0.0.1:" + std::to_string(ntohs(place.sin_port)),
                        .is_sign_up_open = true};
  Office office{folder.path(), sharing};
  Models models;
  Server server{socket, folder.path(), sharing};
};

TEST_F(GreedyTest, NobodyWaitsForMoreThanOneCallOfSomebodyElse) {
  const Person ann = person("ann@example.org");
  std::mutex mutex;
  bool ann_waits = false;
  size_t eves_waiting = 0, most_waiting = 0;
  size_t turns_before_ann = 0, most_before_ann = 0;
  server.watch_turns([&](const std::string& line, bool is_its_turn) {
    const std::lock_guard hold(mutex);
    if (line == "account " + ann.id) {
      ann_waits = !is_its_turn;
      turns_before_ann = 0;
      most_waiting = std::max(most_waiting, eves_waiting);
    } else {
      is_its_turn ? --eves_waiting : ++eves_waiting;
      turns_before_ann += ann_waits && is_its_turn;
      most_before_ann = std::max(most_before_ann, turns_before_ann);
    }
  });

  for (const Server::Call& call : server.calls()) {
    const std::string name = call.method + " " + call.route;
    const Person eve = person("eve@example.org");  // One of the calls deletes the account.
    std::vector<std::unique_ptr<Caller>> callers;
    for (size_t i = 0; i < kAtOnce; ++i) {
      // Three are enough to fill every turn, and thirty would take the test minutes.
      callers.push_back(std::make_unique<Caller>(place, request(call, eve, i < 3 ? call.largest_body : 0)));
      callers.back()->say_all_but_the_last_byte();
    }
    callers.push_back(std::make_unique<Caller>(place, request(call, ann, 0)));
    callers.back()->say_all_but_the_last_byte();
    most_before_ann = 0;
    for (const auto& caller : callers) caller->say_the_last_byte();
    for (const auto& caller : callers)
      EXPECT_THAT(caller->status(), testing::Not(testing::AnyOf("none", "413", "500"))) << name;
    EXPECT_LE(most_before_ann, 1u) << name;

    if (call.method == "GET") continue;
    Caller too_large(place, request(call, eve, call.largest_body + 1).substr(0, 4096));
    too_large.say_all_but_the_last_byte();
    EXPECT_EQ(too_large.status(), "413") << name;
  }
  EXPECT_GE(most_waiting, kAtOnce / 2);
}

// A server that reads on while more comes has no time for others.
TEST_F(GreedyTest, NobodyWaitsForLargeBodiesOfSomebodyElse) {
  const Server::Call upload{"POST", "/api/rules/sync/", 8 << 20};
  const Person eve = person("eve@example.org");
  std::vector<std::unique_ptr<Caller>> eves;
  for (size_t i = 0; i < kAtOnce; ++i)
    eves.push_back(std::make_unique<Caller>(place, request(upload, eve, upload.largest_body)));
  Caller ann(place, request({"GET", "/health", 0}, person("ann@example.org"), 0));
  size_t lie_ready = 0;
  for (const auto& caller : eves) lie_ready += caller->say_what_fits();
  ann.say_what_fits();
  EXPECT_EQ(ann.status(), "200");
  size_t were_read = 0;
  for (const auto& caller : eves) were_read += caller->say_what_fits();
  EXPECT_LT(were_read, lie_ready / 2);
}

// A list of 200,000 words took a tenth of a second to read, and so did each of the next ones.
TEST_F(GreedyTest, NobodyWaitsWhileManyValuesAreRead) {
  const Person eve = person("eve@example.org");
  for (const auto& [filler, status] : {std::pair{'x', "200"}, {',', "413"}}) {
    std::string text =
        request({"PATCH", "/api/v2/teams/<team>/policy/", kUsualBody}, eve, filler == 'x' ? 0 : kUsualBody);
    const size_t begin = text.find("xxx"), end = text.rfind('x');
    if (begin != text.npos) text.replace(begin, end - begin, "\"" + std::string(end - begin - 1, filler));
    Caller caller(place, text);
    caller.say(text.size());
    EXPECT_EQ(caller.status(), status);
  }
}

}  // namespace
}  // namespace quorva::service
