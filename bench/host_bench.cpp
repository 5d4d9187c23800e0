// The whole program without windows.
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <stdexcept>
#include <string>

#include "bench/ratio.h"
#include "db/engine/database.h"
#include "db/index/file_index.h"
#include "os/folders.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using Clock = std::chrono::steady_clock;

// A program that answers every line with one line.
class Partner {
 public:
  // Starts the program with one pipe as its standard input and another as its standard output. Its
  // standard error stays that of the benchmark.
  explicit Partner(const std::string& program) {
    int to[2], from[2];
    // Close-on-exec keeps these ends out of other programs. If a partner started later held a copy
    // of to[1], this one would never see the end of its input.
    if (pipe2(to, O_CLOEXEC) || pipe2(from, O_CLOEXEC)) throw std::runtime_error("no pipe");
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    // The copies made by dup2 do not close on exec, so the program keeps just its standard input
    // and output.
    posix_spawn_file_actions_adddup2(&files, to[0], STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, from[1], STDOUT_FILENO);
    char* words[] = {const_cast<char*>(program.c_str()), nullptr};
    const int failure = posix_spawnp(&process_, program.c_str(), &files, nullptr, words, environ);
    posix_spawn_file_actions_destroy(&files);
    // This process must give up the program's ends. With from[1] still open here, a read would
    // wait for ever after the program has ended.
    close(to[0]);
    close(from[1]);
    to_ = to[1];
    from_ = from[0];
    if (failure) throw std::runtime_error(program + " does not start");
  }
  // Closing the pipe ends the program's input, which is its sign to stop. Waiting before that
  // would never return.
  ~Partner() {
    close(to_);
    close(from_);
    waitpid(process_, nullptr, 0);
  }

  // A line may come in pieces, so it reads on until a piece ends with a newline. This holds
  // because the partner sends nothing more until it is asked again.
  void read_line() {
    char text[4096];
    ssize_t length = 0;
    do {
      length = read(from_, text, sizeof text);
      if (length <= 0) throw std::runtime_error("the program ended");
    } while (text[length - 1] != '\n');
  }

  Clock::duration exchange(const std::string& line, int times) {
    const auto start = Clock::now();
    for (int i = 0; i < times; ++i) {
      if (write(to_, line.data(), line.size()) < 0) throw std::runtime_error("the program ended");
      read_line();
    }
    return Clock::now() - start;
  }

 private:
  pid_t process_ = 0;
  int to_ = -1, from_ = -1;
};

// The link leads to the running benchmark, and the host program is looked for in the same folder.
std::string host_program() {
  return std::filesystem::read_symlink("/proc/self/exe").replace_filename("quorva-host");
}

// Must come before a Partner starts, since the program inherits the environment as it is then. A
// set XDG_DATA_HOME would lead the data away from this home.
void live_in(const Sandbox& home) {
  setenv("HOME", home.path().c_str(), 1);
  unsetenv("XDG_DATA_HOME");
}

// Each command is sent when the one before is answered.
void quick_commands_in_a_row(benchmark::State& state) {
  const std::string line = R"({"id":1,"command":"get_setting","args":{"key":"ui_locale"}})"
                           "\n";
  const Sandbox home;
  live_in(home);
  Partner host(host_program());
  host.read_line();  // It is ready.
  Partner echo("cat");

  Clock::duration ours{}, theirs{};
  for (auto _ : state) {
    ours += host.exchange(line, 10'000);
    // cat does nothing with the lines, so its time is that of the pipes and of switching between
    // the processes.
    theirs += echo.exchange(line, 10'000);
  }
  tell_ratio(state, ours, "a bare pipe echo of the same lines", theirs, 5);
}
BENCHMARK(quick_commands_in_a_row)->Unit(benchmark::kMillisecond);

// The time is taken before the Partner is destroyed, so the program's end does not count.
Clock::duration start_in(const Sandbox& home) {
  live_in(home);
  const auto start = Clock::now();
  Partner host(host_program());
  host.read_line();
  return Clock::now() - start;
}

// Until "ready", with 200,000 known files.
void start_with_many_files(benchmark::State& state) {
  const Sandbox empty, full;
  start_in(empty);
  // Comes second so that HOME names the full folder when the files are added below.
  start_in(full);
  {
    const auto database = Database::open(database_file(), std::nullopt);
    const Connection db(database);
    // One transaction for all rows, instead of a commit for each of the 200,000.
    db.transaction([&] {
      for (int i = 0; i < 200'000; ++i) {
        const std::string path = fmt::format("/home/anna/Papers/{}/Invoice {} of May.pdf", i % 500, i);
        upsert_indexed_file(db, path, "", 1'700'000'000 + i, 50'000, 1);
      }
    });
  }
  // The first start after the rows were added is left out of the measurement.
  start_in(full);

  Clock::duration ours{}, theirs{};
  for (auto _ : state) {
    ours += start_in(full);
    theirs += start_in(empty);
  }
  tell_ratio(state, ours, "with no files", theirs, 1.5);
}
BENCHMARK(start_with_many_files)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorva
