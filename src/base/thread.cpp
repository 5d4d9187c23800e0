#include "base/thread.h"

#include <pthread.h>

#include <stdexcept>
#include <system_error>
#include <utility>

#include "base/error.h"
#include "base/panic.h"

namespace quorva {
namespace {

constexpr size_t kLongestName = 15;

}  // namespace

std::thread start_thread(std::string name, std::function<void()> body, std::source_location place) {
  if (name.size() > kLongestName) throw std::invalid_argument("Thread name too long: " + name);
  try {
    return std::thread([name = std::move(name), body = std::move(body), place]() mutable {
      pthread_setname_np(pthread_self(), name.c_str());
      const SpareStack spare_stack;
      try {
        std::exchange(body, nullptr)();  // What the body holds goes inside the guard too.
      } catch (...) {
        write_panic_log(place);
      }
    });
  } catch (const std::system_error& fault) {
    throw Error(std::string("The system gives no more threads: ") + fault.what());
  }
}

}  // namespace quorva
