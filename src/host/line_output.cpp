/*
 * Keeps the real standard output under a descriptor of its own and points the usual number at
 * standard error, until close() points it back.
 */
#include "host/line_output.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <string_view>

namespace quorva {

LineOutput::LineOutput() : out_(fcntl(STDOUT_FILENO, F_DUPFD_CLOEXEC, 3)) {
  dup2(STDERR_FILENO, STDOUT_FILENO);
  signal(SIGPIPE, SIG_IGN);  // A reader that went away must not end the program in the middle of its work.
}

void LineOutput::write(std::string line) {
  line += '\n';
  std::lock_guard lock(mutex_);
  // A pipe may take part of a line, or a signal may interrupt: the loop goes on with the rest.
  for (std::string_view rest = line; !rest.empty() && !closed_;) {
    const ssize_t written = ::write(out_, rest.data(), rest.size());
    if (written < 0 && errno != EINTR) return;
    if (written > 0) rest.remove_prefix(static_cast<size_t>(written));
  }
}

bool LineOutput::has_reader() const {
  // Even with no events asked for, poll() reports POLLERR and POLLHUP.
  pollfd out{.fd = out_, .events = 0, .revents = 0};
  return poll(&out, 1, 0) <= 0;
}

void LineOutput::close() {
  // Goes on without the lock after a second, as a stuck writer still holds it; closed_ is atomic
  // for that.
  std::unique_lock lock(mutex_, std::chrono::seconds(1));
  closed_ = true;
  dup2(out_, STDOUT_FILENO);
}

}  // namespace quorva
