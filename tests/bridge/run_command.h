// Calls a command as a page does, and waits for its answer.
//
//   NoEvents events;
//   CommandTable table(events);
//   add_setting_commands(table);
//   table.open();
//   EXPECT_EQ(run_command(table, "get_setting", R"({"key":"a"})"), "null");
#pragma once

#include <future>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "bridge/command_table.h"

namespace quorva {

// For tests in which no page listens.
class NoEvents : public Events {
  void send_text(std::string_view, std::string) override {}
};

inline std::future<CommandAnswer> start_command(CommandTable& table, std::string name,
                                                std::string arguments = "{}") {
  auto answer = std::make_shared<std::promise<CommandAnswer>>();
  table.call(std::move(name), std::move(arguments),
             [answer](CommandAnswer given) { answer->set_value(std::move(given)); });
  return answer->get_future();
}

// The result, or "refused: " and the error.
inline std::string run_command(CommandTable& table, std::string name, std::string arguments = "{}") {
  const CommandAnswer answer = start_command(table, std::move(name), std::move(arguments)).get();
  return answer.ok ? answer.json : "refused: " + answer.json;
}

}  // namespace quorva
