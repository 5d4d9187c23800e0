// One command of the table: what it takes and answers, and the way from a page's arguments to its function.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <source_location>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <typeindex>
#include <utility>
#include <vector>

#include "base/task.h"
#include "bridge/events.h"
#include "json/members.h"
#include "json/record.h"

namespace quorva {

enum class CommandKind { kQuick, kUrgent, kTask, kDiskTask };

template <class Type>
inline constexpr bool kIsOptional = false;
template <class Type>
inline constexpr bool kIsOptional<std::optional<Type>> = true;

struct Parameter {
  enum class Source { kState, kRun, kArgument, kRecord };

  std::string name;
  Source source;
  bool optional;
  const json::Type* type;  // Of an argument or a record.
  const std::type_info* state = nullptr;

  // The name of a Run may end with "?", and a record may be called "...": see command_table.h.
  template <class Type>
  static Parameter of(std::string name) {
    if constexpr (std::is_reference_v<Type>) {
      return {std::move(name), Source::kState, false, nullptr, &typeid(Type)};
    } else if constexpr (std::is_same_v<Type, Run>) {
      const bool optional = name.ends_with('?');
      if (optional) name.pop_back();
      return {std::move(name), Source::kRun, optional, &json::type_of<std::string>};
    } else {
      const Source source = name == "..." ? Source::kRecord : Source::kArgument;
      return {std::move(name), source, kIsOptional<Type>, &json::type_of<Type>};
    }
  }
  static Parameter of(const json::Field& field) {
    return {std::string(field.key()), Source::kArgument, field.may_be_absent(), &field.type()};
  }

  bool is_filled_by_pages() const { return source != Source::kState && !name.empty(); }
};

class CommandInput;

struct Command {
  std::string name;
  CommandKind kind;
  std::vector<Parameter> parameters;
  const json::Type* result;                       // nullptr when it answers nothing.
  std::function<std::string(CommandInput&)> run;  // Answers the result as JSON.
  std::source_location place;
  const json::Type* error = nullptr;  // nullptr when pages get a text.
  const char* breakdown = nullptr;

  std::vector<Parameter> arguments() const;  // What pages send, in order: a record stands for its fields.

  // For a command that throws RecordError. Other records that it throws reach the pages as their text.
  template <class Record>
  void refuses_with() {
    error = &json::type_of<Record>;
  }
  // What pages hear when a fault of the program ends it: "Duplicate scan failed: {}"
  void breaks_with(const char* text) { breakdown = text; }
};

// What all commands share.
struct CommandContext {
  Events& events;
  TaskList tasks;
  std::map<std::type_index, void*> states;
};

// The values for one call. They are taken in the order of the parameters; the first that is missing or wrong
// throws the text that the page gets.
class CommandInput {
 public:
  CommandInput(const Command& command, CommandContext& context, std::string_view arguments);
  ~CommandInput();  // The task's name is forgotten, and what its run held is let go.

  template <class Type>
  Type take() {
    const Parameter& parameter = command_.parameters[taken_++];
    if constexpr (std::is_reference_v<Type>) {
      return *static_cast<std::remove_reference_t<Type>*>(state(parameter, typeid(Type)));
    } else if constexpr (std::is_same_v<Type, Run>) {
      return start_run(parameter);
    } else if (parameter.source == Parameter::Source::kRecord) {
      Type record{};
      read_fields(*parameter.type->record, &record);
      return record;
    } else {
      return is_given(parameter) ? read<Type>(parameter) : Type{};
    }
  }

 private:
  void* state(const Parameter& parameter, std::type_index type) const;
  Run start_run(const Parameter& parameter);
  bool is_given(const Parameter& parameter) const;
  void read_fields(const json::Record& record, void* out) const;

  template <class Type>
  Type read(const Parameter& parameter) const {
    try {
      return arguments_->read<Type>(parameter.name);
    } catch (const json::ReadError& error) {
      refuse(parameter, error.what());
    }
  }
  [[noreturn]] void refuse(const Parameter& parameter, std::string_view reason) const;

  const Command& command_;
  CommandContext& context_;
  std::optional<json::Members> arguments_;
  std::optional<Run> run_;
  size_t taken_ = 0;
};

// The program ends at its start when a command is told wrongly.
void check_names(const std::string& command, size_t names, size_t parameters);

// What a function takes as `const Type&` is read as if it took a Type.
template <class Type>
using Taken =
    std::conditional_t<std::is_const_v<std::remove_reference_t<Type>>, std::remove_cvref_t<Type>, Type>;

template <class Result, class... Types>
Command make_command(CommandKind kind, std::string name, std::vector<std::string> names,
                     std::function<Result(Types...)> body, std::source_location place) {
  check_names(name, names.size(), sizeof...(Types));
  size_t next = 0;
  Command command{std::move(name), kind,    {Parameter::of<Taken<Types>>(names[next++])...},
                  nullptr,         nullptr, place};
  if constexpr (!std::is_void_v<Result>) command.result = &json::type_of<Result>;
  command.run = [body = std::move(body)](CommandInput& input) -> std::string {
    // Braces, because they take the values from left to right.
    std::tuple<Taken<Types>...> values{input.take<Taken<Types>>()...};
    if constexpr (std::is_void_v<Result>) {
      std::apply(body, std::move(values));
      return "null";
    } else {
      return json::to_json_string(std::apply(body, std::move(values)));
    }
  };
  return command;
}

}  // namespace quorva
