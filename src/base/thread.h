// The one way to start a thread: named, and guarded so that a fault in it is recorded, not fatal.
#pragma once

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

}  // namespace quorva
