/*
 * Turns a line of JSON into a dialog's answer or a command, and writes the outcome under the
 * line's own ID. An Error on the way becomes the answer in take(); a command's result comes back
 * through the callback that call() gives the table. That callback also lowers the count on which
 * wait_until_answered() waits.
 */
#include "host/line_calls.h"

#include <fmt/format.h>

#include <vector>

#include "bridge/message.h"
#include "json/members.h"

namespace quorva {

namespace {

template <class Type>
Type read(const json::Members& line, std::string_view key) {
  try {
    return line.read<Type>(key);
  } catch (const json::ReadError& error) {
    throw ProgramError(fmt::format("\"{}\": {}", key, error.what()));
  }
}

std::vector<std::string> read_paths(const json::Members& line) {
  if (!line.has_value("dialog")) return {};
  // The text of a value begins without white space, so its first character tells a list from a
  // single path.
  if (line.text_of("dialog").starts_with('[')) return read<std::vector<std::string>>(line, "dialog");
  return {read<std::string>(line, "dialog")};
}

}  // namespace

void LineCalls::take(std::string_view line, const Write& write) {
  std::string id = "null";
  try {
    const json::Members members(line);
    if (members.has("id")) id = json::to_json_string(members.read<json::Value>("id"));
    if (members.has("dialog")) {
      dialogs_.answer(read_paths(members));
      write(answer_message(id, {true, "null"}));
    } else if (members.has("command")) {
      const std::string_view args = members.text_of("args");
      call(id, read<std::string>(members, "command"), std::string(args.empty() ? "{}" : args), write);
    } else {
      throw ProgramError(R"(A line is an object with "command" or "dialog".)");
    }
  } catch (const Error& error) {
    write(answer_message(id, refusal(error)));
  }
}

void LineCalls::call(const std::string& id, std::string command, std::string args, const Write& write) {
  {
    std::lock_guard lock(mutex_);
    // Counted before the table has the call, as the answer may come before table_.call() returns
    // and would take the count below zero.
    ++running_;
  }
  table_.call(std::move(command), std::move(args), [this, id, write](const CommandAnswer& answer) {
    // Written before the count falls, so that a wait which ends with true has the lines behind it.
    write(answer_message(id, answer));
    std::lock_guard lock(mutex_);
    --running_;
    answered_.notify_all();
  });
}

bool LineCalls::wait_until_answered(std::chrono::milliseconds time) {
  std::unique_lock lock(mutex_);
  return answered_.wait_for(lock, time, [&] { return running_ == 0; });
}

}  // namespace quorva
