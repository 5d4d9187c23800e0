// The web service.
#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "bench/ratio.h"
#include "net/endpoints.h"
#include "net/http.h"
#include "os/file_descriptor.h"
#include "service/calls.h"
#include "service/packs/catalogue.h"
#include "service/teams/teams.h"
#include "tests/sandbox.h"
#include "tests/stand-ins/model_server.h"

namespace quorva::service {
namespace {

using Clock = std::chrono::steady_clock;

// The port is in network byte order, so callers convert it with htons. With 0 the system picks a
// free one.
sockaddr_in loopback(uint16_t port = 0) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = port;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  return address;
}

// The socket already listens when it is returned, so a client that comes before the server's
// thread has started waits in the queue instead of being refused.
int listen_somewhere() {
  const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
  const sockaddr_in address = loopback();
  if (bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) || listen(socket, 8)) {
    throw std::runtime_error("no port");
  }
  return socket;
}

// Asks the system which port it picked, in the byte order of the computer.
int port_of(int socket) {
  sockaddr_in address{};
  socklen_t size = sizeof address;
  getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
  return ntohs(address.sin_port);
}

// A client that does nothing but wait.
class Client {
 public:
  explicit Client(const std::string& address)
      : host_(address.substr(address.rfind('/') + 1)),
        service_(loopback(htons(static_cast<uint16_t>(std::stoi(host_.substr(host_.find(':') + 1)))))) {}

  // Returns the time for all the calls together. Each has a connection of its own and starts when
  // the answer before it has been read to the end.
  Clock::duration ask(const std::string& path, const std::string& token, int times) {
    const std::string request =
        "GET " + path + " HTTP/1.1\r\nHost: " + host_ + "\r\nAuthorization: Bearer " + token + "\r\n\r\n";
    const auto start = Clock::now();
    for (int i = 0; i < times; ++i) {
      const FileDescriptor socket(::socket(AF_INET, SOCK_STREAM, 0));
      if (connect(socket.get(), reinterpret_cast<const sockaddr*>(&service_), sizeof service_) ||
          ::send(socket.get(), request.data(), request.size(), 0) < 0) {
        throw std::runtime_error("no service");
      }
      read_answer(socket);
    }
    return Clock::now() - start;
  }

 private:
  // Reads until the other side closes the connection, which is how it knows the end of an answer.
  // A service that kept the connection open would leave it waiting here.
  static void read_answer(const FileDescriptor& socket) {
    std::string answer;
    char part[4096];
    ssize_t got;
    while ((got = recv(socket.get(), part, sizeof part, 0)) > 0)
      answer.append(part, static_cast<size_t>(got));
    if (!answer.starts_with("HTTP/1.1 200")) throw std::runtime_error(answer);
  }

  const std::string host_;
  const sockaddr_in service_;
};

// The service on a thread of its own, and somebody who is signed in there.
struct RunningService {
  // The calls are added before the thread starts to serve them.
  RunningService() {
    add_calls(server, office, models);
    thread = std::jthread(
        [&](std::stop_token end) { server.run([&](SteadyTime) { return !end.stop_requested(); }); });
  }

  const Sandbox folder;
  Office office{folder.path()};
  Models models;
  // Made straight through the office, without a request, so it is there before the server is.
  const std::string token =
      office.sign_ins.start(office.accounts.create("anna@example.org", "correct horse", "Anna", "B"))
          .access_token;
  Server server{listen_somewhere(), folder.path()};
  // Last, so that it is destroyed first: a jthread asks its work to stop and waits for it, and
  // only then do the server and the office go. The function given to run() turns false once the
  // stop is requested.
  std::jthread thread;
};

void checks_of_a_sign_in(benchmark::State& state) {
  RunningService service;
  const std::string& token = service.token;
  Client client(service.server.address());
  Clock::duration ours{}, theirs{};
  // Both paths get the same header over the same kind of connection, so the cost of HTTP is on
  // both sides and the ratio shows what the profile call adds.
  for (auto _ : state) {
    ours += client.ask("/api/v2/users/me", token, 1'000);
    theirs += client.ask("/health", token, 1'000);
  }
  tell_ratio(state, ours, "asking for /health", theirs, 3);
}
BENCHMARK(checks_of_a_sign_in)->Unit(benchmark::kMillisecond);

// Fifty packs of one rule each, as long as this.
struct Marketplace : RunningService {
  // The base class is complete by now, so the service is already running while the packs are put
  // into its database.
  explicit Marketplace(size_t rule_size) {
    const Connection db(office.database);
    const std::string account = office.accounts.find_email("anna@example.org")->id;
    for (int i = 0; i < 50; ++i) {
      const std::string id = std::to_string(i);
      SyncRulePayload rule;
      rule.id = id;
      rule.name = "Invoices";
      rule.conditions = json::Value::Object{};
      rule.actions = json::Value::Array{json::Value::Object{
          {"type", "MOVE"}, {"params", json::Value::Object{{"to", std::string(rule_size, 'a')}}}}};
      // The rule is stored before the pack that names it by its id.
      put_account_rule(db, account, rule);
      publish_pack(*office.database, account,
                   {"Paperwork " + id, "Invoices go where they belong.", "Finance", {}, {id}})
          .finish();
    }
  }
};

void lists_of_packs(benchmark::State& state) {
  // 50 rules of 60,000 letters make 3 MB, against 500 letters in the small marketplace. A list
  // that carried or read the rules in full would show it in the ratio.
  Marketplace large(60'000), small(10);
  Client of_large(large.server.address()), of_small(small.server.address());
  Clock::duration ours{}, theirs{};
  for (auto _ : state) {
    ours += of_large.ask("/api/rulepacks/", large.token, 200);
    theirs += of_small.ask("/api/rulepacks/", small.token, 200);
  }
  tell_ratio(state, ours, "with small rules", theirs, 2);
}
BENCHMARK(lists_of_packs)->Unit(benchmark::kMillisecond);

// 24 KB in 40 messages: as much as a page stores.
std::string long_log() {
  json::Value::Array log;
  for (int i = 0; i < 40; ++i) {
    // 40 times 570 letters are 22,800, and the roles and quotes around them bring it to about 24
    // KB. The user speaks first and the two take turns.
    log.push_back(
        json::Value::Object{{"role", i % 2 ? "assistant" : "user"}, {"content", std::string(570, 'a')}});
  }
  return json::to_json_string(json::Value(std::move(log)));
}

void rounds_of_the_agent(benchmark::State& state) {
  // The model is declared before the service, so it outlives it, and the endpoint is replaced
  // before the service is built.
  const ModelServer model;
  model.play(R"([{"path": "/api/chat", "wait": 20, "always": true}])");
  replace_endpoints("ollama=" + model.url("ollama"));
  RunningService service;
  const std::string body = R"({"toolset":"v3","stream":false,"messages":)" + long_log() + "}";
  // Both sides get the same body and the same token. The answer is read in full before its status
  // is looked at, so that a failure can be thrown with its text.
  const auto post = [&](const std::string& url) {
    HttpRequest request = json_post(url, body);
    request.headers.push_back(bearer(service.token));
    HttpResponse response = send(request, Run());
    if (const std::string text = response.text(); !response.ok()) throw std::runtime_error(text);
  };

  Clock::duration ours{}, theirs{};
  for (auto _ : state) {
    // The two take turns call by call, so a slow spell of the computer falls on both.
    for (int i = 0; i < 100; ++i) {
      ours += time_of([&] { post(service.server.address() + "/api/v2/chat-home/agent"); });
      theirs += time_of([&] { post(model.url("ollama") + "/api/chat"); });
    }
  }
  tell_ratio(state, ours, "asking the model itself", theirs, 1.3);
}
BENCHMARK(rounds_of_the_agent)->Iterations(1)->Unit(benchmark::kMillisecond);

// One account sends pushes of 1 MB, sixteen at once, and somebody else asks for their profile meanwhile.
struct CrowdedService {
  CrowdedService() {
    add_calls(server, office, models);
    thread = std::jthread(
        [&](std::stop_token end) { server.run([&](SteadyTime) { return !end.stop_requested(); }); });
  }

  std::string sign_up(const std::string& email) {
    return office.sign_ins.start(office.accounts.create(email, "correct horse", "", "")).access_token;
  }

  void push_until(const std::atomic<bool>& is_over, const std::string& token, const std::string& device) {
    // Each round sends 1,000 new events: "0:0:d0" to "999:0:d0", then from "1000:0:d0" on. The
    // device at the end keeps the stamps of the sixteen senders apart. 1,000 names of 800 letters,
    // with the fields around them, come to about 1 MB.
    for (int first = 0; !is_over; first += 1'000) {
      json::Value::Array events;
      for (int i = first; i < first + 1'000; ++i) {
        const std::string stamp = std::to_string(i) + ":0:" + device;
        events.push_back(json::Value::Object{
            {"id", stamp},
            {"hlc", stamp},
            {"operation", "update"},
            {"targetType", "entity"},
            {"targetId", stamp},
            {"payload", json::Value::Object{{"name", std::string(800, 'a')}, {"kind", "person"}}}});
      }
      HttpRequest request = json_post(
          server.address() + "/api/v2/sync/push/",
          json::to_json_string(json::Value::Object{{"deviceId", device}, {"events", std::move(events)}}));
      request.headers = {bearer(token), "X-Team-ID: " + team};
      HttpResponse response = send(request, Run());
      // Once it is over, a push that fails no longer matters. Before that, the exception leaves
      // the thread's function and ends the whole program.
      if (const std::string text = response.text(); !response.ok() && !is_over)
        throw std::runtime_error(text);
    }
  }

  const Sandbox folder;
  // The order matters: the office has to know the service's address when it is built, so the
  // socket is opened first to learn the port, and the server gets that same socket later.
  const int socket = listen_somewhere();
  const Sharing sharing{"http://127.0.0.1:" + std::to_string(port_of(socket))};
  Office office{folder.path(), sharing};
  Models models;
  Server server{socket, folder.path(), sharing};
  // Set before the first push starts and not changed after, since the sixteen threads read it
  // without a lock.
  std::string team;
  std::jthread thread;
};

void calls_beside_a_greedy_account(benchmark::State& state) {
  CrowdedService service;
  const std::string anna = service.sign_up("anna@example.org"), eve = service.sign_up("eve@example.org");
  service.team =
      create_team(service.office.database, service.office.accounts.find_email("eve@example.org")->id, "Eve's",
                  "eve@example.org")
          .id;
  Client client(service.server.address());
  const auto median_call = [&] {
    std::vector<Clock::duration> times(101);
    for (Clock::duration& time : times) {
      std::this_thread::sleep_for(
          std::chrono::milliseconds(7));  // Or it would come in the same breath as the last.
      time = client.ask("/api/v2/users/me", anna, 1);
    }
    // Puts the median of the 101 times in place 50 without sorting the rest, so a few calls that
    // were held up do not count.
    std::ranges::nth_element(times, times.begin() + 50);
    return times[50];
  };

  Clock::duration crowded{}, quiet{};
  for (auto _ : state) {
    quiet += median_call();
    // Declared before the threads that read it, so it outlives them. They are joined at the end of
    // each iteration, which is why it has to be true by then; each finishes the push it is in.
    std::atomic<bool> is_over = false;
    std::vector<std::jthread> pushes;
    for (int i = 0; i < 16; ++i) {
      // The device is copied into each thread, while the flag and the token are shared.
      pushes.emplace_back(
          [&, device = "d" + std::to_string(i)] { service.push_until(is_over, eve, device); });
    }
    // Gives the pushes time to get going before the crowded calls are measured.
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    crowded += median_call();
    is_over = true;
  }
  tell_ratio(state, crowded, "in a quiet service", quiet, 20);
}
// Once only, as a second iteration would take its quiet time from a database already filled by the
// pushes.
BENCHMARK(calls_beside_a_greedy_account)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorva::service
