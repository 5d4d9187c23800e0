// 10,000 quick commands in a row, each sent when the one before is answered, against the same lines through a
// bare pipe echo: at most 5 times as long.
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

#include "tests/sandbox.h"

namespace {

// Starts the host program and cat, each behind two pipes, and compares how long they take to
// answer the same lines. The host gets a home folder made for this run and has to report once
// before the first command is sent. Then the two take turns, round by round, and the best round of
// each goes into the ratio that is printed.
constexpr int kCommands = 10'000;
constexpr int kRounds = 5;
constexpr char kLine[] = R"({"id":1,"command":"get_setting","args":{"key":"ui_locale"}})"
                         "\n";

// A program that answers every line with one line.
class Partner {
 public:
  explicit Partner(const std::string& program) {
    int to[2], from[2];
    // Close-on-exec keeps the ends of the host's pipes out of cat, which starts later. Otherwise
    // closing to_ would not end the host's input.
    if (pipe2(to, O_CLOEXEC) || pipe2(from, O_CLOEXEC)) throw std::runtime_error("no pipe");
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, to[0], STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, from[1], STDOUT_FILENO);
    char* words[] = {const_cast<char*>(program.c_str()), nullptr};
    if (posix_spawnp(&process_, program.c_str(), &files, nullptr, words, environ))
      throw std::runtime_error(program);
    posix_spawn_file_actions_destroy(&files);
    // The program has its own copies of these two. Unless they are closed here, read_line would
    // not notice that the program has ended.
    close(to[0]);
    close(from[1]);
    to_ = to[1];
    from_ = from[0];
  }
  // The end of its input makes the program stop, so the pipe is closed before the wait.
  ~Partner() {
    close(to_);
    waitpid(process_, nullptr, 0);
  }

  // Reads pieces until one ends with a newline, so an answer may be longer than the buffer.
  void read_line() {
    char text[4096];
    ssize_t length = 0;
    do {
      length = read(from_, text, sizeof text);
      if (length <= 0) throw std::runtime_error("the program ended");
    } while (text[length - 1] != '\n');
  }

  double seconds() {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < kCommands; ++i) {
      // The size of the array includes the closing null character, which must not be sent.
      if (write(to_, kLine, sizeof kLine - 1) < 0) throw std::runtime_error("the program ended");
      read_line();
    }
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  }

 private:
  pid_t process_ = 0;
  int to_ = -1, from_ = -1;
};

}  // namespace

int main() {
  const quorva::Sandbox home;
  // Both variables are set before the host starts, as it gets its environment at that moment.
  setenv("HOME", home.path().c_str(), 1);
  setenv("XDG_DATA_HOME", (home / "data").c_str(), 1);

  Partner host(std::filesystem::read_symlink("/proc/self/exe").replace_filename("quorva-host"));
  host.read_line();  // It is ready.
  Partner echo("cat");

  // Larger than any real time, so the first round replaces it.
  double commands = 1e9, echoes = 1e9;
  for (int round = 0; round < kRounds; ++round) {
    // The best round counts, since other programs on the computer can only make a round longer.
    commands = std::min(commands, host.seconds());
    echoes = std::min(echoes, echo.seconds());
  }
  // With 0.6 s for the commands and 0.2 s for the echoes it prints 3.0.
  std::printf("quick commands: %.1f times a bare pipe echo (at most 5)\n", commands / echoes);
}
