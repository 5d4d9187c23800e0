// The one way to start a thread: named, and guarded so that a fault in it is recorded, not fatal.
#pragma once

#include <cstddef>
#include <functional>
#include <source_location>
#include <string>
#include <thread>

namespace quorva {

// `name` has at most 15 bytes, as the system holds no more; a longer one is refused with
// std::invalid_argument. Throws Error when no thread can be had.
// A fault of `body` is recorded as one of the place that started the thread (see base/panic.h).
[[nodiscard]] std::thread start_thread(std::string name, std::function<void()> body,
                                       std::source_location place = std::source_location::current());

// Calls `work` once for every number below `count`, on as many threads as the computer can run at once or as
// are given, and returns when all is done. A fault of `work` ends the thread that it happens on.
void share_work(const std::string& name, size_t count, const std::function<void(size_t)>& work,
                size_t most_threads = std::thread::hardware_concurrency());

}  // namespace quorva
