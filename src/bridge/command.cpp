/*
 * Turns the JSON that a page sends into the values for one call of a command. The constructor
 * parses the object, then take() fetches the parameters one by one through the methods here. What
 * is missing or wrong ends the call with a ProgramError that names the command. A Run that was
 * started is ended with the CommandInput, also when a later parameter is refused.
 */
#include "bridge/command.h"

#include <fmt/format.h>

#include <algorithm>
#include <stdexcept>

#include "base/error.h"

namespace quorva {

// Managed states and a Run without a name are left out, since pages send neither.
std::vector<Parameter> Command::arguments() const {
  std::vector<Parameter> sent;
  for (const Parameter& parameter : parameters) {
    if (parameter.source == Parameter::Source::kRecord) {
      for (const json::Field& field : parameter.type->record->fields()) sent.push_back(Parameter::of(field));
    } else if (parameter.is_filled_by_pages()) {
      sent.push_back(parameter);
    }
  }
  return sent;
}

CommandInput::CommandInput(const Command& command, CommandContext& context, std::string_view arguments)
    : command_(command), context_(context) {
  // Without arguments it doesn't mind what the page sends.
  if (std::ranges::none_of(command.parameters, &Parameter::is_filled_by_pages)) return;
  try {
    arguments_.emplace(arguments);
  } catch (const json::ReadError& error) {
    throw ProgramError(fmt::format("invalid args for command `{}`: {}", command.name, error.what()));
  }
}

CommandInput::~CommandInput() {
  if (run_) context_.tasks.end(*run_);
}

// States are stored under the type they were managed as, which is what makes the cast in take()
// right.
void* CommandInput::state(const Parameter& parameter, std::type_index type) const {
  const auto found = context_.states.find(type);
  if (found != context_.states.end()) return found->second;
  throw ProgramError(fmt::format(
      "state not managed for field `{}` on command `{}`. You must call `.manage()` before using this "
      "command",
      parameter.name, command_.name));
}

Run CommandInput::start_run(const Parameter& parameter) {
  std::string task_id;
  // The order matters: for a command without arguments nothing was parsed, and is_given() would
  // look into an empty optional.
  if (parameter.is_filled_by_pages() && is_given(parameter)) task_id = read<std::string>(parameter);
  run_ = context_.tasks.start(std::move(task_id),
                              [&events = context_.events](std::string_view event, std::string payload) {
                                events.send_text(event, std::move(payload));
                              });
  return *run_;
}

// False only for an optional parameter; a required one that is missing throws.
bool CommandInput::is_given(const Parameter& parameter) const {
  if (parameter.optional) return arguments_->has_value(parameter.name);
  if (arguments_->has(parameter.name)) return true;
  refuse(parameter, fmt::format("command {} missing required key {}", command_.name, parameter.name));
}

void CommandInput::read_fields(const json::Record& record, void* out) const {
  for (size_t place = 0; place < record.fields().size(); ++place) {
    const Parameter argument = Parameter::of(record.fields()[place]);
    try {
      // A field that isn't given keeps the value with which take() made the record.
      if (is_given(argument)) arguments_->read_field(record, place, out);
    } catch (const json::ReadError& error) {
      refuse(argument, error.what());
    }
  }
}

void CommandInput::refuse(const Parameter& parameter, std::string_view reason) const {
  throw ProgramError(
      fmt::format("invalid args `{}` for command `{}`: {}", parameter.name, command_.name, reason));
}

void check_names(const std::string& command, size_t names, size_t parameters) {
  // make_command() asks this before it indexes the names by parameter, so it can't run past their
  // end.
  if (names == parameters) return;
  throw std::logic_error(fmt::format("{} names {} parameters and takes {}", command, names, parameters));
}

}  // namespace quorva
