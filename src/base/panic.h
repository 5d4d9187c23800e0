// A panic is a fault of the program that nobody expected: an exception that no code is there for,
// std::terminate, or a fatal signal. The last one is kept in ~/.quorva/last_panic.txt, so that the next start
// can report it: "panic at src/sort/plan/plan.cpp:120: vector::_M_range_check".
#pragma once

#include <memory>
#include <optional>
#include <source_location>
#include <string>

namespace quorva {

// From now on every panic is recorded below this home folder; without one ("") nothing is. Called once,
// before there are other threads.
void install_panic_log(std::string home_folder);

// Once more, after a library has taken the fatal signals for itself: it may call us without a spare stack,
// and then a thread that has run out of stack leaves no record.
void take_fatal_signals();

// For the places that keep the program running when an unexpected exception arrives, threads and commands:
//
//   } catch (...) {
//     write_panic_log();
//   }
//
// Records and logs the exception that is being handled. `place` is where to look for the fault.
void write_panic_log(std::source_location place = std::source_location::current());

// The record of the last run, at most 4,000 characters of it. It is gone then.
std::optional<std::string> take_last_panic();

// A thread that has run out of stack needs another one to record that. `start_thread` gives it to each.
class SpareStack {
 public:
  SpareStack();
  ~SpareStack();
  SpareStack(const SpareStack&) = delete;
  SpareStack& operator=(const SpareStack&) = delete;

 private:
  std::unique_ptr<char[]> memory_;
};

}  // namespace quorva
