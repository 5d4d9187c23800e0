// The lines with which a program or a person talks to the core:
//
//   {"id":1,"command":"get_setting","args":{"key":"x"}}   {"id":1,"result":null} or {"id":1,"error":"..."}
//   {"id":2,"dialog":"/home/t/in"}                        {"id":2,"result":null}
//
// A dialog's answer is a path, a list of paths, or null to cancel. It waits for the next dialog that opens.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>

#include "bridge/command_table.h"
#include "host/dialogs.h"

namespace quorva {

class LineCalls {
 public:
  using Write = std::function<void(std::string line)>;

  LineCalls(CommandTable& table, Dialogs& dialogs) : table_(table), dialogs_(dialogs) {}

  // Every line is answered once, perhaps later and from another
  // thread; an odd one with what is wrong with it.
  void take(std::string_view line, const Write& write);

  // Waits that long at most. Whether every line has its answer.
  bool wait_until_answered(std::chrono::milliseconds time = std::chrono::hours(24 * 365));

 private:
  void call(const std::string& id, std::string command, std::string args, const Write& write);

  CommandTable& table_;
  Dialogs& dialogs_;
  std::mutex mutex_;
  std::condition_variable answered_;
  size_t running_ = 0;
};

}  // namespace quorva
