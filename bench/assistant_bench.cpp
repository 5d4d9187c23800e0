// The assistant's chat, answered by the scripted model server.
#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <atomic>
#include <chrono>
#include <future>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "assistant/commands.h"
#include "bench/ratio.h"
#include "db/engine/database.h"
#include "llm/service.h"
#include "net/endpoints.h"
#include "tests/bridge/run_command.h"
#include "tests/sandbox.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

using Clock = std::chrono::steady_clock;

// Measures two things about the assistant's chat: the CPU time spent on passing on a long streamed
// answer, against curl on the same stream, and the time that many calls take side by side, against
// a single one. A benchmark builds a Chat, which ties a command table to the model server inside a
// sandbox, tells the server what to play, and starts commands whose futures it waits for. Both
// sides are summed over the rounds and compared once, after the loop.
constexpr int kTokens = 100'000;
constexpr int kCalls = 200;

// Counts the events and drops their text. The counter is atomic, so events can come in on another
// thread than the one that takes the count.
struct EventCount : Events {
  void send_text(std::string_view, std::string) override { ++count; }
  std::atomic<int> count = 0;
};

class Chat {
 public:
  Chat() {
    set_service_address(server.url("service"));
    table_.manage(models_);
    table_.manage(tokens_);
    table_.manage(*database_);
    add_assistant_commands(table_);
    table_.open();
  }

  std::future<CommandAnswer> start(const char* command) {
    return start_command(table_, command, R"({"token":"t","messages":[],"currentPage":"/"})");
  }
  // Reads and resets in one step, so that no event is lost between the two and the next round
  // starts from zero.
  int take_event_count() { return events_.count.exchange(0); }

  ModelServer server;

 private:
  // The order of the members matters: the database and the tokens need the folder, models_ needs
  // tokens_, and table_ needs events_. Being last, table_ is destroyed before the things it
  // manages.
  Sandbox home_;
  std::shared_ptr<Database> database_ = Database::open(home_ / "quorva.db", {});
  Tokens tokens_{home_ / "auth.json", "", nullptr};
  LLMService models_{tokens_};
  EventCount events_;
  CommandTable table_{events_};
};

// Adds user and kernel time: 1.5 s and 0.25 s give 1.75 s.
Clock::duration cpu_time(const rusage& use) {
  const auto time = [](const timeval& part) {
    return std::chrono::seconds(part.tv_sec) + std::chrono::microseconds(part.tv_usec);
  };
  return time(use.ru_utime) + time(use.ru_stime);
}

Clock::duration own_cpu_time() {
  rusage use{};
  getrusage(RUSAGE_SELF, &use);
  return cpu_time(use);
}

Clock::duration cpu_time_of_curl(std::string url) {
  std::string words[] = {"curl", "-N", "-s", "-o", "/dev/null", "-d", "{}", std::move(url)};
  std::vector<char*> raw_words;
  for (std::string& word : words) raw_words.push_back(word.data());
  // The spawned program finds the end of its arguments by this null. The pointers lead into words,
  // which has to live until the spawn.
  raw_words.push_back(nullptr);
  pid_t process = 0;
  if (posix_spawnp(&process, "curl", nullptr, nullptr, raw_words.data(), environ))
    throw std::runtime_error("curl does not start");
  rusage use{};
  wait4(process, nullptr, 0, &use);
  return cpu_time(use);
}

// The braces are doubled because the text goes through fmt::format, which turns them into single
// ones and puts the number of tokens into Array({}).
constexpr const char* kManyTokens =
    R"([{{"path": "/api/v2/chat/stream/", "always": true,
          "compute": "() => {{ return {{text: Array({}).fill('token ')}} }}"}}])";

void stream_an_answer(benchmark::State& state) {
  Chat chat;
  chat.server.play(fmt::format(fmt::runtime(kManyTokens), kTokens));
  const std::string service = chat.server.url("service");

  Clock::duration ours{}, theirs{};
  for (auto _ : state) {
    const auto before = own_cpu_time();
    chat.start("chat_send_message_stream").wait();
    ours += own_cpu_time() - before;
    // The second curl asks for a path beside the stream, and so stands for the cost of starting
    // curl and making a request. What is left is the cost of the stream.
    theirs += cpu_time_of_curl(service + "/api/v2/chat/stream/") - cpu_time_of_curl(service + "/none");
    if (chat.take_event_count() != kTokens + 1) state.SkipWithError("The answer did not arrive whole.");
  }
  tell_ratio(state, ours, "curl -N on the same stream (CPU time)", theirs, 3);
}
BENCHMARK(stream_an_answer)->Unit(benchmark::kMillisecond);

// Starts all calls before it waits for the first, so the time is that of the slowest and not the
// sum.
Clock::duration ask_side_by_side(Chat& chat, int calls) {
  const auto start = Clock::now();
  std::vector<std::future<CommandAnswer>> answers;
  for (int i = 0; i < calls; ++i) answers.push_back(chat.start("chat_send_message"));
  for (auto& answer : answers) {
    if (!answer.get().ok) throw std::runtime_error("a call failed");
  }
  return Clock::now() - start;
}

// The server takes 200 ms for each answer.
void ask_side_by_side(benchmark::State& state) {
  Chat chat;
  chat.server.play(R"([{"always": true, "wait": 200}])");
  Clock::duration ours{}, theirs{};
  for (auto _ : state) {
    ours += ask_side_by_side(chat, kCalls);
    theirs += ask_side_by_side(chat, 1);
  }
  // One after another, 200 calls of 200 ms would take 40 s, which is 200 times a single call. The
  // limit of 3 leaves about 600 ms.
  tell_ratio(state, ours, "a single call", theirs, 3);
}
BENCHMARK(ask_side_by_side)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorva
