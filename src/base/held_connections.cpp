/*
 * Each thread has its own count, so a check needs no lock and sees only what its own thread holds.
 * A connection must therefore be counted and forgotten on the same thread, or one count stays
 * above zero and another falls below it.
 */
#include "base/held_connections.h"

#include <cstdlib>
#include <mutex>

#include "base/log.h"

#ifdef QUORVA_HAS_TESTS
#include <backtrace.h>
#endif

namespace quorva {
namespace {

thread_local int held_connections = 0;

#ifdef QUORVA_HAS_TESTS
std::string trace() {
  std::string lines;
  const auto add = [](void* lines, uintptr_t, const char* file, int line, const char*) {
    if (file) *static_cast<std::string*>(lines) += fmt::format("\n  {}:{}", file, line);
    return 0;
  };
  const auto fail = [](void*, const char*, int) {};
  // The 1 leaves out the frame of trace() itself.
  backtrace_full(backtrace_create_state(nullptr, true, fail, nullptr), 1, add, fail, &lines);
  return lines;
}
#endif

}  // namespace

void count_connection() {
  ++held_connections;
}

void forget_connection() {
  --held_connections;
}

void expect_no_connection() {
  if (held_connections == 0) return;
#ifdef QUORVA_HAS_TESTS
  log_error("A thread waits while it holds the database:{}", trace());
  std::abort();
#else
  static std::once_flag told;
  std::call_once(told, [] { log_warn("A thread waits while it holds the database"); });
#endif
}

}  // namespace quorva
