#include "os/child_process.h"

#include <fcntl.h>
#include <linux/close_range.h>
#include <poll.h>
#include <signal.h>
#include <sys/eventfd.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <future>
#include <memory>

#include "base/thread.h"
#include "os/file_descriptor.h"
#include "os/system_error.h"

namespace quorva {
namespace {

using Clock = std::chrono::steady_clock;

struct Pipe {
  FileDescriptor read;
  FileDescriptor write;

  Pipe() {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) throw system_error();
    read = FileDescriptor(ends[0]);
    write = FileDescriptor(ends[1]);
  }
};

struct Streams {
  int input;
  int output;
  int errors;
  std::vector<int> more = {};  // They get the numbers from 3 on.
};

// The new process: from here to the new program only calls that are safe whatever lock another thread of ours
// held at the fork. Answers what went wrong.
int become_program(char* const* words, const char* folder, Streams& streams, bool dies_with_us) {
  setsid();  // A process group of its own, so that all of it can be ended together.
  if (dies_with_us) prctl(PR_SET_PDEATHSIG, SIGKILL);
  sigset_t none;
  sigemptyset(&none);
  sigprocmask(SIG_SETMASK, &none, nullptr);
  signal(SIGPIPE, SIG_DFL);

  if (dup2(streams.input, STDIN_FILENO) < 0 || dup2(streams.output, STDOUT_FILENO) < 0 ||
      dup2(streams.errors, STDERR_FILENO) < 0) {
    return errno;
  }
  const int more = static_cast<int>(streams.more.size());
  for (int& file : streams.more) {
    if ((file = fcntl(file, F_DUPFD, 3 + more)) < 0) return errno;  // One may stand where another has to go.
  }
  close_range(3, ~0u, CLOSE_RANGE_CLOEXEC);
  for (int i = 0; i < more; ++i) {
    if (dup2(streams.more[static_cast<size_t>(i)], 3 + i) < 0) return errno;
  }
  if (*folder && chdir(folder) != 0) return errno;
  execvp(words[0], words);
  return errno;
}

pid_t start(const std::vector<std::string>& words, const std::string& folder, Streams streams,
            bool dies_with_us) {
  if (words.empty()) throw system_error(ENOENT);
  std::vector<char*> raw_words;
  for (const std::string& word : words) raw_words.push_back(const_cast<char*>(word.c_str()));
  raw_words.push_back(nullptr);

  Pipe failure;  // Closed by the start of the new program; until then it can tell why there was none.
  const pid_t child = fork();
  if (child < 0) throw system_error();
  if (child == 0) {
    const int report = fcntl(failure.write.get(), F_DUPFD, 3 + static_cast<int>(streams.more.size()));
    const int reason = become_program(raw_words.data(), folder.c_str(), streams, dies_with_us);
    [[maybe_unused]] const ssize_t told = write(report, &reason, sizeof reason);
    _exit(127);
  }

  failure.write.close();
  int reason = 0;
  ssize_t got;
  do {
    got = read(failure.read.get(), &reason, sizeof reason);
  } while (got < 0 && errno == EINTR);
  if (got == 0) return child;
  waitpid(child, nullptr, 0);
  throw system_error(reason);
}

// Writing to a program that has stopped reading must not end ours: the signal is held back and thrown away.
class NoBrokenPipeSignal {
 public:
  NoBrokenPipeSignal() {
    sigemptyset(&pipe_);
    sigaddset(&pipe_, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &pipe_, &before_);
  }
  ~NoBrokenPipeSignal() {
    const timespec no_wait{};
    if (!sigismember(&before_, SIGPIPE)) sigtimedwait(&pipe_, nullptr, &no_wait);
    pthread_sigmask(SIG_SETMASK, &before_, nullptr);
  }

 private:
  sigset_t pipe_;
  sigset_t before_;
};

// A started program and all that it started. They end at the latest when this goes.
class ProcessGroup {
 public:
  explicit ProcessGroup(pid_t leader) : leader_(leader) {}
  ProcessGroup(const ProcessGroup&) = delete;
  ~ProcessGroup() {
    if (!ended_) end();
  }

  // Answers how the leader ended, by itself or by this.
  siginfo_t end() {
    ended_ = true;
    // First the signal, then the wait: as long as nobody waited for it, no other process can get its number.
    kill(-leader_, SIGKILL);
    siginfo_t how{};
    while (waitid(P_PID, static_cast<id_t>(leader_), &how, WEXITED) != 0 && errno == EINTR) {
    }
    return how;
  }

 private:
  pid_t leader_;
  bool ended_ = false;
};

void never_wait(const FileDescriptor& file) {
  fcntl(file.get(), F_SETFL, O_NONBLOCK);
}

// Takes all that is there now; closes the pipe when nothing can follow.
void take(FileDescriptor& pipe, std::string& into) {
  std::array<char, 64 * 1024> part;
  while (pipe) {
    const ssize_t got = read(pipe.get(), part.data(), part.size());
    if (got > 0) into.append(part.data(), static_cast<size_t>(got));
    if (got < 0 && errno == EINTR) continue;
    if (got < 0 && errno == EAGAIN) return;
    if (got <= 0) pipe.close();
  }
}

// Hands over as much as the program takes now; closes the pipe after the last byte.
void give(FileDescriptor& pipe, std::string_view& rest) {
  while (!rest.empty()) {
    const ssize_t written = write(pipe.get(), rest.data(), rest.size());
    if (written < 0 && errno == EINTR) continue;
    if (written < 0 && errno == EAGAIN) return;
    if (written < 0) break;  // It reads no more. That is its right.
    rest.remove_prefix(static_cast<size_t>(written));
  }
  pipe.close();
}

int milliseconds_until(std::optional<Clock::time_point> end) {
  if (!end) return -1;
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(*end - Clock::now()).count();
  return static_cast<int>(std::clamp<int64_t>(left, 0, 60'000));
}

}  // namespace

ChildResult run_child(const ChildCommand& command, const Run& run) {
  const auto time_end = command.time_limit ? std::optional(Clock::now() + *command.time_limit) : std::nullopt;
  const NoBrokenPipeSignal no_signal;
  Pipe input, output, errors;
  const FileDescriptor stopped(eventfd(0, EFD_CLOEXEC));
  if (!stopped) throw system_error();

  const pid_t child = start(command.words, command.folder.string(),
                            {input.read.get(), output.write.get(), errors.write.get()}, true);
  ProcessGroup group(child);
  const FileDescriptor ended(static_cast<int>(syscall(SYS_pidfd_open, child, 0)));
  if (!ended) throw system_error();
  input.read.close();
  output.write.close();
  errors.write.close();
  for (const FileDescriptor* pipe : {&input.write, &output.read, &errors.read}) never_wait(*pipe);
  const auto wake = run.on_stop([&] { eventfd_write(stopped.get(), 1); });

  ChildResult result;
  std::string_view rest = command.input;
  give(input.write, rest);
  while (true) {
    std::array<pollfd, 5> waits{{{ended.get(), POLLIN, 0},
                                 {stopped.get(), POLLIN, 0},
                                 {output.read.get(), POLLIN, 0},
                                 {errors.read.get(), POLLIN, 0},
                                 {input.write.get(), POLLOUT, 0}}};
    poll(waits.data(), waits.size(), milliseconds_until(time_end));
    take(output.read, result.output);
    take(errors.read, result.errors);
    if (waits[0].revents) break;
    if (input.write) give(input.write, rest);
    if (run.stopped()) result.end = ChildResult::End::kStopped;
    if (time_end && Clock::now() >= *time_end) result.end = ChildResult::End::kOutOfTime;
    if (result.end != ChildResult::End::kExited) break;
  }

  const siginfo_t how = group.end();
  take(output.read, result.output);
  take(errors.read, result.errors);
  result.code = how.si_status;
  if (result.end == ChildResult::End::kExited && how.si_code != CLD_EXITED) {
    result.end = ChildResult::End::kCrashed;
  }
  return result;
}

void start_program(const std::vector<std::string>& words, const std::vector<int>& files) {
  const FileDescriptor nothing(open("/dev/null", O_RDWR | O_CLOEXEC));
  const pid_t program = start(words, "", {nothing.get(), nothing.get(), nothing.get(), files}, false);

  // Somebody has to wait for its end, or the system would keep its remains as long as we run.
  auto ended = std::make_shared<std::promise<int>>();
  std::future<int> status = ended->get_future();
  start_thread("program-end", [ended, program] {
    int status = 0;
    waitpid(program, &status, 0);
    ended->set_value(status);
  }).detach();
  if (status.wait_for(std::chrono::milliseconds(500)) != std::future_status::ready) return;
  if (const int how = status.get(); how != 0) throw Error(words[0] + " failed");
}

}  // namespace quorva
