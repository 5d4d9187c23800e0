// Other programs that this one starts. No shell reads their arguments, and no open file of ours leaks to
// them.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "base/task.h"

namespace quorva {

struct ChildCommand {
  std::vector<std::string> words;  // The program, looked up in PATH when it has no "/", and its arguments.
  std::string input = {};
  std::filesystem::path folder = {};  // Where it runs; empty for our own working folder.
  std::optional<std::chrono::milliseconds> time_limit = {};
  std::optional<int> input_file = {};                   // An open file that it reads in place of `input`.
  std::map<std::string, std::string> environment = {};  // Beside ours, or in place of what ours says.
  // Bytes of address space. A program with such a limit may well crash, so it leaves no core file.
  std::optional<uint64_t> memory_limit = {};
  size_t output_limit = SIZE_MAX;  // For its output and for its errors, each.
};

struct ChildResult {
  enum class End { kExited, kCrashed, kStopped, kOutOfTime, kTooMuchOutput };

  End end = End::kExited;
  int code = 0;  // The exit code, or the signal that ended it.
  std::string output;
  std::string errors;

  bool ok() const { return end == End::kExited && code == 0; }
  std::string exit_text() const;  // "exit status: 3" or "signal: 11"
};

// The program cannot be started. `code` is the system's reason, an errno.
class ChildStartError : public Error {
 public:
  explicit ChildStartError(int code);
  int code;
};

// Runs a program to its end. When it ends, is stopped or runs out of time, everything that it started ends
// too. Throws ChildStartError.
ChildResult run_child(const ChildCommand& command, const Run& run);

// A program that is asked and answers line by line; what it says of errors is dropped. It ends at the latest
// when this object goes, or the thread that made it: that is how the system ends it with a killed Quorva.
class ChildConversation {
 public:
  ChildConversation(const ChildCommand& command, const Run& run);  // Throws ChildStartError.
  ~ChildConversation();

  void say(std::string_view line);  // When it listens no more, the next answer tells.

  // Its next line without the line break; one that never ends is cut. Nothing when the program has ended, or
  // was ended because the time is over or the run stopped: `ending` tells which.
  std::optional<std::string> answer(std::chrono::milliseconds time_limit);
  const ChildResult& ending() const;

 private:
  struct State;
  const std::unique_ptr<State> state_;
};

// Starts a program that lives on by itself, also after ours has ended. Of our open files it gets only
// `files`, as its files 3, 4 and so on. Throws Error when it cannot be started, or fails before the patience
// with it is over.
void start_program(const std::vector<std::string>& words, const std::vector<int>& files = {},
                   std::chrono::milliseconds patience = std::chrono::milliseconds(500));

}  // namespace quorva
