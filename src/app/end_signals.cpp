#include "app/end_signals.h"

#include <signal.h>
#include <sys/eventfd.h>

#include <chrono>
#include <cstdlib>
#include <thread>
#include <utility>

#include "base/log.h"
#include "base/thread.h"
#include "os/system_error.h"

namespace quorva {
namespace {

constexpr std::chrono::seconds kLongestEnd{10};  // The system's own patience is often only a little longer.

int asked = -1;  // An eventfd: a signal handler may do no more than write to one.

void on_end_signal(int) {
  const int before = errno;
  eventfd_write(asked, 1);
  errno = before;
}

}  // namespace

void quit_on_signals(std::function<void()> quit) {
  asked = eventfd(0, EFD_CLOEXEC);
  if (asked < 0) throw system_error();
  start_thread("end-signals", [quit = std::move(quit)] {
    eventfd_t times;
    while (eventfd_read(asked, &times) != 0) {
    }
    log_info("The system asks Quorva to end");
    quit();
    std::this_thread::sleep_for(kLongestEnd);
    std::_Exit(1);
  }).detach();

  // Handlers, because blocked signals would stay blocked in the programs that we start.
  for (const int number : {SIGTERM, SIGHUP, SIGINT}) {
    struct sigaction action {};
    sigaction(number, nullptr, &action);
    if (action.sa_handler == SIG_IGN) continue;  // Started with nohup, for one.
    action = {};
    action.sa_handler = on_end_signal;
    action.sa_flags = SA_RESTART;
    sigaction(number, &action, nullptr);
  }
}

}  // namespace quorva
