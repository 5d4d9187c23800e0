/*
 * Takes calls by name and sees that each is answered. Calls wait in a list until open() lets them
 * go; then start() picks the workers for the command's kind, and on their thread answer() runs it
 * and turns whatever it throws into a refusal. The mutex guards only the opening and the two
 * waiting lists. The commands are read without it, so none may be added once calls run.
 */
#include "bridge/command_table.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>
#include <stdexcept>

#include "base/panic.h"
#include "bridge/typescript.h"
#include "json/sentence.h"

namespace quorva {

namespace {

constexpr size_t kDiskThreads = 8;

// read_fields() fetches such a record field by field from the page's arguments.
bool is_plain_record(const json::Type& type) {
  return type.record && std::ranges::all_of(type.record->fields(), [](const json::Field& field) {
           return field.is_read() && !field.has_own_reader();
         });
}

}  // namespace

CommandAnswer refusal(const Error& error) {
  const json::Value phrase = json::phrase_value(error.sentence());
  return {false, json::json_quote_text(error.what()), phrase.is_null() ? "" : json::to_json_string(phrase)};
}

// One quick thread keeps quick commands in their order. Tasks have no limit, so none waits for
// another to end.
CommandTable::CommandTable(Events& events, Run::Tracker tracker)
    : context_{events, TaskList(std::move(tracker)), {}},
      quick_("quick", 1),
      tasks_("task", std::numeric_limits<size_t>::max()),
      disk_tasks_("disk-task", kDiskThreads) {
  // Commands can take the TaskList& like any other state.
  manage(context_.tasks);
  phrases({kProgramError, kStopped, kClosing});
}

CommandTable::~CommandTable() {
  // Refuses only calls that were never started. Those with the workers are finished after this
  // body, when the members are destroyed.
  for (const Call& call : waiting_) call.reply(refusal(Error(kClosing)));
}

Command& CommandTable::add(Command command) {
  if (open_) throw std::logic_error(command.name + " comes after the table was opened");
  std::string name = command.name;
  for (const Parameter& parameter : command.parameters) {
    if (parameter.source == Parameter::Source::kRecord && !is_plain_record(*parameter.type))
      throw std::logic_error(name +
                             ": \"...\" names a record whose fields are all read, and in the usual way");
    // Parameter::of() has already taken the "?" off a Run's name, so one that is left belongs to
    // something else.
    if (!parameter.name.ends_with('?')) continue;
    throw std::logic_error(
        fmt::format("{}: only a Run is named with \"?\", others are optional by type", name));
  }
  const auto [added, is_new] = commands_.emplace(name, std::move(command));
  if (!is_new) throw std::logic_error(name + " is there twice");
  // A map doesn't move its entries, so this reference, and the one that start() hands to a worker,
  // stay good as others are added.
  return added->second;
}

void CommandTable::phrases(const std::vector<Phrase>& phrases) {
  for (const Phrase& phrase : phrases) {
    if (!phrases_.emplace(phrase.code, phrase).second)
      throw std::logic_error(fmt::format("two phrases are called {}", phrase.code));
  }
}

void CommandTable::open() {
  while (true) {
    std::vector<std::function<void()>> then;
    std::vector<Call> calls;
    {
      std::lock_guard lock(mutex_);
      // Open only when both lists are found empty under the lock. What arrived during a round gets
      // another round.
      open_ = waiting_.empty() && when_open_.empty();
      if (open_) return;
      // Taken out under the lock and run without it, because these functions may themselves use
      // call() or when_open(), which lock it again.
      then.swap(when_open_);
      calls.swap(waiting_);
    }
    // Calls that come now still wait, so that none overtakes another.
    for (const auto& tell : then) tell();
    for (Call& call : calls) start(std::move(call));
  }
}

// Before the opening, `then` is kept for the thread that runs open(); afterwards it runs at once
// on the caller's.
void CommandTable::when_open(std::function<void()> then) {
  std::unique_lock lock(mutex_);
  if (!open_) return when_open_.push_back(std::move(then));
  lock.unlock();
  then();
}

void CommandTable::call(std::string name, std::string arguments, Reply reply) {
  Call call{std::move(name), std::move(arguments), std::move(reply)};
  {
    std::lock_guard lock(mutex_);
    if (!open_) {
      waiting_.push_back(std::move(call));
      return;
    }
  }
  start(std::move(call));
}

Workers& CommandTable::workers_for(CommandKind kind) {
  switch (kind) {
    case CommandKind::kQuick:
      return quick_;
    case CommandKind::kDiskTask:
      return disk_tasks_;
    default:
      // Urgent commands go here too: without a limit on threads, they don't queue behind running
      // tasks.
      return tasks_;
  }
}

void CommandTable::start(Call call) {
  const auto found = commands_.find(call.name);
  if (found == commands_.end()) {
    return call.reply(refusal(ProgramError(fmt::format("Command {} not found", call.name))));
  }

  const Command& command = found->second;
  try {
    workers_for(command.kind)
        .add([this, &command, arguments = std::move(call.arguments), reply = call.reply] {
          reply(answer(command, arguments));
        });
  } catch (const Error& error) {
    call.reply(refusal(error));
  }
}

std::vector<std::string> CommandTable::missing_states() const {
  std::vector<std::string> missing;
  for (const auto& [name, command] : commands_) {
    for (const Parameter& parameter : command.parameters) {
      // Only parameters taken by reference have a state.
      if (parameter.state && !context_.states.contains(*parameter.state))
        missing.push_back(name + ": " + parameter.name);
    }
  }
  return missing;
}

std::string CommandTable::typescript() const {
  return print_typescript(commands_, events_, phrases_);
}

CommandAnswer CommandTable::answer(const Command& command, std::string_view arguments) {
  try {
    // Lives inside the try, so the task has ended before any handler runs and before the reply
    // goes out.
    CommandInput input(command, context_, arguments);
    return {true, command.run(input)};
  } catch (const RecordError& error) {
    CommandAnswer answer = refusal(error);
    // Types are compared by address. A record of another type than the command announced leaves
    // the quoted text in place.
    if (error.type == command.error) answer.json = error.json;
    return answer;
  } catch (const Error& error) {
    return refusal(error);
  } catch (const Stopped&) {
    return refusal(Error(kStopped));
  } catch (const std::exception& fault) {
    // The log gets the fault and the command's place. The page sees the fault's own words only if
    // breaks_with() gave a text to put them in.
    write_panic_log(command.place);
    if (command.breakdown)
      return refusal(ProgramError(fmt::format(fmt::runtime(command.breakdown), fault.what())));
    return refusal(ProgramError(fmt::format("{} failed unexpectedly.", command.name)));
  } catch (...) {
    // What isn't a std::exception has no words to fill into such a text.
    write_panic_log(command.place);
    return refusal(ProgramError(fmt::format("{} failed unexpectedly.", command.name)));
  }
}

}  // namespace quorva
