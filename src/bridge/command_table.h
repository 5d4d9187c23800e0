// The table of commands that pages call by name.
//
//   void add_setting_commands(CommandTable& table) {
//     table.quick("get_setting", {"db", "key"},
//                 [](Database& db, std::string key) { return read_setting(db, key); });
//   }
//
// The names stand for the parameters of the function, in order. The type of a parameter says where its
// value comes from: a reference is a managed state, Run is made from the task id, everything else is read
// from the page's arguments. A std::optional may be absent or null. What the function returns is written as
// JSON; an Error that it throws is the answer's error text.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>

#include "bridge/events.h"

namespace quorva {

struct CommandAnswer {
  bool ok = false;
  std::string json;  // The result, or the error as JSON: a quoted text, rarely an object.
};

class CommandTable {
 public:
  using Names = std::initializer_list<const char*>;
  using Reply = std::function<void(CommandAnswer)>;

  // Three kinds: quick ones run one after another on a thread of their own; tasks each run at once, however
  // many wait; disk tasks share a few threads.
  template <class Body>
  void quick(const char* name, Names parameters, Body body);
  template <class Body>
  void task(const char* name, Names parameters, Body body);
  template <class Body>
  void disk_task(const char* name, Names parameters, Body body);

  template <class Payload>
  void event(Event<Payload> event);  // For the printed types.

  template <class State>
  void manage(State& state);  // Commands that take a State& find this one.

  // Answers exactly once, from any thread. `arguments` is the page's JSON object as text.
  void call(std::string name, std::string arguments, Reply reply);

  std::string typescript() const;  // All commands, events and records, sorted.
};

}  // namespace quorva
