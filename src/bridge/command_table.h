// The table of commands that pages call by name.
//
//   void add_setting_commands(CommandTable& table) {
//     table.quick("get_setting", {"db", "key"},
//                 [](Database& db, std::string key) { return read_setting(db, key); });
//   }
//
//   CommandTable table(events);
//   table.manage(database);
//   add_setting_commands(table);
//   table.open();  // Calls wait for this.
//
// The names stand for the parameters of the function, in order. The type of a parameter says where its
// value comes from:
//
//   Database&        a managed state
//   Run              made from the task id: named "taskId", "taskId?" when pages may leave it out, or "" when
//                    the command takes none
//   a record         named "...": each of its fields is an argument, under the field's key. A `defaulted` one
//                    may be absent or null. For commands that take more than a handful.
//   anything else    read from the page's arguments; a std::optional may be absent or null. A `const T&` is
//                    as good as a T.
//
// What the function returns is written as JSON; an Error that it throws is the answer's error text, with its
// phrase beside it. All that its Run reports reaches the pages before the answer.
//
// The phrases of a room's errors and reasons are listed here, too, or no page could say them:
//
//   table.phrases({kFolderGone, kFolderProtected});
//
// The pages are compiled with the types of what stands in the table. After a change, print them anew:
//   build/bin/quorva-host --types > ui/generated/commands.ts
//
// tests/host/example_commands_test.cpp has a whole command of each sort.
#pragma once

#include <functional>
#include <initializer_list>
#include <map>
#include <mutex>
#include <source_location>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/error.h"
#include "base/phrase.h"
#include "base/workers.h"
#include "bridge/command.h"
#include "bridge/events.h"

namespace quorva {

struct CommandAnswer {
  bool ok = false;
  std::string json;         // The result, or the error as JSON: a quoted text, rarely an object.
  std::string phrase = {};  // What the error says, for pages: {"code":"folder.gone","facts":{…}}
};

// The answer that stands for an error.
CommandAnswer refusal(const Error& error);

inline constexpr Phrase kStopped{"task.stopped", "Stopped"};
inline constexpr Phrase kClosing{"program.closing", "Quorva is closing."};

// An error that pages read as a record, where the command is told so:
//
//   table.task("apply_sort", {...}, [...] { throw RecordError(Sentence(kFolderGone), ApplyError{...}); })
//       .refuses_with<ApplyError>();
//
// The sentence is for everybody else.
class RecordError : public Error {
 public:
  template <class Record>
  RecordError(Sentence sentence, const Record& record)
      : Error(std::move(sentence)), type(&json::type_of<Record>), json(json::to_json_string(record)) {}
  const json::Type* const type;
  const std::string json;
};

class CommandTable {
 public:
  using Names = std::initializer_list<const char*>;
  using Reply = std::function<void(CommandAnswer)>;
  using Place = std::source_location;  // Where a fault in the command is looked for.

  // `events` takes the progress of running commands, `tracker` their usage events.
  explicit CommandTable(Events& events, Run::Tracker tracker = nullptr);
  ~CommandTable();  // Returns when every call is answered.

  // Quick ones run one after another on a thread of their own. Urgent ones are as quick and wait for no
  // other: Stop must get through when everything else is stuck. Tasks each run at once, however many wait;
  // disk tasks share a few threads.
  template <class Body>
  Command& quick(const char* name, Names parameters, Body body, Place place = Place::current()) {
    return add(CommandKind::kQuick, name, parameters, std::function(std::move(body)), place);
  }
  template <class Body>
  Command& urgent(const char* name, Names parameters, Body body, Place place = Place::current()) {
    return add(CommandKind::kUrgent, name, parameters, std::function(std::move(body)), place);
  }
  template <class Body>
  Command& task(const char* name, Names parameters, Body body, Place place = Place::current()) {
    return add(CommandKind::kTask, name, parameters, std::function(std::move(body)), place);
  }
  template <class Body>
  Command& disk_task(const char* name, Names parameters, Body body, Place place = Place::current()) {
    return add(CommandKind::kDiskTask, name, parameters, std::function(std::move(body)), place);
  }

  // Pages can listen to it, because it stands among the printed types.
  template <class Payload>
  void event(Event<Payload> event) {
    events_.emplace(event.name, &json::type_of<Payload>);
  }
  void event(Event<void> event) { events_.emplace(event.name, nullptr); }

  // Pages can say these in each language, because they stand among the printed types.
  void phrases(const std::vector<Phrase>& phrases);

  // Commands that take a State& find this one.
  template <class State>
  void manage(State& state) {
    context_.states.insert_or_assign(typeid(State), &state);
  }

  // Nothing is added to the table after this.
  void open();
  void when_open(std::function<void()> then);

  // Answers exactly once, from any thread. `arguments` is the page's JSON object as text.
  void call(std::string name, std::string arguments, Reply reply);

  const std::map<std::string, Command, std::less<>>& commands() const { return commands_; }
  std::vector<std::string> missing_states()
      const;                       // That commands take and nobody manages: "get_setting: db"
  std::string typescript() const;  // All commands, events, records and phrases, sorted.

 private:
  template <class Result, class... Types>
  Command& add(CommandKind kind, const char* name, Names names, std::function<Result(Types...)> body,
               Place place) {
    return add(make_command(kind, name, {names.begin(), names.end()}, std::move(body), place));
  }
  Command& add(Command command);

  struct Call {
    std::string name;
    std::string arguments;
    Reply reply;
  };
  void start(Call call);
  Workers& workers_for(CommandKind kind);
  CommandAnswer answer(const Command& command, std::string_view arguments);

  CommandContext context_;
  std::map<std::string, Command, std::less<>> commands_;
  std::map<std::string_view, const json::Type*> events_;
  std::map<std::string_view, Phrase> phrases_;

  std::mutex mutex_;
  bool open_ = false;
  // Until the table is open.
  std::vector<Call> waiting_;
  std::vector<std::function<void()>> when_open_;

  // Last, because their threads use all of the above until they end.
  Workers quick_;
  Workers tasks_;
  Workers disk_tasks_;
};

}  // namespace quorva
