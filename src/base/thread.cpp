/*
 * Starts named threads that log what their body throws, and on top of that shares numbered work
 * among threads that draw from one counter.
 */
#include "base/thread.h"

#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <stdexcept>
#include <system_error>
#include <utility>
#include <vector>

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
    throw ProgramError(std::string("The system gives no more threads: ") + fault.what());
  }
}

void share_work(const std::string& name, size_t count, const std::function<void(size_t)>& work,
                size_t most_threads) {
  std::atomic<size_t> next = 0;
  const auto take_turns = [&] {
    // With a count of 3, the draws 0, 1 and 2 do work, and a thread that draws 3 or more ends.
    for (size_t i = next++; i < count; i = next++) work(i);
  };
  std::vector<std::thread> threads;
  // hardware_concurrency may answer 0, hence the least of one thread; a count of 0 starts none.
  const size_t wanted = std::min(count, std::max<size_t>(most_threads, 1));
  try {
    while (threads.size() < wanted) threads.push_back(start_thread(name, take_turns));
  } catch (const Error&) {
    if (threads.empty()) throw;  // Else the others do it.
  }
  // The threads use `next` and `work` by reference, so they must be done before this function
  // returns.
  for (std::thread& thread : threads) thread.join();
}

}  // namespace quorva
