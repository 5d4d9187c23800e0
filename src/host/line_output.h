// Standard output, kept for lines alone: what anything else prints goes to standard error.
#pragma once

#include <atomic>
#include <mutex>
#include <string>

namespace quorva {

class LineOutput {
 public:
  LineOutput();

  void write(std::string line);
  bool has_reader() const;  // False once the other end of a pipe is closed.
  // The line that is being written is the last one; it gets a second when nobody reads it. Standard output is
  // then as it was, for a program that begins anew.
  void close();

 private:
  const int out_;
  std::timed_mutex mutex_;
  std::atomic<bool> closed_ = false;
};

}  // namespace quorva
