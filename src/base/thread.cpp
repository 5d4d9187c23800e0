#include "base/thread.h"

#include <pthread.h>

#include <stdexcept>
#include <system_error>

#include "base/error.h"
#include "base/log.h"

namespace quorva {
namespace {

constexpr size_t kLongestName = 15;

void run_guarded(const std::string& name, const std::function<void()>& body) {
  try {
    body();
  } catch (const std::exception& fault) {
    log_error("Thread {} ended by a fault: {}", name, fault.what());
  }
}

}  // namespace

std::thread start_thread(std::string name, std::function<void()> body) {
  if (name.size() > kLongestName) throw std::invalid_argument("Thread name too long: " + name);
  try {
    return std::thread([name = std::move(name), body = std::move(body)] {
      pthread_setname_np(pthread_self(), name.c_str());
      run_guarded(name, body);
    });
  } catch (const std::system_error& fault) {
    throw Error(std::string("The system gives no more threads: ") + fault.what());
  }
}

}  // namespace quorva
