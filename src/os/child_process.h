// Other programs that this one starts. No shell reads their
// arguments, and no open file of ours leaks to them.
#pragma once

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"

namespace quorva {

struct ChildCommand {
  std::vector<std::string> words;  // The program, looked up in PATH when it has no "/", and its arguments.
  std::string input;
  std::filesystem::path folder;  // Where it runs; empty for our own working folder.
  std::optional<std::chrono::milliseconds> time_limit;
};

struct ChildResult {
  enum class End { kExited, kCrashed, kStopped, kOutOfTime };

  End end = End::kExited;
  int code = 0;  // The exit code, or the signal that ended it.
  std::string output;
  std::string errors;

  bool ok() const { return end == End::kExited && code == 0; }
};

// Runs a program to its end. When it ends, is stopped or runs out of time, everything that it started ends
// too. Throws Error when it cannot be started.
ChildResult run_child(const ChildCommand& command, const Run& run);

// Starts a program that lives on by itself, also after ours has ended. Of our open files it gets only
// `files`, as its files 3, 4 and so on. Throws Error when it cannot be started or fails within half a second.
void start_program(const std::vector<std::string>& words, const std::vector<int>& files = {});

}  // namespace quorva
