#include "os/child_process.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <linux/close_range.h>
#include <poll.h>
#include <signal.h>
#include <sys/eventfd.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <future>
#include <memory>

#include "base/held_connections.h"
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
    if (pipe2(ends, O_CLOEXEC) != 0) throw ChildStartError(errno);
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

// Texts as the system wants them: pointers, and a null behind the last.
class RawTexts {
 public:
  explicit RawTexts(std::vector<std::string> texts) : texts_(std::move(texts)) {
    for (std::string& text : texts_) pointers_.push_back(text.data());
    pointers_.push_back(nullptr);
  }
  RawTexts(const RawTexts&) = delete;
  char* const* get() const { return pointers_.data(); }

 private:
  std::vector<std::string> texts_;
  std::vector<char*> pointers_;
};

std::vector<std::string> environment_with(const std::map<std::string, std::string>& values) {
  std::vector<std::string> lines;
  for (const auto& [name, value] : values) lines.push_back(name + "=" + value);
  for (char** ours = environ; *ours; ++ours) {
    const std::string line = *ours;
    if (!values.contains(line.substr(0, line.find('=')))) lines.push_back(line);
  }
  return lines;
}

bool limit_memory(uint64_t bytes) {
  const rlimit memory{bytes, bytes};
  const rlimit core_file{0, 0};
  // A limit that is lower already cannot be raised, and serves as well.
  return setrlimit(RLIMIT_CORE, &core_file) == 0 && (setrlimit(RLIMIT_AS, &memory) == 0 || errno == EPERM);
}

// The new process: from here to the new program only calls that are safe whatever lock another thread of ours
// held at the fork. Answers what went wrong.
int become_program(const ChildCommand& command, const RawTexts& words, const RawTexts& environment,
                   Streams& streams, std::optional<pid_t> dies_with) {
  setsid();  // A process group of its own, so that all of it can be ended together.
  if (dies_with) prctl(PR_SET_PDEATHSIG, SIGKILL);
  if (dies_with && getppid() != *dies_with) return ESRCH;  // That one has died in between.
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
  if (!command.folder.empty() && chdir(command.folder.c_str()) != 0) return errno;
  if (command.memory_limit && !limit_memory(*command.memory_limit)) return errno;
  execvpe(words.get()[0], words.get(), environment.get());
  return errno;
}

pid_t start(const ChildCommand& command, Streams streams, std::optional<pid_t> dies_with) {
  expect_no_connection();
  if (command.words.empty()) throw ChildStartError(ENOENT);
  const RawTexts words(command.words);
  const RawTexts environment(environment_with(command.environment));

  Pipe failure;  // Closed by the start of the new program; until then it can tell why there was none.
  const pid_t child = fork();
  if (child < 0) throw ChildStartError(errno);
  if (child == 0) {
    const int report = fcntl(failure.write.get(), F_DUPFD_CLOEXEC, 3 + static_cast<int>(streams.more.size()));
    const int reason = become_program(command, words, environment, streams, dies_with);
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
  throw ChildStartError(reason);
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

// Takes all that is there now; closes the pipe when nothing can follow. A little beyond the limit it stops.
void take(FileDescriptor& pipe, std::string& into, size_t limit) {
  std::array<char, 64 * 1024> part;
  while (pipe && into.size() <= limit) {
    const ssize_t got = read(pipe.get(), part.data(), part.size());
    if (got > 0) into.append(part.data(), static_cast<size_t>(got));
    if (got < 0 && errno == EINTR) continue;
    if (got < 0 && errno == EAGAIN) return;
    if (got <= 0) pipe.close();
  }
}

// Hands over as much as the program takes now.
void give(FileDescriptor& pipe, std::string_view& rest) {
  while (!rest.empty()) {
    const ssize_t written = write(pipe.get(), rest.data(), rest.size());
    if (written < 0 && errno == EINTR) continue;
    if (written < 0 && errno == EAGAIN) return;
    // When it reads no more, that is its right.
    rest.remove_prefix(written < 0 ? rest.size() : static_cast<size_t>(written));
  }
}

int milliseconds_until(Clock::time_point end) {
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
  return static_cast<int>(std::clamp<int64_t>(left, 0, 60'000));
}

// A program that runs, with the pipes to it and what came through them.
class RunningChild {
 public:
  using End = ChildResult::End;

  RunningChild(const ChildCommand& command, const Run& run)
      : run_(run),
        output_limit_(command.output_limit),
        stopped_(eventfd(0, EFD_CLOEXEC)),
        pid_(start(command,
                   {command.input_file.value_or(input_.read.get()), output_.write.get(), errors_.write.get()},
                   getpid())),
        group_(pid_),
        ended_(static_cast<int>(syscall(SYS_pidfd_open, pid_, 0))) {
    if (!stopped_ || !ended_) throw ChildStartError(errno);
    input_.read.close();
    output_.write.close();
    errors_.write.close();
    for (const FileDescriptor* pipe : {&input_.write, &output_.read, &errors_.read}) never_wait(*pipe);
    wake_ = run.on_stop([this] { eventfd_write(stopped_.get(), 1); });
  }

  FileDescriptor& input() { return input_.write; }

  // Waits until there is news, or room for more input when that is asked. Answers why to wait no more.
  std::optional<End> wait(Clock::time_point time_end, bool has_input) {
    std::array<pollfd, 5> waits{{{ended_.get(), POLLIN, 0},
                                 {stopped_.get(), POLLIN, 0},
                                 {output_.read.get(), POLLIN, 0},
                                 {errors_.read.get(), POLLIN, 0},
                                 {has_input ? input_.write.get() : -1, POLLOUT, 0}}};
    poll(waits.data(), waits.size(), milliseconds_until(time_end));
    take_news();
    if (std::max(result.output.size(), result.errors.size()) > output_limit_) return End::kTooMuchOutput;
    if (waits[0].revents) return End::kExited;
    if (run_.stopped()) return End::kStopped;
    if (Clock::now() >= time_end) return End::kOutOfTime;
    return std::nullopt;
  }

  void end(End why) {
    const siginfo_t how = group_.end();
    take_news();
    result.end = why == End::kExited && how.si_code != CLD_EXITED ? End::kCrashed : why;
    result.code = how.si_status;
    for (std::string* said : {&result.output, &result.errors}) {
      said->resize(std::min(said->size(), output_limit_));
    }
  }

  ChildResult result;

 private:
  void take_news() {
    take(output_.read, result.output, output_limit_);
    take(errors_.read, result.errors, output_limit_);
  }

  const Run run_;
  const size_t output_limit_;
  Pipe input_, output_, errors_;
  const FileDescriptor stopped_;
  const pid_t pid_;
  ProcessGroup group_;
  const FileDescriptor ended_;
  std::shared_ptr<void> wake_;  // Last: it uses `stopped_`.
};

ChildCommand for_short_lines(ChildCommand command) {
  command.output_limit = 1024 * 1024;
  return command;
}

}  // namespace

ChildStartError::ChildStartError(int code) : Error(system_error(code)), code(code) {}

std::string ChildResult::exit_text() const {
  return fmt::format("{}: {}", end == End::kExited ? "exit status" : "signal", code);
}

ChildResult run_child(const ChildCommand& command, const Run& run) {
  // A quick program might end before anybody looked.
  if (run.stopped()) return {ChildResult::End::kStopped, 0, "", ""};
  const auto time_end = command.time_limit ? Clock::now() + *command.time_limit : Clock::time_point::max();
  const NoBrokenPipeSignal no_signal;
  RunningChild child(command, run);
  std::string_view rest = command.input;
  std::optional<ChildResult::End> end;
  while (!end) {
    give(child.input(), rest);
    if (rest.empty()) child.input().close();
    end = child.wait(time_end, !rest.empty());
  }
  child.end(*end);
  return std::move(child.result);
}

struct ChildConversation::State {
  RunningChild child;
  bool has_ended = false;
};

ChildConversation::ChildConversation(const ChildCommand& command, const Run& run)
    : state_(new State{{for_short_lines(command), run}}) {}

ChildConversation::~ChildConversation() = default;

void ChildConversation::say(std::string_view line) {
  const NoBrokenPipeSignal no_signal;
  const std::string whole = fmt::format("{}\n", line);
  std::string_view rest = whole;
  give(state_->child.input(), rest);
}

std::optional<std::string> ChildConversation::answer(std::chrono::milliseconds time_limit) {
  expect_no_connection();
  constexpr size_t kLongestLine = 8192;
  const auto time_end = Clock::now() + time_limit;
  auto& [child, has_ended] = *state_;
  std::string& said = child.result.output;
  while (true) {
    if (const size_t length = std::min(said.find('\n'), kLongestLine); length < said.size()) {
      const std::string line = said.substr(0, length);
      said.erase(0, length + 1);
      return line;
    }
    if (has_ended) return std::nullopt;
    const auto end = child.wait(time_end, false);
    child.result.errors.clear();
    has_ended = end.has_value();
    if (end) child.end(*end);
  }
}

const ChildResult& ChildConversation::ending() const {
  return state_->child.result;
}

void start_program(const std::vector<std::string>& words, const std::vector<int>& files,
                   std::chrono::milliseconds patience) {
  const FileDescriptor nothing(open("/dev/null", O_RDWR | O_CLOEXEC));
  const pid_t program = start({words}, {nothing.get(), nothing.get(), nothing.get(), files}, std::nullopt);

  // Somebody has to wait for its end, or the system would keep its remains as long as we run.
  auto ended = std::make_shared<std::promise<int>>();
  std::future<int> status = ended->get_future();
  start_thread("program-end", [ended, program] {
    int status = 0;
    waitpid(program, &status, 0);
    ended->set_value(status);
  }).detach();
  if (status.wait_for(patience) != std::future_status::ready) return;
  if (const int how = status.get(); how != 0) throw Error(kProgramFailed, {{"program", words[0]}});
}

}  // namespace quorva
